/*
 * Puts a scrolling element into the reader view and answers the host's questions about it. The
 * column holds the documents inside that element, and the navigation moves through them; both work
 * on the same element. Requests to go somewhere pass on to the navigation together with their
 * range result, while sizes and scroll position are read here directly. Destroying the runtime
 * ends the navigation before the documents are given up.
 */
import {
	type NavigationAction,
	ReaderViewPageProgressionDirection,
} from "../../core/readingsystem/viewEnumerations.ts";
import { clamp } from "../../core/util/clamp.ts";
import { Axis } from "../../core/util/enumerations.ts";
import { type Length, LengthUtils } from "../../core/util/LengthUtils.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import type { PointerEngineEvent } from "../../engine/events/inputEvents.ts";
import type { Drag } from "../../engine/input/DragMeter.ts";
import type { Dimensions, IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import type {
	INavigationRangeResult,
	IRendererRuntimeHost,
	RendererRuntime,
	ScrollState,
} from "../../engine/view/rendererTypes.ts";
import { DocumentColumn } from "./DocumentColumn.ts";
import { getSwipeAction } from "./getSwipeAction.ts";
import { getReadingAreaOffsets, type ReadingAreaOffsets } from "./readingArea.ts";
import { ScrolledNavigation } from "./ScrolledNavigation.ts";
import type { ISingleDocumentScrollRendererOptions } from "./scrollRendererOptions.ts";

/** Shows one reader document at a time as a scrolling column. */
export class SingleDocumentScrollRendererRuntime implements RendererRuntime {
	readonly #host: IRendererRuntimeHost;
	/** As the first document is laid out: new options are for the next runtime. */
	readonly #pageSize: Dimensions;
	readonly #element: HTMLElement;
	readonly #column: DocumentColumn;
	readonly #navigation: ScrolledNavigation;
	#destroyed = false;

	constructor(
		host: IRendererRuntimeHost,
		options: ISingleDocumentScrollRendererOptions,
		offsets: ReadingAreaOffsets,
		columnSize: Dimensions,
	) {
		this.#host = host;
		const { width, height } = columnSize;
		// Without the aspect ratio the column is as tall as the view, so the page height is
		// derived from the width instead: 600 at a ratio of 0.75 gives 800. Otherwise it is one
		// pixel less than the column's height.
		this.#pageSize = {
			width,
			height: options.ignoreAspectRatio ? Math.floor(width / host.getPreferredPageAspectRatio()) : height - 1,
		};
		const readerViewElement = host.getReaderViewElement();
		this.#element = readerViewElement.ownerDocument.createElement("div");
		this.#element.className = "lumestra-renderer-scrolled-document";
		readerViewElement.append(this.#element);
		this.#column = new DocumentColumn(host, this.#element, columnSize.width, options.pageBackgroundColor);
		this.#navigation = new ScrolledNavigation(host, this.#element, this.#column, offsets);
		host.setSwipeNavigationGestureAllowed(true);
	}

	/** A scrolled document is neither panned nor zoomed. */
	applyTransform(): void {}

	destroy(): void {
		if (!this.#destroyed) {
			this.#destroyed = true;
			// Goes first: it makes running navigations stale and clears the scroll timer, so that
			// nothing acts on documents that are being unloaded.
			this.#navigation.destroy();
			this.#column.unloadAll();
			this.#element.remove();
		}
	}

	getDisplayRect(): DOMRect {
		const { width, height } = this.#host.getReaderViewDimensions();
		const columnWidth = this.#pageSize.width;
		// Centred sideways and as tall as the view, whatever the page height: a column of 601 in a
		// view of 1000 starts at 199.
		return new DOMRect(Math.floor((width - columnWidth) / 2), 0, columnWidth, height);
	}

	getPageContainerDimensions(): Dimensions {
		return this.#pageSize;
	}

	getRenderablePageByElement(element: Element): IRenderableDocumentPage | null {
		return this.#column.findPage(element);
	}

	getRendererElement(): HTMLElement {
		return this.#element;
	}

	getScrollState(): ScrollState | null {
		// Also covers an empty column, where there is no current document to ask.
		if (!this.#column.get(0)?.isRendered()) {
			return null;
		}
		const { clientHeight, scrollHeight, scrollTop } = this.#element;
		// Stays true until 200 ms have passed without movement, so the position may already be
		// final.
		const scrolling = this.#navigation.isScrolling();
		return { rendererClientHeight: clientHeight, scrollHeight, scrollTop, scrolling };
	}

	getSwipeNavigationAxis(): Axis {
		return Axis.X;
	}

	handlePointerEngineEvent(event: PointerEngineEvent, drag: Drag): NavigationAction | null {
		// A swipe is judged as a whole on release; a cancelled pointer leads nowhere.
		if (event.type !== "pointerup") {
			return null;
		}
		// Measured against the whole view, not the column. In a view 1000 wide, a drag of -200
		// passes the threshold of 150 and means the next document from left to right, or the
		// previous one from right to left.
		return getSwipeAction(drag, {
			width: this.#host.getReaderViewDimensions().width,
			isLeftToRight: this.#host.getPageProgressionDirection() !== ReaderViewPageProgressionDirection.RTL,
			possibleActions: this.#navigation.getPossibleActions(),
		});
	}

	isNativePanXAllowed(): boolean {
		return false;
	}

	isNativePanYAllowed(): boolean {
		return true;
	}

	setOptions(
		options: ISingleDocumentScrollRendererOptions,
		offsets: ReadingAreaOffsets = getReadingAreaOffsets(options, this.#element.clientHeight),
	): void {
		// Scrolls nothing by itself: the new offsets count from the next time a target position is
		// worked out.
		this.#navigation.setOffsets(offsets);
	}

	onContentHeightChanged(): void {
		this.#host.notifyScrollHeightChanged();
	}

	onReadingPositionChanged(location: IContentLocation, rangeToKeepInView?: IContentLocation): void {
		// Without a range, a new reading position leaves the scroll position alone.
		if (rangeToKeepInView) {
			this.#navigation.followReadingPosition(location, rangeToKeepInView);
		}
	}

	scrollBy(length: Length): boolean {
		const { clientHeight, scrollHeight, scrollTop } = this.#element;
		const distance = LengthUtils.getLengthAsCssPixels(length, clientHeight);
		if (Number.isNaN(distance)) {
			return false;
		}
		// The tracker lowers this further to the last reachable position: from 1400, a distance of
		// 400 in a height of 2000 gives 1800, which becomes 1500 when 500 are visible. It also
		// remembers the target, so the scroll isn't taken for the reader's own.
		this.#navigation.scrollTo(clamp(scrollTop + distance, 0, scrollHeight));
		return true;
	}

	tellPlace(): Promise<void> {
		// Settles at once before the first navigation, and failures are logged instead of passed
		// on.
		return this.#navigation.refreshContentRanges();
	}

	navigate(
		action: NavigationAction,
		result: INavigationRangeResult,
		target?: IContentLocation,
		rangeToKeepInView?: IContentLocation,
	): Promise<void> {
		// The result is compared by identity, so each navigation needs an object of its own.
		// Within the document on show the promise settles without waiting for the scroll; for
		// another document it waits until that one has rendered and been placed, and rejects if a
		// newer navigation takes over meanwhile.
		return this.#navigation.navigate(action, result, target, rangeToKeepInView);
	}

	navigateTo(location: IContentLocation, result: INavigationRangeResult): Promise<void> {
		// Rejects if the location's document isn't in the column, and leaves what is on show in
		// place.
		return this.#navigation.navigateTo(location, result);
	}

	navigateToStart(result: INavigationRangeResult): Promise<void> {
		return this.#navigation.navigateToStart(result);
	}
}
