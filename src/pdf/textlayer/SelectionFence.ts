export const selectionFenceClass = "lumestra-pdf-selection-fence";

const heardTypes = ["pointerdown", "pointerup", "pointercancel", "selectionchange"] as const;

/**
 * Keeps a selection where the pointer is. Each text of the layer has a place of its own, and in the gaps the browser
 * would select up to the end of the page. While the reader selects, this element fills the gaps; in the text's order
 * it lies beside the selection's end.
 */
export class SelectionFence {
	readonly #document: Document;
	readonly #element: HTMLElement;
	/** The end of a selection by touch is dragged without pointer events. */
	#isMouseUp = false;

	constructor(document: Document) {
		this.#document = document;
		this.#element = document.createElement("div");
		this.#element.className = selectionFenceClass;
		for (const type of heardTypes) {
			document.addEventListener(type, this, true);
		}
	}

	handleEvent(event: Event): void {
		if (event.type === "selectionchange") {
			this.#follow(this.#document.getSelection());
			return;
		}
		this.#isMouseUp = (event as PointerEvent).pointerType === "mouse" && event.type !== "pointerdown";
		// A press in a gap ends the selection, but not on this element. Browsers tell nothing more of a finger whose
		// element was removed, so it is only hidden.
		this.#element.hidden = true;
	}

	#follow(selection: Selection | null): void {
		if (!selection || selection.isCollapsed || this.#isMouseUp) {
			this.#element.hidden = true;
			return;
		}
		const { focusNode, focusOffset } = selection;
		// In a gap the end lies at this element already.
		const text = focusNode?.nodeType === Node.TEXT_NODE ? focusNode.parentElement : null;
		const { startContainer, startOffset } = selection.getRangeAt(0);
		const isBackwards = startContainer === focusNode && startOffset === focusOffset;
		if (text) {
			text[isBackwards ? "before" : "after"](this.#element);
			this.#element.hidden = false;
		}
	}

	destroy(): void {
		for (const type of heardTypes) {
			this.#document.removeEventListener(type, this, true);
		}
		this.#element.remove();
	}
}
