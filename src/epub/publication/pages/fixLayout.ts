/*
 * Walks the given elements twice, and hands each one that isn't deferred to layout processors
 * before and after its children. The margin fixer ends its pass over all of them before the
 * overflow and table fixers start, so these meet the margins it leaves behind. Only the overflow
 * fixer decides the answer.
 */
import { childNodesOf, isElement, localNameOf, ownerDocumentOf } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { DomMutationRecorder } from "../../documents/dom/DomMutationRecorder.ts";
import { HorizontalOverflowFixer } from "../../documents/layout/HorizontalOverflowFixer.ts";
import { MarginOverflowFixer } from "../../documents/layout/MarginOverflowFixer.ts";
import { TableLayoutFixer } from "../../documents/layout/TableLayoutFixer.ts";
import type { IDocumentProcessor } from "../../documents/preparation/ContentDocumentTransformer.ts";
import { isDeferred } from "./DeferredContent.ts";

/**
 * Fits what these elements hold into the width of the page. What is deferred has its turn when it is laid out. Answers
 * whether the reader can see that something was made smaller.
 */
export function fixLayout(elements: readonly Element[]): boolean {
	// An empty list gives undefined here and ends in false. The first element's document serves
	// for all, so they must share one.
	const document = elements[0] && ownerDocumentOf(elements[0]);
	if (!document) {
		return false;
	}
	const overflowFixer = new HorizontalOverflowFixer();
	process(document, elements, [new MarginOverflowFixer()]);
	process(document, elements, [overflowFixer, new TableLayoutFixer()]);
	return overflowFixer.isMitigated();
}

function process(
	document: Document,
	elements: readonly Element[],
	processors: readonly IDocumentProcessor[],
): void {
	const recorder = new DomMutationRecorder();
	for (const processor of processors) {
		processor.init?.(document, recorder);
	}
	const callAll = (operation: "enterElement" | "leaveElement", element: Element) => {
		for (const processor of processors) {
			// A processor that throws is logged and the others still get the element. It also
			// still gets the matching leaveElement after a failed enterElement.
			try {
				processor[operation]?.(element, localNameOf(element), recorder, document);
			} catch (error) {
				Logger.logWarning(error);
			}
		}
	};
	const visit = (element: Element) => {
		if (isDeferred(element)) {
			return;
		}
		callAll("enterElement", element);
		// A copy, so that processors can add or remove children without disturbing the loop.
		for (const child of Array.from(childNodesOf(element))) {
			if (isElement(child)) {
				visit(child);
			}
		}
		callAll("leaveElement", element);
	};
	elements.forEach(visit);
}
