import {
	createHtmlElement,
	getAttribute,
	insertNode,
	parentOf,
	removeNode,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** One frame: animations that were off for so long begin anew. */
const resetMs = 16;

/** Runs the animations and transitions of a style attribute while the page is shown. */
export class InlineAnimationBehaviour implements IElementBehaviour {
	readonly #element: Element;
	readonly #pausedStyle: string;

	constructor(element: Element) {
		this.#element = element;
		this.#pausedStyle = getAttribute(element, "style") ?? "";
	}

	show(): void {
		const animatedStyle =
			getAttribute(this.#element, "data-lumestra-css-animation-original") || this.#pausedStyle;
		const transition = getAttribute(this.#element, "data-lumestra-css-transition");
		setAttribute(this.#element, "style", transition ? `${animatedStyle};${transition}` : animatedStyle);
	}

	hide(): void {
		setAttribute(this.#element, "style", this.#pausedStyle);
	}
}

/** Takes the stylesheet that pauses all animations out while the page is shown, and lets them begin anew. */
export class PauseAnimationStylesheetBehaviour implements IElementBehaviour {
	readonly #pauseElement: Element;
	readonly #parent: Node | null;
	readonly #resetElement: Element;
	#timer: number | null = null;

	constructor(pauseElement: Element) {
		this.#pauseElement = pauseElement;
		this.#parent = parentOf(pauseElement);
		this.#resetElement = createHtmlElement(pauseElement.ownerDocument, "style");
		this.#resetElement.textContent = "* { animation: none !important; -webkit-animation: none !important; }";
	}

	attach(): void {
		this.#restartAnimations();
	}

	show(): void {
		removeNode(this.#pauseElement);
	}

	hide(): void {
		if (this.#parent) {
			insertNode(this.#parent, this.#pauseElement, null);
		}
		this.#restartAnimations();
	}

	detach(): void {
		this.#cancelTimer();
	}

	#restartAnimations(): void {
		this.#cancelTimer();
		if (this.#parent) {
			insertNode(this.#parent, this.#resetElement, null);
		}
		this.#timer = window.setTimeout(() => {
			this.#timer = null;
			removeNode(this.#resetElement);
		}, resetMs);
	}

	#cancelTimer(): void {
		if (this.#timer !== null) {
			window.clearTimeout(this.#timer);
			this.#timer = null;
		}
	}
}

/** Has transitions only while the page is shown: in a hidden one they would be over before anybody sees them. */
export class TransitionStylesheetBehaviour implements IElementBehaviour {
	readonly #head: Element;
	/** No link: each page turn would leave an object URL behind, since pages share their chapter's resources. */
	readonly #style: Element;

	constructor(head: Element, stylesheet: string) {
		this.#head = head;
		this.#style = createHtmlElement(head.ownerDocument, "style");
		this.#style.textContent = stylesheet;
	}

	show(): void {
		insertNode(this.#head, this.#style, null);
	}

	hide(): void {
		removeNode(this.#style);
	}
}
