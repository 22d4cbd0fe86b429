import { createPdfLibrary } from "./createPdfLibrary.ts";
import { fetchLibraryFile } from "./fetchLibraryFile.ts";

// A script of its own, so that those who never open a PDF don't pay for it.
if (window.lumestraTakePdfWorker) {
	window.lumestraPdfLibrary = createPdfLibrary(window.lumestraTakePdfWorker, fetchLibraryFile);
}
