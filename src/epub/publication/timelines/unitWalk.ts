import {
	childNodesOf,
	firstChildOf,
	isElement,
	isText,
	localNameOf,
	nextSiblingOf,
	parentOf,
} from "../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import type { DomPoint } from "../../documents/dom/domPositions.ts";
import { inlineElements } from "../../documents/dom/inlineElements.ts";
import { undisplayedElements } from "../../documents/dom/undisplayedElements.ts";
import { childAt, pointAfter, pointBefore } from "../../documents/geometry/nodeOrder.ts";
import type { CountingState, EpubUnitCounter } from "./unitCounters.ts";

/** The place before a unit, or the one behind it. */
export type UnitEdge = "start" | "end";

/** What the walk over a document meets: the start or end of an element, a piece of a text, or another node. */
interface Step {
	readonly node: Node;
	readonly isEnd: boolean;
	/** In a text; 0 for other nodes. */
	readonly from: number;
	readonly to: number;
}

/** Longer texts take several steps. */
const maximumStepLength = 10_000;

/** Of a whole document: at least 1. */
export function* countUnits(contentRoot: Element, counter: EpubUnitCounter): StepwiseWork<number> {
	const count = new UnitCount(counter);
	for (const step of walkContent(contentRoot)) {
		count.pass(step);
		yield;
	}
	return count.getTotal();
}

/** Finds the unit with that index, counted from 0; the end of the content when there are fewer. */
export function* findUnit(
	contentRoot: Element,
	counter: EpubUnitCounter,
	index: number,
	edge: UnitEdge,
): StepwiseWork<DomPoint> {
	const count = new UnitCount(counter);
	/** Behind what is known to belong to the unit. */
	let end: DomPoint | null = null;
	for (const step of walkContent(contentRoot)) {
		const { node } = step;
		let offset = step.from;
		if (!end) {
			offset = count.pass(step, index + 1);
			if (count.units > index) {
				if (!isText(node)) {
					return getEdge(node, edge, contentRoot);
				}
				if (edge === "start") {
					return { node, offset: offset - 1 };
				}
				end = { node, offset };
			}
		}
		if (end) {
			const unitEnd = count.passRestOfUnit(step, offset);
			if (isText(node)) {
				end = { node, offset: unitEnd ?? step.to };
			}
			if (unitEnd !== null) {
				return end;
			}
		}
		yield;
	}
	return end ?? getEdge(contentRoot, "end", contentRoot);
}

/**
 * For a start, the index of the unit at a point: of the one that goes on there, else of the next one. For an end,
 * the number of units that begin before the point.
 */
export function* countUnitsBefore(
	contentRoot: Element,
	counter: EpubUnitCounter,
	point: DomPoint,
	edge: UnitEdge,
): StepwiseWork<number> {
	const target = findStep(contentRoot, point, edge);
	const count = new UnitCount(counter);
	const steps = walkContent(contentRoot);
	const takeStep = (): Step | null => steps.next().value ?? null;
	let step = takeStep();
	while (step && (step.node !== target.node || step.isEnd !== target.isEnd || step.to < target.to)) {
		count.pass(step);
		yield;
		step = takeStep();
	}
	if (step && isText(step.node)) {
		count.pass({ ...step, to: target.to });
	}
	if (edge === "end") {
		return count.units;
	}
	// Only what follows tells whether the last unit goes on.
	let offset = target.to;
	while (step && count.isInUnit()) {
		const unitEnd = count.passRestOfUnit(step, offset);
		if (offset < step.to) {
			return unitEnd === offset ? count.units : count.units - 1;
		}
		yield;
		step = takeStep();
		offset = step?.from ?? 0;
	}
	return count.units;
}

/** Counts the units that begin in the steps it is given. */
class UnitCount {
	units = 0;
	readonly #counter: EpubUnitCounter;
	readonly #state: CountingState;

	constructor(counter: EpubUnitCounter) {
		this.#counter = counter;
		this.#state = counter.createCountingState();
	}

	/** Stops in a text when there are as many units as the limit says. Answers how far it came. */
	pass({ node, isEnd, from, to }: Step, limit = Number.POSITIVE_INFINITY): number {
		if (isElement(node)) {
			this.#crossBoundary(node);
			this.units += isEnd ? 0 : this.#counter.getElementWeight(node, this.#state);
		}
		if (!isText(node)) {
			return from;
		}
		const { data } = node;
		let offset = from;
		while (offset < to && this.units < limit) {
			this.#counter.processCharacter(data.charCodeAt(offset++), this.#state);
			if (this.#state.unitStarted) {
				this.units++;
			}
		}
		return offset;
	}

	/** Answers where the unit in progress ends, or null when it goes on behind the step. Counts nothing. */
	passRestOfUnit({ node, from, to }: Step, start: number): number | null {
		if (isElement(node)) {
			this.#crossBoundary(node);
			return this.isInUnit() ? null : from;
		}
		const text = isText(node) ? node.data : "";
		for (let offset = start; offset < to; offset++) {
			this.#counter.processCharacter(text.charCodeAt(offset), this.#state);
			if (this.#state.unitEnded) {
				return offset;
			}
		}
		return null;
	}

	isInUnit(): boolean {
		return this.#state.inRun;
	}

	getTotal(): number {
		return Math.max(this.#counter.keepsLastUnit(this.#state) ? this.units : this.units - 1, 1);
	}

	#crossBoundary(element: Element): void {
		if (this.#state.inRun && !inlineElements.has(localNameOf(element))) {
			this.#counter.markBlockBoundary(this.#state);
		}
	}
}

function* walkContent(contentRoot: Element): Generator<Step, void> {
	let node: Node | null = contentRoot;
	while (node) {
		const length = isText(node) ? node.data.length : 0;
		let from = 0;
		do {
			const to = Math.min(from + maximumStepLength, length);
			yield { node, isEnd: false, from, to };
			from = to;
		} while (from < length);
		let next: Node | null = isClosed(node) ? null : firstChildOf(node);
		while (!next && node) {
			if (isElement(node)) {
				yield { node, isEnd: true, from: 0, to: 0 };
			}
			if (node === contentRoot) {
				return;
			}
			next = nextSiblingOf(node);
			node = parentOf(node);
		}
		node = next;
	}
}

/** The step at which a walk reaches the point. What lies in a picture lies at its start and at its end. */
function findStep(contentRoot: Element, { node, offset }: DomPoint, edge: UnitEdge): Step {
	const marker = { isEnd: false, from: 0, to: 0 };
	let closed: Node | null = null;
	for (let around: Node | null = node; around; around = around === contentRoot ? null : parentOf(around)) {
		closed = isClosed(around) ? around : closed;
	}
	if (closed) {
		return { ...marker, node: closed, isEnd: edge === "end" };
	}
	if (isText(node)) {
		return { ...marker, node, to: offset };
	}
	const child = childAt(node, offset);
	return child ? { ...marker, node: child } : { ...marker, node, isEnd: isElement(node) };
}

function getEdge(node: Node, edge: UnitEdge, contentRoot: Element): DomPoint {
	if (node === contentRoot) {
		return { node, offset: edge === "start" ? 0 : childNodesOf(node).length };
	}
	return edge === "start" ? pointBefore(node) : pointAfter(node);
}

/** Whether nothing in the node counts. */
function isClosed(node: Node): boolean {
	return isElement(node) && (localNameOf(node) === "svg" || undisplayedElements.has(localNameOf(node)));
}
