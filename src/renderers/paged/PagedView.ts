import type { Drag } from "../../engine/input/DragMeter.ts";
import type { Dimensions, IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import type { PageSlot, SlotElements } from "./PageSlot.ts";
import type { PagesInView, SlotMove } from "./slotRing.ts";

/** How slots look: where they lie, how they turn and how they follow the finger. */
export interface PagedView {
	readonly pagesInView: PagesInView;
	/** Puts the elements of a new slot into the renderer element. */
	createSlotContainer(): SlotElements;
	/** Ends every turn and drag. */
	layoutSlotsAtRest(slots: readonly PageSlot[]): void;
	/** Settles when the turn has ended, or was ended. */
	animate(move: SlotMove, slots: readonly PageSlot[]): Promise<unknown>;
	fadeOutForJump(): void;
	fadeInAfterJump(): Promise<void>;
	/** Without a fade. */
	showAfterJump(): void;
	/** Where a page that is jumped to goes. */
	getTargetDistance(page: IRenderableDocumentPage): number;
	/** Pages follow the finger. */
	drag(slots: readonly PageSlot[], drag: Drag): void;
	/** What the reader asks for who lifts the finger after this drag, whether pages have followed it or not. */
	getReleaseMove(drag: Drag): SlotMove;
	getPageContainerSize(): Dimensions;
	destroy(): void;
}
