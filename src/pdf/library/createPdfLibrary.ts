import "./streamIteration.ts";
import { getDocument, PDFDataRangeTransport, PDFWorker, TextLayer } from "pdfjs-dist/legacy/build/pdf.mjs";
import { waitAtMost } from "../../core/tasks/waitAtMost.ts";
import type { LibraryFileKind } from "./fetchLibraryFile.ts";
import type {
	PdfDocumentProxy,
	PdfLibrary,
	PdfOpening,
	PdfOpenOptions,
	PdfTextLayerOptions,
	PdfTextLayerTask,
} from "./pdfLibraryTypes.ts";
import type { StartedWorker } from "./startWorker.ts";

export type FetchLibraryFile = (kind: LibraryFileKind, name: string) => Promise<Uint8Array>;

/** The library insists on addresses, though the factories below answer for them. */
const unusedUrl = "unused:/";

/** After it a worker that doesn't answer is ended. */
const longestFarewellMs = 5000;

/** Each document takes a worker that runs the library's other half. */
export function createPdfLibrary(
	takeWorker: () => StartedWorker,
	fetchLibraryFile: FetchLibraryFile,
): PdfLibrary {
	const factories = createFactories(fetchLibraryFile);
	return {
		openDocument: (options) => openDocument(options, takeWorker(), factories),
		renderTextLayer,
	};
}

type Factories = ReturnType<typeof createFactories>;

function createFactories(fetchLibraryFile: FetchLibraryFile) {
	return {
		CMapReaderFactory: class {
			async fetch({ name }: { name: string }) {
				return { cMapData: await fetchLibraryFile("cmaps", name), isCompressed: true };
			}
		},
		StandardFontDataFactory: class {
			fetch({ filename }: { filename: string }) {
				return fetchLibraryFile("standard_fonts", filename);
			}
		},
		WasmFactory: class {
			fetch({ filename }: { filename: string }) {
				return fetchLibraryFile("wasm", filename);
			}
		},
	};
}

class RangeTransport extends PDFDataRangeTransport {
	readonly #options: PdfOpenOptions;

	constructor(options: PdfOpenOptions) {
		super(options.size, null);
		this.#options = options;
	}

	override requestDataRange(start: number, end: number): void {
		this.#options.requestRange(start, end, (bytes) => this.onDataRange(start, bytes));
	}
}

function openDocument(
	options: PdfOpenOptions,
	{ port, failure, forgetScript }: StartedWorker,
	factories: Factories,
): PdfOpening {
	// The library's types know only workers that it starts itself.
	const worker = new PDFWorker({ port: port as never });
	const loading = getDocument({
		...factories,
		cMapUrl: unusedUrl,
		disableAutoFetch: true,
		disableStream: true,
		password: options.password ?? undefined,
		range: new RangeTransport(options),
		standardFontDataUrl: unusedUrl,
		// Phones lack the fonts that every PDF may count on, and text in others is spaced wrongly.
		useSystemFonts: false,
		useWorkerFetch: false,
		wasmUrl: unusedUrl,
		worker,
	});
	loading.promise.then(forgetScript, forgetScript);
	return {
		// The library would wait for ever for a worker that could not start.
		document: Promise.race([loading.promise as Promise<unknown> as Promise<PdfDocumentProxy>, failure]),
		destroy() {
			forgetScript();
			// Waits for the worker's answer, which a worker that was ended at once would never give.
			const end = () => {
				worker.destroy();
				port.terminate();
			};
			waitAtMost(longestFarewellMs, loading.destroy()).then(end, end);
		},
	};
}

function renderTextLayer({ textContent, container, viewport }: PdfTextLayerOptions): PdfTextLayerTask {
	const layer = new TextLayer({
		textContentSource: textContent as never,
		container,
		viewport: viewport as never,
	});
	return { promise: layer.render(), cancel: () => layer.cancel() };
}
