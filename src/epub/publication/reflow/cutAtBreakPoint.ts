import { childIndexOf } from "../../../core/dom/childIndexOf.ts";
import {
	createFragment,
	insertNode,
	isElement,
	isHtmlElement,
	isText,
	parentOf,
	setAttribute,
	styleOf,
} from "../../../core/dom/documentMembers.ts";
import type { BreakPoint } from "./breaks/BreakPoint.ts";
import { findJustifiedBlock } from "./breaks/findJustifiedBlock.ts";
import { completeRest, type Seam } from "./completeRest.ts";
import { readPageCounters } from "./PageCounters.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "./ReflowEngineError.ts";
import { BreakContainerType, type IReflowDocument, type ReflowResult } from "./reflowTypes.ts";

type Cut = Pick<
	ReflowResult,
	"containerType" | "containerPath" | "breakOffset" | "pageContent" | "insertedNodes"
>;

/**
 * Cuts the content in two. Every element that the break goes through gets a copy for the page, with what
 * stands before the break; the element itself keeps the rest.
 */
export function cutAtBreakPoint(
	document: IReflowDocument,
	breakPoint: BreakPoint,
	config: ReflowEngineConfig,
): Cut {
	const { container, offset, rootScope } = breakPoint;
	const counters = readPageCounters(document, breakPoint);
	const justifiedBlock = findJustifiedBlock(breakPoint, config);
	const seams: Seam[] = [];
	const split = (element: Element, index: number) => {
		const elementPiece = breakElement(element, index, config);
		seams.unshift({ piece: elementPiece, rest: element });
		if (element === justifiedBlock && isHtmlElement(elementPiece)) {
			styleOf(elementPiece).setProperty("text-align-last", "justify");
		}
		return elementPiece;
	};
	let piece: Node;
	if (isText(container)) {
		piece = config.getTextFragmenter(container, offset).breakText(container, offset);
	} else if (isElement(container)) {
		piece = split(container, offset);
	} else {
		throw new ReflowEngineError(ReflowEngineErrorType.ILLEGAL_BREAK_POINT_CONTAINER, String(container));
	}
	const containerPath: number[] = [];
	let node: Node = container;
	let parent = parentOf(node);
	while (node !== rootScope.element && isElement(parent)) {
		const index = childIndexOf(node);
		containerPath.unshift(index);
		const parentPiece = split(parent, index);
		insertNode(parentPiece, piece, null);
		piece = parentPiece;
		node = parent;
		parent = parentOf(node);
	}
	counters?.continueInRest();
	const pageContent = createFragment(rootScope.element.ownerDocument);
	pageContent.appendChild(piece);
	return {
		containerType: isText(container) ? BreakContainerType.TEXT : BreakContainerType.ELEMENT,
		containerPath,
		breakOffset: offset,
		pageContent,
		insertedNodes: completeRest(seams),
	};
}

function breakElement(element: Element, offset: number, config: ReflowEngineConfig): Element {
	const piece = config.getElementFragmenter(element, offset).breakElement(element, offset);
	const { fragmentAttributeNameBeforeBreak, fragmentAttributeNameAfterBreak } = config.options;
	if (fragmentAttributeNameAfterBreak) {
		setAttribute(element, fragmentAttributeNameAfterBreak, "");
	}
	if (fragmentAttributeNameBeforeBreak) {
		setAttribute(piece, fragmentAttributeNameBeforeBreak, "");
	}
	return piece;
}
