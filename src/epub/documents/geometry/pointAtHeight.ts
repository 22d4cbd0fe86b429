import { isHtmlElement } from "../../../core/dom/documentMembers.ts";
import type { DomPoint } from "../dom/domPositions.ts";
import { findPointFromBottom, findPointFromTop } from "./contentPositionSearch.ts";
import { getShallowestEnd, getShallowestStart } from "./shallowestPoint.ts";

/**
 * Where a reader's content begins under `y` or, told to choose the location after it, ends over `y`. The shallowest
 * such point lies as high in the tree as it can.
 */
export function findPointAtHeight(
	body: Element,
	y: number,
	chooseLocationAfterElement: boolean,
	findShallowest: boolean,
): DomPoint {
	const point = chooseLocationAfterElement ? findPointFromBottom(body, y) : findPointFromTop(body, y);
	if (!findShallowest || !isHtmlElement(body)) {
		return point;
	}
	return chooseLocationAfterElement ? getShallowestEnd(point, body) : getShallowestStart(point, body);
}
