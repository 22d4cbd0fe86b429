/*
 * Takes a generated PDF through the whole chain that a host uses: open the file, load it into an
 * engine, and show its spine in a view with a swipe renderer. The caller gets all the parts and
 * must call close when done.
 */
import { ReadingSystemEngine } from "../../src/engine/ReadingSystemEngine.ts";
import { PdfFormatAdapter } from "../../src/pdf/PdfFormatAdapter.ts";
import type { PdfReaderPublication } from "../../src/pdf/PdfReaderPublication.ts";
import { SinglePageSwipeRenderer } from "../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { createPdf, type PdfParts } from "../support/createPdf.ts";
import { openPdf } from "../support/openPdf.ts";

/** A view over a PDF made for the test, its first page drawn. */
export async function openPdfView(parts: PdfParts, options?: object) {
	const publication = await openPdf(createPdf(parts));
	const engine = new ReadingSystemEngine();
	// The engine needs the adapter before it is asked to load a PDF publication.
	engine.addFormatAdapter(new PdfFormatAdapter());
	const reader = (await engine.loadPublication(publication, options)) as PdfReaderPublication;
	const view = engine.createReaderView({ rendererTransitionTimeoutMs: 0 });
	const element = document.createElement("div");
	element.style.cssText = "position: absolute; left: 0; top: 0; width: 600px; height: 700px";
	// The element is in the page and has its size before the view renders into it, so there is
	// something to measure.
	document.body.append(element);
	view.setReaderDocuments(reader.getSpine());
	view.addRenderer(new SinglePageSwipeRenderer());
	view.renderTo(element);
	return {
		element,
		engine,
		publication,
		reader,
		view,
		close() {
			engine.destroy();
			publication.destroy();
			element.remove();
		},
	};
}
