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
	/** Positive for a finger that has moved left, so that the right page turns. */
	#progress = 0;
	#velocity = 0;
	#lastOffset = 0;

	constructor(parts: LeafTurnsParts) {
		this.#parts = parts;
	}

	drag(slots: readonly PageSlot[], offset: number): void {
		const { disableAnimations, rubberBandElasticity, width } = this.#parts;
		this.#velocity = 0.75 * this.#velocity + 0.25 * (offset - this.#lastOffset);
		this.#lastOffset = offset;
		let distance = Math.sign(offset) * Math.max(0, Math.abs(offset) - deadZone);
		if (distance !== 0 && !this.#hasPage(slots, distance > 0 ? 1 : -1)) {
			distance = applyRubberBand(distance, rubberBandElasticity);
		}
		const progress = distance / (fullTurn * width);
		this.#progress = Math.max(-maxProgress, Math.min(maxProgress, progress));
		if (!disableAnimations) {
			this.#showProgress(slots);
		}
	}

	getReleaseMove(): SlotMove {
		if (this.#progress > minReleaseProgress && this.#velocity > 0) {
			return SlotMove.RIGHT;
		}
		return this.#progress < -minReleaseProgress && this.#velocity < 0 ? SlotMove.LEFT : SlotMove.CURRENT;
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

	/** Ends the drag too. */
	reset(): void {
		this.endTurns();
		this.#progress = 0;
		this.#velocity = 0;
		this.#lastOffset = 0;
	}

	#showProgress(slots: readonly PageSlot[]): void {
		const time = Math.abs(this.#progress) * this.#parts.turnMs;
		if (this.#progress === 0) {
			this.#turns.LEFT?.seek(0);
			this.#turns.RIGHT?.seek(0);
		} else if (this.#progress > 0) {
			this.#endTurn(SlotMove.LEFT);
			this.#getTurn(SlotMove.RIGHT, slots, easings.leaf).seek(time);
		} else {
			this.#endTurn(SlotMove.RIGHT);
			this.#getTurn(SlotMove.LEFT, slots, this.#parts.draggedLeftEasing).seek(time);
		}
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
