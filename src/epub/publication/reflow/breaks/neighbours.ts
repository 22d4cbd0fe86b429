import {
	childNodesOf,
	firstChildOf,
	isElement,
	isText,
	lastChildOf,
	previousSiblingOf,
} from "../../../../core/dom/documentMembers.ts";
import { nodeAfter, nodeBefore } from "../../../documents/geometry/nodeOrder.ts";
import { deepestFirstVisible, deepestLastVisible } from "../dom/domSteps.ts";
import { isVisible } from "../dom/visibility.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "../ReflowEngineError.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";
import type { RootScope } from "../scopes/RootScope.ts";
import type { BreakPlace } from "./placement.ts";

/** Content beside a break, with the scope that holds it. */
export interface Neighbour {
	node: Node;
	scope: ReflowScope;
}

/** The last content before a break between children: what would end the page. */
export function findOrphan(place: BreakPlace, from: ReflowScope, root: RootScope): Neighbour | null {
	const { container, offset } = place;
	const child = childNodesOf(container)[offset];
	// A break after the last child has no child at its offset.
	let node = child
		? nodeBefore(child, root.element)
		: (lastChildOf(container) ?? nodeBefore(container, root.element));
	while (node && !isVisible(node)) {
		node = nodeBefore(node, root.element);
	}
	if (!node) {
		return null;
	}
	const last = deepestLastVisible(node);
	const scope = findScope(last, from, root);
	if (scope.isDisplayed()) {
		return { node: last, scope };
	}
	const leaf = scope.getPreviousLeaf(true);
	return leaf && { node: deepestLastVisible(leaf.getEndNode()), scope: leaf };
}

/** The first content after a break between children: what would start the next page. */
export function findWidow(place: BreakPlace, from: ReflowScope, root: RootScope): Neighbour | null {
	const { container, offset } = place;
	const child = offset > 0 ? childNodesOf(container)[offset - 1] : undefined;
	let node = child
		? nodeAfter(child, root.element)
		: (firstChildOf(container) ?? nodeAfter(container, root.element));
	while (node && !isVisible(node)) {
		node = nodeAfter(node, root.element);
	}
	if (!node) {
		return null;
	}
	const first = deepestFirstVisible(node);
	const scope = findScope(first, from, root);
	if (scope.isDisplayed()) {
		return { node: first, scope };
	}
	const leaf = scope.getNextLeaf(true);
	return leaf && { node: deepestFirstVisible(leaf.getStartNode()), scope: leaf };
}

/** The scope of the last content before a place, looked for among the container's own children. */
export function findScopeBefore(place: BreakPlace, from: ReflowScope, root: RootScope): ReflowScope | null {
	if (isText(place.container)) {
		return findScope(place.container, from, root);
	}
	let node = place.offset > 0 ? (childNodesOf(place.container)[place.offset - 1] ?? null) : null;
	while (node && !isElement(node) && !(isText(node) && isVisible(node))) {
		node = previousSiblingOf(node);
	}
	return node ? findScope(node, from, root) : from.getPreviousBottomUp();
}

export function findScope(node: Node, from: ReflowScope, root: RootScope): ReflowScope {
	const scope = from.getScopeForNode(node) ?? root.getScopeForNode(node);
	if (!scope) {
		throw new ReflowEngineError(ReflowEngineErrorType.NODE_SCOPE_NOT_FOUND, String(node));
	}
	return scope;
}
