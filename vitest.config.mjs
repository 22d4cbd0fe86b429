import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findChromium } from "./scripts/findChromium.mjs";
import { findWebKit } from "./scripts/findWebKit.mjs";
import { scriptTextForVite } from "./scripts/scriptText.mjs";
import { webkit } from "./scripts/webkit/webkitProvider.mjs";

const chromium = findChromium();
const webkitBrowser = findWebKit();

export default defineConfig({
	plugins: [scriptTextForVite],
	server: { fs: { allow: [".", "samples"] } },
	// Found late, a dependency makes Vite reload the page under a running test.
	optimizeDeps: { include: ["bowser"] },
	test: {
		testTimeout: 60_000,
		// A busy machine shall cost nobody a day's work; `npm test` names the tests that needed it. A developer sees each
		// failure.
		retry: process.env.CI ? 1 : 0,
		// A busy machine needs longer than the default second.
		expect: { poll: { timeout: 20_000 } },
		projects: [
			{
				extends: true,
				test: {
					name: "node",
					include: ["test/**/*.test.ts"],
					exclude: ["test/**/*.browser.test.ts"],
				},
			},
			...(chromium
				? [
						{
							extends: true,
							test: {
								name: "browser",
								include: ["test/**/*.browser.test.ts"],
								browser: {
									enabled: true,
									headless: true,
									screenshotFailures: false,
									provider: playwright({
										launchOptions: {
											executablePath: chromium,
											args: [
												// Otherwise each sandboxed frame starts a process of its own, which phones don't do.
												"--disable-site-isolation-trials",
												"--disable-background-networking",
												"--disable-component-update",
												"--disable-sync",
											],
										},
									}),
									instances: [{ browser: "chromium", viewport: { width: 800, height: 800 } }],
								},
							},
						},
					]
				: []),
			...(webkitBrowser
				? [
						{
							extends: true,
							test: {
								name: "webkit",
								// Its driver drops a command now and then when the machine is busy.
								retry: 2,
								include: ["test/**/*.browser.test.ts"],
								exclude: [
									// Its sound comes from elsewhere than that of iPhones.
									"test/engine/syncmedia/**",
									// Modules can't be mocked in it.
									"test/epub/documents/scripted/**",
								],
								browser: {
									enabled: true,
									headless: true,
									screenshotFailures: false,
									provider: webkit(webkitBrowser),
									instances: [{ browser: "webkit", viewport: { width: 800, height: 800 } }],
								},
							},
						},
					]
				: []),
		],
	},
});
