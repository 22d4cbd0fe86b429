import { attributesOf, dropAttribute } from "../../../../core/dom/documentMembers.ts";
import type { DomMutationRecorder } from "../../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";
import { svgAttributes, svgElements } from "../safety/elementWhitelist.ts";

const capital = /[A-Z]/;

/**
 * Pictures are read as XML and written as HTML, which makes a script of "SCRIPT". Such names mean nothing in a picture,
 * so they go before anybody looks for the others.
 */
export class CapitalNameStripper implements IDocumentProcessor {
	enterElement(element: Element, localName: string, recorder: DomMutationRecorder): void {
		if (capital.test(localName) && !svgElements.has(localName) && localName !== "foreignObject") {
			recorder.remove(element);
			return;
		}
		for (const attribute of Array.from(attributesOf(element))) {
			if (capital.test(attribute.name) && !svgAttributes.has(attribute.name)) {
				dropAttribute(element, attribute);
			}
		}
	}
}
