import { PageSpreadSlot } from "../../core/publication/enumerations.ts";
import { clamp } from "../../core/util/clamp.ts";
import { Axis } from "../../core/util/enumerations.ts";
import { type Drag, withoutSlack } from "../../engine/input/DragMeter.ts";
import type { Dimensions, IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import { AnimationGroup } from "../animation/AnimationGroup.ts";
import {
	applyRubberBand,
	easings,
	getSwipeDuration,
	getSwipeDurations,
	type TurnDurations,
} from "../animation/turnTiming.ts";
import { JumpFade } from "../paged/JumpFade.ts";
import type { PagedPageLoader } from "../paged/PagedPageLoader.ts";
import type { PagedView } from "../paged/PagedView.ts";
import { findSlot, type PageSlot, type SlotElements } from "../paged/PageSlot.ts";
import { getSpreadDistance, type PagesInView, type Side, SlotMove } from "../paged/slotRing.ts";
import type { IRendererOptions } from "../rendererOptions.ts";

export interface ISwipeRendererOptions extends IRendererOptions {
	/** X lays the pages side by side, Y one above the other. */
	direction: Axis;
	/** Between 0 and 1: how far the pages follow the finger where there is no further page. */
	rubberBandElasticity: number;
	/** Keeps neighbours out of sight where the view doesn't fill the window. */
	useWindowDimensionsForPageContainers: boolean;
}

export interface SwipeViewParts {
	/** The class of the renderer element, and the beginning of all others. */
	className: string;
	element: HTMLElement;
	elementSize: Dimensions;
	loader: PagedPageLoader;
	/** Least gap along the axis, in CSS pixels. */
	minMargin: number;
	options: ISwipeRendererOptions;
	pageSize: Dimensions;
	pagesInView: PagesInView;
	showPageShadow: boolean;
}

/** Pages must have followed the finger so far, in CSS pixels, to go on by themselves. */
const minReleaseWay = 32;
/** Where slots wait that have no place in the strip, in strides. */
const parkingDistance = -20;

/** Pages, or spreads, in a strip that slides under the finger. */
export class SwipeView implements PagedView {
	readonly pagesInView: PagesInView;
	readonly #parts: SwipeViewParts;
	readonly #durations: TurnDurations;
	readonly #fade: JumpFade;
	readonly #isHorizontal: boolean;
	/** Way from one page or spread to the next. */
	readonly #stride: number;
	/** Width of a slot; right-hand pages are shifted by it. */
	readonly #slotWidth: number;
	#turn: AnimationGroup | null = null;
	/** How far the strip has followed the finger. */
	#dragOffset = 0;

	constructor(parts: SwipeViewParts) {
		const { element, elementSize, options, pagesInView } = parts;
		this.pagesInView = pagesInView;
		this.#parts = parts;
		this.#durations = getSwipeDurations(options);
		this.#fade = new JumpFade(element, this.#durations.goToMs, options.disableAnimations);
		this.#isHorizontal = options.direction === Axis.X;
		this.#slotWidth = Math.ceil(elementSize.width / pagesInView);
		this.#stride = getStride(parts, this.#isHorizontal);
		element.classList.add(parts.className);
	}

	createSlotContainer(): SlotElements {
		const { className, element, elementSize, pageSize, showPageShadow } = this.#parts;
		const container = element.ownerDocument.createElement("div");
		container.className = `${className}__container`;
		container.style.visibility = "hidden";
		setSize(container, { width: this.#slotWidth, height: elementSize.height });
		const pageContainer = element.ownerDocument.createElement("div");
		pageContainer.className = `${className}__page-container`;
		if (showPageShadow) {
			pageContainer.classList.add(`${className}__page-container--background-shadow`);
		}
		setSize(pageContainer, pageSize);
		// Centred by the browser, a page would stand at half pixels in a room of odd size, and its text would blur.
		pageContainer.style.marginTop = `${Math.round((elementSize.height - pageSize.height) / 2)}px`;
		if (this.pagesInView === 1) {
			pageContainer.style.marginLeft = `${Math.round((elementSize.width - pageSize.width) / 2)}px`;
		}
		container.append(pageContainer);
		element.append(container);
		return { container, pageContainer };
	}

	layoutSlotsAtRest(slots: readonly PageSlot[]): void {
		this.#dragOffset = 0;
		for (const slot of slots) {
			const { classList, style } = slot.container;
			if (this.pagesInView === 2) {
				// Pages of a spread touch each other in the middle.
				classList.toggle(`${this.#parts.className}__container--left`, slot.distance % 2 === 0);
			}
			style.visibility = this.#getSpread(slot) === 0 && !slot.beyondEnd ? "visible" : "hidden";
			style.transform = this.#getTransform(slot, 0);
			style.willChange = "";
		}
		this.#turn?.destroy();
		this.#turn = null;
	}

	drag(slots: readonly PageSlot[], drag: Drag): void {
		const { disableAnimations, rubberBandElasticity } = this.#parts.options;
		let offset = clamp(this.#getWay(drag), -this.#stride, this.#stride);
		if (!disableAnimations) {
			if (offset !== 0 && this.#isAtEnd(slots, offset > 0 ? -1 : 1)) {
				offset = applyRubberBand(offset, rubberBandElasticity);
			}
			for (const slot of slots) {
				this.#prepareToMove(slot);
				slot.container.style.transform = this.#getTransform(slot, offset);
			}
		}
		this.#dragOffset = offset;
	}

	getReleaseMove(drag: Drag): SlotMove {
		const way = this.#getWay(drag);
		const velocity = this.#isHorizontal ? drag.velocityX : drag.velocityY;
		if (way > minReleaseWay && velocity > 0) {
			return SlotMove.LEFT;
		}
		return way < -minReleaseWay && velocity < 0 ? SlotMove.RIGHT : SlotMove.CURRENT;
	}

	async animate(move: SlotMove, slots: readonly PageSlot[]): Promise<void> {
		this.#turn?.destroy();
		this.#turn = null;
		const returns = move === SlotMove.CURRENT;
		const isDragged = this.#dragOffset !== 0;
		if (this.#parts.options.disableAnimations || (returns && !isDragged)) {
			return;
		}
		const turn = new AnimationGroup();
		const timing: KeyframeAnimationOptions = {
			duration: getSwipeDuration(this.#dragOffset, this.#stride, this.#durations.turnMs, returns),
			easing: isDragged ? easings.swipeAfterDrag : easings.swipeFromRest,
			fill: "both",
		};
		const targetOffset = getTargetSpread(move) * this.#stride;
		for (const slot of slots) {
			const spread = this.#getSpread(slot);
			// The spread on the side that the strip moves to would only slide about out of sight.
			if (returns || spread === 0 || spread === -getTargetSpread(move)) {
				this.#prepareToMove(slot);
				turn.add(
					slot.container,
					[
						{ transform: this.#getTransform(slot, this.#dragOffset) },
						{ transform: this.#getTransform(slot, targetOffset) },
					],
					timing,
				);
			} else {
				slot.container.style.visibility = "hidden";
			}
		}
		this.#turn = turn;
		await turn.play();
	}

	fadeOutForJump(): void {
		this.#turn?.pause();
		this.#fade.hide();
	}

	fadeInAfterJump(): Promise<void> {
		return this.#fade.fadeIn();
	}

	showAfterJump(): void {
		this.#fade.show();
	}

	getTargetDistance(page: IRenderableDocumentPage): number {
		return this.pagesInView === 2 && page.getSpreadSlot() === PageSpreadSlot.RIGHT ? 1 : 0;
	}

	getPageContainerSize(): Dimensions {
		return this.#parts.pageSize;
	}

	destroy(): void {
		this.#turn?.destroy();
		this.#fade.destroy();
	}

	#getWay({ x, y, slack }: Drag): number {
		return withoutSlack(this.#isHorizontal ? x : y, slack);
	}

	#getSpread(slot: PageSlot): number {
		return getSpreadDistance(slot.distance, this.pagesInView);
	}

	#getTransform(slot: PageSlot, offset: number): string {
		const spread = this.#getSpread(slot);
		const position = this.#stride * (Math.abs(spread) <= 1 ? spread : parkingDistance) + offset;
		const shift = this.pagesInView === 2 && slot.distance % 2 !== 0 ? this.#slotWidth : 0;
		return this.#isHorizontal
			? `translate(${position + shift}px, 0px)`
			: `translate(${shift}px, ${position}px)`;
	}

	/** With a layer of its own a page moves without being drawn again. Where there is no page there is no paper. */
	#prepareToMove(slot: PageSlot): void {
		slot.container.style.visibility = slot.beyondEnd ? "hidden" : "visible";
		slot.container.style.willChange = "transform";
	}

	#isAtEnd(slots: readonly PageSlot[], side: Side): boolean {
		const outermost = findSlot(slots, side < 0 ? 0 : this.pagesInView - 1);
		if (!outermost?.page) {
			return outermost?.beyondEnd ?? false;
		}
		return !this.#parts.loader.hasPageBeside(outermost.page, side);
	}
}

/** Where a move takes the spread in view. */
function getTargetSpread(move: SlotMove): number {
	if (move === SlotMove.CURRENT) {
		return 0;
	}
	return move === SlotMove.RIGHT ? -1 : 1;
}

function getStride(parts: SwipeViewParts, isHorizontal: boolean): number {
	const { element, elementSize, minMargin, options, pageSize, pagesInView } = parts;
	const window = options.useWindowDimensionsForPageContainers ? element.ownerDocument.defaultView : null;
	const room = isHorizontal
		? (window?.innerWidth ?? elementSize.width)
		: (window?.innerHeight ?? elementSize.height);
	const stride = Math.ceil(room) + 1;
	const gap = stride - (isHorizontal ? pageSize.width * pagesInView : pageSize.height);
	return gap < minMargin ? stride + Math.ceil(minMargin) - gap : stride;
}

function setSize({ style }: HTMLElement, { width, height }: Dimensions): void {
	style.width = `${width}px`;
	style.height = `${height}px`;
}
