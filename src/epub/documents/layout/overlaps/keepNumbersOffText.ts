import {
	boxOf,
	childElementCountOf,
	createRange,
	findAll,
	isText,
	ownerDocumentOf,
} from "../../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { nextNode, nodeAfter, previousNode } from "../../geometry/nodeOrder.ts";
import {
	computedStyleOf,
	isPlaced,
	isSeen,
	readPixels,
	type StyleValues,
	setImportant,
	viewOf,
} from "../elementStyles.ts";
import { isNumber } from "./isNumber.ts";
import { inFlow } from "./openBox.ts";

/** What takes more than this part of the page's width is no page number. */
const widestNumber = 0.5;
/** The smallest letters that a number is shrunk to, in pixels. */
const smallestNumber = 8;
const gap = 2;
/** A number that covers text by less than this part of its height covers no letters. Boxes of letters reach into the lines above and below. */
const smallestOverlap = 0.5;
/** How many nodes before and behind a number are looked through for the text beside it. A chapter may hold thousands of numbers. */
const farthestText = 30;

/**
 * Books place the numbers of printed pages in margins that suit a wide page. Where these are narrow or letters are large,
 * a number would lie on the text: it gets smaller, or stands between the words.
 */
export function keepNumbersOffText(root: Element): void {
	const changes = (findAll(root, "a, div, small, span, sup") as HTMLElement[])
		.filter(isPlacedNumber)
		.map((element) => [element, findPlace(element)] as const);
	for (const [element, values] of changes) {
		if (values) {
			setImportant(element, values);
		}
	}
}

function isPlacedNumber(element: HTMLElement): boolean {
	// Narrated books have an element for each word, and its text costs less to read than its style.
	if (childElementCountOf(element) === 0 && !isNumber(element)) {
		return false;
	}
	const style = computedStyleOf(element);
	if (!isPlaced(style)) {
		return false;
	}
	const isNarrow = boxOf(element).width < viewOf(element).innerWidth * widestNumber;
	return isNarrow && isSeen(element, style) && isNumber(element);
}

/** Null where the number lies beside the text. */
function findPlace(element: HTMLElement): StyleValues | null {
	const { bottom, height, left, right, top, width } = boxOf(element);
	const covered = findLinesAround(element).filter(
		(line) =>
			Math.min(bottom, line.bottom) - Math.max(top, line.top) > height * smallestOverlap &&
			left < line.right + gap &&
			right > line.left - gap,
	);
	if (covered.length === 0) {
		// Without a height of its own, it would be cut in half at the top of a page.
		return height === 0 ? { "line-height": "normal" } : null;
	}
	const roomBefore = Math.min(...covered.map((line) => line.left)) - left;
	const roomBehind = right - Math.max(...covered.map((line) => line.right));
	const scale = (Math.max(roomBefore, roomBehind) - gap) / width;
	const { fontSize, transform } = computedStyleOf(element);
	return transform === "none" && readPixels(fontSize) * scale >= smallestNumber
		? {
				transform: `scale(${scale})`,
				"transform-origin": roomBefore > roomBehind ? "left center" : "right center",
			}
		: { ...inFlow, display: "inline", float: "none", margin: "0 0.4em" };
}

/** Those of the texts right before and behind the element. */
function findLinesAround(element: HTMLElement): DOMRect[] {
	const document = ownerDocumentOf(element);
	const before = findText(previousNode(element, document), (node) => previousNode(node, document));
	const behind = findText(nodeAfter(element, document), (node) => nextNode(node, document));
	return [before, behind].flatMap((text) => {
		const range = createRange(document);
		if (text) {
			range.selectNodeContents(text);
		}
		return Array.from(range.getClientRects());
	});
}

function findText(start: Node | null, step: (node: Node) => Node | null): Text | null {
	let node = start;
	for (let distance = 0; node && distance < farthestText; distance++) {
		if (isText(node) && isNonBlankText(node.data)) {
			return node;
		}
		node = step(node);
	}
	return null;
}
