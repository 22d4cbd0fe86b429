import { Logger } from "../../../core/logging/Logger.ts";
import type { BigEndingArrayByteReader } from "../../support/BigEndingArrayByteReader.ts";
import { frameHeaderLength, type MpegAudioFrameHeader } from "./MpegAudioFrameHeader.ts";

const tocLength = 100;

const XingFlag = { FRAMES: 1, BYTES: 2, TOC: 4 } as const;

/** Written into the first frame by most encoders. */
export interface XingHeader {
	/** False for the tag "Info", which marks a constant bit rate. */
	readonly isXing: boolean;
	/** -1 when absent, like `bytes`. */
	readonly frames: number;
	readonly bytes: number;
	/** For each hundredth of the running time the place in the file, in 256ths of its size. */
	readonly toc: Uint8Array | null;
}

/** The same from another encoder; its table is not used. */
export interface VbriHeader {
	readonly frames: number;
}

/** The Xing header's distance from the start of its frame: it lies behind the side information. */
function getXingHeaderOffset({ version, channelMode }: MpegAudioFrameHeader): number {
	const isMono = channelMode === 3;
	const sideInformation = version === 1 ? (isMono ? 17 : 32) : isMono ? 9 : 17;
	return frameHeaderLength + sideInformation;
}

export function getXingHeaderEnd(frame: MpegAudioFrameHeader): number {
	return getXingHeaderOffset(frame) + 20 + tocLength;
}

/** Reads from the frame's start, and returns there. */
export function readXingHeader(
	reader: BigEndingArrayByteReader,
	frame: MpegAudioFrameHeader,
): XingHeader | null {
	reader.skip(getXingHeaderOffset(frame));
	const tag = reader.readUint32();
	const isXing = tag === 0x58696e67;
	let header: XingHeader | null = null;
	if (isXing || tag === 0x496e666f) {
		const flags = reader.readUint32();
		header = {
			isXing,
			frames: flags & XingFlag.FRAMES ? reader.readUint32() : -1,
			bytes: flags & XingFlag.BYTES ? reader.readUint32() : -1,
			toc: flags & XingFlag.TOC ? reader.readBytes(tocLength) : null,
		};
	}
	reader.setPosition(frame.startOffset);
	return header;
}

export const vbriHeaderEnd = 62;
const vbriHeaderOffset = 36;

/** Reads from the frame's start, and returns there. */
export function readVbriHeader(
	reader: BigEndingArrayByteReader,
	frame: MpegAudioFrameHeader,
): VbriHeader | null {
	reader.skip(vbriHeaderOffset);
	const header = reader.readUint32() === 0x56425249 ? readVbriFields(reader) : null;
	reader.setPosition(frame.startOffset);
	return header;
}

function readVbriFields(reader: BigEndingArrayByteReader): VbriHeader | null {
	const version = reader.readUint16();
	if (version !== 1) {
		Logger.logInfo(`MPEG Audio VBRI Header: Unknown version: ${version}`);
		return null;
	}
	// Delay, quality and number of bytes.
	reader.skip(8);
	const frames = reader.readUint32();
	// Number of table entries and their scale.
	reader.skip(4);
	const entrySize = reader.readUint16();
	if (entrySize > 4) {
		Logger.logInfo(`MPEG Audio VBRI Header: Invalid size per toc entry: ${entrySize}`);
		return null;
	}
	return { frames };
}
