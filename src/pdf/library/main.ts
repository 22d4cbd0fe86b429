import { fetchBinaryResource } from "./binaryResources.ts";
import { createPdfLibrary } from "./createPdfLibrary.ts";
import workerScript from "./worker.ts?script";

// A script of its own, so that those who never open a PDF don't pay for it.
window.lumestraPdfLibrary = createPdfLibrary(workerScript, fetchBinaryResource);
