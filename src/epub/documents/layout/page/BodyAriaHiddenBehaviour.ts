import {
	activeElementOf,
	ownerDocumentOf,
	removeAttribute,
	setAttribute,
	windowOf,
} from "../../../../core/dom/documentMembers.ts";
import { ContentDocumentFlowMode } from "../../../../core/publication/enumerations.ts";
import type { IRenderer } from "../../../../engine/view/rendererTypes.ts";
import type { IElementBehaviour } from "../../behaviours/ElementBehaviourRegistry.ts";

/** Keeps screen readers on the page that is shown. */
export class BodyAriaHiddenBehaviour implements IElementBehaviour {
	readonly #body: Element;
	readonly #renderer: IRenderer;

	constructor(body: Element, renderer: IRenderer) {
		this.#body = body;
		this.#renderer = renderer;
	}

	attach(): void {
		// In one long scroll the next document is reached by reading on.
		if (this.#renderer.getSupportedFlowModes().includes(ContentDocumentFlowMode.SCROLLED_CONTINUOUS)) {
			this.show();
		}
	}

	show(): void {
		removeAttribute(this.#body, "aria-hidden");
	}

	hide(): void {
		setAttribute(this.#body, "aria-hidden", "true");
		const document = ownerDocumentOf(this.#body);
		const focused = document && activeElementOf(document);
		(focused as HTMLElement | null)?.blur();
		const frame = document && windowOf(document)?.frameElement;
		if (frame && activeElementOf(frame.ownerDocument) === frame) {
			// The frame keeps it otherwise, and Tab would go on through the links in there.
			windowOf(frame.ownerDocument)?.focus();
		}
	}
}
