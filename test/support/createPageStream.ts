/*
 * Wires a fake publication, view model and renderer to a real page stream, single or spread, and
 * returns all of them for a test to drive and inspect. The streams it makes share the model and
 * the renderer, so what one does to the model shows in the others.
 */
import { CustomReaderViewContent } from "../../src/engine/view/CustomReaderViewContent.ts";
import { SinglePageStream } from "../../src/engine/view/pages/SinglePageStream.ts";
import { SpreadPageStream } from "../../src/engine/view/pages/SpreadPageStream.ts";
import type { IRenderableDocumentPage } from "../../src/engine/view/renderableTypes.ts";
import type { RendererRuntime } from "../../src/engine/view/rendererTypes.ts";
import type { FakeReaderDocumentOptions } from "./FakeReaderDocument.ts";
import { FakeReaderPublication } from "./FakeReaderPublication.ts";
import { FakeRenderer, type FakeRendererOptions } from "./FakeRenderer.ts";
import { createFakeReaderViewModel, type FakeReaderViewModelParts } from "./fakeReaderViewModel.ts";

export interface PageStreamParts extends FakeReaderViewModelParts {
	renderer?: FakeRendererOptions;
	/** Documents of the publication that the view leaves out at its beginning. */
	skippedDocuments?: number;
	spreads?: "TWO_PAGES" | "MIXED";
}

/** A page stream over a fake book, without a browser. */
export function createPageStream(
	documents: readonly (number | FakeReaderDocumentOptions)[],
	parts: PageStreamParts = {},
) {
	const publication = new FakeReaderPublication(documents);
	// Skipped documents stay in the publication and keep their indexes: with one skipped, the view
	// begins at spine index 1.
	const readerDocuments = publication.documents.slice(parts.skippedDocuments ?? 0);
	// The parts are spread last, so `readerDocuments` given there replace the slice.
	const { model, events } = createFakeReaderViewModel({ readerDocuments, ...parts });
	const renderer = new FakeRenderer(parts.renderer);
	const contents = {
		emptyPage: new CustomReaderViewContent("empty"),
		loadError: new CustomReaderViewContent("error"),
	};
	/** Another one, as after a change of the layout. */
	const createStream = (formerPage: IRenderableDocumentPage | null = null) => {
		const stream = parts.spreads
			? new SpreadPageStream(model, renderer, contents, parts.spreads === "MIXED", formerPage)
			: new SinglePageStream(model, renderer, contents);
		// This runtime only knows its dimensions. They are fractional so that tests meet sizes
		// that are not whole pixels.
		stream.setRuntime({
			getPageContainerDimensions: () => ({ width: 600.4, height: 800.6 }),
		} as unknown as RendererRuntime);
		return stream;
	};
	const stream = createStream();
	return { createStream, documents: publication.documents, events, model, publication, renderer, stream };
}
