/*
 * Opens PDFs in the built reader and measures from inside its page. The functions given to
 * `evaluate` run in the browser, so they see none of the variables here and hand back plain values
 * only. One part covers the time and the bytes until the first page stands; the other follows the
 * memory of canvases while pages are turned.
 */
import { readSample } from "./books.ts";
import type { Benchmark, Figure } from "./measure.ts";
import { closeReaders, withReader } from "./openReader.ts";
import { createLongPdf } from "./pdfs.ts";

/**
 * The browser and the server outlive each benchmark and are ended once, through this.
 */
export const close = closeReaders;

async function measureFirstPage(of: string, pdf: Uint8Array): Promise<Figure[]> {
	return withReader(pdf, async ({ page }) => {
		const { bytes, requests, time } = await page.evaluate(async () => {
			const start = performance.now();
			await window.bookHost.open(window.book);
			await window.untilSettled();
			// The end of a range is not part of it: from 0 to 65,536 are 65,536 bytes.
			const ranges = [...window.devHost.fetchedRanges.values()].flat();
			return {
				bytes: ranges.reduce((sum, [first, end]) => sum + end - first, 0),
				requests: ranges.length,
				time: performance.now() - start,
			};
		});
		return [
			{ of: `${of}, time`, value: time, unit: "ms" },
			{ of: `${of}, chunks`, value: requests, unit: "", limit: 9 },
			{ of: `${of}, bytes of ${Math.round(pdf.length / 1000)} kB`, value: bytes / 1000, unit: "kB" },
		];
	});
}

export const benchmarks: Benchmark[] = [
	{
		name: "PDF: first page",
		run: () => measureFirstPage("23 pages", readSample("pdfs/TAMReview.pdf")),
	},
	{ name: "PDF: first page", run: () => measureFirstPage("500 pages", createLongPdf(500)) },
	{
		name: "PDF: canvases after 50 pages",
		// Ten pages more than are turned, so that the last turn does not meet the end of the book.
		run: () =>
			withReader(createLongPdf(60), async ({ page }) => {
				await page.evaluate(async () => {
					const reader = (document.getElementById("device") as HTMLIFrameElement).contentWindow as Window &
						typeof globalThis;
					window.canvases = [];
					const create = reader.Document.prototype.createElement;
					// Replaced before the book opens, and in the reader's frame, since that window
					// has a `Document` of its own. Canvases made earlier would be missing from the
					// count.
					reader.Document.prototype.createElement = function (this: Document, name: string) {
						const element = create.call(this, name);
						if (name === "canvas") {
							// A weak reference, so that the list itself does not keep alive what
							// the reader has let go.
							window.canvases.push(new WeakRef(element as HTMLCanvasElement));
						}
						return element;
					} as typeof create;
					window.bookHost.setRenderer("SINGLE_PAGE_SWIPE", { disableAnimations: true });
					await window.bookHost.open(window.book);
					await window.untilSettled();
				});
				const count = () =>
					page.evaluate(() => {
						const sizes = window.canvases.map((reference) => {
							const canvas = reference.deref();
							// Four bytes a pixel: 800 by 1000 pixels are 3.2 MB. A canvas that was
							// collected or set to no width counts as nothing.
							return canvas ? canvas.width * canvas.height * 4 : 0;
						});
						return sizes.reduce((sum, size) => sum + size, 0) / 1e6;
					});
				const turn = (times: number) =>
					page.evaluate(async (count) => {
						for (let i = 0; i < count; i++) {
							await window.bookHost.next();
							await window.untilSettled();
						}
						// Until the pages beside it are drawn, too.
						await new Promise((resolve) => setTimeout(resolve, 500));
					}, times);
				// The baseline is taken after two turns, when there are pages on both sides of the
				// current one.
				await turn(2);
				const before = await count();
				await turn(48);
				return [
					{ of: "after 2", value: before, unit: "MB" },
					{ of: "after 50", value: await count(), unit: "MB", limit: before * 1.2 },
				];
			}),
	},
];

declare global {
	interface Window {
		canvases: WeakRef<HTMLCanvasElement>[];
	}
}
