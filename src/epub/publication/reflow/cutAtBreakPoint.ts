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
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "./ReflowEngineError.ts";
import { BreakContainerType, type ReflowResult } from "./reflowTypes.ts";

type Cut = Pick<ReflowResult, "containerType" | "containerPath" | "breakOffset" | "pageContent">;

/**
 * Cuts the content in two. Every element that the break goes through gets a copy for the page, with what
 * stands before the break; the element itself keeps the rest.
 */
export function cutAtBreakPoint(breakPoint: BreakPoint, config: ReflowEngineConfig): Cut {
	const { container, offset, rootScope } = breakPoint;
	const justifiedBlock = findJustifiedBlock(breakPoint, config);
	const split = (element: Element, index: number) => {
		const elementPiece = breakElement(element, index, config);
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
	const pageContent = createFragment(rootScope.element.ownerDocument);
	pageContent.appendChild(piece);
	return {
		containerType: isText(container) ? BreakContainerType.TEXT : BreakContainerType.ELEMENT,
		containerPath,
		breakOffset: offset,
		pageContent,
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
