import "./streamIteration.ts";
// The part of the library that reads files. It starts by itself in a worker.
import "pdfjs-dist/legacy/build/pdf.worker.mjs";
