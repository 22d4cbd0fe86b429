import type { IRenderableDocumentPage, PageStateListener } from "../../engine/view/renderableTypes.ts";

export interface SlotElements {
	/** Placed and moved by the view. */
	container: HTMLElement;
	/** Where the page renders: the container itself or an element inside. */
	pageContainer: HTMLElement;
}

/** A place for one page. Slots are made once and go round in a ring. */
export class PageSlot {
	readonly container: HTMLElement;
	readonly pageContainer: HTMLElement;
	page: IRenderableDocumentPage | null = null;
	/** The very promise that the host's load operation answered. */
	loading: Promise<IRenderableDocumentPage> | null = null;
	/** Raised whenever the slot gets something else to show: what began under another number is stale. */
	generation = 0;
	stateListener: PageStateListener | null = null;
	/** At one of the distances that the view shows at rest. */
	visible = false;
	/** There is no page here: the publication ends before. */
	beyondEnd = false;
	/** Its page could not be loaded. */
	failed = false;
	#distance = 0;

	constructor(elements: SlotElements, distance: number) {
		this.container = elements.container;
		this.pageContainer = elements.pageContainer;
		this.distance = distance;
	}

	/** From the first visible slot; negative to the left. */
	get distance(): number {
		return this.#distance;
	}

	set distance(distance: number) {
		this.#distance = distance;
		this.container.setAttribute("data-distance", String(distance));
	}

	isSettled(): boolean {
		return this.page !== null || this.beyondEnd || this.failed;
	}
}

export function findSlot(slots: readonly PageSlot[], distance: number): PageSlot | undefined {
	return slots.find((slot) => slot.distance === distance);
}
