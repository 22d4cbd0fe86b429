import { Logger } from "../../core/logging/Logger.ts";
import { logFailureAsWarning } from "../../core/logging/logFailure.ts";
import type { IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import { RenderingCompletionWaiter } from "../../engine/view/runtime/RenderingCompletionWaiter.ts";
import { createAbortedError, RendererError, RendererErrorType } from "../RendererError.ts";
import type { PagedPageLoader } from "./PagedPageLoader.ts";
import type { PagedView } from "./PagedView.ts";
import { findSlot, PageSlot } from "./PageSlot.ts";
import {
	getMoveShift,
	getSlotDistances,
	isVisibleDistance,
	type Side,
	SlotMove,
	shiftDistance,
	staysInRing,
} from "./slotRing.ts";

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
	onTransitionFinished(): void;
	onPossibleMovesChanged(moves: PossibleMoves): void;
}

/**
 * A jump shows its page together with the neighbours, but not at any price: the page before a chapter is known
 * only when the whole chapter before it was cut into pages.
 */
const longestNeighbourWaitMs = 400;

/**
 * Keeps a ring of slots filled with the pages around the one in view. Moves are refused while the ring is in
 * motion; a jump is always accepted and makes everything older stale.
 */
export class PageSlotController {
	readonly #view: PagedView;
	readonly #loader: PagedPageLoader;
	readonly #events: PageSlotEvents;
	readonly #slots: PageSlot[];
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
		this.#slots = getSlotDistances(view.pagesInView).map(
			(distance) => new PageSlot(view.createSlotElements(), distance),
		);
		view.layoutSlotsAtRest(this.#slots);
	}

	getSlots(): readonly PageSlot[] {
		return this.#slots;
	}

	isNavigating(): boolean {
		return this.#navigating;
	}

	async move(move: SlotMove): Promise<void> {
		if (this.#destroyed || this.#navigating || !this.#isPossible(move)) {
			throw createAbortedError();
		}
		const shift = getMoveShift(move, this.#view.pagesInView);
		const navigation = this.#begin();
		this.#visiblePagesTold = false;
		this.#allSlotsTold = false;
		await this.#playTurn(move);
		this.#assertCurrent(navigation);
		this.#events.onTransitionFinished();
		this.#assertCurrent(navigation);
		this.#turnRing(shift);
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
			await this.#showWithNeighbours(page, instant);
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
			this.#fillBothEnds(this.#slots.filter((slot) => slot.page));
		}
	}

	drag(x: number, y: number): void {
		if (!this.#destroyed && !this.#navigating) {
			this.#view.drag(this.#slots, x, y);
		}
	}

	getReleaseMove(): SlotMove {
		const move = this.#destroyed || this.#navigating ? SlotMove.CURRENT : this.#view.getReleaseMove();
		return this.#isPossible(move) ? move : SlotMove.CURRENT;
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		this.#destroyed = true;
		this.#navigation++;
		for (const slot of this.#slots) {
			this.#clear(slot);
		}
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
			await this.#view.animate(move, this.#slots);
		} catch (error) {
			// The page turns all the same, only at once.
			Logger.logWarning(new RendererError(RendererErrorType.ANIMATION_FAILED, String(error)));
		}
	}

	/** The navigation has come to its end: pages lie where they belong and the reader may go on. */
	#settle(): void {
		const navigation = this.#navigation;
		this.#view.layoutSlotsAtRest(this.#slots);
		for (const slot of this.#slots) {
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
		const hasPages = this.#slots.some((slot) => slot.page);
		if (hasPages) {
			this.#view.showAfterJump();
		}
		this.#visiblePagesTold = !hasPages;
		this.#allSlotsTold = !hasPages;
		this.#settle();
	}

	#turnRing(shift: number): void {
		const { pagesInView } = this.#view;
		const kept = this.#slots.filter((slot) => staysInRing(slot.distance, shift, pagesInView));
		for (const slot of this.#slots) {
			if (!kept.includes(slot)) {
				this.#clear(slot);
			}
			slot.distance = shiftDistance(slot.distance, shift, pagesInView);
		}
		this.#slots.sort((first, second) => first.distance - second.distance);
		this.#markVisibleSlots();
		this.#fillBothEnds(this.#slots.filter((slot) => slot.page && kept.includes(slot)));
	}

	#fillBothEnds(loaded: readonly PageSlot[]): void {
		const leftmost = loaded[0];
		const rightmost = loaded[loaded.length - 1];
		if (leftmost && rightmost) {
			this.#fill(leftmost, -1).catch(logFailureAsWarning);
			this.#fill(rightmost, 1).catch(logFailureAsWarning);
		}
	}

	async #showWithNeighbours(page: IRenderableDocumentPage, instant: boolean): Promise<void> {
		for (const slot of this.#slots) {
			this.#clear(slot);
		}
		const slot = findSlot(this.#slots, this.#view.getTargetDistance(page));
		if (!slot) {
			this.#loader.unloadPage(page);
			throw createAbortedError();
		}
		this.#loader.attachPage(slot, page);
		this.#markVisibleSlots();
		this.#visiblePagesTold = false;
		this.#allSlotsTold = false;
		const fill = (side: Side) => this.#fill(slot, side).catch(logFailureAsWarning);
		if (!instant) {
			await waitAtMost(longestNeighbourWaitMs, Promise.all([fill(-1), fill(1)]));
			return;
		}
		// The reader looks at an empty or an old view, so what he is going to see comes before all other pages.
		const visibleSides = ([-1, 1] as const).filter(
			(side) => findSlot(this.#slots, slot.distance + side)?.visible,
		);
		const rendering = Promise.all(visibleSides.map(fill)).then(() => this.#waitForVisiblePages());
		await waitAtMost(longestNeighbourWaitMs, rendering);
	}

	#waitForVisiblePages(): Promise<void> {
		const pages = this.#slots.flatMap(({ page, visible }) => (page && visible ? [page] : []));
		return new Promise((resolve) => {
			new RenderingCompletionWaiter(pages, resolve);
		});
	}

	/** Loads what is missing on one side of a page. Settles with the first neighbour; the others follow. */
	async #fill(source: PageSlot, side: Side): Promise<void> {
		const target = findSlot(this.#slots, source.distance + side);
		if (this.#destroyed || !source.page || !target || target.page || target.loading) {
			return;
		}
		keepInOrder(source.container, target.container, side);
		if (!this.#loader.hasPageBeside(source.page, side)) {
			for (const slot of this.#slots) {
				if ((slot.distance - source.distance) * side > 0) {
					this.#loader.hideLoadingContent(slot);
					slot.beyondEnd = true;
				}
			}
			this.#tellLoadedPages();
			return;
		}
		const load = this.#loader.loadPageBeside(source.page, side, target.visible);
		target.loading = load;
		target.failed = false;
		this.#loader.showLoadingContent(target);
		this.#updatePossibleMoves();
		await this.#receivePage(target, load);
		this.#fill(target, side).catch(logFailureAsWarning);
	}

	async #receivePage(slot: PageSlot, load: Promise<IRenderableDocumentPage>): Promise<void> {
		const generation = ++slot.generation;
		let page: IRenderableDocumentPage;
		try {
			page = await load;
		} catch (error) {
			if (slot.generation === generation) {
				slot.loading = null;
				slot.failed = true;
				this.#loader.hideLoadingContent(slot);
				this.#updatePossibleMoves();
				this.#tellLoadedPages();
			}
			throw error;
		}
		if (slot.generation !== generation) {
			this.#loader.unloadPage(page);
			throw createAbortedError();
		}
		slot.loading = null;
		this.#loader.attachPage(slot, page);
		if (slot.visible && !this.#navigating) {
			setPageVisible(page, true);
		}
		this.#tellLoadedPages();
	}

	#clear(slot: PageSlot): void {
		slot.generation++;
		if (slot.page && slot.visible) {
			setPageVisible(slot.page, false);
		}
		this.#loader.hideLoadingContent(slot);
		this.#loader.detachPage(slot);
		slot.loading = null;
		slot.visible = false;
		slot.beyondEnd = false;
		slot.failed = false;
	}

	#markVisibleSlots(): void {
		for (const slot of this.#slots) {
			slot.visible = isVisibleDistance(slot.distance, this.#view.pagesInView);
		}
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
			left: idle && this.#canMoveTo(-1, SlotMove.LEFT),
			current: idle,
			right: idle && this.#canMoveTo(this.#view.pagesInView, SlotMove.RIGHT),
		};
		const { left, current, right } = this.#possibleMoves;
		if (moves.left !== left || moves.current !== current || moves.right !== right) {
			this.#possibleMoves = moves;
			this.#events.onPossibleMovesChanged(moves);
		}
	}

	#canMoveTo(distance: number, move: SlotMove): boolean {
		const { pagesInView } = this.#view;
		const shift = getMoveShift(move, pagesInView);
		const neighbour = findSlot(this.#slots, distance);
		return (
			(neighbour?.page ?? neighbour?.loading ?? null) !== null &&
			// Pages are found from their neighbours, so one must be left to go on from.
			this.#slots.some((slot) => slot.page && staysInRing(slot.distance, shift, pagesInView))
		);
	}

	#tellLoadedPages(): void {
		if (!this.#isTelling()) {
			return;
		}
		if (!this.#visiblePagesTold && this.#slots.every((slot) => !slot.visible || slot.isSettled())) {
			this.#visiblePagesTold = true;
			this.#events.onVisiblePagesLoaded(this.#slots);
		}
		if (this.#isTelling() && !this.#allSlotsTold && this.#slots.every((slot) => slot.isSettled())) {
			this.#allSlotsTold = true;
			this.#events.onAllSlotsSettled(this.#slots);
		}
	}

	#isTelling(): boolean {
		return !this.#navigating && !this.#destroyed;
	}
}

async function waitAtMost(milliseconds: number, work: Promise<unknown>): Promise<void> {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const patience = new Promise((resolve) => {
		timer = setTimeout(resolve, milliseconds);
	});
	await Promise.race([work, patience]);
	clearTimeout(timer);
}

/** Assistive technology reads pages in the order of their elements. Only empty slots move: a frame would reload. */
function keepInOrder(source: Element, target: Element, side: Side): void {
	const neighbour = side > 0 ? source.nextSibling : source.previousSibling;
	if (neighbour !== target) {
		source.parentNode?.insertBefore(target, side > 0 ? source.nextSibling : source);
	}
}

/** A document that was given up takes its pages with it, and those can't be shown any more. */
function setPageVisible(page: IRenderableDocumentPage, visible: boolean): void {
	if (page.getTargetElement()) {
		page.setVisible(visible);
	}
}
