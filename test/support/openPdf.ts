/*
 * Opens a PDF from bytes in memory through the same chunk interface as any random access source,
 * after installing the PDF library in the window on first use.
 */
import type { createPdfLibrary } from "../../src/pdf/library/createPdfLibrary.ts";
import { startWorker } from "../../src/pdf/library/startWorker.ts";
import workerScript from "../../src/pdf/library/worker.ts?script";
import { PdfPublication, type PdfPublicationOptions } from "../../src/pdf/PdfPublication.ts";
import libraryScript from "./pdfLibraryEntry.ts?script";

/**
 * Added to the requested name; only character maps need it, the other names are used as they come.
 */
const extensions = { cmaps: ".bcmap", standard_fonts: "", wasm: "" };

/** The library as the reader page gets it, but with its fonts from the test server. */
function installLibrary(): void {
	if (!window.lumestraPdfLibrary) {
		const script = document.createElement("script");
		// An inline script runs as soon as it is appended, so the global it defines can be read
		// right below.
		script.textContent = libraryScript;
		document.head.append(script);
		const create = (window as unknown as { createPdfLibrary: typeof createPdfLibrary }).createPdfLibrary;
		window.lumestraPdfLibrary = create(
			() => startWorker(workerScript),
			async (kind, name) => {
				const response = await fetch(`/node_modules/pdfjs-dist/${kind}/${name}${extensions[kind]}`);
				return new Uint8Array(await response.arrayBuffer());
			},
		);
	}
}

export interface PdfSource {
	size?: number;
	/** Called for every chunk; what it throws or answers takes the chunk's place. */
	intercept?: (start: number, end: number) => Uint8Array | undefined;
}

export function openPdf(
	bytes: Uint8Array,
	options?: PdfPublicationOptions | null,
	{ size = bytes.length, intercept }: PdfSource = {},
): Promise<PdfPublication> {
	installLibrary();
	return PdfPublication.createFromRandomAccessDataSource(
		{
			getSize: () => size,
			// When `intercept` answers undefined, the real bytes from start up to but not
			// including end are served. What it throws becomes a rejected fetch.
			fetchChunk: async (start, end) => intercept?.(start, end) ?? bytes.subarray(start, end),
		},
		options,
	);
}
