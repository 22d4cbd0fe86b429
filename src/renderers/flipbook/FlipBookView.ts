/*
 * Places the page slots of an open book and moves them when a leaf turns. Slots get their resting
 * styles first; a turn or drag then runs through the shared leaf turns, which call back for the
 * animations and for the progress under the finger. Laying the slots out at rest again ends the
 * turn and prepares the next drag. Jumps bypass all this and only fade the whole element.
 */
import { PageSpreadSlot } from "../../core/publication/enumerations.ts";
import type { Drag } from "../../engine/input/DragMeter.ts";
import type { Dimensions, IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import { AnimationGroup } from "../animation/AnimationGroup.ts";
import { type LeafMove, LeafTurns } from "../animation/LeafTurns.ts";
import { applyStyle, buildKeyframes, type StyleDescription } from "../animation/styleProperties.ts";
import { easings, getLeafDurations, type TurnDurations } from "../animation/turnTiming.ts";
import { JumpFade } from "../paged/JumpFade.ts";
import type { PagedView } from "../paged/PagedView.ts";
import { findSlot, type PageSlot, type SlotElements } from "../paged/PageSlot.ts";
import { isVisibleDistance, type Side, SlotMove } from "../paged/slotRing.ts";
import { BookShadows } from "./BookShadows.ts";
import { getRestingState, getTurningState } from "./bookStates.ts";
import { FoldShadows } from "./FoldShadows.ts";
import type { IFlipBookRendererOptions } from "./flipBookOptions.ts";
import { getLeafProgress } from "./leafProgress.ts";

const className = "lumestra-paged-view-flip-book";
/** Above all pages and shadows at rest. */
const turningZIndex = "15";

/** An open book: a leaf turns about the spine, with one page on its front and the next on its back. */
export class FlipBookView implements PagedView {
	readonly pagesInView = 2;
	readonly #element: HTMLElement;
	readonly #pageSize: Dimensions;
	readonly #options: IFlipBookRendererOptions;
	readonly #durations: TurnDurations;
	readonly #fade: JumpFade;
	readonly #turns: LeafTurns;
	readonly #shadows: BookShadows;
	readonly #foldShadows: FoldShadows | null;
	readonly #foldPictures = new Map<HTMLElement, HTMLImageElement>();
	/** Measured once for each drag, before anything moves. */
	#left: number | null = null;

	constructor(element: HTMLElement, bookSize: Dimensions, options: IFlipBookRendererOptions) {
		this.#element = element;
		// Set before the shadows and slots are made, because their boxes take this size. A book of
		// 1000 by 667 has pages of 500 by 667.
		this.#pageSize = { width: Math.ceil(bookSize.width / 2), height: Math.ceil(bookSize.height) };
		this.#options = options;
		this.#durations = getLeafDurations(options);
		element.classList.add(className);
		// The fade sets only the property and duration of the transition, so its easing has to
		// come from here.
		element.style.transitionTimingFunction = easings.fade;
		this.#fade = new JumpFade(element, this.#durations.goToMs, options.disableAnimations);
		this.#turns = new LeafTurns({
			build: (move, slots, easing) => this.#buildTurn(move, slots, easing),
			disableAnimations: options.disableAnimations,
			draggedLeftEasing: easings.leaf,
			getProgress: (drag, side) => this.#getProgress(drag, side),
			pagesInView: this.pagesInView,
			rubberBandElasticity: options.rubberBandElasticity,
			turnMs: this.#durations.turnMs,
			width: bookSize.width,
		});
		this.#shadows = new BookShadows(element, options, () => this.#createBox());
		// Null also where blob URLs are unsupported, even with the option on; the slots then get
		// no picture at all.
		this.#foldShadows = options.showPageFoldShadow ? FoldShadows.create() : null;
	}

	createSlotContainer(): SlotElements {
		const container = this.#createBox();
		if (this.#foldShadows) {
			const picture = container.ownerDocument.createElement("img");
			picture.className = `${className}__page-fold-shadow`;
			picture.style.opacity = String(this.#options.pageFoldShadowOpacity);
			picture.setAttribute("role", "presentation");
			picture.alt = "";
			container.append(picture);
			// The picture has no source yet, since only the slot's distance decides which side of
			// the spine it is on. The layout at rest looks it up by container.
			this.#foldPictures.set(container, picture);
		}
		return { container, pageContainer: container };
	}

	layoutSlotsAtRest(slots: readonly PageSlot[]): void {
		for (const slot of slots) {
			const { container, distance } = slot;
			// Even distances are left pages and odd ones right pages, also below zero: -2, 0 and 2
			// are left, while -1 % 2 is -1 and so counts as right.
			const isLeft = distance % 2 === 0;
			const isShown = isVisibleDistance(distance, this.pagesInView) && !this.#isHiddenAsEmpty(slot);
			container.classList.toggle(`${className}__left-spread`, isLeft);
			container.classList.toggle(`${className}__right-spread`, !isLeft);
			// Also takes back the visibility that a turn gave to pages outside the spread.
			container.style.visibility = isShown ? "visible" : "hidden";
			applyStyle(container, getRestingState(distance));
			this.#showFoldShadow(container, isLeft);
		}
		this.#shadows.layoutAtRest(slots);
		// Comes after the resting styles are written: an animation with fill "both" overrides
		// inline styles while it is in effect, so the new places must be ready underneath when it
		// goes.
		this.#turns.endTurns();
		// Makes the next drag measure again, as the book may lie elsewhere by then.
		this.#left = null;
	}

	animate(move: SlotMove, slots: readonly PageSlot[]): Promise<void> {
		return this.#turns.play(move, slots);
	}

	drag(slots: readonly PageSlot[], drag: Drag): void {
		this.#turns.drag(slots, drag);
	}

	getReleaseMove(drag: Drag): SlotMove {
		return this.#turns.getReleaseMove(drag);
	}

	fadeOutForJump(): void {
		// A leaf still turning is ended first; the element then disappears at once, and only its
		// return takes time.
		this.#turns.endTurns();
		this.#fade.hide();
	}

	fadeInAfterJump(): Promise<void> {
		return this.#fade.fadeIn();
	}

	showAfterJump(): void {
		this.#fade.show();
	}

	getTargetDistance(page: IRenderableDocumentPage): number {
		return page.getSpreadSlot() === PageSpreadSlot.RIGHT ? 1 : 0;
	}

	getPageContainerSize(): Dimensions {
		return this.#pageSize;
	}

	destroy(): void {
		this.#turns.endTurns();
		// Also settles a fade that is still running, so that nobody waits for it forever.
		this.#fade.destroy();
		this.#foldShadows?.destroy();
	}

	#createBox(): HTMLElement {
		const box = this.#element.ownerDocument.createElement("div");
		box.className = `${className}__container`;
		box.style.width = `${this.#pageSize.width}px`;
		box.style.height = `${this.#pageSize.height}px`;
		this.#element.append(box);
		return box;
	}

	/**
	 * With the book's left edge at 0, a width of 1000 and the finger at 500, the edge is on the
	 * spine and the leaf has turned by 0.5, provided the drag without its slack has covered at
	 * least 150. A shorter drag gives proportionally less.
	 */
	#getProgress(drag: Drag, side: Side): number {
		this.#left ??= this.#element.getBoundingClientRect().left;
		return getLeafProgress(drag, side, {
			left: this.#left,
			width: this.#pageSize.width * 2,
			perspectiveFactor: this.#options.perspectiveFactor,
		});
	}

	/**
	 * Builds both faces of one leaf as a single group. They share the timing and rotate about the
	 * spine by the same half turn, which keeps them together as one sheet.
	 */
	#buildTurn(move: LeafMove, slots: readonly PageSlot[], easing: string): AnimationGroup {
		const turn = new AnimationGroup();
		const timing: KeyframeAnimationOptions = { duration: this.#durations.turnMs, easing, fill: "both" };
		const add = (slot: PageSlot | undefined, from: StyleDescription, to: StyleDescription) => {
			if (slot) {
				turn.add(slot.container, buildKeyframes(slot.container, [from, to]), timing);
			}
		};
		const isRight = move === SlotMove.RIGHT;
		// Moving right, page 1 is the front and goes from 0 to -180 degrees, while page 2 is the
		// back and goes from 180 to 0. Moving left, page 0 goes from 0 to 180 and page -1 from
		// -180 to 0.
		const [front, back] = isRight ? ([1, 2] as const) : ([0, -1] as const);
		// These pages are hidden at rest. One is the back of the leaf, the other lies beneath and
		// is uncovered: for a move to the right, 2 and 3.
		for (const distance of isRight ? [2, 3] : [-2, -1]) {
			const slot = findSlot(slots, distance);
			if (slot) {
				slot.container.style.visibility = this.#isHiddenAsEmpty(slot) ? "hidden" : "visible";
			}
		}
		// Both keyframes carry the raised z-index, so the back stays on top for the whole turn.
		// The front keeps its resting one.
		add(
			findSlot(slots, back),
			{ ...getTurningState(back), zIndex: turningZIndex },
			{ ...getTurningState(isRight ? 0 : 1), zIndex: turningZIndex },
		);
		const frontSlot = findSlot(slots, front);
		// Without a front to show, the back turns alone and no shadows are added.
		if (frontSlot && !this.#isHiddenAsEmpty(frontSlot)) {
			add(frontSlot, getTurningState(front), getTurningState(isRight ? -1 : 2));
			this.#shadows.addToTurn(turn, move, slots, timing);
		}
		return turn;
	}

	#isHiddenAsEmpty(slot: PageSlot): boolean {
		// Only the end of the publication counts: a slot that is loading or has failed still shows
		// its side of the book.
		return this.#options.hideEmptySpreadSlots && slot.beyondEnd;
	}

	#showFoldShadow(container: HTMLElement, isLeft: boolean): void {
		const picture = this.#foldPictures.get(container);
		const url = (isLeft ? this.#foldShadows?.left : this.#foldShadows?.right) ?? "";
		// Assigning the same source would load the picture again at every layout.
		if (picture && picture.src !== url) {
			picture.src = url;
		}
	}
}
