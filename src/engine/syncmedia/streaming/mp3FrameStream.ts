import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { EngineError } from "../../EngineError.ts";
import type { BigEndingArrayByteReader } from "../../support/BigEndingArrayByteReader.ts";
import { Mp3FrameScanner } from "./Mp3FrameScanner.ts";
import type { Mp3StreamDescriptor } from "./Mp3StreamDescriptor.ts";
import { getFrameLength, type MpegAudioFrameHeader } from "./MpegAudioFrameHeader.ts";
import type { ChunkRequester } from "./ResourceByteReaderProvider.ts";

/** The file's frames from a time on, in pieces that hold whole frames only. */
export function createMp3FrameStream(
	descriptor: Mp3StreamDescriptor,
	startMs: number,
): ReadableStream<Uint8Array> {
	const abortion = new AbortController();
	// Whoever drags a slider waits for the newest stream only.
	const requester = { priority: performance.now(), signal: abortion.signal };
	const source = new FrameSource(descriptor, startMs, requester);
	return new ReadableStream<Uint8Array>(
		{
			pull: async (controller) => {
				const frames = await source.read();
				if (abortion.signal.aborted) {
					return;
				}
				if (frames) {
					controller.enqueue(frames);
				} else {
					controller.close();
				}
			},
			cancel: () => abortion.abort(),
		},
		// Chunks are fetched when they are needed, not ahead.
		{ highWaterMark: 0 },
	);
}

interface FrameRun {
	readonly reader: BigEndingArrayByteReader;
	readonly start: number;
	/** Stands at the frame that begins there. */
	readonly scanner: Mp3FrameScanner;
}

class FrameSource {
	readonly #descriptor: Mp3StreamDescriptor;
	readonly #startMs: number;
	readonly #requester: ChunkRequester;
	/** Where to go on in the file, and the running time there. */
	#byteOffset: number;
	#timeMs: number;

	constructor(descriptor: Mp3StreamDescriptor, startMs: number, requester: ChunkRequester) {
		const { byteOffset, timeMs } = descriptor.seekTable.findSeekPoint(startMs);
		this.#descriptor = descriptor;
		this.#startMs = startMs;
		this.#requester = requester;
		this.#byteOffset = byteOffset;
		this.#timeMs = timeMs;
	}

	/** All whole frames up to the end of a chunk; null at the end of the file. */
	async read(): Promise<Uint8Array | null> {
		const run = await this.#findStart();
		if (!run) {
			return null;
		}
		const { reader, start } = run;
		let end = this.#passWholeFrames(run);
		while (end === start) {
			if (reader.isFinal()) {
				return null;
			}
			await this.#append(reader);
			end = this.#passWholeFrames(run);
		}
		this.#byteOffset += end;
		reader.setPosition(start);
		return reader.readBytes(end - start);
	}

	/** Passes the frames before the start time. */
	async #findStart(): Promise<FrameRun | null> {
		for (;;) {
			// A reader keeps all that it has passed, so each chunk gets a new one.
			const reader = await this.#descriptor.byteReaders.openReader(this.#byteOffset, this.#requester);
			this.#checkWanted();
			const scanner = new Mp3FrameScanner(reader, this.#descriptor.info.firstFrame);
			while (scanner.getResumePosition() === 0 && scanner.needsMoreData() && !reader.isFinal()) {
				await this.#append(reader);
				scanner.advance();
			}
			for (let frame = scanner.getCurrentFrame(); frame; frame = scanner.getCurrentFrame()) {
				if (this.#timeMs >= this.#startMs) {
					return { reader, start: frame.startOffset, scanner };
				}
				this.#passFrame(scanner, frame);
			}
			if (reader.isFinal()) {
				return null;
			}
			this.#byteOffset += scanner.getResumePosition();
		}
	}

	/** Answers the end of the last frame that the reader holds whole. */
	#passWholeFrames({ reader, scanner, start }: FrameRun): number {
		const available = reader.numBytesRead + reader.getBytesAvailable();
		let end = start;
		for (let frame = scanner.getCurrentFrame(); frame; frame = scanner.getCurrentFrame()) {
			const frameEnd = frame.startOffset + getFrameLength(frame);
			// The next run begins with the frame that is cut off here, so its time doesn't count yet.
			if (frameEnd > available) {
				break;
			}
			this.#passFrame(scanner, frame);
			end = frameEnd;
		}
		return end;
	}

	#passFrame(scanner: Mp3FrameScanner, { startOffset }: MpegAudioFrameHeader): void {
		this.#descriptor.seekTable.addSeekPoint(this.#byteOffset + startOffset, this.#timeMs);
		this.#timeMs += this.#descriptor.info.frameDurationMs;
		scanner.nextFrame();
	}

	async #append(reader: BigEndingArrayByteReader): Promise<void> {
		await this.#descriptor.byteReaders.appendNextChunk(reader, this.#requester);
		this.#checkWanted();
	}

	#checkWanted(): void {
		if (this.#requester.signal.aborted) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
	}
}
