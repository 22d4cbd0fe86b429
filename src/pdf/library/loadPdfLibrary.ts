import { insertScript } from "../../core/platform/insertScript.ts";
import { insertStylesheet } from "../../engine/support/insertStylesheet.ts";
import { PdfPublicationError, PdfPublicationErrorType } from "../PdfPublicationError.ts";
import type { PdfLibrary } from "./pdfLibraryTypes.ts";

/** Both lie beside the reader page. */
const workerScript = "pdf/worker.js";
const libraryScript = "pdf.js";

let loading: Promise<PdfLibrary> | null = null;

/** Brings the library into the page on the first call. After a failure the next call tries again. */
export function loadPdfLibrary(): Promise<PdfLibrary> {
	loading ??= insertLibrary().catch((error) => {
		loading = null;
		throw error;
	});
	return loading;
}

async function insertLibrary(): Promise<PdfLibrary> {
	if (!window.lumestraPdfLibrary) {
		if (!window.lumestraTakePdfWorker) {
			await insertScript(workerScript);
		}
		await insertScript(libraryScript);
	}
	if (!window.lumestraPdfLibrary) {
		throw new PdfPublicationError(
			PdfPublicationErrorType.LIBRARY_NOT_AVAILABLE,
			`${workerScript}, ${libraryScript}`,
		);
	}
	// The library measures text on canvases that it leaves at the end of the page.
	insertStylesheet(".hiddenCanvasElement { display: none }");
	return window.lumestraPdfLibrary;
}
