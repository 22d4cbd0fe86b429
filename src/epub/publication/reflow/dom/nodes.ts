/*
 * Copies a node's name and attributes into plain objects, which later changes to the document
 * leave alone; attributes is null for non-elements.
 */
import { attributesOf, isElement, nodeNameOf } from "../../../../core/dom/documentMembers.ts";
import type { NodeAttribute, NodeDescription } from "../reflowTypes.ts";

export function describeAttributes(element: Element): NodeAttribute[] {
	return Array.from(attributesOf(element), ({ name, value }) => ({ name, value }));
}

export function describeNode(node: Node): NodeDescription {
	return { nodeName: nodeNameOf(node), attributes: isElement(node) ? describeAttributes(node) : null };
}
