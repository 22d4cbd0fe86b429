/*
 * Builds an engine, a fake book and a view, and joins them in the order documents, element,
 * renderer. The caller navigates, reads the results through the returned helpers and calls close()
 * at the end, which destroys the engine and takes the element out of the page.
 */
import type { EngineEventType } from "../../../src/engine/events/EngineEvent.ts";
import { ReadingSystemEngine } from "../../../src/engine/ReadingSystemEngine.ts";
import type { PartialReaderViewOptions } from "../../../src/engine/view/readerViewOptions.ts";
import type { FakeReaderDocumentOptions } from "../../support/FakeReaderDocument.ts";
import {
	FakeReaderPublication,
	type FakeReaderPublicationOptions,
} from "../../support/FakeReaderPublication.ts";
import { FakeRenderer, type FakeRendererOptions } from "../../support/FakeRenderer.ts";

export interface ViewParts {
	documents?: readonly (number | FakeReaderDocumentOptions)[];
	options?: PartialReaderViewOptions;
	publication?: FakeReaderPublicationOptions;
	renderer?: FakeRendererOptions;
}

/** A view of 400 by 600 pixels over a fake book, with one renderer. Nothing is shown until it navigates. */
export function openView(parts: ViewParts = {}) {
	const engine = new ReadingSystemEngine();
	// Without other wishes the book has two documents, of 3 and 2 pages. Fields of
	// parts.publication come last and win over the engine given here.
	const publication = new FakeReaderPublication(parts.documents ?? [3, 2], { engine, ...parts.publication });
	const renderer = new FakeRenderer(parts.renderer);
	// No transition time unless a test asks for one, so that old pages don't linger.
	const view = engine.createReaderView({ rendererTransitionTimeoutMs: 0, ...parts.options });
	const element = document.createElement("div");
	element.style.cssText = "width: 400px; height: 600px";
	document.body.append(element);
	view.setReaderDocuments(publication.documents);
	view.renderTo(element);
	view.addRenderer(renderer);
	// One array for the life of the view: record() adds to it, and callers that took it out of the
	// result see later events too.
	const events: string[] = [];
	return {
		element,
		engine,
		events,
		publication,
		renderer,
		view,
		close() {
			engine.destroy();
			element.remove();
		},
		/** Lists the events of these types from now on. */
		record(...types: EngineEventType[]) {
			for (const type of types) {
				view.addEngineEventListener(type, () => events.push(type));
			}
		},
		/** The pages that the reader sees, such as "0:2". */
		shown: () => view.getVisiblePages().map((page) => String(page.getStartContentLocation())),
	};
}

export type OpenView = ReturnType<typeof openView>;
