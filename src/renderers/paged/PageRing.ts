import { logFailureAsWarning } from "../../core/logging/logFailure.ts";
import { waitAtMost } from "../../core/tasks/waitAtMost.ts";
import type { IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import { RenderingCompletionWaiter } from "../../engine/view/runtime/RenderingCompletionWaiter.ts";
import { createAbortedError } from "../RendererError.ts";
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

export interface PageRingOwner {
	/** Pages become visible only when they have come to rest. */
	isInMotion(): boolean;
	/** The ring may be able to turn to another side than before. */
	onLoadsChanged(): void;
	/** A slot got its page, or will never get one. */
	onSlotSettled(): void;
}

/**
 * A jump shows its page together with the neighbours, but not at any price: the page before a chapter is known
 * only when the whole chapter before it was cut into pages.
 */
const longestNeighbourWaitMs = 400;

/** The slots around the page in view, kept filled with the pages beside it. */
export class PageRing {
	/** From left to right. */
	readonly slots: PageSlot[];
	readonly #view: PagedView;
	readonly #loader: PagedPageLoader;
	readonly #owner: PageRingOwner;
	#destroyed = false;

	constructor(view: PagedView, loader: PagedPageLoader, owner: PageRingOwner) {
		this.#view = view;
		this.#loader = loader;
		this.#owner = owner;
		this.slots = getSlotDistances(view.pagesInView).map(
			(distance) => new PageSlot(view.createSlotContainer(), distance),
		);
	}

	canMove(move: typeof SlotMove.LEFT | typeof SlotMove.RIGHT): boolean {
		const { pagesInView } = this.#view;
		const shift = getMoveShift(move, pagesInView);
		const neighbour = findSlot(this.slots, move === SlotMove.LEFT ? -1 : pagesInView);
		return (
			(neighbour?.page ?? neighbour?.loading ?? null) !== null &&
			// Pages are found from their neighbours, so one must be left to go on from.
			this.slots.some((slot) => slot.page && staysInRing(slot.distance, shift, pagesInView))
		);
	}

	/** Slots that leave the ring on one side come in again on the other. */
	turn(move: SlotMove): void {
		const { pagesInView } = this.#view;
		const shift = getMoveShift(move, pagesInView);
		for (const slot of this.slots) {
			if (!staysInRing(slot.distance, shift, pagesInView)) {
				this.#clear(slot);
			}
			slot.distance = shiftDistance(slot.distance, shift, pagesInView);
		}
		this.slots.sort((first, second) => first.distance - second.distance);
		this.#markVisibleSlots();
		this.fillBothEnds();
	}

	fillBothEnds(): void {
		const loaded = this.slots.filter((slot) => slot.page);
		const leftmost = loaded[0];
		const rightmost = loaded[loaded.length - 1];
		if (leftmost && rightmost) {
			this.#fill(leftmost, -1).catch(logFailureAsWarning);
			this.#fill(rightmost, 1).catch(logFailureAsWarning);
		}
	}

	/** Replaces all pages. Settles when the reader may look; what is missing then still comes. */
	async showWithNeighbours(page: IRenderableDocumentPage, instant: boolean): Promise<void> {
		this.#clearAll();
		const slot = findSlot(this.slots, this.#view.getTargetDistance(page));
		if (!slot) {
			this.#loader.unloadPage(page);
			throw createAbortedError();
		}
		this.#loader.attachPage(slot, page);
		this.#markVisibleSlots();
		const fill = (side: Side) => this.#fill(slot, side).catch(logFailureAsWarning);
		if (!instant) {
			await waitAtMost(longestNeighbourWaitMs, Promise.all([fill(-1), fill(1)]));
			return;
		}
		// The reader looks at an empty or an old view, so what he is going to see comes before all other pages.
		const visibleSides = ([-1, 1] as const).filter(
			(side) => findSlot(this.slots, slot.distance + side)?.visible,
		);
		const rendering = Promise.all(visibleSides.map(fill)).then(() => this.#waitForVisiblePages());
		await waitAtMost(longestNeighbourWaitMs, rendering);
	}

	destroy(): void {
		this.#destroyed = true;
		this.#clearAll();
	}

	#waitForVisiblePages(): Promise<void> {
		const pages = this.slots.flatMap(({ page, visible }) => (page && visible ? [page] : []));
		return new Promise((resolve) => {
			new RenderingCompletionWaiter(pages, resolve);
		});
	}

	/** Loads what is missing on one side of a page. Settles with the first neighbour; the others follow. */
	async #fill(source: PageSlot, side: Side): Promise<void> {
		const target = findSlot(this.slots, source.distance + side);
		if (this.#destroyed || !source.page || !target || target.page || target.loading) {
			return;
		}
		keepInOrder(source.container, target.container, side);
		if (!this.#loader.hasPageBeside(source.page, side)) {
			for (const slot of this.slots) {
				if ((slot.distance - source.distance) * side > 0) {
					this.#loader.hideLoadingContent(slot);
					slot.beyondEnd = true;
				}
			}
			this.#owner.onSlotSettled();
			return;
		}
		const load = this.#loader.loadPageBeside(source.page, side, target.visible);
		target.loading = load;
		target.failed = false;
		this.#loader.showLoadingContent(target);
		this.#owner.onLoadsChanged();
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
				this.#owner.onLoadsChanged();
				this.#owner.onSlotSettled();
			}
			throw error;
		}
		if (slot.generation !== generation) {
			this.#loader.unloadPage(page);
			throw createAbortedError();
		}
		slot.loading = null;
		this.#loader.attachPage(slot, page);
		if (slot.visible && !this.#owner.isInMotion()) {
			setPageVisible(page, true);
		}
		this.#owner.onSlotSettled();
	}

	#clearAll(): void {
		for (const slot of this.slots) {
			this.#clear(slot);
		}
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
		for (const slot of this.slots) {
			slot.visible = isVisibleDistance(slot.distance, this.#view.pagesInView);
		}
	}
}

/** A document that was given up takes its pages with it, and those can't be shown any more. */
export function setPageVisible(page: IRenderableDocumentPage, visible: boolean): void {
	if (page.getTargetElement()) {
		page.setVisible(visible);
	}
}

/** Assistive technology reads pages in the order of their elements. Only empty slots move: a frame would reload. */
function keepInOrder(source: Element, target: Element, side: Side): void {
	const neighbour = side > 0 ? source.nextSibling : source.previousSibling;
	if (neighbour !== target) {
		source.parentNode?.insertBefore(target, side > 0 ? source.nextSibling : source);
	}
}
