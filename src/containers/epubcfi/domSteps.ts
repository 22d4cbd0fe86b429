/*
 * Translates places in the DOM into CFI steps and character offsets. createPosition takes a
 * container and an offset as a DOM range has them and picks a form by what lies at that place: an
 * element, text, or nothing behind the last child. The steps come from a walk up the parents,
 * which stops at a given ancestor or at the document element. Step values come from counting the
 * elements before a node, even for elements and odd for text.
 */
import { elementIndexOf } from "../../core/dom/childIndexOf.ts";
import {
	childElementsOf,
	childNodesOf,
	getAttribute,
	isElement,
	isText,
	nodeNameOf,
	nodeTypeOf,
	parentOf,
	previousSiblingOf,
} from "../../core/dom/documentMembers.ts";
import { EpubCfiError, EpubCfiErrorType } from "./EpubCfiError.ts";
import type {
	EpubCfiStepNode,
	IEpubCfiCharacterOffsetNode,
	IEpubCfiElementStepNode,
	IEpubCfiTextStepNode,
} from "./syntaxTree.ts";

export interface CfiPosition {
	steps: EpubCfiStepNode[];
	offset: IEpubCfiCharacterOffsetNode | null;
}

/** The way down to an element, from the document element or another ancestor, which takes no step itself. */
export function createElementSteps(element: Element, ancestor: Node | null = null): EpubCfiStepNode[] {
	const steps: EpubCfiStepNode[] = [];
	let node: Node = element;
	let parent = parentOf(element);
	// Stops below the document node (type 9), so the document element takes no step. The steps are
	// gathered from the bottom up and reversed at the end.
	while (node !== ancestor && parent && nodeTypeOf(parent) !== 9) {
		steps.push(createElementStep(node as Element));
		node = parent;
		parent = parentOf(node);
	}
	return steps.reverse();
}

/** The way to a node that may also be text. */
export function createNodeSteps(node: Node, ancestor: Node | null = null): EpubCfiStepNode[] {
	if (isElement(node)) {
		return createElementSteps(node, ancestor);
	}
	const parent = parentOf(node);
	// Text must have an element as its parent to be counted in. A detached node fails here, and so
	// does the document itself.
	if (!isElement(parent)) {
		throw new EpubCfiError(
			EpubCfiErrorType.CONTAINER_NOT_ATTACHED_TO_DOCUMENT,
			`nodeName=${nodeNameOf(node)}, nodeType=${nodeTypeOf(node)}`,
		);
	}
	return [...createElementSteps(parent, ancestor), createTextStep(node)];
}

/** Turns a position of the DOM into steps and an offset. An ancestor that is the container takes no step. */
export function createPosition(container: Node, offset: number, ancestor: Node | null = null): CfiPosition {
	if (!isElement(container)) {
		const steps = createNodeSteps(container, ancestor);
		// Only text has characters that count. A position inside a comment falls on the end of the
		// text before it.
		const inText = isText(container) ? offset : 0;
		// If the container is the ancestor, the walk began above it and never met it, so its steps
		// are dropped.
		return {
			steps: container === ancestor ? [] : steps,
			offset: createCharacterOffset(getOffsetInRun(container) + inText),
		};
	}
	const child = childNodesOf(container)[offset];
	if (isElement(child)) {
		return { steps: createElementSteps(child, ancestor), offset: null };
	}
	const steps = createElementSteps(container, ancestor);
	if (child) {
		return {
			steps: [...steps, createTextStep(child)],
			offset: createCharacterOffset(getOffsetInRun(child)),
		};
	}
	// No child follows the position. An empty element gives step 0; behind the last child of an
	// element with three child elements it is 2 * 3 + 2 = 8, one step past the last element's 6.
	const stepValue = offset === 0 ? 0 : 2 * childElementsOf(container).length + 2;
	return { steps: [...steps, { type: "STEP_ELEMENT", stepValue, assertion: null }], offset: null };
}

function createElementStep(element: Element): IEpubCfiElementStepNode {
	const xmlId = getAttribute(element, "id");
	// The third child element has two before it and gets step 6. A missing or empty id gives no
	// assertion.
	return {
		type: "STEP_ELEMENT",
		stepValue: 2 * countElementsBefore(element) + 2,
		assertion: xmlId ? { type: "ASSERTION_XML_ID", xmlId, parameters: [] } : null,
	};
}

function createTextStep(node: Node): IEpubCfiTextStepNode {
	// Text behind the second child element gets 2 * 2 + 1 = 5.
	return { type: "STEP_TEXT", stepValue: 2 * countElementsBefore(node) + 1, assertion: null };
}

function createCharacterOffset(characterOffset: number): IEpubCfiCharacterOffsetNode {
	return { type: "OFFSET_CHARACTER", characterOffset, assertion: null };
}

function countElementsBefore(node: Node): number {
	if (isElement(node)) {
		return elementIndexOf(node);
	}
	let before: Node | null = previousSiblingOf(node);
	while (before && !isElement(before)) {
		before = previousSiblingOf(before);
	}
	// The nearest element before the node is enough: its own index plus one is the count.
	return before ? elementIndexOf(before) + 1 : 0;
}

/** Neighbouring text nodes count as one text, and comments between them as nothing. */
function getOffsetInRun(node: Node): number {
	let length = 0;
	for (
		let before = previousSiblingOf(node);
		before && !isElement(before);
		before = previousSiblingOf(before)
	) {
		length += isText(before) ? before.length : 0;
	}
	return length;
}
