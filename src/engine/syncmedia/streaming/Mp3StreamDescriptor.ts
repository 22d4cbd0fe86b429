/*
 * Reads an MP3 file from its start until its format, duration and way of seeking are settled.
 * `analyseMp3Stream` lets a scanner find the first frame and the headers, passes them to an
 * `Mp3StreamInfo`, and adds frames for as long as that asks for more. The descriptor then joins
 * the result to the byte readers that playback needs.
 */
import { Logger } from "../../../core/logging/Logger.ts";
import { Mp3FrameScanner } from "./Mp3FrameScanner.ts";
import { Mp3StreamInfo } from "./Mp3StreamInfo.ts";
import type { Mp3SeekTable } from "./mp3SeekTables.ts";
import type { ResourceByteReaderProvider } from "./ResourceByteReaderProvider.ts";

/** All that it takes to play an MP3 file from any time on. */
export class Mp3StreamDescriptor {
	readonly info: Mp3StreamInfo;
	readonly seekTable: Mp3SeekTable;
	readonly byteReaders: ResourceByteReaderProvider;

	constructor(info: Mp3StreamInfo, byteReaders: ResourceByteReaderProvider) {
		this.info = info;
		// The info must have all its frames by now: the table depends on the bit rate seen so far
		// and may fix the duration.
		this.seekTable = info.createSeekTable();
		this.byteReaders = byteReaders;
	}

	getDurationMs(): number {
		return this.info.getDuration().durationMs;
	}

	/** One line for the log. */
	toString(): string {
		const { version, layer, sampleRate } = this.info.firstFrame;
		const { durationMs, source } = this.info.getDuration();
		// Rounded before it is split, so 185 400 ms gives 185 and is shown as 3:05.
		const totalSeconds = Math.round(durationMs / 1000);
		const seconds = String(totalSeconds % 60).padStart(2, "0");
		const parts = [
			`MPEG ${version === 3 ? "2.5" : version}`,
			`Layer ${layer}`,
			`${sampleRate} Hz`,
			this.info.isVbr() ? "VBR" : "CBR",
			`Duration: ${Math.floor(totalSeconds / 60)}:${seconds} (from ${source})`,
			`Seek table: ${this.seekTable.getName()}`,
		];
		return `Audio - ${parts.join(", ")}`;
	}
}

/** Reads the start of a file; null when it is no MP3 file. */
export async function analyseMp3Stream(
	byteReaders: ResourceByteReaderProvider,
	fileSize: number,
	highPrecisionSeek: boolean,
): Promise<Mp3StreamDescriptor | null> {
	const reader = await byteReaders.openReader(0);
	const scanner = new Mp3FrameScanner(reader);
	const readOn = async () => {
		while (scanner.needsMoreData() && !reader.isFinal() && scanner.getStatus() !== "notMp3") {
			await byteReaders.appendNextChunk(reader);
			scanner.advance();
		}
		return scanner.getCurrentFrame();
	};

	const firstFrame = await readOn();
	// A first frame of the free format has bitrate 0 and gives "notMp3", although a frame was
	// found.
	if (!firstFrame || scanner.getStatus() !== "found") {
		Logger.logInfo("This file does not seem to be an MP3 file");
		return null;
	}
	const facts = {
		firstFrame,
		id3Info: scanner.getId3Info(),
		xingHeader: scanner.getXingHeader(),
		vbriHeader: scanner.getVbriHeader(),
	};
	const info = new Mp3StreamInfo(facts, fileSize, highPrecisionSeek);
	// A constant rate is only believed after many frames: at 26.12 ms each, 574 when a header or
	// tag tells the duration, else 1148. A differing bitrate ends the loop early.
	while (info.needsMoreFrames()) {
		scanner.nextFrame();
		const frame = await readOn();
		// The file ended before enough frames were seen; those found so far must do.
		if (!frame) {
			break;
		}
		info.addFrame(frame);
	}
	return new Mp3StreamDescriptor(info, byteReaders);
}
