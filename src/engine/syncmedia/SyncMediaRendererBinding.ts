/*
 * Stands between the player's core and one runtime, and keeps flags for what the runtime is doing.
 * Orders from the core go down at once, while callbacks from the runtime change the flags at once
 * but reach the core through a deferred report. The core then decides from the flags of all
 * bindings, not from the report alone. A seek resets the flags and makes reports that are still
 * queued void.
 */
import { Logger } from "../../core/logging/Logger.ts";
import { logFailure } from "../../core/logging/logFailure.ts";
import { SyncMediaPlayerErrorType } from "../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaObjectRendererRuntime,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../contracts/timelines.ts";
import type { SyncMediaTimelinePosition } from "../timelines/SyncMediaTimelinePosition.ts";
import type { IRenderableDocumentPage } from "../view/renderableTypes.ts";
import type { SyncMediaPlayerCore } from "./SyncMediaPlayerCore.ts";

/**
 * One renderer's runtime in a player. A runtime may call back from inside any call, so the player hears of it a
 * microtask later, and not at all when the runtime was sought meanwhile.
 */
export class SyncMediaRendererBinding implements ISyncMediaObjectRendererRuntimeCallbacks {
	readonly #renderer: ISyncMediaObjectRenderer;
	readonly #runtime: ISyncMediaObjectRendererRuntime;
	#core: SyncMediaPlayerCore | null;
	#activeSegmentIndex = 0;
	#finished = false;
	/**
	 * This is the runtime's state, not the player's: it is also true while the runtime waits or
	 * has just been sought.
	 */
	#paused = true;
	#ready = false;
	/** It can only go on from another seek. */
	#broken = false;
	#seekCount = 0;

	constructor(
		core: SyncMediaPlayerCore,
		renderer: ISyncMediaObjectRenderer,
		timeline: ISyncMediaTimeline,
		options: SyncMediaObjectRendererOptions,
	) {
		this.#core = core;
		this.#renderer = renderer;
		// The core is set before this call, so a callback from inside createRuntime can already
		// queue its report.
		this.#runtime = renderer.createRuntime(timeline, this, options);
	}

	destroy(): void {
		// Cleared first, so that reports still queued, and those the runtime makes while it is
		// torn down, find no core and are dropped.
		this.#core = null;
		this.#renderer.destroyRuntime(this.#runtime);
	}

	getRenderer(): ISyncMediaObjectRenderer {
		return this.#renderer;
	}

	isReady(): boolean {
		return this.#ready;
	}

	isBroken(): boolean {
		return this.#broken;
	}

	/** Whether playback may leave the segment, as far as this runtime goes. */
	hasPlayedSegment(segmentIndex: number): boolean {
		// A finish reported while paused is kept but doesn't count yet. If segment 3 finishes
		// then, this is false for 3 until play() clears the pause; the core checks again right
		// after telling all to play, and can go on to 4.
		return this.#finished && this.#activeSegmentIndex === segmentIndex && !this.#paused && this.#ready;
	}

	reportsPositionIn(segmentIndex: number): boolean {
		return this.#runtime.willCallPlaybackPositionUpdated(segmentIndex);
	}

	/**
	 * The count and flags must change before the runtime is called: it may report ready from
	 * inside the call, and a later reset would wipe that out or void its report. Pausing is only
	 * noted here, so that the next play() gets through.
	 */
	seek(position: SyncMediaTimelinePosition): void {
		this.#seekCount++;
		this.#paused = true;
		this.#ready = false;
		this.#broken = false;
		this.#finished = false;
		this.#activeSegmentIndex = position.getSegmentIndex();
		this.#runtime.seekToTimelinePosition(position);
	}

	setActiveSegmentIndex(segmentIndex: number): void {
		// Cleared before the runtime is told, so that a segment it finishes at once stays
		// finished.
		this.#finished = false;
		this.#activeSegmentIndex = segmentIndex;
		this.#runtime.setActiveSegmentIndex(segmentIndex);
	}

	play(): void {
		if (this.#paused) {
			this.#paused = false;
			this.#runtime.play();
		}
	}

	pause(): void {
		if (!this.#paused) {
			this.#paused = true;
			this.#runtime.pause();
		}
	}

	setMuted(muted: boolean): void {
		this.#runtime.setMuted(muted);
	}

	setPlaybackRate(rate: number): void {
		this.#runtime.setPlaybackRate(rate);
	}

	setVolume(volume: number): void {
		this.#runtime.setVolume(volume);
	}

	bindPage(page: IRenderableDocumentPage): void {
		this.#runtime.bindRenderableDocumentPage?.(page);
	}

	unbindPage(page: IRenderableDocumentPage): void {
		this.#runtime.unbindRenderableDocumentPage?.(page);
	}

	/**
	 * Passes on what the player was asked to do. It can be false while this runtime is paused, for
	 * instance when the view has to catch up.
	 */
	tellPauseState(paused: boolean): void {
		this.#runtime.onSyncMediaPlayerPauseStateChanged?.(paused);
	}

	onActiveSegmentFinished(segmentIndex: number): void {
		if (this.#paused) {
			Logger.logWarning("onActiveSegmentFinished called while paused!");
		}
		if (segmentIndex === this.#activeSegmentIndex) {
			this.#finished = true;
		} else {
			Logger.logError(
				`onActiveSegmentFinished WRONG SEGMENT INDEX, got: ${segmentIndex}, expected: ${this.#activeSegmentIndex}`,
			);
		}
		this.#tellCore((core) => core.advanceFrom(segmentIndex));
	}

	onPlayRequest(): void {
		this.#tellCore((core) => core.setPaused(false));
	}

	onPlaybackPositionUpdated(segmentIndex: number, offsetWithinSegmentMs: number): void {
		this.#tellCore((core) => core.handlePlaybackPosition(this, segmentIndex, offsetWithinSegmentMs));
	}

	onRuntimePaused(): void {
		// Noted first, so the pause that the core sends to all bindings in return isn't sent back
		// to this runtime.
		this.#paused = true;
		this.#tellCore((core) => core.setPaused(true));
	}

	onRuntimeReady(): void {
		this.#ready = true;
		this.#tellCore((core) => core.handleRuntimeReady());
	}

	/**
	 * Both flags change, so that play() reaches the runtime again afterwards. If it is ready again
	 * before the report runs, the core sees no change in readiness, and handleRuntimeReady
	 * restarts it.
	 */
	onRuntimeWaiting(): void {
		this.#ready = false;
		this.#paused = true;
		this.#tellCore((core) => core.updateReadiness());
	}

	onSegmentDurationChanged(segmentIndex: number, durationMs: number): void {
		this.#tellCore((core) => core.changeSegmentDuration(segmentIndex, durationMs));
	}

	onSegmentError(
		segmentIndex: number,
		errorType: SyncMediaPlayerErrorType,
		error: unknown,
		fatal: boolean,
	): void {
		// An error that isn't fatal leaves the flags alone. Once broken, the binding stays so
		// until a seek, which the core makes at the next play.
		if (fatal) {
			this.#paused = true;
			// What the platform forbade works where it stands, once the reader has touched the page.
			this.#broken ||= errorType !== SyncMediaPlayerErrorType.PLAYBACK_NOT_ALLOWED;
		}
		this.#tellCore((core) => core.handleSegmentError(segmentIndex, errorType, error, fatal));
	}

	#tellCore(tell: (core: SyncMediaPlayerCore) => void): void {
		// Taken when the runtime calls, compared when the report runs: one queued at count 2 is
		// dropped if a seek has made it 3.
		const seekCount = this.#seekCount;
		Promise.resolve()
			.then(() => {
				if (this.#core && seekCount === this.#seekCount) {
					tell(this.#core);
				}
			})
			.catch(logFailure);
	}
}
