import {
	childNodesOf,
	isElement,
	localNameOf,
	ownerDocumentOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import { capEndSpace, capSideSpace } from "./capSideSpace.ts";
import { fixMediaSizes } from "./fixMediaSizes.ts";
import { fixNarrowFloats } from "./fixNarrowFloats.ts";
import { fixNegativeMargins } from "./fixNegativeMargins.ts";
import { HorizontalOverflowFixer } from "./HorizontalOverflowFixer.ts";
import { MarginOverflowFixer } from "./MarginOverflowFixer.ts";
import { TableLayoutFixer } from "./TableLayoutFixer.ts";

/** For documents that are cut into pages afterwards. */
export interface CutPreparation {
	/** Whether the element has its turn later. */
	isDeferred(element: Element): boolean;
}

/**
 * Fits a document that flows into the width of its frame, once its pictures have their sizes. Answers whether the
 * reader can see that something was made smaller.
 */
export function fitDocumentIntoWidth(
	document: Document,
	negativeMarginSelectors: readonly string[],
	cut?: CutPreparation,
): boolean {
	const root = rootOf(document);
	capSideSpace(document);
	if (cut) {
		capEndSpace(document);
	}
	fixNegativeMargins(document, negativeMarginSelectors);
	return fitIntoWidth(root ? [root] : [], cut);
}

/** The same for elements that came into such a document later. */
export function fitIntoWidth(elements: readonly Element[], cut?: CutPreparation): boolean {
	const overflowFixer = new HorizontalOverflowFixer();
	// Each step needs what the one before it mended.
	elements.forEach(fixMediaSizes);
	elements.forEach(fixNarrowFloats);
	process(elements, [new MarginOverflowFixer()], cut);
	process(elements, cut ? [overflowFixer, new TableLayoutFixer()] : [overflowFixer], cut);
	return overflowFixer.isMitigated();
}

function process(
	elements: readonly Element[],
	processors: readonly IDocumentProcessor[],
	cut: CutPreparation | undefined,
): void {
	const document = elements[0] && ownerDocumentOf(elements[0]);
	if (!document) {
		return;
	}
	const recorder = new DomMutationRecorder();
	for (const processor of processors) {
		processor.init?.(document, recorder);
	}
	const callAll = (operation: "enterElement" | "leaveElement", element: Element) => {
		for (const processor of processors) {
			try {
				processor[operation]?.(element, localNameOf(element), recorder, document);
			} catch (error) {
				Logger.logWarning(error);
			}
		}
	};
	const visit = (element: Element) => {
		if (cut?.isDeferred(element)) {
			return;
		}
		callAll("enterElement", element);
		for (const child of Array.from(childNodesOf(element))) {
			if (isElement(child)) {
				visit(child);
			}
		}
		callAll("leaveElement", element);
	};
	elements.forEach(visit);
}
