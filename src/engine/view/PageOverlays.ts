import { applyStyles } from "../support/elementUtilities.ts";
import type { ElementStyle } from "./renderableTypes.ts";

export const fillingStyle = { position: "absolute", width: "100%", height: "100%", left: "0", top: "0" };

/** Elements that others lay over a page. They follow it from one container to the next. */
export class PageOverlays {
	readonly #elements = new Set<HTMLElement>();
	#container: HTMLElement | null = null;

	create(document: Document, style: ElementStyle): HTMLElement {
		const element = document.createElement("div");
		element.setAttribute("role", "presentation");
		applyStyles(element, { ...style, ...fillingStyle });
		this.#elements.add(element);
		this.#container?.append(element);
		return element;
	}

	destroyElement(element: HTMLElement): void {
		if (this.#elements.delete(element)) {
			element.remove();
		}
	}

	/** Lays them over what the container holds by now. */
	attach(container: HTMLElement): void {
		this.#container = container;
		container.append(...this.#elements);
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
}
