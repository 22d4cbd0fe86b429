import type { BreakPoint } from "./breaks/BreakPoint.ts";
import { childIndex } from "./dom/domSteps.ts";
import { isElement, isText } from "./dom/nodes.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "./ReflowEngineError.ts";
import { BreakContainerType, type ReflowResult } from "./reflowTypes.ts";

type Cut = Pick<ReflowResult, "containerType" | "containerPath" | "breakOffset" | "pageContent">;

/**
 * Cuts the content in two. Every element that the break goes through gets a copy for the page, with what
 * stands before the break; the element itself keeps the rest.
 */
export function cutAtBreakPoint(
	{ container, offset, rootScope }: BreakPoint,
	config: ReflowEngineConfig,
): Cut {
	let piece: Node;
	if (isText(container)) {
		piece = config.getTextFragmenter(container, offset).breakText(container, offset);
	} else if (isElement(container)) {
		piece = breakElement(container, offset, config);
	} else {
		throw new ReflowEngineError(ReflowEngineErrorType.ILLEGAL_BREAK_POINT_CONTAINER, String(container));
	}
	const containerPath: number[] = [];
	let node: Node = container;
	while (node !== rootScope.element && isElement(node.parentNode)) {
		const parent: Element = node.parentNode;
		const index = childIndex(node);
		containerPath.unshift(index);
		const parentPiece = breakElement(parent, index, config);
		parentPiece.appendChild(piece);
		piece = parentPiece;
		node = parent;
	}
	const pageContent = rootScope.element.ownerDocument.createDocumentFragment();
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
		element.setAttribute(fragmentAttributeNameAfterBreak, "");
	}
	if (fragmentAttributeNameBeforeBreak) {
		piece.setAttribute(fragmentAttributeNameBeforeBreak, "");
	}
	return piece;
}
