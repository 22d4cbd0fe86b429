import { VisibleContentRectType } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import { isOnSameLine } from "../../engine/view/isOnSameLine.ts";
import { type Rect, VisibleContentRect, VisibleContentRects } from "../../engine/view/VisibleContentRects.ts";
import { unite } from "../PdfFragmentSelector.ts";
import type { PagePlaces } from "./PagePlaces.ts";

/** Text boxes come from the platform, so they are never exactly where the file says. */
const tolerancePx = 5;

/** How far a text may stick out of the line it belongs to, as a part of the higher box's height. */
const lineTolerance = 0.3;

/**
 * Finds the text in parts of the page, one rectangle for each line. `targets` are in the pixels of the frame that
 * holds the text; the rectangles found are in those of the reader page.
 */
export function findVisibleRects(
	location: IContentLocation,
	targets: readonly Rect[],
	frame: HTMLIFrameElement,
	places: PagePlaces,
): VisibleContentRects {
	const root = frame.contentDocument?.documentElement;
	if (!root) {
		return new VisibleContentRects(null, location, []);
	}
	const rootRect = root.getBoundingClientRect();
	const frameRect = frame.getBoundingClientRect();
	const scale = Math.min(frameRect.width / rootRect.width, frameRect.height / rootRect.height);
	const toReaderPage = ({ x, y, width, height }: Rect): Rect => ({
		x: x * scale + frameRect.left,
		y: y * scale + frameRect.top,
		width: width * scale,
		height: height * scale,
	});
	const texts = measureTexts(root);
	const lines = targets.flatMap((target) => {
		const boxes = texts.flatMap(
			(box) => (target.width === 0 ? touchPoint(box, target) : clipToTarget(box, target)) ?? [],
		);
		return target.width === 0 ? boxes : joinLines(boxes);
	});
	const rects = lines.map((line) => {
		const inPage = { ...line, x: line.x - rootRect.left, y: line.y - rootRect.top };
		const lineLocation = places.createContentLocation(inPage);
		return new VisibleContentRect(
			toReaderPage(line),
			() => lineLocation,
			undefined,
			VisibleContentRectType.LINE_BOX,
		);
	});
	const bounds = rects.length > 0 ? toReaderPage(targets.reduce(unite)) : null;
	return new VisibleContentRects(bounds, location, rects);
}

function measureTexts(root: Element): Rect[] {
	const document = root.ownerDocument;
	const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
	const range = document.createRange();
	const boxes: Rect[] = [];
	for (let node = walker.nextNode(); node; node = walker.nextNode()) {
		if (node.nodeValue?.trim()) {
			range.selectNodeContents(node);
			const { x, y, width, height } = range.getBoundingClientRect();
			boxes.push({ x, y, width, height });
		}
	}
	return boxes;
}

/** The part of a text that lies inside the target. */
function clipToTarget(box: Rect, target: Rect): Rect | null {
	const targetRight = target.x + target.width;
	const targetBottom = target.y + target.height;
	const boxRight = box.x + box.width;
	const boxBottom = box.y + box.height;
	const isInside =
		box.y >= target.y - tolerancePx &&
		boxBottom <= targetBottom + tolerancePx &&
		box.x < targetRight &&
		boxRight > target.x;
	if (!isInside) {
		return null;
	}
	if (box.x >= target.x && boxRight <= targetRight) {
		return box;
	}
	const x = Math.max(box.x, target.x);
	const y = Math.max(box.y, target.y);
	return {
		x,
		y,
		width: Math.min(boxRight, targetRight) - x,
		height: Math.min(boxBottom, targetBottom) - y,
	};
}

/** The left edge of a text that a point lies in. */
function touchPoint(box: Rect, target: Rect): Rect | null {
	const isNear =
		box.y + box.height > target.y + tolerancePx &&
		box.x + box.width > target.x &&
		box.y < target.y + target.height + tolerancePx &&
		box.x < target.x + target.width;
	return isNear ? { x: box.x, y: box.y, width: 0, height: box.height } : null;
}

function joinLines(boxes: readonly Rect[]): Rect[] {
	const lines: Rect[] = [];
	for (const box of boxes) {
		const last = lines[lines.length - 1];
		if (last && isOnSameLine(last, box, lineTolerance * Math.max(last.height, box.height))) {
			lines[lines.length - 1] = unite(last, box);
		} else {
			lines.push(box);
		}
	}
	return lines;
}
