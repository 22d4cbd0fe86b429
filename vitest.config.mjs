import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findChromium } from "./scripts/findChromium.mjs";
import { scriptTextForVite } from "./scripts/scriptText.mjs";

const chromium = findChromium();

export default defineConfig({
	plugins: [scriptTextForVite],
	server: { fs: { allow: [".", "../shared/data"] } },
	// Found late, a dependency makes Vite reload the page under a running test.
	optimizeDeps: { include: ["bowser"] },
	test: {
		testTimeout: 30_000,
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
		],
	},
});
