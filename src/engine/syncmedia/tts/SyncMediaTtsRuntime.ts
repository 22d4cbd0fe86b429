/*
 * Drives a synthesizer through the segments of a timeline on behalf of a player. A seek empties
 * the queue, loads the segment and speaks from the wanted offset; `#speak` also queues the loaded
 * segments that follow. Reports come back by utterance id and are matched against the queue, which
 * turns them into segment indexes for the player's callbacks and into words for the highlighter.
 * `setActiveSegmentIndex` moves on from there, topping up the queue or, where the segment isn't
 * loaded, seeking. What the player wants and what the synthesizer was last told are kept in
 * separate pause flags.
 */
import { SyncMediaPlayerErrorType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import { isWhitespace } from "../../../core/text/whitespace.ts";
import type { IReaderViewAnnotationLayer } from "../../contracts/annotations.ts";
import type {
	ISyncMediaObjectRendererRuntime,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../../contracts/timelines.ts";
import { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import type { ITtsSynthesizer, ITtsSynthesizerContext } from "./ITtsSynthesizer.ts";
import { SyncMediaTtsHighlighter } from "./SyncMediaTtsHighlighter.ts";
import { SyncMediaTtsRuntimeSegmentCache, type TtsSegmentEntry } from "./SyncMediaTtsRuntimeSegmentCache.ts";
import { getCharIndexAt, msPerCharacter } from "./speechTiming.ts";
import type { ISyncMediaTtsContentBlockRendererOptions } from "./ttsRendererOptions.ts";

export interface SyncMediaTtsRuntimeParts {
	callbacks: ISyncMediaObjectRendererRuntimeCallbacks;
	highlightLayer: IReaderViewAnnotationLayer | null;
	rendererOptions: ISyncMediaTtsContentBlockRendererOptions;
	runtimeOptions: SyncMediaObjectRendererOptions;
	synthesizer: ITtsSynthesizer;
	timeline: ISyncMediaTimeline;
}

/** Synthesizers know utterances of all runtimes by their ids. */
let lastUtteranceId = 0;

/** Hands the sentences of a timeline to a synthesizer and follows what it reports. */
export class SyncMediaTtsRuntime implements ISyncMediaObjectRendererRuntime, ITtsSynthesizerContext {
	readonly #timeline: ISyncMediaTimeline;
	readonly #callbacks: ISyncMediaObjectRendererRuntimeCallbacks;
	readonly #synthesizer: ITtsSynthesizer;
	readonly #cache: SyncMediaTtsRuntimeSegmentCache;
	readonly #highlighter: SyncMediaTtsHighlighter;
	/** What the synthesizer still has to speak, by utterance id. */
	readonly #queuedSegments = new Map<number, number>();
	/**
	 * `#queue` skips segments below this index, so none is handed over twice until a seek sets it
	 * back to 0.
	 */
	#firstUnqueuedSegment = 0;
	#activeSegmentIndex = 0;
	/** The synthesizer may be ahead of the player. */
	#lastFinishedSegment = -1;
	#currentEntry: TtsSegmentEntry | null = null;
	#paused = true;
	/**
	 * Can be true while `#paused` is false: a segment without speech silences the synthesizer
	 * although the player goes on playing.
	 */
	#synthesizerPaused = true;
	#synthesizerWaiting = false;
	#seeking = false;
	/**
	 * Tells a load that finishes late whether another seek has begun since it started.
	 */
	#seekCount = 0;
	#destroyed = false;

	constructor(parts: SyncMediaTtsRuntimeParts) {
		this.#timeline = parts.timeline;
		this.#callbacks = parts.callbacks;
		this.#synthesizer = parts.synthesizer;
		this.#cache = new SyncMediaTtsRuntimeSegmentCache(parts.timeline, parts.runtimeOptions);
		this.#highlighter = new SyncMediaTtsHighlighter(parts.highlightLayer, parts.rendererOptions);
		parts.synthesizer.init(this);
	}

	destroy(): void {
		// A second call must not reach the synthesizer, which may serve another context by then.
		if (this.#destroyed) {
			return;
		}
		this.pause();
		this.#destroyed = true;
		this.#synthesizer.destroy(this);
		this.#queuedSegments.clear();
		this.#cache.destroy();
		this.#highlighter.destroy();
	}

	getSegmentTargets(): [] {
		return [];
	}

	onTtsSynthesizerReady(): void {
		this.#synthesizerWaiting = false;
		this.#reportReadiness();
	}

	onTtsSynthesizerWaiting(): void {
		this.#synthesizerWaiting = true;
		this.#reportReadiness();
	}

	onUtteranceBoundary(id: number, charIndex: number, charLength: number | null): void {
		// Reports about segments ahead of the player are dropped here, and so are those from a
		// cleared queue, whose ids are no longer in the map.
		if (this.#queuedSegments.get(id) === this.#activeSegmentIndex) {
			// An estimate by characters, independent of the playback rate: a boundary at character
			// 12 gives 12 times `msPerCharacter`. The index counts from the start of the text, so
			// it also holds when speaking began in the middle.
			this.#callbacks.onPlaybackPositionUpdated(this.#activeSegmentIndex, msPerCharacter * charIndex);
			this.#highlighter.showWord(charIndex, charLength);
		}
	}

	onUtteranceEnd(id: number): void {
		const segmentIndex = this.#takeQueuedSegment(id);
		if (segmentIndex !== null) {
			this.#lastFinishedSegment = segmentIndex;
			// Voices may speak to the end of a sentence after a pause. Then it counts when the player goes on. Some never
			// tell the end of what they can't speak, such as a row of stars: the end of the next sentence tells both.
			if (segmentIndex >= this.#activeSegmentIndex && !this.#paused) {
				// Names the active segment even when a later one ended. With 4 active and the end
				// of 5 reported, 4 is finished here; `setActiveSegmentIndex(5)` then sees that 5
				// isn't above `#lastFinishedSegment` and finishes it too.
				this.#callbacks.onActiveSegmentFinished(this.#activeSegmentIndex);
			}
		}
	}

	onUtteranceError(id: number, error: unknown): void {
		const segmentIndex = this.#takeQueuedSegment(id);
		if (segmentIndex !== null) {
			// Comes before the error is passed on, so that the synthesizer doesn't run on into the
			// segments queued behind the failed one.
			this.pause();
			this.#callbacks.onSegmentError(segmentIndex, SyncMediaPlayerErrorType.UNKNOWN_ERROR, error, true);
		}
	}

	onUtterancePaused(id: number): void {
		if (this.#queuedSegments.has(id)) {
			this.#paused = true;
			// Else the next play would not reach the synthesizer.
			this.#synthesizerPaused = true;
			this.#callbacks.onRuntimePaused();
		}
	}

	pause(): void {
		this.#paused = true;
		this.#pauseSynthesizer();
	}

	play(): void {
		this.#paused = false;
		if (this.#destroyed) {
			return;
		}
		if (this.#currentEntry) {
			this.#resumeSynthesizer();
		}
		// `#speak` leaves no current entry for a segment without speech, so no report would ever
		// end it. The other case is a segment whose end was reported during a pause and hasn't
		// been passed on yet.
		if (!this.#currentEntry || this.#activeSegmentIndex <= this.#lastFinishedSegment) {
			this.#callbacks.onActiveSegmentFinished(this.#activeSegmentIndex);
		}
	}

	seekToTimelinePosition(position: SyncMediaTimelinePosition): void {
		// Seeking leaves the runtime paused: the new segment is queued, but isn't heard before the
		// next `play`.
		this.#paused = true;
		this.#synthesizerPaused = true;
		this.#synthesizer.clearAndPause(this);
		// From here on, late reports about the dropped utterances find no id in the map and are
		// ignored.
		this.#queuedSegments.clear();
		this.#firstUnqueuedSegment = 0;
		this.#currentEntry = null;
		this.#lastFinishedSegment = -1;
		this.#activeSegmentIndex = position.getSegmentIndex();
		this.#seekCount++;
		this.#seeking = true;
		this.#reportReadiness();
		if (position.getSegment()) {
			// Has to run before `#startAt`, because `fetchEntry` starts no load itself. It only
			// waits for one under way, and throws if the entry is still absent after that.
			this.#cache.preload(position.getSegmentIndex(), position.getOffsetWithinSegmentMs());
			void this.#startAt(position);
		} else {
			// A position without a segment has nothing to load, so the highlight goes and the seek
			// ends at once.
			this.#highlighter.showEntry(null);
			this.#endSeek();
		}
	}

	/** The sentence is usually on its way to the synthesizer already, or even spoken. */
	setActiveSegmentIndex(segmentIndex: number): void {
		this.#cache.preload(segmentIndex, 0);
		const entry = this.#cache.getEntry(segmentIndex);
		if (entry) {
			this.#highlighter.showEntry(entry);
		}
		this.#activeSegmentIndex = segmentIndex;
		if (segmentIndex <= this.#lastFinishedSegment) {
			this.#callbacks.onActiveSegmentFinished(segmentIndex);
		} else if (entry) {
			// If the segment is queued already, `#queue` skips it. The call still matters: it
			// makes the segment the current entry and queues followers that have been loaded since
			// the last time.
			this.#speak(entry, 0);
		} else {
			// A segment that isn't loaded goes the way of a seek: the queue is dropped and the
			// player is told to wait while it loads.
			this.seekToTimelinePosition(new SyncMediaTimelinePosition(this.#timeline, segmentIndex, 0));
		}
	}

	setMuted(muted: boolean): void {
		this.#synthesizer.setMuted(muted);
	}

	setOptions(options: ISyncMediaTtsContentBlockRendererOptions): void {
		this.#highlighter.setOptions(options);
	}

	setPlaybackRate(rate: number): void {
		this.#synthesizer.setPlaybackRate(rate);
	}

	setTtsHighlightLayer(layer: IReaderViewAnnotationLayer | null): void {
		this.#highlighter.setLayer(layer);
	}

	setVolume(volume: number): void {
		this.#synthesizer.setVolume(volume);
	}

	/**
	 * False for a segment that isn't loaded and for one without speech, which has no utterance to
	 * report boundaries for.
	 */
	willCallPlaybackPositionUpdated(segmentIndex: number): boolean {
		return Boolean(this.#cache.getEntry(segmentIndex)?.ref);
	}

	async #startAt(position: SyncMediaTimelinePosition): Promise<void> {
		// Taken before the wait and compared after it. If seek 4 begins while seek 3 is loading,
		// the entry or the error of 3 is dropped, and 4 reports for itself.
		const seek = this.#seekCount;
		const segmentIndex = position.getSegmentIndex();
		const isOutdated = () => this.#destroyed || seek !== this.#seekCount;
		try {
			const entry = await this.#cache.fetchEntry(segmentIndex);
			if (!isOutdated()) {
				this.#highlighter.showEntry(entry);
				this.#speak(entry, position.getOffsetWithinSegmentMs());
				// Comes last because the player may call `play` as soon as it hears of readiness,
				// and `play` needs the current entry that `#speak` has set.
				this.#endSeek();
			}
		} catch (error) {
			if (!isOutdated()) {
				const { MEDIA_LOAD_ERROR } = SyncMediaPlayerErrorType;
				this.#callbacks.onSegmentError(segmentIndex, MEDIA_LOAD_ERROR, error, true);
			}
		}
	}

	#endSeek(): void {
		this.#seeking = false;
		this.#reportReadiness();
	}

	#reportReadiness(): void {
		// Both have to be over before the runtime counts as ready. A synthesizer that gets ready
		// in the middle of a seek still leads to a report of waiting.
		if (this.#seeking || this.#synthesizerWaiting) {
			this.#callbacks.onRuntimeWaiting();
		} else {
			this.#callbacks.onRuntimeReady();
		}
	}

	/** Hands over what follows too, so that the synthesizer goes on without a gap. */
	#speak(entry: TtsSegmentEntry, offsetMs: number): void {
		if (!entry.ref) {
			this.#currentEntry = null;
			// Queueing stops at a segment without speech, so the synthesizer has to rest here. The
			// next segment with speech resumes it through `#speak`.
			this.#pauseSynthesizer();
			if (!this.#paused) {
				this.#callbacks.onActiveSegmentFinished(entry.segmentIndex);
			}
			return;
		}
		const { text } = entry.ref;
		// An offset of 0 starts at the first character. A later one is turned into a character
		// index and moved back to the start of its word, so that speaking doesn't set in amid a
		// word.
		this.#queue(entry, offsetMs > 0 ? findWordStart(text.value, getCharIndexAt(offsetMs, text.value)) : 0);
		this.#currentEntry = entry;
		if (!this.#paused) {
			this.#resumeSynthesizer();
		}
		let next = this.#cache.getEntry(entry.segmentIndex + 1);
		// Ends at the first segment that isn't loaded or has no speech. What is loaded later gets
		// queued by the next call of `#speak`.
		while (next?.ref) {
			this.#queue(next, 0);
			next = this.#cache.getEntry(next.segmentIndex + 1);
		}
	}

	#queue({ ref, segmentIndex }: TtsSegmentEntry, charOffset: number): void {
		if (ref && segmentIndex >= this.#firstUnqueuedSegment) {
			this.#firstUnqueuedSegment = segmentIndex + 1;
			lastUtteranceId++;
			this.#queuedSegments.set(lastUtteranceId, segmentIndex);
			this.#synthesizer.addUtterance({ charOffset, id: lastUtteranceId, segmentIndex, text: ref.text });
		}
	}

	/** Null for an utterance of an earlier queue. */
	#takeQueuedSegment(utteranceId: number): number | null {
		const segmentIndex = this.#queuedSegments.get(utteranceId) ?? null;
		// Each utterance counts once: after its end or its error, another report with the same id
		// finds nothing.
		this.#queuedSegments.delete(utteranceId);
		return segmentIndex;
	}

	#pauseSynthesizer(): void {
		if (!this.#synthesizerPaused) {
			this.#synthesizerPaused = true;
			this.#synthesizer.pause(this);
		}
	}

	#resumeSynthesizer(): void {
		if (this.#synthesizerPaused) {
			this.#synthesizerPaused = false;
			this.#synthesizer.play();
		}
	}
}

/**
 * In "Hello world" index 8 goes back to the blank at 5 and gives 6, while index 3 runs down to -1
 * and gives 0. An index on white space gives the place right behind it, so 5 becomes 6.
 */
function findWordStart(text: string, charIndex: number): number {
	let before = charIndex;
	while (before >= 0 && !isWhitespace(text.charCodeAt(before))) {
		before--;
	}
	return before + 1;
}
