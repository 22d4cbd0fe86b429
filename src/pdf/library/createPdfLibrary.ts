import "./streamIteration.ts";
import { getDocument, PDFDataRangeTransport, PDFWorker, TextLayer } from "pdfjs-dist/legacy/build/pdf.mjs";
import { createObjectUrl, revokeObjectUrl } from "../../core/platform/objectUrls.ts";
import type {
	PdfDocumentProxy,
	PdfLibrary,
	PdfOpening,
	PdfOpenOptions,
	PdfTextLayerOptions,
	PdfTextLayerTask,
} from "./pdfLibraryTypes.ts";

export type FetchBinaryResource = (
	kind: "cmaps" | "standard_fonts" | "wasm",
	name: string,
) => Promise<Uint8Array>;

/** The library insists on addresses, though the factories below answer for them. */
const unusedUrl = "unused:/";

/** The script text is that of the library's worker. */
export function createPdfLibrary(workerScript: string, fetchBinaryResource: FetchBinaryResource): PdfLibrary {
	const factories = createFactories(fetchBinaryResource);
	return {
		openDocument: (options) => openDocument(options, workerScript, factories),
		renderTextLayer,
	};
}

type Factories = ReturnType<typeof createFactories>;

function createFactories(fetchBinaryResource: FetchBinaryResource) {
	return {
		CMapReaderFactory: class {
			async fetch({ name }: { name: string }) {
				return { cMapData: await fetchBinaryResource("cmaps", name), isCompressed: true };
			}
		},
		StandardFontDataFactory: class {
			fetch({ filename }: { filename: string }) {
				return fetchBinaryResource("standard_fonts", filename);
			}
		},
		WasmFactory: class {
			fetch({ filename }: { filename: string }) {
				return fetchBinaryResource("wasm", filename);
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

function openDocument(options: PdfOpenOptions, workerScript: string, factories: Factories): PdfOpening {
	const scriptUrl = createObjectUrl(new Blob([workerScript], { type: "text/javascript" }));
	const port = new Worker(scriptUrl);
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
	const revoke = () => revokeObjectUrl(scriptUrl);
	loading.promise.then(revoke, revoke);
	// The library would wait for ever for a worker that could not start.
	const workerFailure = new Promise<never>((_, reject) => {
		port.addEventListener("error", ({ message }) => reject(new Error(`PDF worker failed: ${message}`)));
	});
	return {
		document: Promise.race([loading.promise as Promise<unknown> as Promise<PdfDocumentProxy>, workerFailure]),
		destroy() {
			revoke();
			// Waits for the worker's answer, which a worker that was ended at once would never give.
			const end = () => {
				worker.destroy();
				port.terminate();
			};
			loading.destroy().then(end, end);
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
