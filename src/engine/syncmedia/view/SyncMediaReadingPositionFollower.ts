/*
 * Carries the playing position over into the view's reading position. Navigation results supply
 * the visible content, which is looked up in the timeline and cached; position changes and pauses
 * then test the player against that cache and look up the matching content location. The look-ups
 * are asynchronous, so two counters make sure that a result which arrives too late is dropped.
 */
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { ISyncMediaTimelineRange } from "../../contracts/timelines.ts";
import type { IReaderViewModel } from "../../view/readerViewModelTypes.ts";
import type { SyncMediaPlayer } from "../SyncMediaPlayer.ts";
import { fetchRangeInTimeline, isInTimelineRange } from "../timelineRange.ts";

/** Within one segment the reading position moves no more often. */
const followIntervalMs = 200;

/** Moves the view's reading position along with what plays, as long as it plays on the visible pages. */
export class SyncMediaReadingPositionFollower {
	readonly #player: SyncMediaPlayer;
	readonly #viewModel: IReaderViewModel;
	/**
	 * Kept apart from `#visible` so that the range can be looked up again when only the timeline
	 * has changed.
	 */
	#visibleContent: IContentLocation | null = null;
	/**
	 * Content and range of the same look-up. Null while one is under way or after it failed, and
	 * nothing is followed then.
	 */
	#visible: { content: IContentLocation; timeline: ISyncMediaTimelineRange } | null = null;
	#lastFollowTime = performance.now();
	#lastSegmentIndex: number;
	/** Of the look-ups of the visible range, only the last one counts. */
	#rangeLookUps = 0;
	/** Raised when the view goes elsewhere, or parts from the player. */
	#generation = 0;
	/**
	 * Needed because the listener given to the navigation range result is not removed, and may
	 * still call `refreshVisibleRange` after `destroy`.
	 */
	#destroyed = false;

	constructor(player: SyncMediaPlayer, viewModel: IReaderViewModel) {
		this.#player = player;
		this.#viewModel = viewModel;
		this.#lastSegmentIndex = player.getTimelinePosition().getSegmentIndex();
		viewModel.addEngineEventListener("navigationRangeResultChanged", this.#handleNavigation);
		viewModel.addEngineEventListener("navigationStarted", this.#dropLookUps);
		viewModel.addEngineEventListener("syncMediaPaused", this.#handlePause);
		viewModel.addEngineEventListener("syncMediaTimelinePositionChanged", this.#handlePosition);
		// The view may already show pages whose navigation was announced before this listener was
		// added.
		this.#handleNavigation();
	}

	destroy(): void {
		this.#destroyed = true;
		this.#dropLookUps();
		this.#viewModel.removeEngineEventListener("navigationRangeResultChanged", this.#handleNavigation);
		this.#viewModel.removeEngineEventListener("navigationStarted", this.#dropLookUps);
		this.#viewModel.removeEngineEventListener("syncMediaPaused", this.#handlePause);
		this.#viewModel.removeEngineEventListener("syncMediaTimelinePositionChanged", this.#handlePosition);
	}

	readonly #dropLookUps = () => {
		this.#generation++;
	};

	refreshVisibleRange(): void {
		if (!this.#destroyed) {
			this.#updateVisibleRange().catch(logFailure);
		}
	}

	readonly #handleNavigation = () => {
		this.#viewModel.getNavigationRangeResult().addNavigationRangeResultListener(({ visible }) => {
			this.#visibleContent = visible;
			this.refreshVisibleRange();
		});
	};

	/**
	 * Forced, so that the place of the pause is recorded even within the 200 ms interval.
	 */
	readonly #handlePause = () => this.#follow(true).catch(logFailure);
	readonly #handlePosition = () => this.#follow(false).catch(logFailure);

	async #updateVisibleRange(): Promise<void> {
		const content = this.#visibleContent;
		// Cleared before the wait, so that `#follow` can't test against the range of the former
		// pages.
		this.#visible = null;
		const lookUp = ++this.#rangeLookUps;
		const generation = this.#generation;
		if (content) {
			const timeline = await fetchRangeInTimeline(this.#player.getTimeline(), content);
			// Look-ups may finish in another order than they began, and a navigation may have
			// started without a new look-up yet, so both counters are compared.
			if (lookUp === this.#rangeLookUps && generation === this.#generation) {
				this.#visible = { content, timeline };
			}
		}
	}

	async #follow(force: boolean): Promise<void> {
		const visible = this.#visible;
		const position = this.#player.getTimelinePosition();
		const segmentIndex = position.getSegmentIndex();
		const now = performance.now();
		// Within one segment, with the last follow at 1000, a position at 1150 is skipped, while
		// one at 1250 is due, as 250 exceeds 200. A new segment is due at once.
		const isDue =
			force || segmentIndex !== this.#lastSegmentIndex || now - this.#lastFollowTime > followIntervalMs;
		if (!visible || !isDue || this.#viewModel.isNavigating()) {
			return;
		}
		// Noted before the look-ups below, so that position changes during the wait don't each
		// start another pair. The return above notes nothing, so a due position is tried again at
		// the next event.
		this.#lastSegmentIndex = segmentIndex;
		this.#lastFollowTime = now;
		if (!isInTimelineRange(position, visible.timeline)) {
			return;
		}
		const generation = this.#generation;
		const [location, segmentRange] = await Promise.all([
			this.#player.getTimeline().fetchContentLocation(position),
			this.#player.fetchActiveSegmentContentRange(),
		]);
		if (generation !== this.#generation) {
			return;
		}
		const visibleStart = visible.content.collapseToStart();
		// A sentence may have begun on the page before. The reading position is then set to the
		// start of the visible content, not behind it.
		const target = location.isBefore(visibleStart) ? visibleStart : location;
		// Asked anew after the wait, since the view may show something else by now. Without a
		// visible range nothing is set.
		if (this.#viewModel.getVisibleRange()?.contains(target)) {
			this.#viewModel.setReadingPosition(target, segmentRange);
		}
	}
}
