import { EngineError, EngineErrorType } from "../../EngineError.ts";
import type { BigEndingArrayByteReader } from "../../support/BigEndingArrayByteReader.ts";
import {
	type Id3TagHeader,
	type Id3TagInfo,
	id3HeaderLength,
	readId3TagBody,
	readId3TagHeader,
} from "./id3Tag.ts";
import {
	frameHeaderLength,
	getFrameLength,
	type MpegAudioFrameHeader,
	parseFrameHeader,
} from "./MpegAudioFrameHeader.ts";
import {
	getXingHeaderEnd,
	readVbriHeader,
	readXingHeader,
	type VbriHeader,
	vbriHeaderEnd,
	type XingHeader,
} from "./vbrHeaders.ts";

/** Without a frame among this many bytes behind the tag, a file is no MP3 file. */
const searchLength = 100_000;

export type Mp3ScanStatus = "found" | "searching" | "notMp3";

/** What is still to be read before the first frame counts as found, in this order. */
type PendingStep = "id3Header" | "id3Body" | "xingHeader" | "vbriHeader";

/**
 * Finds the frames of an MP3 file, one after the other, in a reader that receives its bytes in pieces: add
 * bytes and call `advance` while more data is needed.
 */
export class Mp3FrameScanner {
	readonly #reader: BigEndingArrayByteReader;
	readonly #pending: PendingStep[];
	#referenceFrame: MpegAudioFrameHeader | null;
	#currentFrame: MpegAudioFrameHeader | null = null;
	#frameStart: number | null = null;
	#skipTarget = 0;
	#previousByte = 0;
	#id3Header: Id3TagHeader | null = null;
	#id3Info: Id3TagInfo | null = null;
	#xingHeader: XingHeader | null = null;
	#vbriHeader: VbriHeader | null = null;

	/**
	 * With a reference frame the reader may stand anywhere in the file, and only frames like that one count.
	 * Without one it stands at the file's start, and the first frame found becomes the reference.
	 */
	constructor(reader: BigEndingArrayByteReader, referenceFrame: MpegAudioFrameHeader | null = null) {
		this.#reader = reader;
		this.#referenceFrame = referenceFrame;
		this.#pending = referenceFrame ? [] : ["id3Header", "id3Body", "xingHeader", "vbriHeader"];
		this.advance();
	}

	/** To be called when the reader has received more. */
	advance(): void {
		while (this.#step());
	}

	nextFrame(): void {
		if (!this.#currentFrame) {
			throw new EngineError(EngineErrorType.MP3_PARSE_ERROR, "Cannot find next frame ");
		}
		const { startOffset } = this.#currentFrame;
		this.#skipTarget = startOffset + Math.max(getFrameLength(this.#currentFrame), frameHeaderLength);
		this.#currentFrame = null;
		this.#frameStart = null;
		this.#previousByte = 0;
		this.advance();
	}

	getCurrentFrame(): MpegAudioFrameHeader | null {
		return this.#currentFrame;
	}

	needsMoreData(): boolean {
		return !this.#currentFrame || this.#pending.length > 0;
	}

	getStatus(): Mp3ScanStatus {
		if (this.#referenceFrame) {
			return this.#referenceFrame.bitrate > 0 ? "found" : "notMp3";
		}
		const searchEnd = searchLength + (this.#id3Header?.totalSize ?? 0);
		return this.#reader.numBytesRead < searchEnd && !this.#reader.isFinal() ? "searching" : "notMp3";
	}

	/** Where another reader can go on when this one has run out of bytes. */
	getResumePosition(): number {
		// The last byte may be the first half of a frame's sync word.
		return this.#frameStart ?? Math.max(this.#skipTarget, this.#reader.numBytesRead - 1);
	}

	getId3Info(): Id3TagInfo | null {
		return this.#id3Info;
	}

	getXingHeader(): XingHeader | null {
		return this.#xingHeader;
	}

	getVbriHeader(): VbriHeader | null {
		return this.#vbriHeader;
	}

	/** False when a frame is ready or the bytes have run out. */
	#step(): boolean {
		const reader = this.#reader;
		if (reader.numBytesRead < this.#skipTarget) {
			reader.skip(Math.min(this.#skipTarget - reader.numBytesRead, reader.getBytesAvailable()));
			return reader.getBytesAvailable() > 0;
		}
		const [pending] = this.#pending;
		if (pending === "id3Header" || pending === "id3Body") {
			return this.#readTag();
		}
		if (this.#frameStart === null) {
			return this.#findSync();
		}
		if (!this.#currentFrame) {
			return this.#readFrameHeader(this.#frameStart);
		}
		return pending !== undefined && this.#readVbrHeader(this.#currentFrame, pending);
	}

	#readTag(): boolean {
		const reader = this.#reader;
		if (!this.#id3Header) {
			if (reader.getBytesAvailable() < id3HeaderLength) {
				return false;
			}
			this.#id3Header = readId3TagHeader(reader);
			this.#pending.shift();
			if (!this.#id3Header) {
				this.#pending.shift();
				reader.setPosition(0);
			}
			return true;
		}
		if (reader.getBytesAvailable() < this.#id3Header.totalSize - id3HeaderLength) {
			return false;
		}
		this.#id3Info = readId3TagBody(reader, this.#id3Header);
		this.#pending.shift();
		this.#skipTarget = this.#id3Header.totalSize;
		return true;
	}

	#findSync(): boolean {
		const reader = this.#reader;
		for (let remaining = reader.getBytesAvailable(); remaining > 0; remaining--) {
			const byte = reader.readUint8();
			const isSync = this.#previousByte === 0xff && (byte & 0xe0) === 0xe0;
			this.#previousByte = byte;
			if (isSync) {
				reader.rewind(2);
				this.#frameStart = reader.numBytesRead;
				return true;
			}
		}
		return false;
	}

	#readFrameHeader(start: number): boolean {
		const reader = this.#reader;
		if (reader.getBytesAvailable() < frameHeaderLength) {
			return false;
		}
		const frame = parseFrameHeader(reader.readUint32(), start);
		if (frame && this.#isLikeReference(frame)) {
			this.#referenceFrame ??= frame;
			this.#currentFrame = frame;
			reader.setPosition(start);
		} else {
			this.#frameStart = null;
			this.#previousByte = 0;
			reader.setPosition(start + 1);
		}
		return true;
	}

	#isLikeReference({ version, layer, sampleRate }: MpegAudioFrameHeader): boolean {
		const reference = this.#referenceFrame;
		return (
			!reference ||
			(version === reference.version && layer === reference.layer && sampleRate === reference.sampleRate)
		);
	}

	/** Only the first frame can hold such headers. */
	#readVbrHeader(frame: MpegAudioFrameHeader, pending: PendingStep): boolean {
		const isXing = pending === "xingHeader";
		const isComplete = this.#reader.getBytesAvailable() >= (isXing ? getXingHeaderEnd(frame) : vbriHeaderEnd);
		if (!isComplete && !this.#reader.isFinal()) {
			return false;
		}
		if (isComplete && isXing) {
			this.#xingHeader = readXingHeader(this.#reader, frame);
		} else if (isComplete) {
			this.#vbriHeader = readVbriHeader(this.#reader, frame);
		}
		this.#pending.shift();
		return true;
	}
}
