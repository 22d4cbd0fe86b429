import { clamp } from "../../core/util/clamp.ts";
import { type Drag, withoutSlack } from "../../engine/input/DragMeter.ts";
import type { Side } from "../paged/slotRing.ts";

export interface OpenBook {
	/** Client position of its left edge. */
	left: number;
	width: number;
	/** Distance of the eye, in widths of the book. */
	perspectiveFactor: number;
}

/** The leaf's edge meets the finger when that has gone so far, in widths of the book. It may begin anywhere. */
const catchUpWay = 0.15;

/** How far the leaf on this side has turned, from 0 to 1, when the reader sees its edge under his finger. */
export function getLeafProgress(
	drag: Drag,
	side: Side,
	{ left, width, perspectiveFactor }: OpenBook,
): number {
	const middle = left + width / 2;
	const finger = (drag.startX + drag.x - middle) / (width / 2);
	// In widths of a page from the spine, positive where the leaf lies.
	const edge = clamp(finger * side, -1, 1);
	// The nearer to the eye, the larger: edge = cos(angle) / (1 - sin(angle) / distance of the eye).
	const depth = edge / (2 * perspectiveFactor);
	const angle = Math.atan(depth) + Math.acos(edge / Math.hypot(1, depth));
	const caughtUp = Math.abs(withoutSlack(drag.x, drag.slack)) / (catchUpWay * width);
	return (Math.min(1, caughtUp) * angle) / Math.PI;
}
