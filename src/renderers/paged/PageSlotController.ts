import { Logger } from "../../core/logging/Logger.ts";
import type { Drag } from "../../engine/input/DragMeter.ts";
import type { IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import { createAbortedError, RendererError, RendererErrorType } from "../RendererError.ts";
import type { PagedPageLoader } from "./PagedPageLoader.ts";
import type { PagedView } from "./PagedView.ts";
import { PageRing, setPageVisible } from "./PageRing.ts";
import type { PageSlot } from "./PageSlot.ts";
import { SlotMove } from "./slotRing.ts";

export interface PossibleMoves {
	left: boolean;
	current: boolean;
	right: boolean;
}

export interface PageSlotEvents {
	/** Once for each navigation. */
	onVisiblePagesLoaded(slots: readonly PageSlot[]): void;
	/** Once for each navigation. */
	onAllSlotsSettled(slots: readonly PageSlot[]): void;
	onTransitionStarted(): void;
	/** Twice for a turn: when nothing moves any more, and when its pages have their slots. */
	onTransitionFinished(): void;
	onPossibleMovesChanged(moves: PossibleMoves): void;
}

/**
 * Leads the reader from page to page. Moves are refused while pages are in motion; a jump is always accepted and
 * makes everything older stale.
 */
export class PageSlotController {
	readonly #view: PagedView;
	readonly #loader: PagedPageLoader;
	readonly #events: PageSlotEvents;
	readonly #ring: PageRing;
	#destroyed = false;
	#navigating = false;
	/** Number of the latest navigation. */
	#navigation = 0;
	/** Nothing is told before the first pages are in place. */
	#visiblePagesTold = true;
	#allSlotsTold = true;
	#possibleMoves: PossibleMoves = { left: false, current: false, right: false };

	constructor(view: PagedView, loader: PagedPageLoader, events: PageSlotEvents) {
		this.#view = view;
		this.#loader = loader;
		this.#events = events;
		this.#ring = new PageRing(view, loader, {
			isInMotion: () => this.#navigating,
			onLoadsChanged: () => this.#updatePossibleMoves(),
			onSlotSettled: () => this.#tellLoadedPages(),
		});
		view.layoutSlotsAtRest(this.#ring.slots);
	}

	getSlots(): readonly PageSlot[] {
		return this.#ring.slots;
	}

	isNavigating(): boolean {
		return this.#navigating;
	}

	async move(move: SlotMove): Promise<void> {
		if (this.#destroyed || this.#navigating || !this.#isPossible(move)) {
			throw createAbortedError();
		}
		const navigation = this.#begin();
		this.#visiblePagesTold = false;
		this.#allSlotsTold = false;
		await this.#playTurn(move);
		this.#assertCurrent(navigation);
		this.#events.onTransitionFinished();
		this.#assertCurrent(navigation);
		this.#ring.turn(move);
		this.#settle();
	}

	/** `load` asks the host for the page to go to. */
	async jump(load: () => Promise<IRenderableDocumentPage>, instant: boolean): Promise<void> {
		if (this.#destroyed) {
			throw createAbortedError();
		}
		const navigation = this.#begin();
		try {
			this.#view.fadeOutForJump();
			const page = await load();
			if (!this.#isCurrent(navigation)) {
				this.#loader.unloadPage(page);
				throw createAbortedError();
			}
			this.#visiblePagesTold = false;
			this.#allSlotsTold = false;
			await this.#ring.showWithNeighbours(page, instant);
			this.#assertCurrent(navigation);
			if (instant) {
				this.#view.showAfterJump();
			} else {
				await this.#view.fadeInAfterJump();
				this.#assertCurrent(navigation);
			}
		} catch (error) {
			if (this.#isCurrent(navigation)) {
				this.#returnToShownPages();
			}
			throw error;
		}
		this.#settle();
		if (instant && this.#isCurrent(navigation)) {
			this.#ring.fillBothEnds();
		}
	}

	drag(drag: Drag): void {
		if (!this.#destroyed && !this.#navigating) {
			this.#view.drag(this.#ring.slots, drag);
		}
	}

	getReleaseMove(drag: Drag): SlotMove {
		const move = this.#destroyed || this.#navigating ? SlotMove.CURRENT : this.#view.getReleaseMove(drag);
		return this.#isPossible(move) ? move : SlotMove.CURRENT;
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		this.#destroyed = true;
		this.#navigation++;
		this.#ring.destroy();
		this.#view.destroy();
	}

	#begin(): number {
		this.#navigating = true;
		const navigation = ++this.#navigation;
		this.#events.onTransitionStarted();
		this.#updatePossibleMoves();
		return navigation;
	}

	#isCurrent(navigation: number): boolean {
		return !this.#destroyed && navigation === this.#navigation;
	}

	/** What listeners of an event do may end a navigation too, so this follows callbacks as well as waits. */
	#assertCurrent(navigation: number): void {
		if (!this.#isCurrent(navigation)) {
			throw createAbortedError();
		}
	}

	async #playTurn(move: SlotMove): Promise<void> {
		try {
			await this.#view.animate(move, this.#ring.slots);
		} catch (error) {
			// The page turns all the same, only at once.
			Logger.logWarning(new RendererError(RendererErrorType.ANIMATION_FAILED, String(error)));
		}
	}

	/** The navigation has come to its end: pages lie where they belong and the reader may go on. */
	#settle(): void {
		const navigation = this.#navigation;
		this.#view.layoutSlotsAtRest(this.#ring.slots);
		for (const slot of this.#ring.slots) {
			if (slot.page) {
				setPageVisible(slot.page, slot.visible);
			} else if (slot.loading) {
				this.#loader.setLoadVisibility(slot.loading, slot.visible);
			}
		}
		if (this.#isCurrent(navigation)) {
			this.#navigating = false;
			this.#events.onTransitionFinished();
			this.#updatePossibleMoves();
			this.#tellLoadedPages();
		}
	}

	/** After a jump that failed, the reader sees again what he saw before, and the view hears what that is. */
	#returnToShownPages(): void {
		const hasPages = this.#ring.slots.some((slot) => slot.page);
		if (hasPages) {
			this.#view.showAfterJump();
		}
		this.#visiblePagesTold = !hasPages;
		this.#allSlotsTold = !hasPages;
		this.#settle();
	}

	#isPossible(move: SlotMove): boolean {
		return (
			(move !== SlotMove.LEFT || this.#possibleMoves.left) &&
			(move !== SlotMove.RIGHT || this.#possibleMoves.right)
		);
	}

	#updatePossibleMoves(): void {
		const idle = !this.#navigating && !this.#destroyed;
		const moves: PossibleMoves = {
			left: idle && this.#ring.canMove(SlotMove.LEFT),
			current: idle,
			right: idle && this.#ring.canMove(SlotMove.RIGHT),
		};
		const { left, current, right } = this.#possibleMoves;
		if (moves.left !== left || moves.current !== current || moves.right !== right) {
			this.#possibleMoves = moves;
			this.#events.onPossibleMovesChanged(moves);
		}
	}

	#tellLoadedPages(): void {
		if (!this.#isTelling()) {
			return;
		}
		if (!this.#visiblePagesTold && this.#ring.slots.every((slot) => !slot.visible || slot.isSettled())) {
			this.#visiblePagesTold = true;
			this.#events.onVisiblePagesLoaded(this.#ring.slots);
		}
		if (this.#isTelling() && !this.#allSlotsTold && this.#ring.slots.every((slot) => slot.isSettled())) {
			this.#allSlotsTold = true;
			this.#events.onAllSlotsSettled(this.#ring.slots);
		}
	}

	#isTelling(): boolean {
		return !this.#navigating && !this.#destroyed;
	}
}
