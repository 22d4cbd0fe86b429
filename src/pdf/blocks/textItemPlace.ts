import type { PdfTextItem, PdfTextStyle } from "../library/pdfLibraryTypes.ts";
import type { PdfEdges } from "../PdfFragmentSelector.ts";
import { type PageBox, toPosition } from "../page/pageGeometry.ts";

/** Where a text stands on its page, in the coordinates of positions. */
export interface TextItemPlace {
	readonly edges: PdfEdges;
	/** The edge at which the text begins. Rotated pages hold their text turned. */
	readonly startEdge: keyof PdfEdges;
	/** Of a font that is like the text's. */
	readonly fontFamily?: string | undefined;
}

interface Vector {
	x: number;
	y: number;
}

export function getTextItemPlace(
	item: PdfTextItem,
	{ fontFamily, vertical: isVertical }: PdfTextStyle,
	page: PageBox,
): TextItemPlace {
	const [a = 1, b = 0, c = 0, d = 1, x = 0, y = 0] = item.transform;
	const size = Math.hypot(a, b) || 1;
	const right: Vector = { x: a / size, y: b / size };
	const isMirrored = a * d - b * c < 0;
	const up: Vector = isMirrored ? { x: right.y, y: -right.x } : { x: -right.y, y: right.x };
	// Vertical text hangs from the middle of its first character.
	const corners = isVertical
		? [
				{ along: 0, across: -item.width / 2 },
				{ along: item.height, across: item.width / 2 },
			]
		: [
				{ along: 0, across: 0 },
				{ along: item.width, across: item.height },
			];
	const direction = isVertical ? { x: -up.x, y: -up.y } : right;
	const side = isVertical ? right : up;
	const [first = { x, y }, last = { x, y }] = corners.map(({ along, across }) =>
		toPosition(x + direction.x * along + side.x * across, y + direction.y * along + side.y * across, page),
	);
	const left = Math.round(Math.min(first.x, last.x));
	const top = Math.round(Math.min(first.y, last.y));
	const edges = {
		left,
		top,
		right: Math.round(left + Math.abs(last.x - first.x)),
		bottom: Math.round(top + Math.abs(last.y - first.y)),
	};
	const origin = toPosition(0, 0, page);
	const next = toPosition(direction.x, direction.y, page);
	const run = { x: next.x - origin.x, y: next.y - origin.y };
	const startEdge =
		Math.abs(run.x) >= Math.abs(run.y) ? (run.x >= 0 ? "left" : "right") : run.y > 0 ? "top" : "bottom";
	return { edges, fontFamily, startEdge };
}
