import { Logger } from "../../../core/logging/Logger.ts";
import { BigEndingArrayByteReader } from "../../support/BigEndingArrayByteReader.ts";

export const id3HeaderLength = 10;
const frameHeaderLength = 10;
const footerLength = 10;

const TagFlag = { UNSYNCHRONISED: 0x80, EXTENDED_HEADER: 0x40, FOOTER: 0x10 } as const;
const FrameFlag = { COMPRESSED: 0x8, ENCRYPTED: 0x4, UNSYNCHRONISED: 0x2 } as const;

const tlenFrameId = 0x544c454e;

export interface Id3TagHeader {
	readonly majorVersion: number;
	readonly flags: number;
	/** Bytes of the whole tag: header, body and footer. */
	readonly totalSize: number;
}

export interface Id3TagInfo {
	/** What the tag says about the length of the sound, in milliseconds. */
	readonly durationMs: number | null;
}

/** Reads ten bytes; null when they begin no tag that can be skipped. */
export function readId3TagHeader(reader: BigEndingArrayByteReader): Id3TagHeader | null {
	if (reader.readUint24() !== 0x494433) {
		return null;
	}
	const majorVersion = reader.readUint8();
	const revision = reader.readUint8();
	if (majorVersion > 4 || revision === 255) {
		Logger.logInfo(`Unsupported ID3 tag: ID3v2.${majorVersion}.${revision}`);
		return null;
	}
	const flags = reader.readUint8();
	if (flags & 0xf) {
		Logger.logInfo(`Invalid ID3 header flags: 0x${flags.toString(16)}`);
		return null;
	}
	const writtenSize = reader.readUint32();
	const size = decodeSyncsafe(writtenSize);
	if (size === null) {
		Logger.logInfo(`Invalid ID3 tag size format: 0x${writtenSize.toString(16)}`);
		return null;
	}
	const totalSize = id3HeaderLength + size + (flags & TagFlag.FOOTER ? footerLength : 0);
	return { majorVersion, flags, totalSize };
}

/** Reads everything behind the tag's header; null when it can't be understood. */
export function readId3TagBody(
	reader: BigEndingArrayByteReader,
	{ majorVersion, flags, totalSize }: Id3TagHeader,
): Id3TagInfo | null {
	const footer = flags & TagFlag.FOOTER ? footerLength : 0;
	let bytes = reader.readBytes(totalSize - id3HeaderLength - footer);
	reader.skip(footer);
	// Before version 2.4 the whole tag was unsynchronised, and sizes count the bytes without it.
	const isOld = majorVersion < 4;
	if (isOld && flags & TagFlag.UNSYNCHRONISED) {
		bytes = removeUnsynchronisation(bytes);
	}
	const body = new BigEndingArrayByteReader(bytes, true);
	if (flags & TagFlag.EXTENDED_HEADER && !skipExtendedHeader(body, majorVersion)) {
		return null;
	}
	return readFrames(body, majorVersion, !isOld && (flags & TagFlag.UNSYNCHRONISED) !== 0);
}

function readFrames(
	body: BigEndingArrayByteReader,
	majorVersion: number,
	isUnsynchronised: boolean,
): Id3TagInfo | null {
	let durationMs: number | null = null;
	while (body.getBytesAvailable() > frameHeaderLength) {
		const id = body.readUint32();
		const size = readSize(body, majorVersion);
		const flags = body.readUint16();
		if (id === 0) {
			break;
		}
		if (size === null) {
			return null;
		}
		if (size > body.getBytesAvailable()) {
			break;
		}
		if (id !== tlenFrameId || flags & (FrameFlag.COMPRESSED | FrameFlag.ENCRYPTED)) {
			body.skip(size);
			continue;
		}
		const bytes = body.readBytes(size);
		const isFrameUnsynchronised = isUnsynchronised || (flags & FrameFlag.UNSYNCHRONISED) !== 0;
		durationMs = parseDuration(isFrameUnsynchronised ? removeUnsynchronisation(bytes) : bytes);
	}
	return { durationMs };
}

function skipExtendedHeader(body: BigEndingArrayByteReader, majorVersion: number): boolean {
	if (body.getBytesAvailable() < 4) {
		return false;
	}
	const size = readSize(body, majorVersion);
	if (size === null) {
		return false;
	}
	// Since version 2.4 the size counts its own four bytes.
	const rest = majorVersion === 3 ? size : Math.max(size - 4, 0);
	if (rest > body.getBytesAvailable()) {
		return false;
	}
	body.skip(rest);
	return true;
}

/** Version 2.3 writes the sizes inside a tag as plain numbers, though not that of the tag. */
function readSize(reader: BigEndingArrayByteReader, majorVersion: number): number | null {
	const written = reader.readUint32();
	return majorVersion === 3 ? written : decodeSyncsafe(written);
}

/** Four times seven bits; null when a top bit is set. */
function decodeSyncsafe(value: number): number | null {
	if (value & 0x80808080) {
		return null;
	}
	return (
		((value & 0x7f000000) >>> 3) | ((value & 0x7f0000) >>> 2) | ((value & 0x7f00) >>> 1) | (value & 0x7f)
	);
}

/** Writers put a zero behind each 0xFF, so that a tag holds nothing that looks like a frame. */
function removeUnsynchronisation(bytes: Uint8Array): Uint8Array {
	return bytes.filter((byte, index) => byte !== 0 || bytes[index - 1] !== 0xff);
}

/** The text's encoding, digits and a zero. */
function parseDuration(bytes: Uint8Array): number | null {
	const [encoding] = bytes;
	const end = bytes.indexOf(0, 1);
	if ((encoding !== 0 && encoding !== 3) || end < 0) {
		return null;
	}
	let duration = 0;
	for (const byte of bytes.subarray(1, end)) {
		const digit = byte - 0x30;
		if (digit < 0 || digit > 9) {
			return null;
		}
		duration = duration * 10 + digit;
	}
	// Some programs write 0 for a length that they don't know.
	return duration > 0 && Number.isSafeInteger(duration) ? duration : null;
}
