/*
 * Steers one reader view and one player by the synchronization states that the view emits. Each
 * state is sorted by its relative position and its trigger, and ends in a seek of the player, a
 * move of the view, a delayed move or nothing. Seeks and moves are both requested through the
 * player's `attemptReaderViewSynchronization`. The last state is kept so that it can be acted on
 * again when playback starts, and one timer carries the delayed page turn. `destroy` has to be
 * called at the end, or the listeners and the timer go on working for a pair that has parted.
 */
import {
	SyncMediaPositionRelativeToVisibleRange,
	SyncMediaReaderViewSynchronizationMethod,
	SyncMediaSyncEventTrigger,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { SyncMediaReaderViewSynchronizationStateChangedEngineEvent } from "../../events/syncMediaEvents.ts";
import { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import type { ReaderView } from "../../view/ReaderView.ts";
import type { IReaderViewModel } from "../../view/readerViewModelTypes.ts";
import type { SyncMediaPlayer } from "../SyncMediaPlayer.ts";
import type { IManagedReaderViewSynchronizationOptions } from "../syncMediaOptions.ts";
import { isTimelineRangeEmpty } from "../timelineRange.ts";
import type { SyncMediaReaderViewSynchronizationState } from "./SyncMediaReaderViewSynchronizationState.ts";

const { AFTER_NEXT, BEFORE_PREVIOUS, NEXT, NO_MATCHING_DOCUMENT, PREVIOUS, VISIBLE } =
	SyncMediaPositionRelativeToVisibleRange;
const { READER_VIEW_GOTO, READER_VIEW_NEXT, READER_VIEW_PREVIOUS, SYNC_MEDIA_SEEK } =
	SyncMediaReaderViewSynchronizationMethod;
const Trigger = SyncMediaSyncEventTrigger;

const loadingCheckIntervalMs = 100;

/** Turns the pages as playback moves on, and moves the player when the reader or the host goes elsewhere. */
export class ManagedReaderViewSynchronizer {
	readonly #player: SyncMediaPlayer;
	readonly #readerView: ReaderView;
	readonly #releasePlayer: () => void;
	#options: IManagedReaderViewSynchronizationOptions;
	#lastState: SyncMediaReaderViewSynchronizationState | null = null;
	/**
	 * Starts at construction, so a page that was already open gets its full minimum display time
	 * from then on.
	 */
	#lastVisibleRangeChange = performance.now();
	/**
	 * At most one is pending. A new state, a pause and the start of a navigation each cancel it.
	 */
	#moveOnTimer: ReturnType<typeof setTimeout> | undefined;

	/** `releasePlayer` lets a player that waits for the view play on: the view is to stay where it is. */
	constructor(
		player: SyncMediaPlayer,
		viewModel: IReaderViewModel,
		options: IManagedReaderViewSynchronizationOptions,
		releasePlayer: () => void,
	) {
		const readerView = viewModel.getReaderView();
		this.#player = player;
		this.#readerView = readerView;
		this.#releasePlayer = releasePlayer;
		this.#options = options;
		readerView.addEngineEventListener("navigationStarted", this.#forgetState);
		readerView.addEngineEventListener("visibleRangeChanged", this.#handleVisibleRange);
		readerView.addEngineEventListener(
			"syncMediaReaderViewSynchronizationStateChanged",
			this.#handleStateChange,
		);
		readerView.addEngineEventListener("syncMediaPlay", this.#handlePlay);
		readerView.addEngineEventListener("syncMediaPaused", this.#stopMovingOn);
	}

	destroy(): void {
		this.#stopMovingOn();
		this.#readerView.removeEngineEventListener("navigationStarted", this.#forgetState);
		this.#readerView.removeEngineEventListener("visibleRangeChanged", this.#handleVisibleRange);
		this.#readerView.removeEngineEventListener(
			"syncMediaReaderViewSynchronizationStateChanged",
			this.#handleStateChange,
		);
		this.#readerView.removeEngineEventListener("syncMediaPlay", this.#handlePlay);
		this.#readerView.removeEngineEventListener("syncMediaPaused", this.#stopMovingOn);
	}

	/**
	 * A timer that already runs keeps its delay, but reads the options again when it fires.
	 */
	setOptions(options: IManagedReaderViewSynchronizationOptions): void {
		this.#options = options;
	}

	/**
	 * It told of the page that the view leaves. Who plays on before the next state would turn once more, and so would
	 * that page's timer: a reader who has just paged back would be thrown forward again.
	 */
	readonly #forgetState = () => {
		this.#lastState = null;
		this.#stopMovingOn();
	};

	readonly #handleVisibleRange = () => {
		this.#lastVisibleRangeChange = performance.now();
	};

	/**
	 * `#moveOnLater` sets no timer for a paused player, so the last state is gone through again
	 * once it plays. After a navigation has started there is none, and the next state does the
	 * work.
	 */
	readonly #handlePlay = () => {
		if (this.#lastState) {
			this.#followPlayback(this.#lastState);
		}
	};

	/**
	 * Clearing a timer that has fired or was never set does nothing, so this may be called at any
	 * time.
	 */
	readonly #stopMovingOn = () => clearTimeout(this.#moveOnTimer);

	readonly #handleStateChange = ({
		state,
		syncMediaPlayer,
	}: SyncMediaReaderViewSynchronizationStateChangedEngineEvent) => {
		// The last news of a player that was bound before arrives late.
		if (syncMediaPlayer !== this.#player) {
			return;
		}
		// Comes before the branches below, because they may set a new timer for this state.
		this.#stopMovingOn();
		this.#lastState = state;
		const { mediaPlayerPositionRelativeToVisibleRange: relativePosition, triggeredBy } = state;
		// A player that is already on the visible pages is left alone, unless the reader
		// navigated: then playback goes to the new reading position.
		if (relativePosition === VISIBLE) {
			if (triggeredBy === Trigger.READER_VIEW_NAVIGATION) {
				this.#seek(state.resolvedReaderViewReadingPosition.syncMediaTimelinePosition);
			}
		} else if (triggeredBy === Trigger.SYNC_MEDIA_PLAYBACK) {
			this.#followPlayback(state);
		} else if (triggeredBy === Trigger.SYNC_MEDIA_SEEK) {
			this.#followSeek(state);
		} else {
			// Of the triggers that the tracker names, navigation and scroll are left for this
			// branch.
			this.#followReader(state);
		}
	};

	/** The reader moved the view away from what plays. */
	#followReader(state: SyncMediaReaderViewSynchronizationState): void {
		const { triggeredBy, visibleTimelineRange } = state;
		const readingPosition = state.resolvedReaderViewReadingPosition.syncMediaTimelinePosition;
		if (this.#options.alwaysSeekToSegmentStart) {
			const position = this.#player.getTimelinePosition();
			// After a scroll, the sentence with which the page begins may be the one that is
			// playing. A seek to its start would repeat it, so the player is only let go on from
			// where it is.
			if (triggeredBy === Trigger.READER_VIEW_SCROLL && state.isInFirstVisibleSegment(position)) {
				this.#releasePlayer();
				return;
			}
			this.#seek(
				new SyncMediaTimelinePosition(readingPosition.getTimeline(), readingPosition.getSegmentIndex(), 0),
			);
		} else {
			this.#seek(readingPosition);
		}
		// The end of the range is exclusive: a reading position exactly at the end has nothing
		// left to play on this page, just as on a page without media.
		if (isTimelineRangeEmpty(visibleTimelineRange) || !readingPosition.isBefore(visibleTimelineRange.end)) {
			this.#leavePageWithoutMedia(state);
		}
	}

	/**
	 * A seek moves the view at once, whatever the display times and
	 * `navigateOnVisibleRangeEndReached` say. With `NO_MATCHING_DOCUMENT` no case applies, and the
	 * view stays.
	 */
	#followSeek(state: SyncMediaReaderViewSynchronizationState): void {
		const { contentLocation } = state.resolvedMediaPlayerPosition;
		switch (state.mediaPlayerPositionRelativeToVisibleRange) {
			case NEXT:
				this.#moveView(READER_VIEW_NEXT, contentLocation);
				break;
			case PREVIOUS:
				this.#moveView(READER_VIEW_PREVIOUS, contentLocation);
				break;
			case AFTER_NEXT:
			case BEFORE_PREVIOUS:
				this.#moveView(READER_VIEW_GOTO, contentLocation);
				break;
		}
	}

	#followPlayback(state: SyncMediaReaderViewSynchronizationState): void {
		const { contentLocation } = state.resolvedMediaPlayerPosition;
		const relativePosition = state.mediaPlayerPositionRelativeToVisibleRange;
		// `VISIBLE` gets here only from `#handlePlay`, since `#handleStateChange` deals with it
		// earlier.
		if (relativePosition === NO_MATCHING_DOCUMENT || relativePosition === VISIBLE) {
			// A state without a matching document that came from a seek or a scroll can also
			// arrive through `#handlePlay`. It doesn't count as followed, so the view stays.
			const isFollowed =
				relativePosition === VISIBLE ||
				state.triggeredBy === Trigger.SYNC_MEDIA_PLAYBACK ||
				state.triggeredBy === Trigger.READER_VIEW_NAVIGATION;
			// What comes after the last segment is shown for a while. Unseen, the book stays where the narration ended.
			if (isFollowed && this.#player.isAtEnd() && isPageVisible()) {
				this.#moveOnLater(this.#options.timeToDisplayPagesWithoutSyncMedia);
			}
			return;
		}
		// Read anew rather than taken from the state, which may be an older one when `#handlePlay`
		// passes it in.
		const position = this.#player.getTimelinePosition();
		// The page shows how a sentence ends that began before it. One that goes on behind the page turns it.
		if (
			this.#options.alwaysSeekToSegmentStart &&
			state.isInFirstVisibleSegment(position) &&
			position.isBefore(state.visibleTimelineRange.end)
		) {
			// If the page begins in segment 7 at offset 4000 and ends in segment 8, a position in
			// segment 7 at 3000 is in the first visible segment and before the end. The view
			// doesn't turn back for it.
			this.#releasePlayer();
			return;
		}
		if (relativePosition === PREVIOUS) {
			this.#moveView(READER_VIEW_PREVIOUS, contentLocation);
		} else if (relativePosition === BEFORE_PREVIOUS) {
			this.#moveView(READER_VIEW_GOTO, contentLocation);
		} else if (this.#options.navigateOnVisibleRangeEndReached) {
			// `NEXT` and `AFTER_NEXT` get here. Only moving forward depends on the option; the
			// moves back above don't.
			this.#moveForward(state);
		}
	}

	#moveForward(state: SyncMediaReaderViewSynchronizationState): void {
		const { contentLocation } = state.resolvedMediaPlayerPosition;
		const { minimumTimeToDisplayPagesWithSyncMedia } = this.#options;
		// With a last change at 10000, a minimum of 3000 and the clock at 11200, 1800 ms remain
		// and the turn is put off. At 13500 the result is -500, and the page turns at once.
		const remainingTime =
			this.#lastVisibleRangeChange + minimumTimeToDisplayPagesWithSyncMedia - performance.now();
		// Tested first, because a page without media has a display time of its own.
		if (isTimelineRangeEmpty(state.visibleTimelineRange)) {
			this.#leavePageWithoutMedia(state);
		} else if (!isPageVisible()) {
			this.#moveView(READER_VIEW_GOTO, contentLocation);
		} else if (remainingTime > 0) {
			this.#moveOnLater(remainingTime, contentLocation);
		} else {
			// Used for `AFTER_NEXT` as well, whereas a seek that far makes `#followSeek` choose
			// `READER_VIEW_GOTO`.
			this.#moveView(READER_VIEW_NEXT, contentLocation);
		}
	}

	#leavePageWithoutMedia({ resolvedMediaPlayerPosition }: SyncMediaReaderViewSynchronizationState): void {
		if (isPageVisible()) {
			this.#moveOnLater(this.#options.timeToDisplayPagesWithoutSyncMedia);
		} else if (!this.#player.isPaused()) {
			this.#moveView(READER_VIEW_GOTO, resolvedMediaPlayerPosition.contentLocation);
		}
	}

	/**
	 * Without a `location` the page is being left for lack of media, and the timer first waits for
	 * media that is still loading.
	 */
	#moveOnLater(delayMs: number, location?: IContentLocation): void {
		// Comes before the early return, so that a call which sets no timer still cancels the
		// earlier one.
		this.#stopMovingOn();
		if (
			this.#player.isPaused() ||
			!this.#options.navigateOnVisibleRangeEndReached ||
			this.#readerView.isAtEnd()
		) {
			return;
		}
		this.#moveOnTimer = setTimeout(() => {
			// `setOptions` may have switched the option off while the timer ran.
			if (!this.#options.navigateOnVisibleRangeEndReached) {
				return;
			}
			// What still loads may turn out to lie on this page: its length tells.
			if (!location && this.#player.isWaitingForMediaObjectRenderers()) {
				// Checks again every 100 ms and passes the tests above each time. If the ranges
				// change meanwhile, the tracker's new state cancels this timer.
				this.#moveOnLater(loadingCheckIntervalMs);
				return;
			}
			if (this.#options.skipPagesWithoutSyncMedia) {
				// The location is not passed on here, even if the caller gave one.
				this.#moveView(READER_VIEW_GOTO);
			} else {
				this.#moveView(READER_VIEW_NEXT, location);
			}
		}, delayMs);
	}

	/**
	 * Moves of the view pass null as the position and may name a location; `#seek` passes a
	 * position and no location.
	 */
	#moveView(method: SyncMediaReaderViewSynchronizationMethod, location?: IContentLocation): void {
		this.#player.attemptReaderViewSynchronization(method, null, location);
	}

	#seek(position: SyncMediaTimelinePosition): void {
		this.#player.attemptReaderViewSynchronization(SYNC_MEDIA_SEEK, position);
	}
}

/** While the screen is off, nobody needs time to look at a page. */
function isPageVisible(): boolean {
	return document.visibilityState === "visible";
}
