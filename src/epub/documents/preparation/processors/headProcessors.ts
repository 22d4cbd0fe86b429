/*
 * Cleans up the head of a document and settles its viewport. One processor removes elements from
 * the head unless their kind, `rel` or `name` speaks for them; the other keeps the first viewport
 * it meets, and adds a default one at the end if it met none. Both carry a flag from element to
 * element, so an instance serves one document, walked in order.
 */
import {
	createHtmlElement,
	firstChildOf,
	getAttribute,
	insertNode,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import type { DomMutationRecorder } from "../../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";

/**
 * Anchored at both ends, so that a longer name which merely contains one of these doesn't match.
 */
const harmlessMetaNames =
	/^(?:viewport|author|creator|description|generator|googlebot|keywords|publisher|robots|slurp)$/i;
const defaultViewport =
	"width=device-width, initial-scale=1.0, maximum-scale=1.0, minimum-scale=1.0, user-scalable=no";

/** Whether the element only describes the document. */
export function hasHarmlessMetaName(element: Element): boolean {
	// An element without a name is tested as empty text, which never matches.
	return harmlessMetaNames.test(getAttribute(element, "name") ?? "");
}

/** Keeps of the head what the reader understands. */
export class HeadFilterProcessor implements IDocumentProcessor {
	#isInsideHead = false;

	enterElement(element: Element, localName: string, recorder: DomMutationRecorder): void {
		if (localName === "head") {
			// Set on entering the head and cleared on leaving it, so elements in the body are
			// never tested.
			this.#isInsideHead = true;
		} else if (this.#isInsideHead && !isHeadContent(element, localName)) {
			recorder.remove(element);
		}
	}

	leaveElement(_element: Element, localName: string): void {
		if (localName === "head") {
			this.#isInsideHead = false;
		}
	}
}

function isHeadContent(element: Element, localName: string): boolean {
	switch (localName) {
		case "title":
		case "script":
		case "style":
			return true;
		case "link":
			// Matches anywhere in the value, so "alternate stylesheet" stays too.
			return /stylesheet/i.test(getAttribute(element, "rel") ?? "") || hasHarmlessMetaName(element);
		case "meta":
			// Without `http-equiv` any name will do, even an unlisted one. With it, the name has
			// to be on the list.
			return getAttribute(element, "http-equiv") === null || hasHarmlessMetaName(element);
		default:
			return hasHarmlessMetaName(element);
	}
}

/** Leaves a document with exactly one viewport. */
export class ViewportProcessor implements IDocumentProcessor {
	#hasViewport = false;

	enterElement(element: Element, localName: string, recorder: DomMutationRecorder): void {
		if (localName === "meta" && getAttribute(element, "name") === "viewport") {
			if (this.#hasViewport) {
				recorder.remove(element);
			}
			this.#hasViewport = true;
		}
	}

	async finish(document: Document, _recorder: DomMutationRecorder, head: Element): Promise<void> {
		if (!this.#hasViewport) {
			const viewport = createHtmlElement(document, "meta");
			setAttribute(viewport, "name", "viewport");
			setAttribute(viewport, "content", defaultViewport);
			// Goes before whatever the head already holds.
			insertNode(head, viewport, firstChildOf(head));
		}
	}
}
