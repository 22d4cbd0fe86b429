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

export function isElement(node: Node | null | undefined): node is Element {
	return node?.nodeType === 1;
}

/** CDATA sections count as text: books in XHTML contain them. */
export function isText(node: Node | null | undefined): node is Text {
	return node?.nodeType === 3 || node?.nodeType === 4;
}

/** The way down to an element, from the document element or another ancestor, which takes no step itself. */
export function createElementSteps(element: Element, ancestor: Node | null = null): EpubCfiStepNode[] {
	const steps: EpubCfiStepNode[] = [];
	let node: Node = element;
	while (node !== ancestor && node.parentNode && node.parentNode.nodeType !== 9) {
		steps.push(createElementStep(node as Element));
		node = node.parentNode;
	}
	return steps.reverse();
}

/** The way to a node that may also be text. */
export function createNodeSteps(node: Node, ancestor: Node | null = null): EpubCfiStepNode[] {
	if (isElement(node)) {
		return createElementSteps(node, ancestor);
	}
	if (!isElement(node.parentNode)) {
		throw new EpubCfiError(
			EpubCfiErrorType.CONTAINER_NOT_ATTACHED_TO_DOCUMENT,
			`nodeName=${node.nodeName}, nodeType=${node.nodeType}`,
		);
	}
	return [...createElementSteps(node.parentNode, ancestor), createTextStep(node)];
}

/** Turns a position of the DOM into steps and an offset. An ancestor that is the container takes no step. */
export function createPosition(container: Node, offset: number, ancestor: Node | null = null): CfiPosition {
	if (!isElement(container)) {
		const steps = createNodeSteps(container, ancestor);
		const inText = isText(container) ? offset : 0;
		return {
			steps: container === ancestor ? [] : steps,
			offset: createCharacterOffset(getOffsetInRun(container) + inText),
		};
	}
	const child = container.childNodes[offset];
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
	const stepValue = offset === 0 ? 0 : 2 * container.childElementCount + 2;
	return { steps: [...steps, { type: "STEP_ELEMENT", stepValue, assertion: null }], offset: null };
}

function createElementStep(element: Element): IEpubCfiElementStepNode {
	return {
		type: "STEP_ELEMENT",
		stepValue: 2 * countElementsBefore(element) + 2,
		assertion: element.id ? { type: "ASSERTION_XML_ID", xmlId: element.id, parameters: [] } : null,
	};
}

function createTextStep(node: Node): IEpubCfiTextStepNode {
	return { type: "STEP_TEXT", stepValue: 2 * countElementsBefore(node) + 1, assertion: null };
}

function createCharacterOffset(characterOffset: number): IEpubCfiCharacterOffsetNode {
	return { type: "OFFSET_CHARACTER", characterOffset, assertion: null };
}

function countElementsBefore(node: Node): number {
	let count = 0;
	let element = (node as Element | CharacterData).previousElementSibling;
	while (element) {
		count++;
		element = element.previousElementSibling;
	}
	return count;
}

/** Neighbouring text nodes count as one text, and comments between them as nothing. */
function getOffsetInRun(node: Node): number {
	let length = 0;
	for (let before = node.previousSibling; before && !isElement(before); before = before.previousSibling) {
		length += isText(before) ? before.length : 0;
	}
	return length;
}
