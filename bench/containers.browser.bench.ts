/*
 * Measures in a browser how archives are opened, how a large file gets from the worker to the
 * page, and how positions are written as CFIs. Sparse archives supply the sizes without files on
 * disk. Runs check that a publication or the full number of bytes came back before they report a
 * figure.
 */
import { EpubOcfResourceProvider } from "../src/containers/epub/EpubOcfResourceProvider.ts";
import { EpubCfiBuilder } from "../src/containers/epubcfi/EpubCfiBuilder.ts";
import { ZipResourceProvider } from "../src/containers/zip/ZipResourceProvider.ts";
import { writeContainer, writePackage } from "../test/containers/epub/createBook.ts";
import { type Benchmark, type Figure, fastest, results } from "./measure.ts";
import { SparseArchive } from "./SparseArchive.ts";
import { createChapter } from "./texts.ts";

/**
 * Even the largest keeps the directory's start below 2^32, which is as much as the archive's
 * four-byte field can hold.
 */
const sizes: [name: string, bytes: number][] = [
	["1 MB", 1e6],
	["50 MB", 5e7],
	["2 GB", 2e9],
];

async function countRequests(size: string, filmLength: number): Promise<Figure[]> {
	const archive = new SparseArchive(
		[
			{ path: "mimetype", data: "application/epub+zip" },
			{ path: "META-INF/container.xml", data: writeContainer("OEBPS/content.opf") },
			{ path: "OEBPS/content.opf", data: writePackage({}) },
		],
		filmLength,
	);
	const container = await EpubOcfResourceProvider.createFromRandomAccessDataSource(archive);
	// Few requests would mean nothing if the archive had not been opened properly.
	if (!container.getDefaultPublication()) {
		throw new Error("No publication");
	}
	container.destroy();
	return [
		{ of: `requests for ${size}`, value: archive.calls, unit: "", limit: 2 },
		{ of: `bytes for ${size}`, value: archive.bytesRead / 1000, unit: "kB" },
	];
}

const length = 100_000_000;

/** The page has the archive too, so that its bytes go to the worker first. */
const openFromPage = () =>
	ZipResourceProvider.createFromRandomAccessDataSource(new SparseArchive([], length));

async function openFromWorker(): Promise<ZipResourceProvider> {
	const archive = new SparseArchive([], length);
	// The chunk fills a buffer of its own from the first byte to the last, so that buffer is
	// exactly the archive. It really takes 100 MB, unlike the sparse one, and is made before the
	// clock starts.
	const { buffer } = await archive.fetchChunk(0, archive.getSize());
	return ZipResourceProvider.createFromArrayBuffer(buffer as ArrayBuffer, true);
}

/**
 * The time runs from the request to the last piece and leaves out opening the archive. The
 * provider is destroyed before the length is checked, so it is gone even when the check throws.
 */
async function readFilm(open: () => Promise<ZipResourceProvider>): Promise<number> {
	const provider = await open();
	const start = performance.now();
	const response = await provider.fetch(`${provider.getBaseUrl()}film.mp4`);
	const reader = response.getReadableStream().getReader();
	let received = 0;
	for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
		received += piece.value.length;
	}
	const time = performance.now() - start;
	provider.destroy();
	if (received !== length) {
		throw new Error(`${received} bytes arrived`);
	}
	return time;
}

/** From now on streams are read by number, as in browsers that cannot move them. */
function refuseMovedStreams(): void {
	// The browser's own method is kept, as messages without a stream still go through it.
	const post = Worker.prototype.postMessage as (message: unknown, transfer: Transferable[]) => void;
	Worker.prototype.postMessage = function (this: Worker, message: unknown, transfer: unknown = []) {
		// Looks for streams in a list of transfers only. An options object in its place is passed
		// on as it is.
		if (Array.isArray(transfer) && transfer.some((item) => item instanceof ReadableStream)) {
			throw new DOMException("Streams stay here", "DataCloneError");
		}
		post.call(this, message, transfer as Transferable[]);
	};
}

export const benchmarks: Benchmark[] = [
	{
		name: "EPUB: opening an archive",
		// The three sizes run at the same time. Each has an archive of its own, so their counts
		// don't mix.
		run: async () => (await Promise.all(sizes.map((size) => countRequests(...size)))).flat(),
	},
	{
		name: "ZIP: 100 MB from worker to page",
		async run() {
			// Has to come first: the change below is made to the prototype of Worker and never
			// undone, so moved streams can't be measured after it.
			const moved = await readFilm(openFromPage);
			refuseMovedStreams();
			return [
				{ of: "as moved streams", value: moved, unit: "ms", limit: 3600 },
				{ of: "by number", value: await readFilm(openFromPage), unit: "ms" },
				{
					of: "by number, archive in the worker",
					value: await readFilm(openFromWorker),
					unit: "ms",
					limit: 700,
				},
			];
		},
	},
	{
		name: "CFI: 1000 among 10,000 paragraphs",
		async run() {
			const chapter = new DOMParser().parseFromString(createChapter(10_000_000), "application/xhtml+xml");
			const paragraphs = Array.from(chapter.querySelectorAll("p")).slice(0, 10_000);
			// Takes each tenth of 10,000 paragraphs, which makes 1000 CFIs, each for the fifth
			// character offset in the paragraph's first node. The document is parsed beforehand
			// and is not part of the time.
			const build = () => {
				for (let index = 0; index < paragraphs.length; index += 10) {
					const text = paragraphs[index]?.firstChild;
					const builder = new EpubCfiBuilder();
					if (text) {
						builder.appendTerminalDomPosition(text, 5);
					}
					results.push(builder.toString());
				}
			};
			return [{ value: await fastest(build), unit: "ms", limit: 200 }];
		},
	},
];
