/*
 * Builds small EPUB books for the browser tests and opens them in an engine of their own. Text for
 * the chapters becomes the parts of a book, these become a publication, and the engine turns that
 * into a reader publication. From there a test can show the book in a view, or get just the
 * context that such a view hands to its documents. Callers have to destroy the engine when they
 * are done.
 */
import { vi } from "vitest";
import { EpubOcfResourceProvider } from "../../../src/containers/epub/EpubOcfResourceProvider.ts";
import type { EpubPublication } from "../../../src/containers/epub/EpubPublication.ts";
import { ReadingSystemEngine } from "../../../src/engine/ReadingSystemEngine.ts";
import type { PartialReaderViewOptions } from "../../../src/engine/view/readerViewOptions.ts";
import type { IRenderableDocumentContext } from "../../../src/engine/view/renderableTypes.ts";
import type { IRenderer } from "../../../src/engine/view/rendererTypes.ts";
import { EpubFormatAdapter } from "../../../src/epub/publication/EpubFormatAdapter.ts";
import { EpubReaderPublication } from "../../../src/epub/publication/EpubReaderPublication.ts";
import { SinglePageSwipeRenderer } from "../../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { type BookParts, createBook } from "../../containers/epub/createBook.ts";

/** A book whose chapters hold these bodies, or are whole documents where they begin like one. */
export function writeBook(chapters: Record<string, string>, parts: BookParts = {}): BookParts {
	const names = Object.keys(chapters);
	const writeItem = (name: string) => {
		const type = name.endsWith(".svg") ? "image/svg+xml" : "application/xhtml+xml";
		return `<item id="${name}" href="${name}" media-type="${type}"/>`;
	};
	// The order of the spreads matters: given manifest items come behind those of the chapters, a
	// given spine replaces the usual one, and a chapter wins over a given file of the same path.
	return {
		...parts,
		manifest: names.map(writeItem).join("") + (parts.manifest ?? ""),
		spine: parts.spine ?? names.map((name) => `<itemref idref="${name}"/>`).join(""),
		files: {
			...parts.files,
			...Object.fromEntries(names.map((name) => [`OEBPS/${name}`, writeDocument(chapters[name] ?? "")])),
		},
	};
}

function writeDocument(text: string): string {
	// Bodies such as "<p>a</p>" are wrapped, while text that starts with an html, svg or XML
	// declaration tag is kept as it is.
	return /^<(?:html|svg|\?xml)/.test(text)
		? text
		: `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>Chapter</title></head><body>${text}</body></html>`;
}

export async function loadPublication(publication: EpubPublication, options?: object) {
	const engine = new ReadingSystemEngine();
	// The adapter has to be there before the publication is loaded, for the engine has no other
	// one added here.
	engine.addFormatAdapter(new EpubFormatAdapter());
	const readerPublication = await engine.loadPublication(publication, options);
	if (!(readerPublication instanceof EpubReaderPublication)) {
		throw new Error("not an EPUB");
	}
	return { engine, readerPublication };
}

export async function openBook(parts: BookParts, options?: object) {
	const { publication, backing } = await createBook(parts);
	return { backing, ...(await loadPublication(publication, options)) };
}

/** Opens an archive. Closing the book closes its container too. */
export async function openArchive(url: string) {
	const container = await EpubOcfResourceProvider.createFromBlob(await (await fetch(url)).blob());
	const publication = container.getDefaultPublication();
	if (!publication) {
		throw new Error("no publication");
	}
	const { engine, readerPublication } = await loadPublication(publication);
	return {
		engine,
		readerPublication,
		// The engine goes first, while the container that its publication reads from still exists.
		close() {
			engine.destroy();
			container.destroy();
		},
	};
}

/** Shows all chapters in a view of 400 by 600 pixels. */
export function openView(
	{ engine, readerPublication }: { engine: ReadingSystemEngine; readerPublication: EpubReaderPublication },
	renderer: IRenderer,
	options: PartialReaderViewOptions = {},
) {
	const element = document.createElement("div");
	element.style.cssText = "width: 400px; height: 600px";
	document.body.append(element);
	// Turns don't wait for a transition by default, but the options come last and may change that.
	const view = engine.createReaderView({ rendererTransitionTimeoutMs: 0, ...options });
	view.setReaderDocuments(readerPublication.getSpine());
	view.renderTo(element);
	view.addRenderer(renderer);
	return {
		element,
		view,
		// Ends the whole engine, not only this view, so the book can't be used afterwards.
		close() {
			engine.destroy();
			element.remove();
		},
	};
}

/** What a paged view of 400 by 600 pixels tells the documents that it shows. The view itself is gone again. */
export async function createPageContext(
	book: Awaited<ReturnType<typeof loadPublication>>,
): Promise<IRenderableDocumentContext> {
	const [readerDocument] = book.readerPublication.getSpine();
	// The spy still calls the real method. It only records the context that the view passes on its
	// first call.
	const createIterator = readerDocument && vi.spyOn(readerDocument, "createRenderableDocumentPageIterator");
	const { element, view } = openView(book, new SinglePageSwipeRenderer());
	await view.goToStart();
	const context = createIterator?.mock.calls[0]?.[0];
	createIterator?.mockRestore();
	// Only the view is destroyed, so the book stays open for the caller.
	book.engine.destroyReaderView(view);
	element.remove();
	if (!context) {
		throw new Error("the first document is not cut into pages");
	}
	// The copy gets a cancel state of its own, which the end of the view can't touch. Its promise
	// never settles, so code sees a cancellation only by asking isCanceled.
	let isCanceled = false;
	return {
		...context,
		cancel: () => {
			isCanceled = true;
		},
		isCanceled: () => isCanceled,
		whenCanceled: new Promise(() => {}),
	};
}
