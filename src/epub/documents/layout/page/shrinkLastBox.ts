import {
	boxOf,
	childElementsOf,
	clientHeightOf,
	firstChildOf,
	isHtmlElement,
	offsetHeightOf,
	ownerDocumentOf,
	scrollHeightOf,
} from "../../../../core/dom/documentMembers.ts";
import { contentRootOf } from "../../dom/domPositions.ts";
import { tolerance, tryImportant, viewOf } from "../elementStyles.ts";
import { fixMediaSizes } from "../pictures/fixMediaSizes.ts";
import { measureEmptyEnd } from "./measureEmptyEnd.ts";

/** How far the document reaches below its frame. The empty space at its end doesn't count. */
export function measureOverhang(root: HTMLElement): number {
	const document = ownerDocumentOf(root);
	const contentRoot = document && contentRootOf(document);
	const emptyEnd = contentRoot ? measureEmptyEnd(root, contentRoot) : 0;
	return root.scrollHeight - emptyEnd - viewOf(root).innerHeight;
}

/** A title may stand in a box as high as a page that follows a text. Answers whether the box had as much room to give. */
export function shrinkLastBox(root: HTMLElement, surplus: number, smallestBox = 0): boolean {
	const document = ownerDocumentOf(root);
	const boxes = document ? findLastBoxes(contentRootOf(document), viewOf(root).innerHeight, smallestBox) : [];
	const heights = boxes.map(offsetHeightOf);
	const restores = boxes.map((box, index) =>
		tryImportant(box, {
			"box-sizing": "border-box",
			height: `${(heights[index] ?? 0) - surplus}px`,
			"min-height": "0",
		}),
	);
	const hasRoom =
		measureOverhang(root) <= tolerance &&
		boxes.every((box) => scrollHeightOf(box) - tolerance <= clientHeightOf(box));
	if (!hasRoom) {
		for (const restore of restores) {
			restore();
		}
	} else if (boxes[0]) {
		// Some have their height from the box.
		fixMediaSizes(boxes[0]);
	}
	return hasRoom;
}

/** Those that stick out, from the outside in. What is empty, such as a picture, has no room inside. */
function findLastBoxes(contentRoot: Element | null, pageBottom: number, smallestBox: number): HTMLElement[] {
	const boxes: HTMLElement[] = [];
	for (let box = contentRoot && lastElementOf(contentRoot); box; box = lastElementOf(box)) {
		const { bottom, height } = boxOf(box);
		if (!isHtmlElement(box) || !firstChildOf(box) || bottom <= pageBottom || height < smallestBox) {
			break;
		}
		boxes.push(box);
	}
	return boxes;
}

function lastElementOf(parent: Element): Element | null {
	const children = childElementsOf(parent);
	return children[children.length - 1] ?? null;
}
