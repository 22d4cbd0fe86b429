/*
 * Turns every `mfenced` that has a parent into an `mrow` with its brackets and separators as `mo`
 * elements. The work is done on leaving, so fences inside are rows already and count as one child
 * each. Attributes are read and operators inserted first; then the children move to the row.
 */
import {
	attributesOf,
	childNodesOf,
	createText,
	firstChildOf,
	getAttribute,
	insertNode,
	isElement,
	parentOf,
	removeNode,
	setAttribute,
	setAttributeNS,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "./ContentDocumentTransformer.ts";

const fenceAttributes = new Set(["open", "close", "separators"]);

/** Writes out what `mfenced` stands for: most browsers no longer draw its brackets, and "f(x)" would read "fx". */
export class MathFenceProcessor implements IDocumentProcessor {
	leaveElement(element: Element, localName: string, recorder: DomMutationRecorder, document: Document): void {
		if (localName !== "mfenced") {
			return;
		}
		// No attribute means commas, an empty one no separators. The last one repeats: ";,"
		// between a, b, c and d gives a;b,c,d.
		const separators = [...(getAttribute(element, "separators") ?? ",").replace(/\s/g, "")];
		const [, ...others] = Array.from(childNodesOf(element)).filter(isElement);
		for (const [index, child] of others.entries()) {
			const separator = separators[index] ?? separators[separators.length - 1];
			if (separator) {
				recorder.insertBefore(createOperator(document, separator, "separator"), child);
			}
		}
		const open = getAttribute(element, "open") ?? "(";
		if (open) {
			recorder.prepend(createOperator(document, open, "fence"), element);
		}
		const close = getAttribute(element, "close") ?? ")";
		if (close) {
			recorder.append(createOperator(document, close, "fence"), element);
		}
		// The recorder isn't told of this swap: the row takes the fence's place among its
		// siblings, with the same children in the same order.
		renameToRow(element, document);
	}
}

/** Some browsers would draw the brackets once more, or leave room for them. All children keep their places. */
function renameToRow(fenced: Element, document: Document): void {
	const parent = parentOf(fenced);
	if (!parent) {
		return;
	}
	const row = createMathElement(document, "mrow");
	for (const { namespaceURI, name, value } of Array.from(attributesOf(fenced))) {
		if (!fenceAttributes.has(name)) {
			setAttributeNS(row, namespaceURI, name, value);
		}
	}
	// Inserting a child takes it out of the fence, so the first child is the next one until none
	// is left.
	for (let child = firstChildOf(fenced); child; child = firstChildOf(fenced)) {
		insertNode(row, child, null);
	}
	insertNode(parent, row, fenced);
	removeNode(fenced);
}

function createOperator(document: Document, text: string, form: "fence" | "separator"): Element {
	const operator = createMathElement(document, "mo");
	setAttribute(operator, form, "true");
	insertNode(operator, createText(document, text), null);
	return operator;
}

function createMathElement(document: Document, name: string): Element {
	// Called from the prototype, since a named element in an HTML document can hide the document's
	// own method.
	return Document.prototype.createElementNS.call(document, XmlNamespace.MATHML, name);
}
