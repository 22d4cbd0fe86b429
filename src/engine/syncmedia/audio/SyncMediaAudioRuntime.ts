/*
 * Plays the audio clips of a timeline through one output that switches between elements, and tells
 * the player by callbacks where playback is, which segment is finished and whether sound is ready.
 * A seek stops the output, moves the cache window, waits for the entry and activates it; once
 * playing, a timer compares the element's time with the clip's end and advances to the next entry.
 * The clip that sounds and the segment the player is at are tracked apart, as the sound may run
 * ahead. Every seek leaves the runtime paused until `play` is called.
 */
import { LumestraError } from "../../../core/errors/LumestraError.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { SyncMediaPlayerErrorType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaObjectRendererRuntime,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../../contracts/timelines.ts";
import type { SyncMediaSegmentTarget } from "../../events/EngineEventTarget.ts";
import type { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import { ActiveAudioElement } from "./ActiveAudioElement.ts";
import type { ISyncMediaAudioRendererOptions } from "./SyncMediaAudioRenderer.ts";
import {
	type AudioSegmentEntry,
	SyncMediaAudioRuntimeSegmentCache,
} from "./SyncMediaAudioRuntimeSegmentCache.ts";

/** How often the end of a clip is looked for. */
const tickMs = 32;
/**
 * Checked once per tick, so a report comes with the seventh tick at the earliest: 6 × 32 is 192
 * ms, 7 × 32 is 224.
 */
const reportIntervalMs = 200;

/**
 * Keyed by the name of the error that `play` rejects with; other names are reported as
 * UNKNOWN_ERROR.
 */
const playErrorTypes: Readonly<Record<string, SyncMediaPlayerErrorType>> = {
	NotAllowedError: SyncMediaPlayerErrorType.PLAYBACK_NOT_ALLOWED,
	NotSupportedError: SyncMediaPlayerErrorType.MEDIA_NOT_SUPPORTED,
};

/** Plays the clips of a timeline one after the other, ahead of the player if need be. */
export class SyncMediaAudioRuntime implements ISyncMediaObjectRendererRuntime {
	readonly #callbacks: ISyncMediaObjectRendererRuntimeCallbacks;
	readonly #alignmentThresholdMs: number;
	readonly #numberOfSegments: number;
	readonly #cache: SyncMediaAudioRuntimeSegmentCache;
	#activeSegmentIndex = 0;
	#entry: AudioSegmentEntry | null = null;
	/** Empty while the next entry is missing, too. */
	readonly #output = new ActiveAudioElement((type) => this.#handleEvent(type));
	/**
	 * The state that is wanted, not that of the element: a pause event while this is false came
	 * from outside.
	 */
	#isPaused = true;
	/** What the player was told last. */
	#isReady = false;
	/**
	 * There is no entry then, so this alone tells that the remaining segments are played.
	 */
	#isAtEnd = false;
	/** Raised by every seek: only the latest may act. */
	#seekGeneration = 1;
	#lastReportTime = -1;
	/**
	 * Set while a tick is pending, so that a second chain of ticks can't start.
	 */
	#timer: ReturnType<typeof setTimeout> | null = null;
	#isDestroyed = false;

	constructor(
		timeline: ISyncMediaTimeline,
		callbacks: ISyncMediaObjectRendererRuntimeCallbacks,
		rendererOptions: ISyncMediaAudioRendererOptions,
		options: SyncMediaObjectRendererOptions,
	) {
		this.#callbacks = callbacks;
		this.#alignmentThresholdMs = rendererOptions.alignedSegmentSeekThresholdMs;
		this.#numberOfSegments = timeline.getSegments().length;
		this.#cache = new SyncMediaAudioRuntimeSegmentCache(
			timeline,
			callbacks,
			rendererOptions,
			options,
			(element, error) => this.#handleFailure(element, error),
		);
	}

	destroy(): void {
		// A fetch under way finds its generation outdated, and a pending tick finds the runtime
		// paused, so both end without effect.
		this.#isDestroyed = true;
		this.#seekGeneration++;
		this.#stop();
		this.#cache.destroy();
	}

	getSegmentTargets(): SyncMediaSegmentTarget[] {
		return [];
	}

	willCallPlaybackPositionUpdated(segmentIndex: number): boolean {
		return Boolean(this.#cache.getEntry(segmentIndex)?.element);
	}

	setMuted(muted: boolean): void {
		this.#output.setMuted(muted);
	}

	setPlaybackRate(rate: number): void {
		this.#output.setPlaybackRate(rate);
	}

	setVolume(volume: number): void {
		this.#output.setVolume(volume);
	}

	play(): void {
		if (this.#isDestroyed) {
			return;
		}
		this.#isPaused = false;
		this.#lastReportTime = performance.now();
		const element = this.#output.get();
		// Nothing can sound, so the segment is over at once. Segments without sound are passed
		// this way.
		if (!element) {
			this.#callbacks.onActiveSegmentFinished(this.#activeSegmentIndex);
			return;
		}
		if (element.ended) {
			// Playing it would begin the file again.
			this.#advance();
		} else {
			this.#output.play().catch((error) => this.#handleRefusal(element, error));
		}
		this.#tick();
	}

	pause(): void {
		this.#isPaused = true;
		const lostTime = this.#output.pause();
		// The time is in seconds of the file, the offset in milliseconds of the clip: 15.5 s in a
		// clip that starts at 12,000 ms gives 3,500.
		if (lostTime !== null && this.#entry) {
			this.#seek(this.#entry.segmentIndex, lostTime * 1000 - this.#entry.startMs);
		}
	}

	seekToTimelinePosition(position: SyncMediaTimelinePosition): void {
		if (!this.#isDestroyed) {
			this.#activeSegmentIndex = position.getSegmentIndex();
			this.#seek(position.getSegmentIndex(), position.getOffsetWithinSegmentMs());
		}
	}

	/**
	 * A segment ahead of the clip is switched to, or sought if it isn't loaded. One behind it was
	 * already heard, so it is reported as finished at once. For the clip that is sounding there is
	 * nothing to do.
	 */
	setActiveSegmentIndex(segmentIndex: number): void {
		this.#activeSegmentIndex = segmentIndex;
		const entry = this.#entry;
		if (entry && segmentIndex > entry.segmentIndex) {
			const next = this.#getNextEntry(segmentIndex);
			if (next) {
				this.#activate(next, 0);
			} else {
				this.#seek(segmentIndex, 0);
			}
			return;
		}
		// Without an entry only the end counts as played; a seek that is still loading must not.
		const isPlayed = entry ? segmentIndex < entry.segmentIndex || !this.#output.get() : this.#isAtEnd;
		if (isPlayed && segmentIndex < this.#numberOfSegments) {
			this.#callbacks.onActiveSegmentFinished(segmentIndex);
		}
	}

	#seek(segmentIndex: number, offsetMs: number): void {
		const generation = ++this.#seekGeneration;
		this.#stop();
		// Also clears the ready state, without which the next ready report would be swallowed.
		this.#reportWaiting();
		this.#isAtEnd = segmentIndex >= this.#numberOfSegments;
		if (this.#isAtEnd) {
			this.#reportReady();
			return;
		}
		// Has to come before the fetch, which rejects for a segment that the window hasn't begun
		// to load.
		this.#cache.moveWindow(segmentIndex, offsetMs);
		const isLatest = () => generation === this.#seekGeneration;
		this.#cache.fetchEntry(segmentIndex).then(
			(entry) => {
				if (isLatest()) {
					this.#callbacks.onPlaybackPositionUpdated(segmentIndex, offsetMs);
					this.#activate(entry, offsetMs);
				}
			},
			(error) => {
				if (isLatest()) {
					this.#reportError(segmentIndex, SyncMediaPlayerErrorType.MEDIA_LOAD_ERROR, error);
				}
			},
		);
	}

	#activate(entry: AudioSegmentEntry, offsetMs: number): void {
		this.#entry = entry;
		if (!entry.element) {
			this.#output.leave();
			this.#reportReady();
		} else if (this.#output.switchTo(entry.element, (entry.startMs + offsetMs) / 1000)) {
			this.#reportReady();
		} else {
			// Ready is reported later, when an event finds the output ready; going on then takes
			// another `play`.
			this.#isPaused = true;
			this.#reportWaiting();
		}
		// Still playing when `#advance` changes to another clip, so the sound goes on without the
		// player's help.
		if (!this.#isPaused) {
			this.play();
		}
	}

	#handleEvent(type: string): void {
		const element = this.#output.get();
		switch (type) {
			case "ended":
				this.#advance();
				break;
			// The end of a file sends this event too, hence the look at `ended`.
			case "pause":
				// By the platform, for a call or because the headphones were pulled out.
				if (element?.paused && !element.ended && !this.#isPaused) {
					this.#isPaused = true;
					this.#callbacks.onRuntimePaused();
				}
				break;
			case "play":
				if (this.#isPaused) {
					this.pause();
				}
				break;
			case "waiting":
				// Late news when the data came meanwhile: nothing would tell that again.
				if (!this.#output.isReady()) {
					this.pause();
					this.#reportWaiting();
				}
				break;
			default:
				if (this.#output.isReady()) {
					this.#reportReady();
				}
		}
	}

	#tick(): void {
		const entry = this.#entry;
		const element = this.#output.get();
		if (this.#isPaused || this.#timer !== null || !entry || !element) {
			return;
		}
		const now = performance.now();
		if (now - this.#lastReportTime > reportIntervalMs) {
			this.#lastReportTime = now;
			const offsetMs = element.currentTime * 1000 - entry.startMs;
			this.#callbacks.onPlaybackPositionUpdated(entry.segmentIndex, offsetMs);
			this.#cache.followPlayback(entry.segmentIndex, offsetMs);
		}
		this.#advance();
		// `#advance` may have come back here through `#activate` and `play` and set the timer
		// already.
		this.#timer ??= setTimeout(() => {
			this.#timer = null;
			this.#tick();
		}, tickMs);
	}

	/** Goes on from clips that were played to their end. */
	#advance(): void {
		let entry = this.#entry;
		// Several short clips may end between two ticks. At 1.032 s, clips of one file that end at
		// 1,020 and 1,030 ms are both passed in this loop.
		while (entry && !this.#isPaused && isPlayed(entry)) {
			this.#lastReportTime = performance.now();
			if (entry.element?.ended) {
				this.#cache.correctDuration(entry);
			}
			// If the sound has run ahead, the player learns of the finish from
			// `setActiveSegmentIndex` instead.
			if (entry.segmentIndex === this.#activeSegmentIndex) {
				this.#callbacks.onActiveSegmentFinished(this.#activeSegmentIndex);
			}
			const nextIndex = entry.segmentIndex + 1;
			if (nextIndex >= this.#numberOfSegments) {
				this.#stop();
				this.#isAtEnd = true;
				return;
			}
			const next = this.#getNextEntry(nextIndex);
			if (!next) {
				// The player will ask for it; until then nothing behind the clip may be heard.
				this.#output.leave();
				// The finished clip stays the entry, so the next index from the player is greater
				// and gets loaded or sought.
				return;
			}
			if (!this.#leadsTo(entry, next)) {
				this.#activate(next, 0);
				return;
			}
			// Only the bookkeeping moves on; the element plays through untouched.
			this.#entry = next;
			entry = next;
		}
	}

	/** Whether the sound can just go on. */
	#leadsTo(entry: AudioSegmentEntry, next: AudioSegmentEntry): boolean {
		// With a threshold of 500, a clip that ends at 8,000 ms leads to one that starts at 8,400,
		// but not at 8,600. Small overlaps count as well.
		return (
			entry.element !== null &&
			entry.element === next.element &&
			Math.abs(entry.endMs - next.startMs) <= this.#alignmentThresholdMs
		);
	}

	/**
	 * If the file is loaded already, moving the window creates the entry at once; null means that
	 * it still has to load.
	 */
	#getNextEntry(segmentIndex: number): AudioSegmentEntry | null {
		this.#cache.moveWindow(segmentIndex, 0);
		return this.#cache.getEntry(segmentIndex);
	}

	#handleRefusal(element: HTMLAudioElement, error: unknown): void {
		// A refusal that belongs to an element since left behind, or to an aborted call, is no
		// error.
		if (element !== this.#output.get() || LumestraError.isLumestraAbortedError(error)) {
			return;
		}
		this.pause();
		const errorType = (error instanceof Error && playErrorTypes[error.name]) || null;
		// `pause` may have begun a seek, which clears the entry; the active index stands in then.
		this.#reportError(
			this.#entry?.segmentIndex ?? this.#activeSegmentIndex,
			errorType ?? SyncMediaPlayerErrorType.UNKNOWN_ERROR,
			error,
		);
	}

	/** The element is lost: the player goes on with another seek. */
	#handleFailure(element: HTMLAudioElement, error: unknown): void {
		const entry = this.#entry;
		// The broken element isn't the one in use, so playback isn't disturbed.
		if (!entry || element !== this.#output.get()) {
			logFailure(error);
			return;
		}
		this.#stop();
		this.#reportError(entry.segmentIndex, SyncMediaPlayerErrorType.MEDIA_LOAD_ERROR, error);
	}

	#reportReady(): void {
		if (!this.#isReady) {
			this.#isReady = true;
			this.#callbacks.onRuntimeReady();
		}
	}

	#reportWaiting(): void {
		this.#isReady = false;
		this.#callbacks.onRuntimeWaiting();
	}

	#reportError(segmentIndex: number, errorType: SyncMediaPlayerErrorType, error: unknown): void {
		this.#callbacks.onSegmentError(segmentIndex, errorType, error, true);
	}

	/**
	 * The flag is set first, so that a pause event that follows isn't taken for one from the
	 * platform.
	 */
	#stop(): void {
		this.#isPaused = true;
		this.#output.leave();
		this.#entry = null;
	}
}

/** Segments without sound take no time. */
function isPlayed({ element, endMs, openEnded }: AudioSegmentEntry): boolean {
	// An open-ended clip is over only when its element has ended, as its `endMs` may be too early.
	return !element || element.ended || (!openEnded && element.currentTime >= endMs / 1000);
}
