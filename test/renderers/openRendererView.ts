/*
 * Sets up a real engine and view over a fake publication, so that a renderer can be tested with
 * pointer events like those of a reader. A test presses and moves with press, ends the gesture
 * with lift and reads the result from shown. It has to call close at the end, which destroys the
 * engine before the element goes.
 */
import { PageProgressionDirection } from "../../src/core/publication/enumerations.ts";
import { ReadingSystemEngine } from "../../src/engine/ReadingSystemEngine.ts";
import type { IRenderer } from "../../src/engine/view/rendererTypes.ts";
import type { FakeReaderDocumentOptions } from "../support/FakeReaderDocument.ts";
import { FakeReaderPublication } from "../support/FakeReaderPublication.ts";

/**
 * A number in documents stands for a document with that many pages.
 */
export interface RendererViewParts {
	direction?: "LTR" | "RTL";
	documents?: readonly (number | FakeReaderDocumentOptions)[];
}

/** A view of 600 by 400 pixels over a fake book, shown by one renderer. */
export function openRendererView(renderer: IRenderer, parts: RendererViewParts = {}) {
	const engine = new ReadingSystemEngine();
	const publication = new FakeReaderPublication(parts.documents ?? [5, 4], {
		direction: parts.direction ?? PageProgressionDirection.LTR,
		engine,
	});
	const view = engine.createReaderView({
		gestureOptions: { swipeNavigation: { pointerTypes: { mouse: true } } },
		rendererTransitionTimeoutMs: 0,
	});
	const element = document.createElement("div");
	element.style.cssText = "position: absolute; left: 0; top: 0; width: 600px; height: 400px";
	document.body.append(element);
	view.setReaderDocuments(publication.documents);
	view.renderTo(element);
	view.addRenderer(renderer);
	// Sends to the first paragraph in the view, from where the event bubbles up. Without a
	// paragraph nothing is sent. The pointer id is the same each time, so that down, move and up
	// belong to one gesture.
	const send = (type: string, pointerType: string, x: number, y: number) =>
		element.querySelector("p")?.dispatchEvent(
			new PointerEvent(type, {
				bubbles: true,
				buttons: type === "pointerup" ? 0 : 1,
				cancelable: true,
				clientX: x,
				clientY: y,
				isPrimary: true,
				pointerId: 1,
				pointerType,
				screenX: x,
				screenY: y,
			}),
		);
	return {
		element,
		publication,
		view,
		close() {
			engine.destroy();
			element.remove();
		},
		/** The pages that the reader sees, such as "0:2". */
		shown: () => view.getVisiblePages().map((page) => String(page.getStartContentLocation())),
		/** Moves a pointer over the view, without lifting it. */
		press(pointerType: string, ...points: readonly (readonly [x: number, y: number])[]) {
			// The first point puts the pointer down and the others move it: three points give one
			// pointerdown and two pointermoves.
			for (const [index, [x, y]] of points.entries()) {
				send(index === 0 ? "pointerdown" : "pointermove", pointerType, x, y);
			}
		},
		lift: (pointerType: string, x: number, y: number) => send("pointerup", pointerType, x, y),
	};
}
