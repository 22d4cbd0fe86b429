import { Logger } from "../../../core/logging/Logger.ts";
import type { Id3TagInfo } from "./id3Tag.ts";
import { getFrameDurationMs, getFrameLength, type MpegAudioFrameHeader } from "./MpegAudioFrameHeader.ts";
import { CbrSeekTable, FrameScanSeekTable, type Mp3SeekTable, XingSeekTable } from "./mp3SeekTables.ts";
import type { VbriHeader, XingHeader } from "./vbrHeaders.ts";

/** A file larger than its header says by this factor has more sound, not only a tag at its end. */
const joinedFrom = 1.05;

export type Mp3DurationSource = "XING/VBRI" | "ID3-TLEN" | "bitrate" | "file size";

/** What the start of an MP3 file tells. */
export interface Mp3StartFacts {
	readonly firstFrame: MpegAudioFrameHeader;
	readonly id3Info: Id3TagInfo | null;
	readonly xingHeader: XingHeader | null;
	readonly vbriHeader: VbriHeader | null;
}

export interface Mp3Duration {
	readonly durationMs: number;
	readonly source: Mp3DurationSource;
}

/** Facts about one MP3 file, gathered from its headers and as many frames as `needsMoreFrames` asks for. */
export class Mp3StreamInfo {
	readonly firstFrame: MpegAudioFrameHeader;
	readonly frameDurationMs: number;
	readonly #facts: Mp3StartFacts;
	readonly #xingHeader: XingHeader | null;
	readonly #fileSize: number;
	readonly #highPrecisionSeek: boolean;
	/** -1 when no header tells. */
	readonly #headerFrames: number;
	readonly #framesToScan: number;
	#framesScanned = 1;
	#lastFrame: MpegAudioFrameHeader;
	#isVbr: boolean;
	#isPadded = false;
	#duration: Mp3Duration | null = null;

	constructor(facts: Mp3StartFacts, fileSize: number, highPrecisionSeek: boolean) {
		const { firstFrame, id3Info, vbriHeader } = facts;
		this.#facts = facts;
		this.firstFrame = firstFrame;
		this.#lastFrame = firstFrame;
		this.#fileSize = fileSize;
		this.#highPrecisionSeek = highPrecisionSeek;
		this.frameDurationMs = getFrameDurationMs(firstFrame);
		this.#xingHeader = checkXingHeader(facts, fileSize);
		// A count of 0 was never filled in.
		this.#headerFrames = (this.#xingHeader ?? vbriHeader)?.frames || -1;
		this.#isVbr = vbriHeader !== null || this.#xingHeader?.isXing === true;
		const isDurationKnown = this.#headerFrames !== -1 || typeof id3Info?.durationMs === "number";
		this.#framesToScan = Math.floor((isDurationKnown ? 15_000 : 30_000) / this.frameDurationMs);
	}

	isVbr(): boolean {
		return this.#isVbr;
	}

	/** Whether a variable bit rate may still show. */
	needsMoreFrames(): boolean {
		return !this.#isVbr && this.#framesScanned < this.#framesToScan;
	}

	addFrame(frame: MpegAudioFrameHeader): void {
		this.#isVbr ||= frame.bitrate !== this.firstFrame.bitrate;
		this.#isPadded ||= frame.padding !== this.firstFrame.padding;
		this.#framesScanned++;
		this.#lastFrame = frame;
	}

	/** To be called after the last frame was added: the estimate is made once. */
	getDuration(): Mp3Duration {
		this.#duration ??= this.#estimateDuration();
		return this.#duration;
	}

	createSeekTable(): Mp3SeekTable {
		const { startOffset } = this.firstFrame;
		const toc = this.#xingHeader?.toc;
		if (!this.#isVbr) {
			return new CbrSeekTable(startOffset, this.#getRealBitrate());
		}
		return toc && !this.#highPrecisionSeek
			? new XingSeekTable(toc, startOffset, this.#fileSize, this.getDuration().durationMs)
			: new FrameScanSeekTable(startOffset);
	}

	/**
	 * Some frames are padded by a byte, so that all together have the written rate. Where an encoder doesn't do
	 * that, the written rate is seconds off after an hour.
	 */
	#getRealBitrate(): number {
		return this.#isPadded
			? this.firstFrame.bitrate
			: (getFrameLength(this.firstFrame) * 8000) / this.frameDurationMs;
	}

	#estimateDuration(): Mp3Duration {
		const { startOffset } = this.firstFrame;
		const audioSize = this.#fileSize - startOffset;
		const writtenDuration = this.#facts.id3Info?.durationMs;
		if (this.#headerFrames !== -1) {
			return createDuration(this.#headerFrames * this.frameDurationMs, "XING/VBRI");
		}
		if (typeof writtenDuration === "number") {
			return createDuration(writtenDuration, "ID3-TLEN");
		}
		if (!this.#isVbr && this.#fileSize > 0) {
			return createDuration((audioSize / this.#getRealBitrate()) * 8000, "bitrate");
		}
		const scannedSize = this.#lastFrame.startOffset + getFrameLength(this.#lastFrame) - startOffset;
		const frames = Math.floor((audioSize / scannedSize) * this.#framesScanned);
		return createDuration(frames * this.frameDurationMs, "file size");
	}
}

function createDuration(durationMs: number, source: Mp3DurationSource): Mp3Duration {
	return { durationMs: Math.trunc(durationMs), source };
}

/** A header that promises more than the file holds was copied from another file. */
function checkXingHeader({ firstFrame, xingHeader }: Mp3StartFacts, fileSize: number): XingHeader | null {
	const size = fileSize - firstFrame.startOffset;
	if (!xingHeader || xingHeader.bytes <= size) {
		return xingHeader && countAllParts(xingHeader, size);
	}
	Logger.logInfo(
		`MPEG Audio XING header seems invalid. File size mismatch. File size: ${fileSize} (${size}), XING header declares: ${xingHeader.bytes}`,
	);
	return null;
}

/** Of files joined to one, the header tells of the first only, and nobody could jump behind that. */
function countAllParts(header: XingHeader, size: number): XingHeader {
	const { bytes, frames } = header;
	return frames > 0 && bytes > 0 && size > bytes * joinedFrom
		? { ...header, frames: Math.round((frames * size) / bytes), toc: null }
		: header;
}
