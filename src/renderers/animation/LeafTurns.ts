import { type Drag, withoutSlack } from "../../engine/input/DragMeter.ts";
import { parseInverseEasing } from "../../engine/view/transform/cubicBezierEasing.ts";
import { findSlot, type PageSlot } from "../paged/PageSlot.ts";
import { type PagesInView, type Side, SlotMove } from "../paged/slotRing.ts";
import type { AnimationGroup } from "./AnimationGroup.ts";
import { applyRubberBand, easings } from "./turnTiming.ts";

export type LeafMove = typeof SlotMove.LEFT | typeof SlotMove.RIGHT;

export interface LeafTurnsParts {
	/** Builds the animations of a turn, which wait at their beginning. */
	build: (move: LeafMove, slots: readonly PageSlot[], easing: string) => AnimationGroup;
	disableAnimations: boolean;
	/** For a turn to the left that a drag began. */
	draggedLeftEasing: string;
	/** How far a drag to this side has turned the leaf, from 0 to 1, where another one than that of a flat page. */
	getProgress?: (drag: Drag, side: Side) => number;
	pagesInView: PagesInView;
	rubberBandElasticity: number;
	turnMs: number;
	/** Of the renderer element. */
	width: number;
}

/** The finger may tremble so far, in CSS pixels, before a page moves. */
const deadZone = 10;
/** Part of the width that the finger covers for a whole turn. */
const fullTurn = 0.8;
/** A turn that has been dragged to its end could not be played any more. */
const maxProgress = 0.99;
/** Part of a turn that must be dragged for the page to go on by itself. */
const minReleaseProgress = 0.15;

/** Pages that turn like leaves: they follow the finger and then go on, or back. */
export class LeafTurns {
	readonly #parts: LeafTurnsParts;
	#turns: Partial<Record<LeafMove, AnimationGroup>> = {};
	/** The share of its time that each turn takes to get as far as the finger. */
	readonly #getTimes: Readonly<Record<LeafMove, (progress: number) => number>>;

	constructor(parts: LeafTurnsParts) {
		this.#parts = parts;
		this.#getTimes = {
			LEFT: parseInverseEasing(parts.draggedLeftEasing),
			RIGHT: parseInverseEasing(easings.leaf),
		};
	}

	drag(slots: readonly PageSlot[], drag: Drag): void {
		if (this.#parts.disableAnimations) {
			return;
		}
		const side = getSide(drag);
		// Known as a drag only beyond its slack, it would move the page by a jump otherwise.
		const slack = Math.max(deadZone, drag.slack);
		const progress = this.#hasPage(slots, side)
			? this.#getProgress(drag, slack)
			: this.#getDampedProgress(drag, slack);
		if (progress === 0) {
			this.#turns.LEFT?.seek(0);
			this.#turns.RIGHT?.seek(0);
			return;
		}
		const [move, otherMove] = side < 0 ? (["LEFT", "RIGHT"] as const) : (["RIGHT", "LEFT"] as const);
		this.#endTurn(otherMove);
		const easing = side < 0 ? this.#parts.draggedLeftEasing : easings.leaf;
		this.#getTurn(move, slots, easing).seek(this.#getTimes[move](progress) * this.#parts.turnMs);
	}

	getReleaseMove(drag: Drag): SlotMove {
		const side = getSide(drag);
		if (this.#getProgress(drag, deadZone) <= minReleaseProgress || side * drag.velocityX >= 0) {
			return SlotMove.CURRENT;
		}
		return side < 0 ? SlotMove.LEFT : SlotMove.RIGHT;
	}

	/** Goes on with the turn that a drag began, if there is one. */
	async play(move: SlotMove, slots: readonly PageSlot[]): Promise<void> {
		if (this.#parts.disableAnimations) {
			return;
		}
		if (move === SlotMove.LEFT || move === SlotMove.RIGHT) {
			await this.#getTurn(move, slots, easings.leaf).play();
		} else {
			await (this.#turns.LEFT ?? this.#turns.RIGHT)?.playBack();
		}
	}

	endTurns(): void {
		this.#endTurn(SlotMove.LEFT);
		this.#endTurn(SlotMove.RIGHT);
	}

	#getProgress(drag: Drag, slack: number): number {
		const progress =
			this.#parts.getProgress?.(drag, getSide(drag)) ??
			toFlatProgress(getWay(drag, slack), this.#parts.width);
		return Math.min(maxProgress, progress);
	}

	/** For a leaf with nothing behind it. */
	#getDampedProgress(drag: Drag, slack: number): number {
		const { rubberBandElasticity, width } = this.#parts;
		const way = applyRubberBand(getWay(drag, slack), rubberBandElasticity);
		return Math.min(maxProgress, toFlatProgress(way, width));
	}

	#getTurn(move: LeafMove, slots: readonly PageSlot[], easing: string): AnimationGroup {
		const turn = this.#turns[move] ?? this.#parts.build(move, slots, easing);
		this.#turns[move] = turn;
		return turn;
	}

	#endTurn(move: LeafMove): void {
		this.#turns[move]?.destroy();
		delete this.#turns[move];
	}

	#hasPage(slots: readonly PageSlot[], side: Side): boolean {
		const neighbour = findSlot(slots, side < 0 ? -1 : this.#parts.pagesInView);
		return neighbour !== undefined && !neighbour.beyondEnd;
	}
}

/** A finger that goes left fetches the page on the right. */
function getSide({ x }: Drag): Side {
	return x > 0 ? -1 : 1;
}

function getWay({ x }: Drag, slack: number): number {
	return Math.abs(withoutSlack(x, slack));
}

function toFlatProgress(way: number, width: number): number {
	return way / (fullTurn * width);
}
