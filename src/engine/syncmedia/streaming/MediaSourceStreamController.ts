/*
 * Keeps a source buffer supplied with MP3 frames around the play position of a media element.
 * Events of the element, the buffer and the media source lead to `#continue`, which takes one
 * step: append the waiting chunk, read another, or end the stream. After a jump `#realign` decides
 * whether the buffered audio still serves or must be cleared and read anew. One buffer operation
 * runs at a time, recorded in `#operation`, and its end starts the next step.
 */
import { Logger } from "../../../core/logging/Logger.ts";
import { logFailure, logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { cancelReader } from "./cancelReader.ts";
import type { Mp3StreamDescriptor } from "./Mp3StreamDescriptor.ts";
import type { ManagedMediaSource } from "./mediaPlatform.ts";
import { createMp3FrameStream } from "./mp3FrameStream.ts";

/** Audio kept behind the play position, for short jumps back. */
const behindMs = 5000;
/** Audio wanted ahead of it once the element can play through, and before. */
const aheadMs = 5000;
/**
 * Also the gap that `leadsTo` accepts: with audio buffered up to 40 000 ms, a jump to 55 000 reads
 * on, one to 61 000 starts again.
 */
const startAheadMs = 20_000;

interface TimeRange {
	readonly startMs: number;
	readonly endMs: number;
}

/** Keeps a source buffer filled around its element's play position. */
export class MediaSourceStreamController {
	readonly #element: HTMLMediaElement;
	readonly #mediaSource: MediaSource;
	readonly #sourceBuffer: SourceBuffer;
	readonly #descriptor: Mp3StreamDescriptor;
	/**
	 * Its identity marks the current read: `#read` discards an answer whose reader is no longer
	 * this one.
	 */
	#frames: ReadableStreamDefaultReader<Uint8Array> | null = null;
	#isReading = false;
	/** Read, but not yet appended. */
	#pendingChunk: Uint8Array | null = null;
	#endReason: EndOfStreamError | "done" | null = null;
	#operation: "idle" | "appending" | "removing" = "idle";
	/** The frames must be read anew once the buffer is cleared. */
	#isRestartPending = false;
	#isDestroyed = false;

	constructor(
		element: HTMLMediaElement,
		mediaSource: MediaSource,
		sourceBuffer: SourceBuffer,
		descriptor: Mp3StreamDescriptor,
	) {
		this.#element = element;
		this.#mediaSource = mediaSource;
		this.#sourceBuffer = sourceBuffer;
		this.#descriptor = descriptor;
		sourceBuffer.addEventListener("updateend", this.#finishOperation);
		element.addEventListener("seeking", this.#realign);
		element.addEventListener("timeupdate", this.#continue);
		mediaSource.addEventListener("startstreaming", this.#continue);
		// In this mode audio is placed right behind what was appended before, starting at
		// `timestampOffset`.
		if (sourceBuffer.mode !== "sequence") {
			sourceBuffer.mode = "sequence";
		}
		this.#realign();
	}

	destroy(): void {
		this.#isDestroyed = true;
		this.#sourceBuffer.removeEventListener("updateend", this.#finishOperation);
		this.#element.removeEventListener("seeking", this.#realign);
		this.#element.removeEventListener("timeupdate", this.#continue);
		this.#mediaSource.removeEventListener("startstreaming", this.#continue);
		this.#dropFrames();
	}

	/** Starts again from the play position when the buffered audio doesn't lead there. */
	readonly #realign = () => {
		// A closed media source has detached its buffers, and asking for `buffered` would throw.
		if (this.#mediaSource.readyState === "closed") {
			return;
		}
		// `abort` throws while a removal runs. The jump waits for `updateend`, which leads back
		// here and takes the position of that moment.
		if (this.#operation === "removing") {
			this.#isRestartPending = true;
			return;
		}
		const positionMs = this.#getPositionMs();
		const ranges = this.#getBufferedRanges();
		const [range] = ranges;
		// More than one range means a gap, which reading on at the end of the last append might
		// never fill.
		if (range && (ranges.length > 1 || !leadsTo(range, positionMs))) {
			// `remove` throws while an append is running, so that is ended first.
			this.#abortAppending();
			this.#clearBuffer();
			return;
		}
		// A position of 12 000 ms starts at 7000, one of 3000 at 0.
		if (!range) {
			this.#startFrames(Math.max(0, positionMs - behindMs));
		}
		this.#isRestartPending = false;
		this.#continue();
	};

	/** Does the next thing there is to do, unless the buffer is busy or full enough. */
	readonly #continue = () => {
		// Only a managed media source has `streaming`; elsewhere it is undefined and holds nothing
		// up.
		if (
			this.#isDestroyed ||
			this.#mediaSource.readyState !== "open" ||
			(this.#mediaSource as Partial<ManagedMediaSource>).streaming === false ||
			this.#operation !== "idle" ||
			this.#isRestartPending
		) {
			return;
		}
		// A waiting chunk comes before reading, so at most one is held and a full buffer also
		// stops the reads.
		if (this.#pendingChunk) {
			this.#append(this.#pendingChunk);
		} else if (this.#frames) {
			if (!this.#isReading) {
				this.#read(this.#frames).catch(logFailure);
			}
		} else if (this.#endReason) {
			// This sets `readyState` to "ended", so later calls return at the check above until a
			// removal opens the source again.
			this.#mediaSource.endOfStream(this.#endReason === "done" ? undefined : this.#endReason);
		}
	};

	readonly #finishOperation = () => {
		// The event may belong to an aborted append while a removal is already running; that one
		// brings its own `updateend`.
		if (this.#sourceBuffer.updating) {
			return;
		}
		this.#operation = "idle";
		if (this.#isRestartPending) {
			this.#realign();
		} else {
			this.#continue();
		}
	};

	#startFrames(startMs: number): void {
		// Also when idle: the time can't be set behind half a frame.
		this.#abortAppending();
		this.#dropFrames();
		this.#frames = createMp3FrameStream(this.#descriptor, startMs).getReader();
		// In seconds: for a start at 7000 ms the next append is placed at 7 s.
		this.#sourceBuffer.timestampOffset = startMs / 1000;
	}

	async #read(frames: ReadableStreamDefaultReader<Uint8Array>): Promise<void> {
		this.#isReading = true;
		let chunk: Uint8Array | null = null;
		let endReason: EndOfStreamError | "done" = "done";
		try {
			// At the end of the stream `value` is undefined, which leaves `endReason` at "done".
			chunk = (await frames.read()).value ?? null;
		} catch (error) {
			// What a jump left behind is missed by nobody.
			if (frames === this.#frames) {
				logFailure(error);
			}
			endReason = "network";
		}
		// `#dropFrames` has already reset the state, and a newer read may be running. Clearing
		// `#isReading` here would allow a second one beside it.
		if (frames !== this.#frames) {
			return;
		}
		this.#isReading = false;
		if (chunk) {
			this.#pendingChunk = chunk;
		} else {
			this.#frames = null;
			this.#endReason = endReason;
		}
		this.#continue();
	}

	#append(chunk: Uint8Array): void {
		// In sequence mode the offset moves to the end of what was appended.
		const bufferedAheadMs = toMs(this.#sourceBuffer.timestampOffset) - this.#getPositionMs();
		// With audio up to 30 s and the position at 24 s, the chunk waits if the element has
		// enough, and is appended if not. A later `timeupdate` tries again.
		if (bufferedAheadMs >= (this.#hasEnough() ? aheadMs : startAheadMs)) {
			return;
		}
		try {
			this.#sourceBuffer.appendBuffer(chunk as BufferSource);
		} catch (error) {
			this.#handleAppendFailure(error);
			return;
		}
		// Cleared only after a successful call, so a chunk refused for lack of room is kept, and
		// before `#startOperation`, which may go straight on to the next step.
		this.#pendingChunk = null;
		this.#startOperation("appending");
	}

	#handleAppendFailure(error: unknown): void {
		if (error instanceof Error && error.name === "QuotaExceededError") {
			// Playback can go on, so the chunk just waits until the position has moved.
			if (this.#hasEnough()) {
				return;
			}
			this.#makeRoom(error);
		}
		logFailureAsWarning(error, "Unable to append audio");
	}

	#makeRoom(error: Error): void {
		const ranges = this.#getBufferedRanges();
		const keptFromMs = this.#getPositionMs() - behindMs;
		if (ranges.length === 0) {
			this.#dropFrames();
			// Not even an empty buffer took the chunk, so the stream ends with an error. Set after
			// `#dropFrames`, which would erase it.
			this.#endReason = "decode";
			Logger.logError(new EngineError(EngineErrorType.MEDIA_STREAM_ERROR, String(error)));
			this.#continue();
		} else if (ranges.some(({ startMs }) => startMs < keptFromMs)) {
			// At 42 000 ms this removes all before 37 s. A range starts at 0 or later, so the end
			// is above 0, as `remove` requires.
			this.#sourceBuffer.remove(0, keptFromMs / 1000);
			this.#startOperation("removing");
		} else {
			this.#clearBuffer();
		}
	}

	#clearBuffer(): void {
		this.#dropFrames();
		// Must be set before `#startOperation`, which calls `#realign` at once if the buffer is
		// already idle.
		this.#isRestartPending = true;
		this.#sourceBuffer.remove(0, Number.MAX_SAFE_INTEGER);
		this.#startOperation("removing");
	}

	#startOperation(operation: "appending" | "removing"): void {
		this.#operation = operation;
		// Covers an operation that is over already; otherwise `updating` is true and the event
		// does the rest.
		this.#finishOperation();
	}

	#abortAppending(): void {
		// `abort` throws unless the media source is open.
		if (this.#mediaSource.readyState === "open") {
			this.#sourceBuffer.abort();
		}
	}

	/** Forgets all that was read, or is being read. */
	#dropFrames(): void {
		if (this.#frames) {
			cancelReader(this.#frames);
		}
		this.#frames = null;
		this.#isReading = false;
		this.#pendingChunk = null;
		this.#endReason = null;
	}

	#hasEnough(): boolean {
		return this.#element.readyState >= HTMLMediaElement.HAVE_ENOUGH_DATA;
	}

	#getPositionMs(): number {
		return toMs(this.#element.currentTime);
	}

	#getBufferedRanges(): TimeRange[] {
		const { buffered } = this.#sourceBuffer;
		return Array.from({ length: buffered.length }, (_, i) => ({
			startMs: toMs(buffered.start(i)),
			endMs: toMs(buffered.end(i)),
		}));
	}
}

/** A position shortly behind the end is reached soon by reading on. */
function leadsTo({ startMs, endMs }: TimeRange, positionMs: number): boolean {
	return positionMs >= startMs && positionMs <= endMs + startAheadMs;
}

function toMs(seconds: number): number {
	return Math.trunc(seconds * 1000);
}
