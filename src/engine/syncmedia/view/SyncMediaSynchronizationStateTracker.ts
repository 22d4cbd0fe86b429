import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import {
	SyncMediaPositionRelativeToVisibleRange,
	SyncMediaSyncEventTrigger,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { ISyncMediaTimelineRange } from "../../contracts/timelines.ts";
import type { NavigationStartedEngineEvent } from "../../events/readerViewEvents.ts";
import { SyncMediaReaderViewSynchronizationStateChangedEngineEvent } from "../../events/syncMediaEvents.ts";
import type { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import type { IReaderViewModel } from "../../view/readerViewModelTypes.ts";
import type { NavigationContentRanges } from "../../view/rendererTypes.ts";
import type { SyncMediaPlayer } from "../SyncMediaPlayer.ts";
import { areTimelineRangesEqual, fetchRangeInTimeline } from "../timelineRange.ts";
import { getRelativePosition, type TimelineRanges } from "./relativePosition.ts";
import { SyncMediaReaderViewSynchronizationState } from "./SyncMediaReaderViewSynchronizationState.ts";

const { NO_MATCHING_DOCUMENT, VISIBLE } = SyncMediaPositionRelativeToVisibleRange;
const { READER_VIEW_NAVIGATION, READER_VIEW_SCROLL, SYNC_MEDIA_PLAYBACK, SYNC_MEDIA_SEEK } =
	SyncMediaSyncEventTrigger;

/**
 * Tells inside the view whenever what plays and what the reader sees come to lie otherwise to each other, and who
 * moved. Seeks and navigations that only bring the two together again are announced to it, so that they don't
 * count as the host's or the reader's wish.
 */
export class SyncMediaSynchronizationStateTracker {
	readonly #viewModel: IReaderViewModel;
	readonly #player: SyncMediaPlayer;
	/** What the present navigation shows, as far as that is known. */
	#contentRanges: NavigationContentRanges | null = null;
	/** Null until those of the present navigation are known. */
	#ranges: TimelineRanges | null = null;
	#isLookingUpRanges = false;
	/** Since the ranges were last known. */
	#hasViewMoved = true;
	/** Of the look-ups, only the last one counts. */
	#rangeLookUps = 0;
	#isResolvingPositions = false;
	/** Raised by all that makes positions outdated which are being resolved. */
	#generation = 0;
	#relativePosition: SyncMediaPositionRelativeToVisibleRange = VISIBLE;
	#hasNews = true;
	/** What the next state names as its trigger. Null after a seek that followed the reader. */
	#trigger: SyncMediaSyncEventTrigger | null = null;
	#lastCause: SyncMediaSyncEventTrigger | null = null;
	#ownSeekCount = -1;
	#ownNavigationCounter = -1;
	#navigations = 0;
	/** The player's, when the view last set out for another place. */
	#seekCountAtNavigation = 0;
	#destroyed = false;

	constructor(viewModel: IReaderViewModel, player: SyncMediaPlayer) {
		this.#viewModel = viewModel;
		this.#player = player;
		viewModel.addEngineEventListener("navigationStarted", this.#handleNavigationStart);
		viewModel.addEngineEventListener("navigationRangeResultChanged", this.#handleNavigation);
		viewModel.addEngineEventListener("syncMediaTimelinePositionChanged", this.#handlePosition);
		this.#handleNavigation();
	}

	destroy(): void {
		this.#destroyed = true;
		this.#viewModel.removeEngineEventListener("navigationStarted", this.#handleNavigationStart);
		this.#viewModel.removeEngineEventListener("navigationRangeResultChanged", this.#handleNavigation);
		this.#viewModel.removeEngineEventListener("syncMediaTimelinePositionChanged", this.#handlePosition);
	}

	/** The player's next seek follows the view. */
	expectOwnSeek(): void {
		this.#ownSeekCount = this.#player.getSeekCount() + 1;
	}

	/** The view's last navigation followed the player. */
	markOwnNavigation(): void {
		this.#ownNavigationCounter = this.#viewModel.getNavigationCounter();
	}

	/** Called before the player's position changes, which is what announces the state. */
	handleSeek(target: SyncMediaTimelinePosition): void {
		this.#generation++;
		if (this.#player.getSeekCount() === this.#ownSeekCount) {
			this.#trigger = null;
			return;
		}
		this.#lastCause = SYNC_MEDIA_SEEK;
		if (this.#isLookingUpRanges || !this.#ranges) {
			return;
		}
		const relativePosition = this.#locate(target, this.#ranges);
		if (relativePosition !== this.#relativePosition || this.#trigger !== SYNC_MEDIA_SEEK) {
			this.#trigger = SYNC_MEDIA_SEEK;
			this.#relativePosition = relativePosition;
			this.#hasNews = true;
		}
	}

	/** To be called when the same pages have come to lie elsewhere in the timeline. */
	refreshRanges(): void {
		if (this.#contentRanges) {
			this.#lookUpRanges(this.#contentRanges);
		}
	}

	readonly #handleNavigationStart = (event: NavigationStartedEngineEvent) => {
		if (event.dueToRenderingConfigChanged) {
			this.markOwnNavigation();
		}
	};

	readonly #handleNavigation = () => {
		this.#navigations++;
		this.#seekCountAtNavigation = this.#player.getSeekCount();
		this.#ranges = null;
		this.#contentRanges = null;
		this.#noteMove();
		this.#startRangeLookUp();
		this.#viewModel.getNavigationRangeResult().addNavigationRangeResultListener((contentRanges) => {
			this.#contentRanges = contentRanges;
			this.#noteMove();
			this.#lookUpRanges(contentRanges);
		});
	};

	readonly #handlePosition = () => {
		if (this.#isLookingUpRanges || !this.#ranges) {
			return;
		}
		const relativePosition = this.#locate(this.#player.getTimelinePosition(), this.#ranges);
		const isFollowUp =
			!this.#trigger && (this.#lastCause === SYNC_MEDIA_SEEK || relativePosition !== VISIBLE);
		if (relativePosition !== this.#relativePosition || isFollowUp) {
			if (this.#relativePosition === VISIBLE || !this.#trigger) {
				this.#trigger = SYNC_MEDIA_PLAYBACK;
				if (this.#lastCause === SYNC_MEDIA_SEEK) {
					this.#lastCause = null;
				}
			}
			this.#relativePosition = relativePosition;
			this.#hasNews = true;
			this.#generation++;
		}
		this.#announceNews();
	};

	#noteMove(): void {
		this.#hasViewMoved = true;
		if (this.#ranges) {
			this.#lastCause = READER_VIEW_SCROLL;
		} else if (this.#isNavigationOfReader()) {
			this.#lastCause = READER_VIEW_NAVIGATION;
		}
	}

	#startRangeLookUp(): number {
		this.#generation++;
		this.#isLookingUpRanges = true;
		return ++this.#rangeLookUps;
	}

	async #lookUpRanges({ previous, visible, next }: NavigationContentRanges): Promise<void> {
		if (this.#destroyed) {
			return;
		}
		const lookUp = this.#startRangeLookUp();
		const [previousRange, visibleRange, nextRange] = await Promise.all([
			this.#fetchTimelineRange(previous),
			this.#fetchTimelineRange(visible),
			this.#fetchTimelineRange(next),
		]);
		if (lookUp === this.#rangeLookUps && !this.#destroyed && visibleRange) {
			this.#isLookingUpRanges = false;
			this.#setRanges({ previous: previousRange, visible: visibleRange, next: nextRange });
		}
	}

	/** A chapter that can't be read must not hide where its neighbour stands. */
	async #fetchTimelineRange(contentRange: IContentLocation | null): Promise<ISyncMediaTimelineRange | null> {
		try {
			return contentRange && (await fetchRangeInTimeline(this.#player.getTimeline(), contentRange));
		} catch (error) {
			logFailure(error);
			return null;
		}
	}

	#setRanges(ranges: TimelineRanges): void {
		const old = this.#ranges;
		const isSameView = old !== null && areTimelineRangesEqual(old.visible, ranges.visible);
		const relativePosition = this.#locate(this.#player.getTimelinePosition(), ranges);
		if (
			!isSameView ||
			!areTimelineRangesEqual(old.previous, ranges.previous) ||
			!areTimelineRangesEqual(old.next, ranges.next) ||
			relativePosition !== this.#relativePosition
		) {
			this.#ranges = ranges;
			this.#relativePosition = relativePosition;
			this.#trigger = this.#findTrigger(old === null, isSameView);
			this.#hasNews = true;
		}
		this.#hasViewMoved = false;
		this.#announceNews();
	}

	#findTrigger(isFirstOfNavigation: boolean, isSameView: boolean): SyncMediaSyncEventTrigger {
		if (isFirstOfNavigation && this.#lastCause === READER_VIEW_NAVIGATION && this.#isNavigationOfReader()) {
			return this.#wasSoughtIntoView() ? SYNC_MEDIA_SEEK : READER_VIEW_NAVIGATION;
		}
		if (this.#lastCause === SYNC_MEDIA_SEEK && this.#player.getSeekCount() !== this.#ownSeekCount) {
			return SYNC_MEDIA_SEEK;
		}
		if (isFirstOfNavigation) {
			return SYNC_MEDIA_PLAYBACK;
		}
		if (isSameView) {
			// Only a neighbour came late. That is no scroll, but an older trigger may still have to be told.
			return (this.#hasNews && this.#trigger) || SYNC_MEDIA_PLAYBACK;
		}
		if (this.#hasViewMoved) {
			return READER_VIEW_SCROLL;
		}
		// Where the reader went, playback can begin only now that its place in the timeline is known.
		return this.#relativePosition !== VISIBLE && this.#isNavigationOfReader()
			? READER_VIEW_NAVIGATION
			: SYNC_MEDIA_PLAYBACK;
	}

	/** The host went somewhere and chose a sentence there, which may sound already. It must not begin anew. */
	#wasSoughtIntoView(): boolean {
		const seekCount = this.#player.getSeekCount();
		return (
			this.#relativePosition === VISIBLE &&
			seekCount !== this.#seekCountAtNavigation &&
			seekCount !== this.#ownSeekCount
		);
	}

	#isNavigationOfReader(): boolean {
		return this.#ownNavigationCounter !== this.#viewModel.getNavigationCounter();
	}

	#locate(
		position: SyncMediaTimelinePosition,
		ranges: TimelineRanges,
	): SyncMediaPositionRelativeToVisibleRange {
		const segment = position.getSegment();
		const documents = this.#viewModel.getReaderDocuments();
		const indexInSpine = segment?.getReaderDocumentIndexInSpine() ?? -1;
		const documentIndex = binarySearch(
			documents.length,
			(index) => indexInSpine - (documents[index]?.getIndexInSpine() ?? 0),
		);
		return segment && documentIndex >= 0 ? getRelativePosition(position, ranges) : NO_MATCHING_DOCUMENT;
	}

	#announceNews(): void {
		const readingPosition = this.#viewModel.getReadingPosition();
		if (
			this.#hasNews &&
			this.#ranges &&
			this.#trigger &&
			readingPosition &&
			!this.#isLookingUpRanges &&
			!this.#isResolvingPositions &&
			!this.#destroyed
		) {
			this.#announce(readingPosition, this.#ranges, this.#trigger);
		}
	}

	async #announce(
		readingPosition: IContentLocation,
		ranges: TimelineRanges,
		trigger: SyncMediaSyncEventTrigger,
	): Promise<void> {
		const generation = this.#generation;
		const timeline = this.#player.getTimeline();
		const position = this.#player.getTimelinePosition();
		this.#isResolvingPositions = true;
		const resolved = await Promise.all([
			timeline.fetchContentLocation(position),
			timeline.fetchTimelinePosition(readingPosition),
		]).catch(logFailure);
		this.#isResolvingPositions = false;
		if (generation !== this.#generation) {
			this.#announceNews();
		} else if (resolved && !this.#destroyed) {
			const [contentLocation, syncMediaTimelinePosition] = resolved;
			this.#hasNews = false;
			this.#emit(
				new SyncMediaReaderViewSynchronizationState({
					ranges,
					relativePosition: this.#relativePosition,
					mediaPlayerPosition: { contentLocation, syncMediaTimelinePosition: position },
					readingPosition: { contentLocation: readingPosition, syncMediaTimelinePosition },
					trigger: this.#isStillBinding(trigger) ? SYNC_MEDIA_PLAYBACK : trigger,
				}),
			);
		}
	}

	/** The view already showed what plays when the player came. That is no wish of the reader's. */
	#isStillBinding(trigger: SyncMediaSyncEventTrigger): boolean {
		return trigger === READER_VIEW_NAVIGATION && this.#relativePosition === VISIBLE && this.#navigations < 2;
	}

	#emit(state: SyncMediaReaderViewSynchronizationState): void {
		this.#viewModel.emit(
			new SyncMediaReaderViewSynchronizationStateChangedEngineEvent({
				readerView: this.#viewModel.getReaderView(),
				state,
				syncMediaPlayer: this.#player,
			}),
		);
	}
}
