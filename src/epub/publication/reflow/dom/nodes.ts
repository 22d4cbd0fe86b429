import {
	attributesOf,
	boxOf,
	isElement,
	isText,
	localNameOf,
	nodeNameOf,
	scrollHeightOf,
	scrollWidthOf,
} from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf } from "../../../documents/layout/elementStyles.ts";
import type { NodeAttribute, NodeDescription } from "../reflowTypes.ts";

const elementsWithoutInk: ReadonlySet<string> = new Set(["br", "col", "colgroup"]);

export function hasInk(text: Text): boolean {
	return /\S/.test(text.data);
}

/** Whether a reader sees something of the node. */
export function isVisible(node: Node): boolean {
	if (isElement(node)) {
		return !elementsWithoutInk.has(localNameOf(node).toLowerCase()) && isBoxVisible(node, boxOf(node));
	}
	return isText(node) && hasInk(node);
}

/** A block of no width or height still shows floats and text that stick out of it. */
export function isBoxVisible(element: Element, box: { width: number; height: number }): boolean {
	if (box.width > 0 && box.height > 0) {
		return true;
	}
	return (
		scrollWidthOf(element) > 0 &&
		scrollHeightOf(element) > 0 &&
		computedStyleOf(element).overflowY === "visible"
	);
}

export function copyAttributes(element: Element): NodeAttribute[] {
	return Array.from(attributesOf(element), ({ name, value }) => ({ name, value }));
}

export function describeNode(node: Node): NodeDescription {
	return { nodeName: nodeNameOf(node), attributes: isElement(node) ? copyAttributes(node) : null };
}
