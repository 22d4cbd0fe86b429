/*
 * Turns navigation requests and pointer events into moves of a slot ring, and reports to the host
 * what the ring shows. Requests arrive in reading order and are mapped to screen sides on the way
 * to the controller; the move that a released drag asks for is mapped back. Each navigation or
 * jump first stores its range result, and the controller's callbacks later notify that object, so
 * a report goes to the latest request.
 */
import {
	NavigationAction,
	ReaderViewPageProgressionDirection,
} from "../../core/readingsystem/viewEnumerations.ts";
import { Axis } from "../../core/util/enumerations.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import type { PointerEngineEvent } from "../../engine/events/inputEvents.ts";
import type { Drag } from "../../engine/input/DragMeter.ts";
import type { Dimensions, IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import type {
	ActiveTransformData,
	INavigationRangeResult,
	IRendererRuntimeHost,
	NavigationContentRanges,
	RendererRuntime,
} from "../../engine/view/rendererTypes.ts";
import { createAbortedError } from "../RendererError.ts";
import type { IRendererOptions } from "../rendererOptions.ts";
import { getContentRanges, getPagesInOrder, getVisibleRange } from "./contentRanges.ts";
import { MovingFrames } from "./MovingFrames.ts";
import { PagedPageLoader } from "./PagedPageLoader.ts";
import type { PagedView } from "./PagedView.ts";
import type { PageSlot } from "./PageSlot.ts";
import { PageSlotController, type PossibleMoves } from "./PageSlotController.ts";
import { SlotMove } from "./slotRing.ts";

/** Shows pages in a ring of slots. What it looks like is up to the view. */
export abstract class PagedRendererRuntime<
	Options extends IRendererOptions = IRendererOptions,
	View extends PagedView = PagedView,
> implements RendererRuntime
{
	protected readonly host: IRendererRuntimeHost;
	protected readonly view: View;
	protected options: Options;
	readonly #element: HTMLElement;
	readonly #displayRect: DOMRect;
	readonly #frames: MovingFrames;
	readonly #controller: PageSlotController;
	readonly #direction: ReaderViewPageProgressionDirection;
	/**
	 * Null before the first navigation and after destroy; ranges are reported to nobody then.
	 */
	#rangeResult: INavigationRangeResult | null = null;

	/** The renderer element has the size of the area and lies in the middle of the view. */
	constructor(
		host: IRendererRuntimeHost,
		options: Options,
		area: Dimensions,
		createView: (element: HTMLElement, loader: PagedPageLoader) => View,
	) {
		this.host = host;
		this.options = options;
		this.#direction = host.getPageProgressionDirection();
		const readerView = host.getReaderViewDimensions();
		// Rounding down keeps the element on whole pixels: a view 1001 wide and an area 800 wide
		// give floor(201 / 2) = 100. An area larger than the view gets a negative offset and
		// sticks out on both sides.
		this.#displayRect = new DOMRect(
			Math.floor((readerView.width - area.width) / 2),
			Math.floor((readerView.height - area.height) / 2),
			area.width,
			area.height,
		);
		this.#element = createRendererElement(host.getReaderViewElement(), this.#displayRect);
		this.#frames = new MovingFrames(this.#element);
		host.setPanZoomAllowed(true);
		const loader = new PagedPageLoader(host);
		this.view = createView(this.#element, loader);
		// The callback for settled slots reads #controller again through getContentRanges, so it
		// can run only once this assignment is done.
		this.#controller = new PageSlotController(this.view, loader, {
			onVisiblePagesLoaded: (slots) => this.#reportVisibleRange(slots),
			onAllSlotsSettled: (slots) => this.#reportContentRanges(slots),
			onTransitionStarted: () => {
				this.#frames.start();
				host.notifyTransitionStarted();
				host.setSwipeNavigationGestureAllowed(false);
			},
			onTransitionFinished: () => {
				this.#frames.stop();
				// Swiping is allowed again before the host hears of the end, so whatever the host
				// does on that notice finds it enabled.
				host.setSwipeNavigationGestureAllowed(true);
				host.notifyTransitionFinished();
			},
			onPossibleMovesChanged: (moves) => this.#reportPossibleMoves(moves),
		});
		for (const { pageContainer } of this.#controller.getSlots()) {
			pageContainer.style.backgroundColor = options.pageBackgroundColor;
		}
	}

	applyTransform(transform: ActiveTransformData | null): void {
		const { style } = this.#element;
		const isMoving = transform !== null && (transform.animating || transform.userGestureActive);
		// Browsers don't draw text anew for the zoom while they expect further changes, so it would stay blurred.
		style.willChange = isMoving ? "transform" : "";
		// Translation stands before scale, so x and y are not multiplied by the zoom. With the
		// origin at the top left corner, x = 10 and scale = 2 bring a point at 5 to 10 + 5 * 2 =
		// 20. Null clears the transform and puts the element back at its display rectangle.
		style.transform = transform
			? `translate(${transform.x}px, ${transform.y}px) scale(${transform.scale})`
			: "";
	}

	destroy(): void {
		this.#controller.destroy();
		this.#frames.destroy();
		this.#element.remove();
		this.#rangeResult = null;
	}

	getContentRanges(): NavigationContentRanges {
		return getContentRanges(this.#controller.getSlots(), this.#direction, this.view.pagesInView);
	}

	getDisplayRect(): DOMRect {
		return this.#displayRect;
	}

	getPageContainerDimensions(): Dimensions {
		return this.view.getPageContainerSize();
	}

	getRenderablePageByElement(element: Element): IRenderableDocumentPage | null {
		// The search goes by the whole slot container, not just its page container. Null means
		// that the element lies outside the slots or that its slot holds no page.
		return this.#controller.getSlots().find((slot) => slot.container.contains(element))?.page ?? null;
	}

	getRendererElement(): HTMLElement {
		return this.#element;
	}

	getSwipeNavigationAxis(): Axis {
		return Axis.X;
	}

	isNativePanXAllowed(): boolean {
		return false;
	}

	isNativePanYAllowed(): boolean {
		return false;
	}

	setOptions(options: Options): void {
		this.options = options;
	}

	/**
	 * Moves drag the pages at once, but a release only names the action to take; the turn itself
	 * starts when navigate is called with it.
	 */
	handlePointerEngineEvent(event: PointerEngineEvent, drag: Drag): NavigationAction | null {
		// While a navigation runs, pointer events are dropped, so a drag cannot shift slots that
		// are being turned.
		if (this.#controller.isNavigating()) {
			return null;
		}
		switch (event.type) {
			case "pointermove":
				this.#controller.drag(drag);
				return null;
			case "pointerup":
				return this.#toAction(this.#controller.getReleaseMove(drag));
			case "pointercancel":
				// A cancelled pointer never turns a page, however far it was dragged: the answer
				// is to stay on the current one.
				return NavigationAction.CURRENT;
			default:
				return null;
		}
	}

	async navigate(action: NavigationAction, result: INavigationRangeResult): Promise<void> {
		this.#rangeResult = result;
		switch (action) {
			case NavigationAction.CURRENT:
				return this.#controller.move(SlotMove.CURRENT);
			// A page step and a range step are the same here, as the ring turns by everything in
			// view at once. In a right-to-left book the next pages lie on the left, so NEXT
			// becomes LEFT.
			case NavigationAction.PREVIOUS_RENDERABLE_PAGE:
			case NavigationAction.PREVIOUS_CONTENT_RANGE:
				return this.#controller.move(this.#isRightToLeft() ? SlotMove.RIGHT : SlotMove.LEFT);
			case NavigationAction.NEXT_RENDERABLE_PAGE:
			case NavigationAction.NEXT_CONTENT_RANGE:
				return this.#controller.move(this.#isRightToLeft() ? SlotMove.LEFT : SlotMove.RIGHT);
			default:
				// As the method is async, this reaches the caller as a rejected promise and not as
				// an exception.
				throw createAbortedError();
		}
	}

	navigateTo(location: IContentLocation, result: INavigationRangeResult): Promise<void> {
		// The load is passed as a function, so no page is requested until the controller calls it.
		return this.#jump(() => this.host.loadPageByContentLocation(location, true), result);
	}

	navigateToStart(result: INavigationRangeResult): Promise<void> {
		return this.#jump(() => this.host.loadFirstPage(true), result);
	}

	#jump(load: () => Promise<IRenderableDocumentPage>, result: INavigationRangeResult): Promise<void> {
		this.#rangeResult = result;
		// Nobody sees a runtime that is still covered by the one before, so a fade would only cost time.
		return this.#controller.jump(load, !this.host.isRendererRuntimeVisible());
	}

	#isRightToLeft(): boolean {
		return this.#direction === ReaderViewPageProgressionDirection.RTL;
	}

	/**
	 * The reverse of the mapping in navigate: LEFT means next in a right-to-left book and previous
	 * otherwise.
	 */
	#toAction(move: SlotMove): NavigationAction {
		switch (move) {
			case SlotMove.LEFT:
				return this.#isRightToLeft()
					? NavigationAction.NEXT_CONTENT_RANGE
					: NavigationAction.PREVIOUS_CONTENT_RANGE;
			case SlotMove.RIGHT:
				return this.#isRightToLeft()
					? NavigationAction.PREVIOUS_CONTENT_RANGE
					: NavigationAction.NEXT_CONTENT_RANGE;
			default:
				// CURRENT and GOTO pass through under their own value, so NavigationAction has to
				// contain both strings.
				return move;
		}
	}

	#reportVisibleRange(slots: readonly PageSlot[]): void {
		// Without a range result the host isn't told about updated pages either.
		if (this.#rangeResult) {
			const pages = this.#getVisiblePages(slots);
			this.#rangeResult.notifyVisibleRangeChanged(getVisibleRange(pages), pages);
			this.host.notifyVisiblePagesUpdated();
		}
	}

	#reportContentRanges(slots: readonly PageSlot[]): void {
		this.#rangeResult?.notifyContentRangesChanged(this.getContentRanges(), this.#getVisiblePages(slots));
		// Sent even without a range result, unlike the notice about visible pages.
		this.host.notifyPageLoadingComplete();
	}

	#reportPossibleMoves({ left, current, right }: PossibleMoves): void {
		// Sides become reading order: with left = true and right = false, a right-to-left book can
		// go to the next page but not to the previous one.
		const [previous, next] = this.#isRightToLeft() ? [right, left] : [left, right];
		this.host.notifyPossibleNavigationActions({
			previousRenderablePage: previous,
			nextRenderablePage: next,
			nextContentRange: next,
			previousContentRange: previous,
			current,
		});
	}

	#getVisiblePages(slots: readonly PageSlot[]): IRenderableDocumentPage[] {
		return getPagesInOrder(
			slots.filter((slot) => slot.visible),
			this.#direction,
		);
	}
}

function createRendererElement(parent: HTMLElement, rect: DOMRect): HTMLElement {
	// The element is created by the parent's own document, which need not be the global one.
	const element = parent.ownerDocument.createElement("div");
	// The stylesheet positions this class absolutely, without which left and top would have no
	// effect, and sets the transform origin that applyTransform counts on.
	element.className = "lumestra-renderer-paginated";
	element.style.left = `${rect.x}px`;
	element.style.top = `${rect.y}px`;
	element.style.width = `${rect.width}px`;
	element.style.height = `${rect.height}px`;
	// iOS raises clicks only under an element that listens for them.
	element.addEventListener("click", () => {});
	parent.appendChild(element);
	return element;
}
