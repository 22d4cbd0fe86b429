/*
 * Reads all pages of a long PDF through the engine, without a view, and compares the first 100
 * with the other 400. Time per page should stay level, and memory should not grow with the pages
 * already read.
 */
import { ReadingSystemEngine } from "../src/engine/ReadingSystemEngine.ts";
import { PdfFormatAdapter } from "../src/pdf/PdfFormatAdapter.ts";
import { openPdf } from "../test/support/openPdf.ts";
import type { Benchmark } from "./measure.ts";
import "./pageTools.ts";
import { createLongPdf } from "./pdfs.ts";

const megabytes = async () => {
	const { backingStorage = 0, JSHeapUsedSize = 0 } = await window.readMetrics();
	return (backingStorage + JSHeapUsedSize) / 1e6;
};

export const benchmarks: Benchmark[] = [
	{
		name: "PDF: reading the text of 500 pages, as a search does",
		async run() {
			const engine = new ReadingSystemEngine();
			engine.addFormatAdapter(new PdfFormatAdapter());
			const publication = await engine.loadPublication(await openPdf(createLongPdf(500)));
			const spine = publication.getSpine();
			let characters = 0;
			const read = async (start: number, end: number) => {
				const startTime = performance.now();
				for (const readerDocument of spine.slice(start, end)) {
					// Only the length is kept, so the blocks can be collected, and growth in
					// memory comes from what the engine retains.
					characters += JSON.stringify(await readerDocument.fetchContentBlocks()).length;
				}
				return performance.now() - startTime;
			};
			const first = await read(0, 100);
			// Measured after the first pages, so that what is loaded once does not count as left
			// behind.
			const before = await megabytes();
			const rest = await read(100, 500);
			if (characters < 500_000) {
				throw new Error(`Only ${characters} characters were read`);
			}
			// Four times the pages may take 4.5 times as long: 900 ms after 200 ms.
			return [
				{ of: "first 100", value: first, unit: "ms" },
				{ of: "other 400", value: rest, unit: "ms", limit: first * 4.5 },
				{ of: "memory that these left behind", value: (await megabytes()) - before, unit: "MB", limit: 5 },
			];
		},
	},
];
