import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type Browser, type CDPSession, chromium, type Page } from "playwright-core";
import { type DevelopmentServer, serveDevelopmentHost } from "../dev/server.mjs";
import { findChromium } from "../scripts/findChromium.mjs";

export interface OpenReader {
	page: Page;
	devtools: CDPSession;
	/** The browser's own counts, after a garbage collection. */
	readMetrics(): Promise<Record<string, number>>;
}

const folder = join(process.cwd(), ".cache/bench");
const bookFile = join(folder, "book");
let running: Promise<{ browser: Browser; server: DevelopmentServer }> | null = null;

async function start() {
	mkdirSync(folder, { recursive: true });
	const server = await serveDevelopmentHost({ book: bookFile, minify: true });
	return { browser: await chromium.launch({ executablePath: findChromium() ?? undefined }), server };
}

/** Ends what all readers of this file shared. */
export async function closeReaders(): Promise<void> {
	const parts = await running;
	running = null;
	await parts?.browser.close();
	await parts?.server.close();
}

/**
 * Hands the built reader in a new page to `use`, under the development host, which has the book's bytes in
 * `window.book` and has not opened them yet. Before that the reader is left alone for the given time.
 */
export async function withReader<Result>(
	book: Uint8Array,
	use: (reader: OpenReader) => Promise<Result>,
	slowdown = 1,
	pauseMs = 0,
): Promise<Result> {
	running ??= start();
	const { browser, server } = await running;
	writeFileSync(bookFile, book);
	const context = await browser.newContext({ hasTouch: true, viewport: { width: 800, height: 760 } });
	try {
		const page = await context.newPage();
		await page.addInitScript(countObjectUrls);
		const devtools = await context.newCDPSession(page);
		await devtools.send("Performance.enable");
		// The reader greets its host before the page counts as loaded, and warms up from then on.
		await page.goto(`${server.origin}?empty`, { waitUntil: "commit" });
		await page.waitForFunction(() => window.devHost !== undefined);
		await page.evaluate(async () => {
			// The host's own log would be measured too.
			window.devHost.onEnvelope = () => {};
			window.book = await (await fetch("book")).blob();
			window.untilSettled = async () => {
				const isBusy = () =>
					window.bookHost.viewData.visibleContentRendering !== false ||
					window.bookHost.viewData.activeNavigationAction !== null;
				while (isBusy()) {
					await new Promise((resolve) => setTimeout(resolve, 2));
				}
			};
			await window.devHost.ready;
		});
		await devtools.send("Emulation.setCPUThrottlingRate", { rate: slowdown });
		await page.waitForTimeout(pauseMs);
		return await use({
			page,
			devtools,
			async readMetrics() {
				await devtools.send("HeapProfiler.collectGarbage");
				const { metrics } = await devtools.send("Performance.getMetrics");
				return Object.fromEntries(metrics.map(({ name, value }) => [name, value]));
			},
		});
	} finally {
		await context.close();
	}
}

/** Runs in every frame before its own scripts. */
function countObjectUrls(): void {
	const counted = window.top as Window;
	counted.liveObjectUrls ??= 0;
	const { createObjectURL, revokeObjectURL } = URL;
	const live = new Set<string>();
	URL.createObjectURL = (source) => {
		const url = createObjectURL(source);
		live.add(url);
		counted.liveObjectUrls++;
		return url;
	};
	URL.revokeObjectURL = (url) => {
		if (live.delete(url)) {
			counted.liveObjectUrls--;
		}
		revokeObjectURL(url);
	};
}

declare global {
	interface Window {
		book: Blob;
		liveObjectUrls: number;
		/** Waits until what the reader sees is complete and stands still. */
		untilSettled(): Promise<void>;
	}
}
