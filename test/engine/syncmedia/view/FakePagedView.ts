/*
 * Plays a reader view and its model for a player that follows the pages. Page turns by the reader,
 * reflows and the player's own moves all end in `#navigate`, which announces the navigation at
 * once and shows the page a timer later. What is then on show goes out through the current
 * `NavigationRangeResult` and a `visibleRangeChanged` event. Page n covers the places from n to n
 * + 1 of the first document, so a location's start tells its page. Tests read `moves` to see what
 * the player asked for.
 */
import type { NavigationAction } from "../../../../src/core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../../../src/engine/contracts/content.ts";
import { type EngineEvent, ReaderViewEngineEvent } from "../../../../src/engine/events/EngineEvent.ts";
import {
	deliverToListeners,
	EngineEventListenerRegistry,
} from "../../../../src/engine/events/EngineEventListenerRegistry.ts";
import { InternalReaderViewEvent } from "../../../../src/engine/events/internalReaderViewEvents.ts";
import { NavigationStartedEngineEvent } from "../../../../src/engine/events/readerViewEvents.ts";
import { NavigationRangeResult } from "../../../../src/engine/view/navigation/NavigationRangeResult.ts";
import type { ReaderView } from "../../../../src/engine/view/ReaderView.ts";
import type { IReaderViewModel } from "../../../../src/engine/view/readerViewModelTypes.ts";
import { FakeContentLocation } from "../../../support/FakeContentLocation.ts";
import type { FakeReaderPublication } from "../../../support/FakeReaderPublication.ts";

/** Shows one page of the book's first document. What a navigation shows is told a timer later. */
export class FakePagedView {
	readonly #publication: FakeReaderPublication;
	readonly #internalListeners = new EngineEventListenerRegistry();
	readonly #listeners = new EngineEventListenerRegistry();
	/**
	 * Belongs to one navigation: the next one destroys it and puts a new one in its place, so it
	 * has to be fetched again after each change.
	 */
	#rangeResult = new NavigationRangeResult();
	#navigationCounter = 0;
	#readingPosition: IContentLocation | null = null;
	/**
	 * The page on show, which stays the old one until a navigation's timer has run.
	 */
	page = 0;
	/** Whether the next page has been cut already. */
	knowsNext = true;
	/** How the player moved the view. */
	readonly moves: string[] = [];
	readonly readerView: ReaderView;
	readonly model: IReaderViewModel;

	constructor(publication: FakeReaderPublication) {
		this.#publication = publication;
		this.readerView = {
			addEngineEventListener: this.#listeners.add.bind(this.#listeners),
			getName: () => "view",
			isAtEnd: () => this.page === this.#getNumberOfPages() - 1,
			removeEngineEventListener: this.#listeners.remove.bind(this.#listeners),
		} as Partial<ReaderView> as ReaderView;
		this.model = {
			addEngineEventListener: this.#internalListeners.add.bind(this.#internalListeners),
			removeEngineEventListener: this.#internalListeners.remove.bind(this.#internalListeners),
			// An action other than the next range is taken as going back. With three pages, going
			// on is possible from 0 and 1, going back from 1 and 2.
			canPerform: (action: NavigationAction) =>
				action === "NEXT_CONTENT_RANGE" ? this.page < this.#getNumberOfPages() - 1 : this.page > 0,
			emit: (event: EngineEvent) => this.#emit(event),
			getLoadedPageTracker: () => ({ getPages: () => [] }),
			getNavigationCounter: () => this.#navigationCounter,
			getNavigationRangeResult: () => this.#rangeResult,
			getReaderDocuments: () => publication.documents,
			getReaderView: () => this.readerView,
			getReadingPosition: () => this.#readingPosition,
			getVisiblePages: () => [],
			getVisibleRange: () => this.#getRange(this.page),
			// A target that starts at 2.5 lies on page 2. The promise resolves before that page is
			// shown, as the page comes with the timer.
			goTo: async (target: FakeContentLocation) => {
				this.moves.push(`go to ${target}`);
				this.#navigate(Math.floor(target.start), target);
			},
			isNavigating: () => false,
			navigate: async (action: NavigationAction, target: IContentLocation | null = null) => {
				this.moves.push(action.replace("_CONTENT_RANGE", "").toLowerCase());
				// Counts from the page on show, so two calls in a row without a timer between them
				// aim at the same page.
				this.#navigate(this.page + (action === "NEXT_CONTENT_RANGE" ? 1 : -1), target);
			},
			setReadingPosition: (location: IContentLocation) => {
				this.#readingPosition = location;
			},
		} as unknown as IReaderViewModel;
		// The first page also comes a timer later; until then there is no reading position. Public
		// listeners added right after construction still hear of this navigation, since they are
		// looked up in a microtask.
		this.turnTo(0);
	}

	getReadingPosition(): string {
		return String(this.#readingPosition);
	}

	/** As the reader does it. */
	turnTo(page: number): void {
		this.#navigate(page, null);
	}

	/** Text of another size comes to stand on the pages, without the reader having gone anywhere. */
	reflow(page: number): void {
		// Differs from `turnTo` in the flag that the started event carries. Neither is noted in
		// `moves`.
		this.#navigate(page, null, true);
	}

	/** Tells what is on show, now that something of it may be known better. */
	report(): void {
		// Neighbours that don't exist are null, and so is a next page that hasn't been cut. A test
		// can set `knowsNext` and call this again to tell of the same page in more detail.
		const visible = this.#getRange(this.page);
		this.#rangeResult.notifyContentRangesChanged(
			{
				previous: this.#getRange(this.page - 1),
				visible,
				next: this.knowsNext ? this.#getRange(this.page + 1) : null,
			},
			[],
		);
		// A reading position within the visible page is kept; otherwise it moves to the start of
		// that page.
		if (visible && !(this.#readingPosition && visible.contains(this.#readingPosition))) {
			this.#readingPosition = visible.collapseToStart();
		}
	}

	#navigate(page: number, target: IContentLocation | null, dueToRenderingConfigChanged = false): void {
		this.#navigationCounter++;
		// The old result is closed before listeners learn that there is a new one, so none of them
		// can go on waiting for the old page.
		this.#rangeResult.destroy();
		this.#rangeResult = new NavigationRangeResult();
		this.#emit(new InternalReaderViewEvent("navigationRangeResultChanged"));
		this.#emit(
			new NavigationStartedEngineEvent({
				dueToRenderingConfigChanged,
				navigationAction: "GOTO",
				readerView: this.readerView,
				replacedOngoingNavigation: false,
			}),
		);
		// If another navigation starts before the timer runs, the counts differ and this one is
		// dropped without showing its page.
		const counter = this.#navigationCounter;
		setTimeout(() => {
			if (counter === this.#navigationCounter) {
				this.page = page;
				// Must come before `report`, which keeps a target on the page and replaces a
				// missing one by the start of the page.
				this.#readingPosition = target;
				this.report();
				this.#emit(new ReaderViewEngineEvent("visibleRangeChanged", { readerView: this.readerView }));
			}
		});
	}

	#emit(event: EngineEvent): void {
		// Internal listeners run before `#emit` returns, the public ones after the current code
		// has finished. The player may thus meet a state that has moved on since the event was
		// made.
		deliverToListeners(event, this.#internalListeners.get(event.type));
		queueMicrotask(() => deliverToListeners(event, this.#listeners.get(event.type)));
	}

	#getNumberOfPages(): number {
		return this.#publication.documents[0]?.options.pages ?? 1;
	}

	/**
	 * Null before the first page and after the last, which is how `report` tells that there is no
	 * neighbour.
	 */
	#getRange(page: number): FakeContentLocation | null {
		const [document] = this.#publication.documents;
		return document && page >= 0 && page < this.#getNumberOfPages()
			? FakeContentLocation.create(document, page, page + 1)
			: null;
	}
}
