/** Keeps the platform's menu (copy, save, share) away from one element and what it contains. */
export class ContextMenuBlocker {
	readonly #element: Element;

	constructor(element: Element) {
		this.#element = element;
		element.addEventListener("contextmenu", preventDefault, true);
	}

	destroy(): void {
		this.#element.removeEventListener("contextmenu", preventDefault, true);
	}
}

/** Keeps the platform from dragging texts, links and pictures out of one element. */
export class DragStartBlocker {
	readonly #element: Element;

	constructor(element: Element) {
		this.#element = element;
		element.addEventListener("dragstart", preventDefault, true);
	}

	destroy(): void {
		this.#element.removeEventListener("dragstart", preventDefault, true);
	}
}

export function preventDefault(event: Event): void {
	if (event.cancelable) {
		event.preventDefault();
	}
}
