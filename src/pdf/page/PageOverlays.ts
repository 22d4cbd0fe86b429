/*
 * Keeps a set of presentation elements alive while the container of their page comes and goes.
 * Elements created without a container wait in the set, and attaching places them in the order of
 * their creation. Detaching takes them out of the DOM but keeps them in the set.
 */
import type { ElementStyle } from "../../engine/view/renderableTypes.ts";

const placement = { position: "absolute", width: "100%", height: "100%", left: "0", top: "0" };

/** Elements that others lay over a page. They follow it from one container to the next. */
export class PageOverlays {
	readonly #elements = new Set<HTMLElement>();
	#container: HTMLElement | null = null;

	create(document: Document, style: ElementStyle): HTMLElement {
		const element = document.createElement("div");
		for (const [name, value] of Object.entries(style)) {
			// Names that the style declaration doesn't know are skipped.
			if (name in element.style) {
				Object.assign(element.style, { [name]: value });
			}
		}
		element.setAttribute("role", "presentation");
		this.#elements.add(element);
		this.#place(element);
		return element;
	}

	destroyElement(element: HTMLElement): void {
		if (this.#elements.delete(element)) {
			element.remove();
		}
	}

	attach(container: HTMLElement): void {
		this.#container = container;
		for (const element of this.#elements) {
			this.#place(element);
		}
	}

	detach(): void {
		this.#container = null;
		for (const element of this.#elements) {
			element.remove();
		}
	}

	destroy(): void {
		this.detach();
		this.#elements.clear();
	}

	#place(element: HTMLElement): void {
		if (this.#container) {
			// Assigned after the caller's style, so it wins over a position or size given there.
			Object.assign(element.style, placement);
			this.#container.append(element);
		}
	}
}
