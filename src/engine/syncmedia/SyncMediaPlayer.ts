/*
 * Gives hosts one object for playing a timeline and passes the work on: playback, renderers and
 * position belong to the core, following the pages to a view binding that exists only while a view
 * is bound. Seeks requested here go through one private method, which counts them and refuses them
 * after `destroy`. The core reports a seek target back through a callback, which hands it to the
 * current binding. Synchronization settings are also kept here, so that they outlast a binding and
 * reach the next one.
 */
import { Logger } from "../../core/logging/Logger.ts";
import { copyOptions, type OptionsPatch } from "../../core/options/mergeOptions.ts";
import {
	type SyncMediaReaderViewSynchronizationMethod,
	SyncMediaReaderViewSynchronizationWaitBehavior,
} from "../../core/readingsystem/syncMediaEnumerations.ts";
import { clamp } from "../../core/util/clamp.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { ISyncMediaObjectRenderer, ISyncMediaTimeline } from "../contracts/timelines.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import { EngineEventSource } from "../events/EngineEventSource.ts";
import type { IEngineEventSyncMediaPlayer } from "../events/syncMediaEvents.ts";
import type { ReadingSystemEngine } from "../ReadingSystemEngine.ts";
import {
	SyncMediaTimelinePosition,
	type SyncMediaTimelinePositionData,
} from "../timelines/SyncMediaTimelinePosition.ts";
import type { ReaderView } from "../view/ReaderView.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import { SegmentContentRange } from "./SegmentContentRange.ts";
import { SyncMediaPlayerCore } from "./SyncMediaPlayerCore.ts";
import {
	completeManagedSynchronizationOptions,
	completeSyncMediaPlayerOptions,
	type IManagedReaderViewSynchronizationOptions,
	type ISyncMediaPlayerOptions,
	type ISyncMediaSkippabilityOptions,
} from "./syncMediaOptions.ts";
import { SyncMediaReaderViewBinding } from "./view/SyncMediaReaderViewBinding.ts";

const minimumPlaybackRate = 0.25;
const maximumPlaybackRate = 5;

/**
 * Plays the segments of a timeline, each by all renderers together: sound, speech, highlighted text. Bound to a
 * reader view, the two follow each other. After `destroy` it still answers, but plays nothing.
 */
export class SyncMediaPlayer extends EngineEventSource implements IEngineEventSyncMediaPlayer {
	readonly #engine: ReadingSystemEngine;
	readonly #timeline: ISyncMediaTimeline;
	readonly #options: ISyncMediaPlayerOptions;
	readonly #core: SyncMediaPlayerCore;
	readonly #segmentContentRange: SegmentContentRange;
	#synchronizationOptions = completeManagedSynchronizationOptions();
	#waitBehavior: SyncMediaReaderViewSynchronizationWaitBehavior =
		SyncMediaReaderViewSynchronizationWaitBehavior.WAIT_OUTSIDE_ADJACENT;
	#skippabilityOptions: ISyncMediaSkippabilityOptions = { selector: [] };
	#viewBinding: SyncMediaReaderViewBinding | null = null;
	/**
	 * Goes up before a target is looked for, so seeks that fail count too.
	 */
	#seekCount = 0;
	#destroyed = false;

	/** Players are made by the engine. */
	constructor(
		engine: ReadingSystemEngine,
		timeline: ISyncMediaTimeline,
		options?: OptionsPatch<ISyncMediaPlayerOptions> | null,
	) {
		super();
		this.#engine = engine;
		this.#timeline = timeline;
		// Must be complete before the renderers below are added, as the core receives these
		// options with each of them.
		this.#options = completeSyncMediaPlayerOptions(options);
		this.#segmentContentRange = new SegmentContentRange(timeline);
		// The callback looks up the binding at the time of the seek, so it reaches whichever view
		// is bound then, or none.
		this.#core = new SyncMediaPlayerCore(this, timeline, (target) => this.#viewBinding?.handleSeek(target));
		if (this.#options.addDefaultMediaObjectRenderers) {
			for (const renderer of timeline.createDefaultMediaObjectRenderers()) {
				this.addMediaObjectRenderer(renderer);
			}
		}
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set before the teardown, so that `bindToView` and the seeking methods already refuse if
		// they are called during it.
		this.#destroyed = true;
		this.#core.destroy();
		this.forgetEngineEventListeners();
		this.#viewBinding?.destroy();
		this.#viewBinding = null;
	}

	/** For embedders. */
	isDestroyed(): boolean {
		return this.#destroyed;
	}

	getName(): string {
		return this.#options.name;
	}

	getReadingSystemEngine(): ReadingSystemEngine {
		return this.#engine;
	}

	getTimeline(): ISyncMediaTimeline {
		return this.#timeline;
	}

	// Renderers

	addMediaObjectRenderer(renderer: ISyncMediaObjectRenderer): void {
		this.#core.addMediaObjectRenderer(renderer, this.#options);
	}

	/** For embedders. */
	getMediaObjectRenderers(): ISyncMediaObjectRenderer[] {
		return this.#core.getBindings().getRenderers();
	}

	/** False when the player has no such renderer. For embedders. */
	removeMediaObjectRenderer(renderer: ISyncMediaObjectRenderer): boolean {
		return this.#core.removeMediaObjectRenderer(renderer);
	}

	// Playing

	play(): void {
		// Only lifts the pause. Until renderers and view are ready, `isPaused` and `isPlaying` are
		// both false.
		this.#core.setPaused(false);
	}

	pause(): void {
		this.#core.setPaused(true);
	}

	isPaused(): boolean {
		return this.#core.isPaused();
	}

	isPlaying(): boolean {
		return !this.isPaused() && this.isReady();
	}

	/** Whether nothing has to be waited for: no renderer, and not the view. */
	isReady(): boolean {
		return this.#core.isReady();
	}

	isWaitingForMediaObjectRenderers(): boolean {
		return this.#core.isWaitingForMediaObjectRenderers();
	}

	/** For embedders. */
	isWaitingForReaderViewSynchronization(): boolean {
		return this.#core.isWaitingForReaderViewSynchronization();
	}

	/** For embedders. */
	getPlaybackRate(): number {
		return this.#core.getBindings().getPlaybackRate();
	}

	/** From 0.25 to 5. */
	setPlaybackRate(rate: number): void {
		// A rate of 0.1 becomes 0.25, and 8 becomes 5; the caller gets no error.
		this.#core.getBindings().setPlaybackRate(clamp(rate, minimumPlaybackRate, maximumPlaybackRate));
	}

	/** For embedders. */
	getVolume(): number {
		return this.#core.getBindings().getVolume();
	}

	/** From 0 to 1. */
	setVolume(volume: number): void {
		this.#core.getBindings().setVolume(clamp(volume, 0, 1));
	}

	/** For embedders. */
	isMuted(): boolean {
		return this.#core.getBindings().isMuted();
	}

	setMuted(muted: boolean): void {
		this.#core.getBindings().setMuted(muted);
	}

	// Position

	getTimelinePosition(): SyncMediaTimelinePosition {
		return this.#core.getTimelinePosition();
	}

	getApproximateElapsedTimeMs(): number {
		return this.getApproximateElapsedTimeMsForTimelinePosition(this.getTimelinePosition());
	}

	/**
	 * The timeline's own estimate, in the same measure that `seekToApproximateTimeMs` takes.
	 */
	getApproximateElapsedTimeMsForTimelinePosition(position: SyncMediaTimelinePosition): number {
		return this.#timeline.getApproximateOffsetMs(position);
	}

	isAtEnd(): boolean {
		return this.#core.isAtEnd();
	}

	/** For embedders. */
	isAtStart(): boolean {
		const position = this.getTimelinePosition();
		// Holds only at the very first moment: 1 ms into segment 0 is no longer the start.
		return position.getSegmentIndex() === 0 && position.getOffsetWithinSegmentMs() === 0;
	}

	/** For embedders. */
	isSeeking(): boolean {
		return this.#core.isSeeking();
	}

	/** Counts all calls that seek, so that those which follow the view can be told from the others. */
	getSeekCount(): number {
		return this.#seekCount;
	}

	/** False when the position is none of this timeline. */
	seekToTimelinePosition(position: SyncMediaTimelinePosition | SyncMediaTimelinePositionData): boolean {
		// Passed as a function, so that a destroyed player neither converts the position nor logs
		// that it is malformed.
		return this.#seek(() => this.#toTimelinePosition(position));
	}

	seekToApproximateTimeMs(timeMs: number): boolean {
		return this.#seek(() => this.#timeline.getTimelinePositionFromApproximateOffsetMs(timeMs));
	}

	/** The edge of the visible pages counts as a segment's end when asked for. Answers whether it went anywhere. */
	seekToNextSegment(toVisibleRangeEdge = false): boolean {
		// Taken before the seek, to tell afterwards whether the position changed.
		const position = this.getTimelinePosition();
		const segmentIndex = position.getSegmentIndex();
		// Stays empty without a bound view or a known visible range; the seek then goes by
		// segments alone.
		const edge = toVisibleRangeEdge ? this.#viewBinding?.getVisibleTimelineRange()?.end : null;
		// The edge counts only inside the current segment and ahead of the position. With the edge
		// at 2500 ms of segment 4, a seek from 1000 ms stops at 2500 ms; the next call finds the
		// edge no longer ahead and goes to the start of segment 5.
		const isEdgeAhead =
			edge && isInsideSegment(edge) && edge.getSegmentIndex() === segmentIndex && position.isBefore(edge);
		// `#seek` only tells that there was a target, so the positions are compared as well: a
		// seek that ends where it began answers false.
		return (
			this.#seek(() => (isEdgeAhead ? edge : this.#startOf(segmentIndex + 1))) &&
			!this.getTimelinePosition().equals(position)
		);
	}

	/** The same towards the start. */
	seekToPreviousSegment(toVisibleRangeEdge = false): boolean {
		const position = this.getTimelinePosition();
		// Counted from the core's active segment, while the edge below is compared with the
		// segment of the position.
		const previousIndex = this.#core.getActiveSegmentIndex() - 1;
		const edge = toVisibleRangeEdge ? this.#viewBinding?.getVisibleTimelineRange()?.start : null;
		let target = this.#startOf(previousIndex);
		// Say segment 5 is active. An edge at 3000 ms of segment 4 becomes the target itself,
		// instead of that segment's start. An edge at 800 ms of segment 5 makes a seek from 2000
		// ms go to the start of segment 5, but one from 500 ms, before the edge, still goes to the
		// start of segment 4.
		if (edge && isInsideSegment(edge)) {
			if (edge.getSegmentIndex() === previousIndex) {
				target = edge;
			} else if (edge.getSegmentIndex() === position.getSegmentIndex() && !position.isBefore(edge)) {
				target = this.#startOf(previousIndex + 1);
			}
		}
		return this.#seek(() => target) && !this.getTimelinePosition().equals(position);
	}

	// The reader view

	/** Null while the player is bound to none. */
	getReaderView(): ReaderView | null {
		return this.#viewBinding?.getViewModel().getReaderView() ?? null;
	}

	/** Called by reader views. */
	bindToView(viewModel: IReaderViewModel | null): void {
		// The missing binding is turned into null so that unbinding an unbound player also ends
		// here. Binding the same view model again keeps the existing binding.
		if (this.#destroyed || viewModel === (this.#viewBinding?.getViewModel() ?? null)) {
			return;
		}
		// The old binding goes first and the field is emptied, so that a seek during the core's
		// change of view reaches no outdated binding. The new one is made last, when the core
		// already has its view model.
		this.#viewBinding?.destroy();
		this.#viewBinding = null;
		this.#core.bindToView(viewModel);
		if (viewModel) {
			this.#viewBinding = new SyncMediaReaderViewBinding(
				this,
				this.#core,
				viewModel,
				this.#synchronizationOptions,
				this.#waitBehavior,
			);
		}
	}

	/** Makes the view or the player follow the other one, to the given place if there is one. */
	attemptReaderViewSynchronization(
		method: SyncMediaReaderViewSynchronizationMethod,
		position?: SyncMediaTimelinePosition | null,
		location?: IContentLocation | null,
	): void {
		// Does nothing while no view is bound.
		this.#viewBinding?.attemptSynchronization(method, position ?? null, location ?? null);
	}

	/** Undefined when it can't be told. */
	fetchActiveSegmentContentRange(): Promise<IContentLocation | undefined> {
		// Calls during the same segment share one lookup; after a failed one, the next call tries
		// again.
		return this.#segmentContentRange.fetch(this.getTimelinePosition().getSegmentIndex());
	}

	/** Options that are left out go back to their defaults. */
	setManagedReaderViewSynchronizationOptions(
		options: OptionsPatch<IManagedReaderViewSynchronizationOptions>,
	): void {
		// Stored even without a view: `bindToView` hands the stored options to the next binding.
		this.#synchronizationOptions = completeManagedSynchronizationOptions(options);
		this.#viewBinding?.setOptions(this.#synchronizationOptions);
	}

	/** For embedders. */
	getReaderViewSynchronizationWaitBehavior(): SyncMediaReaderViewSynchronizationWaitBehavior {
		return this.#waitBehavior;
	}

	setReaderViewSynchronizationWaitBehavior(behavior: SyncMediaReaderViewSynchronizationWaitBehavior): void {
		// Kept for later bindings too, while the present one learns of it at once.
		this.#waitBehavior = behavior;
		this.#viewBinding?.setWaitBehavior(behavior);
	}

	/** For embedders. */
	getSkippabilityOptions(): ISyncMediaSkippabilityOptions {
		return this.#skippabilityOptions;
	}

	/** For embedders. */
	setSkippabilityOptions(options: ISyncMediaSkippabilityOptions): void {
		this.#skippabilityOptions = copyOptions(options);
	}

	#startOf(segmentIndex: number): SyncMediaTimelinePosition {
		return new SyncMediaTimelinePosition(this.#timeline, segmentIndex, 0);
	}

	/**
	 * The way of every seek requested through this class. True means that a target was found and
	 * given to the core, not that the position changed; false means that the player is destroyed
	 * or `findTarget` returned null.
	 */
	#seek(findTarget: () => SyncMediaTimelinePosition | null): boolean {
		this.#seekCount++;
		const target = this.#destroyed ? null : findTarget();
		if (target) {
			this.#core.seek(target);
		}
		return target !== null;
	}

	#toTimelinePosition(
		position: SyncMediaTimelinePosition | SyncMediaTimelinePositionData,
	): SyncMediaTimelinePosition | null {
		if (position instanceof SyncMediaTimelinePosition) {
			// Compares the timeline objects themselves: a position from another timeline is
			// refused without a log entry, even if its numbers would fit here.
			return position.getTimeline() === this.#timeline ? position : null;
		}
		// Hosts send these.
		if (!Number.isInteger(position.segmentIndex) || !Number.isFinite(position.offsetWithinSegmentMs)) {
			Logger.logError(
				new EngineError(
					EngineErrorType.INVALID_SYNC_MEDIA_TIMELINE_POSITION,
					`Not a timeline position: ${JSON.stringify(position)}`,
				),
			);
			return null;
		}
		return SyncMediaTimelinePosition.createFromData(position, this.#timeline);
	}
}

/**
 * An edge at offset 0 is a segment's start, which the seeks by segment reach without its help.
 */
function isInsideSegment(position: SyncMediaTimelinePosition): boolean {
	return position.getOffsetWithinSegmentMs() > 0;
}
