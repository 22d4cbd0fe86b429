/*
 * Follows the steps of one local path through the DOM and leaves a container and an offset in the
 * resolved path. Each step passes on the node it reached. When a step finds no child, a virtual
 * target marks the start or end of the current node instead, and later steps can leave that state
 * only through an id. Problems are recorded on the resolved path, so the caller gets a place even
 * for a path that doesn't fit.
 */
import { childIndexOf } from "../../core/dom/childIndexOf.ts";
import {
	childElementsOf,
	childNodesOf,
	elementById,
	firstChildOf,
	getAttribute,
	isElement,
	isText,
	localNameOf,
	nextSiblingOf,
	parentOf,
} from "../../core/dom/documentMembers.ts";
import {
	type CfiPlace,
	EpubCfiIntendedTargetType,
	EpubCfiResolvedLocalPath,
	EpubCfiResolverErrorType,
	EpubCfiVirtualTarget,
	getDocumentOf,
} from "./EpubCfiResolvedLocalPath.ts";
import type {
	IEpubCfiElementStepNode,
	IEpubCfiLocalPathNode,
	IEpubCfiTextStepNode,
	IEpubCfiXmlIdAssertionNode,
} from "./syntaxTree.ts";

/** Walks the steps of a local path from a place. Steps that lead nowhere end before or after all children. */
export function resolveLocalPath(
	ast: IEpubCfiLocalPathNode | null,
	place: CfiPlace,
): EpubCfiResolvedLocalPath {
	const resolved = new EpubCfiResolvedLocalPath(ast, place);
	if (!ast) {
		return resolved;
	}
	let node = resolved.getTargetNode() ?? resolved.container;
	// The walk goes on after a step that led nowhere, because an id in a later step may still find
	// its element.
	for (const step of ast.steps) {
		node = step.type === "STEP_TEXT" ? takeTextStep(resolved, node, step) : takeStep(resolved, node, step);
	}
	if (resolved.virtualTarget) {
		resolved.container = node;
		resolved.offset =
			resolved.virtualTarget === EpubCfiVirtualTarget.FIRST_CHILD ? 0 : childNodesOf(node).length;
		return resolved;
	}
	const parent = parentOf(node);
	// The place is the gap right before the node. A node without a parent, such as the document,
	// keeps the place it began with.
	if (parent) {
		resolved.container = parent;
		resolved.offset = childIndexOf(node);
	}
	return resolved;
}

function takeStep(resolved: EpubCfiResolvedLocalPath, node: Node, step: IEpubCfiElementStepNode): Node {
	resolved.intendedTargetType = EpubCfiIntendedTargetType.ELEMENT;
	// Counting makes no sense from a place without a node, so only the id is tried. If it finds an
	// element, the steps count as resolved again.
	if (resolved.virtualTarget) {
		const repaired = checkXmlId(resolved, node, step);
		if (!resolved.virtualTarget) {
			resolved.stepsResolved = true;
		}
		return repaired;
	}
	if (!isElement(node)) {
		return node;
	}
	// Step 2 is index 0, step 6 is index 2, and step 0 gives -1, the place before all children.
	const index = step.stepValue / 2 - 1;
	const children = childElementsOf(node);
	const child = children[index];
	if (!child) {
		resolved.virtualTarget = index < 0 ? EpubCfiVirtualTarget.FIRST_CHILD : EpubCfiVirtualTarget.LAST_CHILD;
		// With three child elements, step 8 has index 3 and means the place behind the last one,
		// which createPosition writes as well. Step 10 has index 4 and is out of bounds.
		if (index > children.length) {
			resolved.createResolverError(EpubCfiResolverErrorType.STEP_VALUE_OUT_OF_BOUNDS, node, step);
			resolved.stepsResolved = false;
		}
	}
	return checkXmlId(resolved, child ?? node, step);
}

/** An id outweighs the count of elements: it survives when a publisher inserts something before it. */
function checkXmlId(resolved: EpubCfiResolvedLocalPath, node: Node, step: IEpubCfiElementStepNode): Node {
	const assertion = getXmlIdAssertion(step);
	// With a virtual target the node is only the parent of the missing one, so its own id must not
	// be compared.
	const id = !resolved.virtualTarget && isElement(node) ? (getAttribute(node, "id") ?? "") : "";
	if (!assertion) {
		resolved.missingXmlIdAssertions ||= id !== "";
		return node;
	}
	if (id === assertion.xmlId) {
		return node;
	}
	const document = getDocumentOf(node);
	const match = document && elementById(document, assertion.xmlId);
	// Spine items and manifest items refer to each other by id: one must not stand in for the other.
	if (!match || (isItemRef(node) && !isItemRef(match))) {
		resolved.createResolverError(EpubCfiResolverErrorType.XML_ID_ASSERTION_FAILED, node, assertion);
		return node;
	}
	// The match may be anywhere in the document. As it is a real element, the virtual target is
	// lifted and the walk continues from there.
	resolved.repairedWithXmlIdAssertions = true;
	resolved.virtualTarget = null;
	return match;
}

function getXmlIdAssertion({ assertion }: IEpubCfiElementStepNode): IEpubCfiXmlIdAssertionNode | null {
	return assertion?.type === "ASSERTION_XML_ID" && assertion.xmlId ? assertion : null;
}

function isItemRef(node: Node): boolean {
	return isElement(node) && localNameOf(node) === "itemref";
}

function takeTextStep(resolved: EpubCfiResolvedLocalPath, node: Node, step: IEpubCfiTextStepNode): Node {
	resolved.intendedTargetType = EpubCfiIntendedTargetType.TEXT;
	if (resolved.virtualTarget || !isElement(node)) {
		return node;
	}
	// Step 1 gives -1, so no element comes before the text; step 5 gives 1, the second child
	// element.
	const elementIndex = Math.floor(step.stepValue / 2) - 1;
	const elementBefore = childElementsOf(node)[elementIndex];
	if (!elementBefore && elementIndex >= 0) {
		resolved.virtualTarget = EpubCfiVirtualTarget.LAST_CHILD;
		resolved.createResolverError(EpubCfiResolverErrorType.STEP_VALUE_OUT_OF_BOUNDS, node, step);
		resolved.stepsResolved = false;
		return node;
	}
	const first = elementBefore ? nextSiblingOf(elementBefore) : firstChildOf(node);
	// An existing place without any node is no error: it lies behind the last element or in an
	// empty parent.
	if (!first) {
		resolved.virtualTarget = elementBefore
			? EpubCfiVirtualTarget.LAST_CHILD
			: EpubCfiVirtualTarget.FIRST_CHILD;
		return node;
	}
	// Without text in the run, the target is what follows: the run ends there at once.
	return getTextRun(first)[0] ?? first;
}

/** The text nodes from a node on, up to the next element. */
export function getTextRun(first: Node): Text[] {
	const run: Text[] = [];
	// Comments are passed over without ending the run, as in getOffsetInRun, so offsets are
	// counted alike in both directions.
	for (let node: Node | null = first; node && !isElement(node); node = nextSiblingOf(node)) {
		if (isText(node)) {
			run.push(node);
		}
	}
	return run;
}
