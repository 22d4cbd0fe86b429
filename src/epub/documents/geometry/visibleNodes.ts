import { boxOf, isElement, isText, localNameOf } from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { isIosZoomPreventer } from "../../../engine/input/iosZoomPreventer.ts";

export function hasArea({ width, height }: DOMRectReadOnly): boolean {
	return width > 0 && height > 0;
}

/** Whether a reader sees something of the node, line breaks not counting. */
export function isVisibleNode(node: Node): boolean {
	if (isText(node)) {
		return isNonBlankText(node.data);
	}
	return isElement(node) && localNameOf(node) !== "br" && !isIosZoomPreventer(node) && hasArea(boxOf(node));
}
