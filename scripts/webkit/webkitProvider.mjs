/*
 * Lets Vitest's browser mode run each test session in a WebKitGTK page of its own. Creating the
 * provider registers the custom commands, and openPage then files a page under its session id.
 * Commands reach that page through their context, which looks the session up in the same map.
 */
import { fileURLToPath } from "node:url";
import { defineBrowserProvider } from "@vitest/browser";
import { browserCommands } from "./browserCommands.mjs";
import { openDisplay, openWebKit } from "./openWebKit.mjs";

/** Runs browser tests in WebKitGTK. */
export const webkit = (binary) =>
	defineBrowserProvider({
		name: "webkitgtk",
		options: {},
		providerFactory(project) {
			for (const [name, command] of Object.entries(browserCommands)) {
				project.browser.registerCommand(name, command);
			}
			const pages = new Map();
			let display = null;
			return {
				name: "webkitgtk",
				supportsParallelism: true,
				mocker: { register() {}, delete() {}, clear() {} },
				initScripts: [fileURLToPath(new URL("./locators.mjs", import.meta.url))],
				getCommandsContext: (sessionId) => ({ webkit: pages.get(sessionId) }),
				async openPage(sessionId, url) {
					// Stores the promise, assigned before any await, so sessions that open at once
					// share one display.
					display ??= openDisplay();
					await pages.get(sessionId)?.close();
					const page = await openWebKit(binary, (await display).name);
					pages.set(sessionId, page);
					await page.send("POST", "/window/rect", { width: 1000, height: 1000 });
					await page.send("POST", "/url", { url });
				},
				async close() {
					await Promise.all([...pages.values()].map((page) => page.close()));
					(await display)?.close();
				},
			};
		},
	});
