import { logFailure } from "../../core/logging/logFailure.ts";
import { NavigationAction } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import type {
	INavigationRangeResult,
	IRendererRuntimeHost,
	PossibleNavigationActions,
	ScrollInfo,
} from "../../engine/view/rendererTypes.ts";
import { createAbortedError, RendererError, RendererErrorType } from "../RendererError.ts";
import { ContentRangeReporter } from "./ContentRangeReporter.ts";
import type { DocumentColumn } from "./DocumentColumn.ts";
import { findScrollTopToKeepInView } from "./keepInView.ts";
import { getScrollBand, type ReadingAreaOffsets } from "./readingArea.ts";
import type { ScrolledDocument } from "./ScrolledDocument.ts";
import { ScrollTracker } from "./ScrollTracker.ts";
import { createNavigationError, getStepTarget } from "./stepTarget.ts";

/** Time to paint the page. After it, where the reader is no longer waits for the neighbours. */
const placeDelayMs = 50;

interface GoToOptions {
	/** What to keep in view beside the target, when its document is on show already. */
	rangeToKeepInView?: IContentLocation | undefined;
	/** A step back leads to the end of its target: the reader goes on upwards from where he was. */
	showsEnd?: boolean | undefined;
	/** Scrolls only if the target isn't in view. */
	mayStay?: boolean | undefined;
}

/**
 * Leads the reader through scrolled documents. The range result of the latest navigation stands for that navigation:
 * work that began under another one is stale.
 */
export class ScrolledNavigation {
	readonly #host: IRendererRuntimeHost;
	readonly #element: HTMLElement;
	readonly #column: DocumentColumn;
	readonly #tracker: ScrollTracker;
	readonly #reporter: ContentRangeReporter;
	#offsets: ReadingAreaOffsets;
	/** Where the latest navigation went. */
	#target: IContentLocation | null = null;
	#rangeResult: INavigationRangeResult | null = null;
	#keptRange: IContentLocation | null = null;
	#destroyed = false;

	/** The column lies in the element, which scrolls. */
	constructor(
		host: IRendererRuntimeHost,
		element: HTMLElement,
		column: DocumentColumn,
		offsets: ReadingAreaOffsets,
	) {
		this.#host = host;
		this.#element = element;
		this.#column = column;
		this.#offsets = offsets;
		this.#reporter = new ContentRangeReporter(host, element, column);
		this.#tracker = new ScrollTracker(
			element,
			() => this.#onScrollStarted(),
			(info) => this.#onScrollEnded(info),
		);
	}

	destroy(): void {
		this.#destroyed = true;
		this.#rangeResult = null;
		this.#tracker.destroy();
	}

	isScrolling(): boolean {
		return this.#tracker.isScrolling();
	}

	scrollTo(top: number): void {
		this.#tracker.scrollTo(top);
	}

	getPossibleActions(): PossibleNavigationActions | null {
		return this.#reporter.getPossibleActions();
	}

	setOffsets(offsets: ReadingAreaOffsets): void {
		this.#offsets = offsets;
	}

	/** Settles when the view knows what is on show. */
	async refreshContentRanges(): Promise<void> {
		const result = this.#rangeResult;
		if (result) {
			await this.#reporter.refresh(result, this.#offsets, () => this.#isCurrent(result)).catch(logFailure);
		}
	}

	/** Something reads on: what it reads is kept in view as long as the reader stays with it. */
	followReadingPosition(location: IContentLocation, rangeToKeepInView: IContentLocation): void {
		this.#keepInView(location, rangeToKeepInView, true).catch(logFailure);
	}

	async navigate(
		action: NavigationAction,
		result: INavigationRangeResult,
		target?: IContentLocation,
		rangeToKeepInView?: IContentLocation,
	): Promise<void> {
		switch (action) {
			case NavigationAction.PREVIOUS_CONTENT_RANGE:
			case NavigationAction.NEXT_CONTENT_RANGE: {
				if (target && rangeToKeepInView && this.#column.find(target) === this.#column.get(0)) {
					return this.#goTo(target, result, { rangeToKeepInView });
				}
				const showsEnd = action === NavigationAction.PREVIOUS_CONTENT_RANGE;
				return this.#goTo(getStepTarget(action, this.#reporter.getRanges()), result, { showsEnd });
			}
			case NavigationAction.CURRENT:
				return target && this.#isPlaceUnknown()
					? this.#goTo(target, result, { mayStay: true })
					: this.#stay(result);
			case NavigationAction.PREVIOUS_RENDERABLE_PAGE:
				return this.#goToDocument(
					this.#column.get(-1),
					result,
					"navigate to previous reader document, but there is no previous document.",
				);
			case NavigationAction.NEXT_RENDERABLE_PAGE:
				return this.#goToDocument(
					this.#column.get(1),
					result,
					"navigate to next renderable page, but there is no next document.",
				);
			default:
				throw createAbortedError();
		}
	}

	navigateTo(location: IContentLocation, result: INavigationRangeResult): Promise<void> {
		return this.#goTo(location, result);
	}

	async navigateToStart(result: INavigationRangeResult): Promise<void> {
		const first = this.#column.getFirst();
		if (!first) {
			throw new RendererError(
				RendererErrorType.READER_DOCUMENT_NOT_FOUND,
				"navigateToStart called, but there are no ReaderDocuments.",
			);
		}
		return this.#goTo(first.readerDocument.getContentLocation(), result);
	}

	async #goToDocument(
		document: ScrolledDocument | undefined,
		result: INavigationRangeResult,
		failure: string,
	): Promise<void> {
		if (!document) {
			throw createNavigationError(failure);
		}
		return this.#goTo(document.readerDocument.getContentLocation(), result);
	}

	async #stay(result: INavigationRangeResult): Promise<void> {
		// A document that is still on its way would stay hidden if its navigation just became stale.
		if (this.#target && !this.#isOnShow(this.#column.get(0))) {
			return this.#goTo(this.#target, result);
		}
		this.#rangeResult = result;
		this.#finishInBackground(result).catch(logFailure);
	}

	async #goTo(
		location: IContentLocation,
		result: INavigationRangeResult,
		{ mayStay, rangeToKeepInView, showsEnd }: GoToOptions = {},
	): Promise<void> {
		if (this.#destroyed) {
			throw createAbortedError();
		}
		this.#rangeResult = result;
		this.#host.notifyTransitionStarted();
		this.#assertCurrent(result);
		const document = this.#column.find(location);
		if (!document) {
			this.#host.notifyTransitionFinished();
			// What is on show stays, and the new result must hear of it.
			this.refreshContentRanges();
			throw new RendererError(
				RendererErrorType.READER_DOCUMENT_NOT_FOUND,
				"navigateTo called, but the ReaderDocument for the ContentLocation was not found.",
			);
		}
		const isOnShow = document === this.#column.get(0) && this.#isOnShow(document);
		if (!isOnShow) {
			this.#tracker.reset();
			this.#tracker.setListening(false);
			this.#reporter.reset();
			this.#element.scrollTop = 0;
			this.#element.style.overflow = "hidden";
			document.container.style.visibility = "hidden";
			this.#column.makeCurrent(document);
		}
		this.#target = location;
		this.#reporter.publishPossibleActions(false);
		const shown = this.#showDocument(document, location, result, {
			mayStay,
			rangeToKeepInView: isOnShow ? rangeToKeepInView : undefined,
			showsEnd,
		});
		this.#host.notifyTransitionFinished();
		if (isOnShow) {
			shown.then(() => this.#finishInBackground(result)).catch(logFailure);
		} else {
			await shown;
			this.#finishInBackground(result).catch(logFailure);
		}
	}

	async #showDocument(
		document: ScrolledDocument,
		location: IContentLocation,
		result: INavigationRangeResult,
		{ mayStay, rangeToKeepInView, showsEnd }: GoToOptions,
	): Promise<void> {
		try {
			const page = await document.render(true);
			this.#assertCurrent(result);
			page.setVisible(true);
			this.#host.notifyVisiblePagesUpdated();
			this.#host.notifyTransitionFinished();
			this.#host.notifyScrollHeightChanged();
			const { rects } = await page.fetchOverlayRectsForContentLocation(location);
			this.#assertCurrent(result);
			this.#tracker.setListening(true);
			const isInView =
				rangeToKeepInView !== undefined && (await this.#keepInView(location, rangeToKeepInView, false));
			this.#assertCurrent(result);
			if (!isInView) {
				const { clientHeight, scrollTop } = this.#element;
				const { lower, upper } = getScrollBand(rects[0]?.top ?? 0, clientHeight, this.#offsets);
				const end = showsEnd ? Math.max(...rects.map((rect) => rect.bottom)) : 0;
				const isSeen = mayStay && lower <= scrollTop && scrollTop <= upper;
				this.#tracker.scrollTo(isSeen ? scrollTop : Math.max(upper, end - clientHeight));
			}
		} finally {
			// Shown only now, or the reader would see the document's beginning before the place he goes to.
			if (this.#isCurrent(result)) {
				document.container.style.visibility = "";
				this.#element.style.overflow = "";
			}
		}
	}

	/** The neighbours come last, so that the reader need not wait for them. */
	async #finishInBackground(result: INavigationRangeResult): Promise<void> {
		this.#assertCurrent(result);
		const timer = setTimeout(() => {
			if (this.#isCurrent(result)) {
				this.refreshContentRanges();
			}
		}, placeDelayMs);
		await this.#column.renderNeighbours();
		clearTimeout(timer);
		this.#assertCurrent(result);
		this.#host.notifyPageLoadingComplete();
		this.refreshContentRanges();
	}

	/** Answers whether there was anything to scroll to. */
	async #keepInView(
		location: IContentLocation,
		range: IContentLocation,
		followsReading: boolean,
	): Promise<boolean> {
		const result = this.#rangeResult;
		const document = this.#column.get(0);
		const page = document?.getPage();
		const visibleRange = this.#reporter.getRanges().middle;
		if (!visibleRange || !page || this.#column.find(location) !== document) {
			return false;
		}
		const isSameRange = this.#keptRange?.equals(range) ?? false;
		this.#keptRange = range;
		const scrollTop = await findScrollTopToKeepInView({
			page,
			target: location,
			range,
			isSameRange,
			visibleRange,
			followsReading,
			clientHeight: this.#element.clientHeight,
			offsets: this.#offsets,
		});
		if (scrollTop === null || result !== this.#rangeResult) {
			return false;
		}
		this.#tracker.scrollTo(scrollTop);
		return true;
	}

	#onScrollStarted(): void {
		this.#reporter.dropPendingRanges();
		this.#host.notifyScrollStarted();
	}

	#onScrollEnded(info: ScrollInfo | null): void {
		this.#host.notifyScrollEnded(info);
		if (info) {
			this.refreshContentRanges();
		}
	}

	/** Chapters that scripts have changed count as visible from their beginning to their end, as only short ones are. */
	#isPlaceUnknown(): boolean {
		const range = this.#column.get(0)?.getPage()?.getRangeContentLocation();
		const isAllVisible = range !== undefined && this.#reporter.getRanges().visible?.equals(range) === true;
		return isAllVisible && this.#element.scrollHeight > this.#element.clientHeight;
	}

	#isOnShow(document: ScrolledDocument | undefined): boolean {
		return document?.isRendered() === true && document.container.style.visibility !== "hidden";
	}

	#isCurrent(result: INavigationRangeResult): boolean {
		return result === this.#rangeResult;
	}

	#assertCurrent(result: INavigationRangeResult): void {
		if (!this.#isCurrent(result)) {
			throw createAbortedError();
		}
	}
}
