/*
 * Starts the development server and a Chromium page on it, and returns once the page has set
 * `window.devHost`, so that tests can use it at once.
 */
import { type Browser, type BrowserContextOptions, chromium, type Page } from "playwright-core";
import { serveDevelopmentHost } from "../../dev/server.mjs";
import { findChromium } from "../../scripts/findChromium.mjs";

export interface HostPage {
	browser: Browser;
	origin: string;
	page: Page;
	close(): Promise<void>;
}

/** Opens the development host in Chromium, over the built reader page. */
export async function openHostPage(
	book: string,
	query = "?empty",
	options: BrowserContextOptions = {},
): Promise<HostPage> {
	const server = await serveDevelopmentHost({ book });
	const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
	// Options come last, so a `viewport` among them replaces the default size.
	const page = await browser.newPage({ viewport: { width: 800, height: 760 }, ...options });
	await page.goto(server.origin + query);
	await page.waitForFunction(() => window.devHost !== undefined);
	return {
		browser,
		origin: server.origin,
		page,
		close: async () => {
			// The browser goes first, so no page is still using the server when that closes.
			await browser.close();
			await server.close();
		},
	};
}
