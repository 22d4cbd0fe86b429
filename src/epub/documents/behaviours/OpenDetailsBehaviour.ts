import { ownerDocumentOf } from "../../../core/dom/documentMembers.ts";
import { toElement } from "./DocumentEngineEvents.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** Keeps what is laid out open from being folded up: a tap there turns the page as it does elsewhere. */
export class OpenDetailsBehaviour implements IElementBehaviour {
	readonly #document: Document | null;

	constructor(root: Element) {
		this.#document = ownerDocumentOf(root);
	}

	/** Behind all other listeners, to which the click is one like any other. */
	attach(): void {
		this.#document?.addEventListener("click", keepOpen);
	}

	detach(): void {
		this.#document?.removeEventListener("click", keepOpen);
	}
}

function keepOpen(event: Event): void {
	if (toElement(event.target)?.closest("summary")) {
		event.preventDefault();
	}
}
