import { comparePositions, containsNode, ownerDocumentOf } from "../../../../core/dom/documentMembers.ts";
import type { BreakPoint } from "../breaks/BreakPoint.ts";
import { type Box, measuringRange, objectsBetween, unionBox } from "../dom/measuringRange.ts";
import { hasArea } from "../dom/visibility.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import { LeafScope } from "./LeafScope.ts";
import type { ParentScope } from "./ParentScope.ts";

/** A run of text and inline elements between two block boundaries. */
export class RangeScope extends LeafScope {
	/** Whether text that is more than white space stands in the run. */
	hasText = false;
	#endNode: Node | null = null;
	#objects: Element[] | undefined;
	#box: Box | undefined;
	readonly #startNode: Node;

	constructor(config: ReflowEngineConfig, parent: ParentScope, startNode: Node) {
		super(config, parent);
		this.#startNode = startNode;
	}

	extendTo(node: Node): void {
		this.#endNode = node;
	}

	/** False while the run holds no node that is complete. */
	hasEnd(): boolean {
		return this.#endNode !== null;
	}

	override getStartNode(): Node {
		return this.#startNode;
	}

	override getEndNode(): Node {
		return this.#endNode ?? this.#startNode;
	}

	override isDisplayed(): boolean {
		return hasArea(this.getBoundingClientRect());
	}

	/** Includes what lies inside the nodes between start and end. */
	override containsNode(node: Node): boolean {
		return isAtOrAfter(node, this.#startNode) && isAtOrBefore(node, this.getEndNode());
	}

	getObjects(): Element[] {
		this.#objects ??= objectsBetween(this.#startNode, this.getEndNode());
		return this.#objects;
	}

	override getBoundingClientRect(): Box {
		this.#box ??= unionBox(this.#selectRun(), this.getObjects());
		return this.#box;
	}

	/** The height of what stands before the break point. */
	getContentHeightToBreakPoint({ container, offset }: BreakPoint): number {
		const range = this.#selectRun();
		const place = range.comparePoint(container, offset);
		if (place > 0) {
			return this.getBoundingClientRect().height * this.parent.getClientRectScalingFactor();
		}
		if (place < 0) {
			return 0;
		}
		range.setEnd(container, offset);
		const objects = this.getObjects().filter((element) => range.intersectsNode(element));
		return unionBox(range, objects).height * this.parent.getClientRectScalingFactor();
	}

	/** The height of the text from the run's start to the break point. */
	getTextHeightBefore({ container, offset }: BreakPoint): number {
		const range = this.#selectRun();
		range.setEnd(container, offset);
		return range.getBoundingClientRect().height;
	}

	/**
	 * The height of the lines after the break point. Not measured from there to the run's end: a run may be a
	 * whole chapter, and a browser adds up the rectangles of everything in between.
	 */
	getTextHeightAfter(breakPoint: BreakPoint): number {
		return this.getBoundingClientRect().height - this.getTextHeightBefore(breakPoint);
	}

	getText(): string {
		return this.#selectRun().toString();
	}

	#selectRun(): Range {
		const range = measuringRange(ownerDocumentOf(this.parent.element));
		range.setStartBefore(this.#startNode);
		range.setEndAfter(this.getEndNode());
		return range;
	}
}

function isAtOrAfter(node: Node, start: Node): boolean {
	return node === start || (comparePositions(start, node) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}

function isAtOrBefore(node: Node, end: Node): boolean {
	const isBefore = (comparePositions(end, node) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;
	return isBefore || containsNode(end, node);
}
