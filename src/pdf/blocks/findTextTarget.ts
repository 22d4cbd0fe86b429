import { ContentBlockTargetAnchorPoint } from "../../core/readingsystem/contentBlockEnumerations.ts";
import type { IContentBlockTarget } from "../../engine/contracts/content.ts";
import type { PdfPoint } from "../location/PdfPagePosition.ts";
import type { PdfEdges } from "../PdfFragmentSelector.ts";
import type { PdfTextContentBlock } from "./PdfTextContentBlock.ts";

/**
 * The text at a point of its page, or the first one that doesn't lie above the point. Null below the last text.
 * Takes the blocks in reading order.
 */
export function findTextTarget(
	blocks: readonly PdfTextContentBlock[],
	point: PdfPoint,
): IContentBlockTarget | null {
	const places = blocks.map((block) => ({ block, edges: block.getEdges() }));
	const [touched] = places
		.filter(({ block, edges }) => block.getTextContent() && isInside(point, edges))
		// Texts may overlap a little: the point is where the later one begins.
		.sort((a, b) => b.edges.top - a.edges.top || b.edges.left - a.edges.left);
	let isReached = false;
	const next = places.find(({ block, edges }) => {
		// The end of a line holds no text, but may stand where the next line begins.
		isReached ||= !isBefore(edges, point);
		return isReached && block.getTextContent() !== "";
	});
	const block = (touched ?? next)?.block;
	if (!block) {
		return null;
	}
	const charOffset = touched ? block.getCharOffsetAt(point) : 0;
	return {
		getAnchorPoint: () => ContentBlockTargetAnchorPoint.INTERSECTS_CONTENT_LOCATION,
		getCharLength: () => 0,
		getCharOffset: () => charOffset,
		getContentBlock: () => block,
	};
}

function isInside({ x, y }: PdfPoint, { bottom, left, right, top }: PdfEdges): boolean {
	return left <= x && x <= right && top <= y && y <= bottom;
}

/** Above the point, or to the left of it in the same line. */
function isBefore({ bottom, right, top }: PdfEdges, { x, y }: PdfPoint): boolean {
	return bottom < y || (top <= y && right < x);
}
