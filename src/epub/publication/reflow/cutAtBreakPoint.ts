import { childIndexOf } from "../../../core/dom/childIndexOf.ts";
import {
	childNodesOf,
	containsNode,
	createFragment,
	firstChildOf,
	hasAttribute,
	insertNode,
	isElement,
	isHtmlElement,
	isText,
	localNameOf,
	nextElementSiblingOf,
	nextSiblingOf,
	parentOf,
	previousElementSiblingOf,
	setAttribute,
	styleOf,
} from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { computedStyleOf, setImportant } from "../../documents/layout/elementStyles.ts";
import type { BreakPoint } from "./breaks/BreakPoint.ts";
import { findJustifiedBlock } from "./breaks/findJustifiedBlock.ts";
import { isPageNumber } from "./breaks/placement.ts";
import { completeRest, type Seam } from "./completeRest.ts";
import { isHiddenOutside } from "./dom/visibility.ts";
import { markSiblings, watchFirstOfPage } from "./markSiblings.ts";
import { readPageCounters } from "./PageCounters.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "./ReflowEngineError.ts";
import { BreakContainerType, type IReflowDocument, type ReflowResult } from "./reflowTypes.ts";
import { RangeScope } from "./scopes/RangeScope.ts";

/** Mark the pieces of what is the first or the last child in the chapter. Styles ask for them. */
const firstChildAttribute = "data-lumestra-first-child";
const lastChildAttribute = "data-lumestra-last-child";
/** Marks a block whose lines go on. The property keeps the indent that it had, for blocks inside. */
const continuedAttribute = "data-lumestra-continued";
const indentProperty = "--lumestra-indent";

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
	const { container, rootScope } = breakPoint;
	const offset = findAnchorsBefore(breakPoint);
	const counters = readPageCounters(document, breakPoint);
	const justifiedBlock = findJustifiedBlock(breakPoint, config);
	const nextElement = findNextElement(breakPoint);
	const mendIndents = watchIndents(breakPoint, nextElement);
	const cutElements = breakPoint.getFragmentedNodes().filter(isElement);
	const placesOfPictures = new Map(cutElements.map((element) => [element, findPictureBehind(element)]));
	markSiblings(cutElements, document.getSiblingSelectors());
	const firstOfPage = [...cutElements.slice(1), ...(nextElement ? [nextElement] : [])];
	const readFirstOfPage = watchFirstOfPage(firstOfPage, document.getSiblingSelectors());
	const seams: Seam[] = [];
	const split = (element: Element, index: number) => {
		const elementPiece = breakElement(element, index, config);
		seams.unshift({ piece: elementPiece, rest: element });
		if (element === justifiedBlock && isHtmlElement(elementPiece)) {
			styleOf(elementPiece).setProperty("text-align-last", "justify");
		}
		const place = placesOfPictures.get(element);
		const other = place === "top" ? element : elementPiece;
		if (place && isHtmlElement(other)) {
			setImportant(other, { "background-image": "none" });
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
	const markFirstOfPage = readFirstOfPage();
	mendIndents();
	markFirstOfPage();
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

/**
 * Empty anchors and titles for screen readers name what follows them: they go with it to the next page, or a table of
 * contents would lead to the page before. The offset of the first of them, else that of the break.
 */
function findAnchorsBefore({ container, offset }: BreakPoint): number {
	const children = isElement(container) ? childNodesOf(container) : null;
	let first = offset;
	for (let index = offset - 1; index >= 0; index--) {
		const node = children?.[index];
		if (isElement(node) && (isEmptyAnchor(node) || isHiddenOutside(node, computedStyleOf(node)))) {
			first = index;
		} else if (!isText(node) || isNonBlankText(node.data)) {
			return first;
		}
	}
	// Nothing else stands before the break: the page would be empty.
	return offset;
}

function isEmptyAnchor(element: Element): boolean {
	return !firstChildOf(element) && (localNameOf(element) === "a" || isPageNumber(element));
}

/**
 * Many books indent only what follows another paragraph, and the first one of a page follows none any more. Lines that go
 * on have no indent. Answers what has to be done after the cut.
 */
function watchIndents(breakPoint: BreakPoint, nextElement: HTMLElement | null): () => void {
	const continued = findContinuedBlock(breakPoint);
	const next = continued ? null : nextElement;
	const watched = continued ?? next;
	const indent = watched ? computedStyleOf(watched).textIndent : "0px";
	return () => {
		// Without the heading before it, `h1 + p` finds it no more.
		if (continued && (indent !== "0px" || computedStyleOf(continued).textIndent !== "0px")) {
			setAttribute(continued, continuedAttribute, "");
			setImportant(continued, { "text-indent": "0", [indentProperty]: indent });
		} else if (next && computedStyleOf(next).textIndent !== indent) {
			styleOf(next).setProperty("text-indent", indent);
		}
	};
}

/** Where a picture behind the text stands, if it belongs to one end of the element. Others are behind both pieces. */
function findPictureBehind(element: Element): "top" | "bottom" | null {
	const { backgroundAttachment, backgroundImage, backgroundPositionY, backgroundRepeat, backgroundSize } =
		computedStyleOf(element);
	// One that has its size from the page is its paper.
	const isPaper =
		backgroundAttachment === "fixed" || (localNameOf(element) === "body" && backgroundSize !== "auto");
	const isPlaced =
		!isPaper && /^url/.test(backgroundImage) && /^(?:no-repeat|repeat-x)$/.test(backgroundRepeat);
	// A height in percent, or one that covers the element, grows with it.
	if (!isPlaced || /cover| .*%/.test(backgroundSize) || backgroundPositionY === "50%") {
		return null;
	}
	return backgroundPositionY.includes("100%") ? "bottom" : "top";
}

/** Whose lines come first on the next page, but not in the chapter. */
function findContinuedBlock(breakPoint: BreakPoint): HTMLElement | null {
	if (!breakPoint.isValid()) {
		return null;
	}
	const scope = breakPoint.getDeepestWidow()?.scope;
	const block = scope instanceof RangeScope ? scope.parent.element : null;
	const orphan = breakPoint.getDeepestOrphan();
	return block && orphan && containsNode(block, orphan.node) ? block : null;
}

function findNextElement({ container, offset }: BreakPoint): HTMLElement | null {
	let next = isElement(container) ? (childNodesOf(container)[offset] ?? null) : null;
	while (next && !isElement(next)) {
		next = nextSiblingOf(next);
	}
	return isHtmlElement(next) ? next : null;
}

function breakElement(element: Element, offset: number, config: ReflowEngineConfig): Element {
	const piece = config.getElementFragmenter(element, offset).breakElement(element, offset);
	const { fragmentAttributeNameBeforeBreak, fragmentAttributeNameAfterBreak } = config.options;
	const parent = parentOf(element);
	if (fragmentAttributeNameAfterBreak) {
		// What is left of a parent begins with another child than the parent did.
		const isParentWhole = isElement(parent) && !hasAttribute(parent, fragmentAttributeNameAfterBreak);
		if (isParentWhole && !previousElementSiblingOf(element)) {
			setAttribute(element, firstChildAttribute, "");
		}
		setAttribute(element, fragmentAttributeNameAfterBreak, "");
	}
	if (fragmentAttributeNameBeforeBreak) {
		if (!nextElementSiblingOf(element)) {
			setAttribute(piece, lastChildAttribute, "");
		}
		setAttribute(piece, fragmentAttributeNameBeforeBreak, "");
	}
	return piece;
}
