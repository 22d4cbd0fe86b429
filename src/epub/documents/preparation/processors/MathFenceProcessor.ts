/*
 * Turns each `mfenced` element into an `mrow` whose brackets and separators are real `mo`
 * operators. All happens as the element is left: separators go between the element children, then
 * the brackets go around them, and the renaming comes last, once the attributes have been read.
 */
import {
	childNodesOf,
	createText,
	getAttribute,
	insertNode,
	isElement,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";
import type { DomMutationRecorder } from "../../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";
import { renameElement } from "./renameElement.ts";

const fenceAttributes = new Set(["open", "close", "separators"]);

/** Writes out what `mfenced` stands for: most browsers no longer draw its brackets, and "f(x)" would read "fx". */
export class MathFenceProcessor implements IDocumentProcessor {
	leaveElement(element: Element, localName: string, recorder: DomMutationRecorder, document: Document): void {
		if (localName !== "mfenced") {
			return;
		}
		// Blanks don't count, and spreading keeps characters of two code units whole. An empty
		// attribute gives no separators at all, a missing one a comma.
		const separators = [...(getAttribute(element, "separators") ?? ",").replace(/\s/g, "")];
		const [, ...others] = Array.from(childNodesOf(element)).filter(isElement);
		for (const [index, child] of others.entries()) {
			// The last separator serves for all further gaps: ";," with four children gives
			// a;b,c,d.
			const separator = separators[index] ?? separators[separators.length - 1];
			if (separator) {
				recorder.insertBefore(createOperator(document, separator, "separator"), child);
			}
		}
		// Only a missing attribute means the default; an empty one asks for no bracket.
		const open = getAttribute(element, "open") ?? "(";
		if (open) {
			recorder.prepend(createOperator(document, open, "fence"), element);
		}
		const close = getAttribute(element, "close") ?? ")";
		if (close) {
			recorder.append(createOperator(document, close, "fence"), element);
		}
		// Some browsers would draw the brackets once more, or leave room for them.
		renameElement(element, document, XmlNamespace.MATHML, "mrow", fenceAttributes);
	}
}

function createOperator(document: Document, text: string, form: "fence" | "separator"): Element {
	const operator: Element = Document.prototype.createElementNS.call(document, XmlNamespace.MATHML, "mo");
	setAttribute(operator, form, "true");
	insertNode(operator, createText(document, text), null);
	return operator;
}
