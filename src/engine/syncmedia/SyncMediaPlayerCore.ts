import { Logger } from "../../core/logging/Logger.ts";
import type { SyncMediaPlayerErrorType } from "../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaSegment,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../contracts/timelines.ts";
import { SyncMediaTimelinePosition } from "../timelines/SyncMediaTimelinePosition.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { SyncMediaPlayer } from "./SyncMediaPlayer.ts";
import { SyncMediaPlayerEvents } from "./SyncMediaPlayerEvents.ts";
import { SyncMediaRendererBinding } from "./SyncMediaRendererBinding.ts";
import { SyncMediaRendererBindings } from "./SyncMediaRendererBindings.ts";

/** Told of every seek, before the position changes. */
type SeekListener = (target: SyncMediaTimelinePosition) => void;

/** Plays segment after segment: the next one begins when every runtime has finished the one before. */
export class SyncMediaPlayerCore {
	readonly #timeline: ISyncMediaTimeline;
	readonly #segments: readonly ISyncMediaSegment[];
	readonly #events: SyncMediaPlayerEvents;
	readonly #onSeek: SeekListener;
	readonly #bindings = new SyncMediaRendererBindings();
	#position: SyncMediaTimelinePosition;
	/** The segment that the runtimes render. The position may be ahead of it. */
	#activeSegmentIndex = 0;
	#paused = true;
	#ready = true;
	#seeking = false;
	/** Runtimes load nothing before the first seek or play. */
	#positioned = false;
	#bindingsReady = false;
	/** The view has to catch up. */
	#held = false;
	#wasWaitingForView = false;
	/** Its runtime tells the player where it is. */
	#clock: SyncMediaRendererBinding | null = null;
	#destroyed = false;

	constructor(player: SyncMediaPlayer, timeline: ISyncMediaTimeline, onSeek: SeekListener) {
		this.#timeline = timeline;
		this.#segments = timeline.getSegments();
		this.#events = new SyncMediaPlayerEvents(player);
		this.#onSeek = onSeek;
		this.#position = new SyncMediaTimelinePosition(timeline, 0, 0);
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		this.bindToView(null);
		this.#destroyed = true;
		this.#bindings.destroy();
		this.#clock = null;
		this.#paused = true;
		this.#ready = true;
	}

	getTimelinePosition(): SyncMediaTimelinePosition {
		return this.#position;
	}

	getActiveSegmentIndex(): number {
		return this.#activeSegmentIndex;
	}

	isAtEnd(): boolean {
		return this.#activeSegmentIndex === this.#segments.length;
	}

	isPaused(): boolean {
		return this.#paused;
	}

	isReady(): boolean {
		return this.#ready;
	}

	isSeeking(): boolean {
		return this.#seeking;
	}

	isWaitingForMediaObjectRenderers(): boolean {
		return !this.#bindingsReady;
	}

	isWaitingForReaderViewSynchronization(): boolean {
		return this.#held && !this.isAtEnd();
	}

	// Renderers

	/** For what concerns them alone: the player's state stays out of it. */
	getBindings(): SyncMediaRendererBindings {
		return this.#bindings;
	}

	addMediaObjectRenderer(renderer: ISyncMediaObjectRenderer, options: SyncMediaObjectRendererOptions): void {
		if (this.#destroyed) {
			return;
		}
		const binding = new SyncMediaRendererBinding(this, renderer, this.#timeline, options);
		this.#bindings.add(binding);
		binding.tellPauseState(this.#paused);
		if (this.#positioned) {
			binding.seek(this.#getJoiningPosition());
		}
		this.updateReadiness();
	}

	removeMediaObjectRenderer(renderer: ISyncMediaObjectRenderer): boolean {
		const isRemoved = this.#bindings.remove(renderer);
		if (isRemoved) {
			this.updateReadiness();
			// The others may have finished their segment already.
			this.advanceFrom(this.#activeSegmentIndex);
		}
		return isRemoved;
	}

	// Playing

	seek(position: SyncMediaTimelinePosition): void {
		if (this.#destroyed) {
			return;
		}
		this.#positioned = true;
		this.#activeSegmentIndex = position.getSegmentIndex();
		this.#onSeek(position);
		this.#setPosition(position);
		if (!this.#seeking) {
			this.#seeking = true;
			this.#events.raise("syncMediaSeeking");
		}
		this.#bindings.tellAll((binding) => binding.seek(position));
		this.updateReadiness();
	}

	setPaused(paused: boolean): void {
		if (this.#destroyed || paused === this.#paused) {
			return;
		}
		this.#paused = paused;
		this.#events.raise(paused ? "syncMediaPaused" : "syncMediaPlay");
		this.#bindings.tellAll((binding) => binding.tellPauseState(paused));
		if (!paused) {
			this.#seekStrandedBindings();
		}
		this.#applyPlayState();
	}

	/** A runtime finished the segment; perhaps it was the last one to do so. */
	advanceFrom(segmentIndex: number): void {
		if (segmentIndex !== this.#activeSegmentIndex || !this.#bindings.havePlayedSegment(segmentIndex)) {
			return;
		}
		const nextIndex = segmentIndex + 1;
		this.#activeSegmentIndex = nextIndex;
		if (this.#position.getSegmentIndex() < nextIndex) {
			this.#setPosition(new SyncMediaTimelinePosition(this.#timeline, nextIndex, 0));
		}
		if (this.isAtEnd()) {
			this.#events.raise("syncMediaEndReached");
			this.#applyPlayState();
		}
		this.#events.raiseSegmentActive(nextIndex);
		this.#bindings.tellAll((binding) => binding.setActiveSegmentIndex(nextIndex));
		this.updateReadiness();
	}

	/** While held, the player waits for its view. */
	setHeld(held: boolean): void {
		if (held !== this.#held) {
			this.#held = held;
			this.updateReadiness();
		}
	}

	/** To be called whenever something that playback waits for has changed. */
	updateReadiness(): void {
		if (this.#destroyed) {
			return;
		}
		const bindingsReady = this.#bindings.areReady();
		const waitingForView = this.isWaitingForReaderViewSynchronization();
		const reasonChanged = bindingsReady !== this.#bindingsReady || waitingForView !== this.#wasWaitingForView;
		this.#bindingsReady = bindingsReady;
		this.#wasWaitingForView = waitingForView;
		const ready = bindingsReady && !waitingForView;
		// Runtimes that are ready at once end a seek without the player ever having waited.
		if (ready !== this.#ready || (ready && this.#seeking)) {
			this.#ready = ready;
			if (ready) {
				this.#announceReady();
			}
			this.#applyPlayState();
		}
		if (!ready && reasonChanged) {
			this.#events.raiseWaiting({
				waitingForMediaObjectRenderers: !bindingsReady,
				waitingForReaderViewSynchronization: this.#held,
			});
		}
		if (ready) {
			this.#clock = this.#bindings.findClock(this.#activeSegmentIndex);
		}
	}

	// Called by the bindings

	handleRuntimeReady(): void {
		this.updateReadiness();
		// A runtime that waited only for a moment stands still, though the player never saw it wait.
		this.#applyPlayState();
	}

	handlePlaybackPosition(binding: SyncMediaRendererBinding, segmentIndex: number, offsetMs: number): void {
		const position = new SyncMediaTimelinePosition(this.#timeline, segmentIndex, offsetMs);
		if (binding === this.#clock && position.isAfter(this.#position)) {
			this.#setPosition(position);
		}
	}

	changeSegmentDuration(segmentIndex: number, newDurationMs: number): void {
		const segment = this.#segments[segmentIndex];
		if (segment) {
			const oldDurationMs = segment.getApproximateDurationMs();
			this.#timeline.updateSegmentDuration(segmentIndex, newDurationMs);
			this.#events.raiseDurationChanged({ newDurationMs, oldDurationMs, segmentIndex });
		}
	}

	handleSegmentError(
		segmentIndex: number,
		errorType: SyncMediaPlayerErrorType,
		error: unknown,
		fatal: boolean,
	): void {
		Logger.logError(error);
		this.#events.raiseError({ error, errorType, paused: fatal, segmentIndex });
		if (fatal) {
			this.setPaused(true);
		}
	}

	/** Events go through the view, and renderers get its pages. */
	bindToView(viewModel: IReaderViewModel | null): void {
		if (!this.#destroyed) {
			this.#events.setViewModel(viewModel);
			this.#bindings.bindToView(viewModel);
		}
	}

	/** Those that were never told where to begin, and those that an error threw off. */
	#seekStrandedBindings(): void {
		const isFirstPlay = !this.#positioned;
		this.#positioned = true;
		this.#bindings.tellAll((binding) => {
			if (isFirstPlay || binding.isBroken()) {
				binding.seek(this.#getJoiningPosition());
			}
		});
		this.updateReadiness();
	}

	/** Where a runtime joins the others, which may not have finished the segment before the position. */
	#getJoiningPosition(): SyncMediaTimelinePosition {
		const index = this.#activeSegmentIndex;
		return this.#position.getSegmentIndex() > index
			? new SyncMediaTimelinePosition(
					this.#timeline,
					index,
					this.#segments[index]?.getApproximateDurationMs() ?? 0,
				)
			: this.#position;
	}

	#applyPlayState(): void {
		const isHalted = this.#paused || this.isAtEnd() || this.isWaitingForReaderViewSynchronization();
		if (isHalted || !this.#bindings.areReady()) {
			this.#bindings.tellAll((binding) => binding.pause());
		} else {
			this.#bindings.tellAll((binding) => binding.play());
			this.advanceFrom(this.#activeSegmentIndex);
		}
	}

	#setPosition(position: SyncMediaTimelinePosition): void {
		this.#position = position;
		this.#events.raise("syncMediaTimelinePositionChanged");
	}

	#announceReady(): void {
		this.#events.raise("syncMediaReady");
		if (this.#seeking) {
			this.#seeking = false;
			this.#events.raise("syncMediaSeeked");
			this.#events.raiseSegmentActive(this.#activeSegmentIndex);
		}
	}
}
