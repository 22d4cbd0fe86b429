import { PdfPublicationError, PdfPublicationErrorType } from "../PdfPublicationError.ts";
import type { PdfLibrary } from "./pdfLibraryTypes.ts";

/** Lies beside the reader page. */
const scriptName = "pdf.js";

let loading: Promise<PdfLibrary> | null = null;

/** Brings the library into the page on the first call. After a failure the next call tries again. */
export function loadPdfLibrary(): Promise<PdfLibrary> {
	loading ??= insertScript().catch((error) => {
		loading = null;
		throw error;
	});
	return loading;
}

async function insertScript(): Promise<PdfLibrary> {
	if (!window.lumestraPdfLibrary) {
		const script = document.createElement("script");
		script.src = scriptName;
		await new Promise<void>((resolve) => {
			script.onload = () => resolve();
			script.onerror = () => resolve();
			document.head.append(script);
		});
		script.remove();
	}
	if (!window.lumestraPdfLibrary) {
		throw new PdfPublicationError(PdfPublicationErrorType.LIBRARY_NOT_AVAILABLE, scriptName);
	}
	hideMeasuringCanvases();
	return window.lumestraPdfLibrary;
}

/** The library measures text on canvases that it leaves at the end of the page. */
function hideMeasuringCanvases(): void {
	const style = document.createElement("style");
	style.textContent = ".hiddenCanvasElement { display: none }";
	document.head.append(style);
}
