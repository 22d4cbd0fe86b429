/*
 * Finds the records at the end of an archive that tell where its central directory lies. The tail
 * is searched backwards for the end record, and a ZIP64 locator is looked for directly before it.
 * If there is one, its offset leads to the ZIP64 record, which takes a read of its own. Both kinds
 * of record share one interface, so callers can go on with either.
 */
import { hasSignature, readUint16, readUint32, readUint64 } from "./littleEndian.ts";
import type { ZipChunkReader } from "./ZipChunkReader.ts";
import { ZipWorkerError, ZipWorkerErrorType } from "./ZipWorkerError.ts";

const endRecordLength = 22;
const locatorLength = 20;
const zip64RecordLength = 56;
const maxCommentLength = 65535;
/** The end record with the longest comment, and the locator with one byte before it. */
const tailLength = endRecordLength + maxCommentLength + locatorLength + 1;

/** Where the central directory lies. */
export interface IEndOfCentralDirectory {
	getTotalEntries(): number;
	getCentralDirectorySize(): number;
	getCentralDirectoryOffset(): number;
}

/**
 * Fields are decoded on demand, at offsets from the record's first byte, so the bytes must begin
 * with its signature.
 */
export class ZipEndOfCentralDirectory implements IEndOfCentralDirectory {
	readonly #bytes: Uint8Array;
	/** Where the record itself begins. */
	readonly start: number;
	/** Present in archives whose sizes or counts need more than 32 bits. */
	readonly locator: Zip64EndOfCentralDirectoryLocator | null;

	constructor(bytes: Uint8Array, start: number, locator: Zip64EndOfCentralDirectoryLocator | null) {
		this.#bytes = bytes;
		this.start = start;
		this.locator = locator;
	}

	getDiskNumber(): number {
		return readUint16(this.#bytes, 4);
	}

	getTotalEntries(): number {
		return readUint16(this.#bytes, 10);
	}

	getCentralDirectorySize(): number {
		return readUint32(this.#bytes, 12);
	}

	getCentralDirectoryOffset(): number {
		return readUint32(this.#bytes, 16);
	}
}

export class Zip64EndOfCentralDirectoryLocator {
	readonly #bytes: Uint8Array;

	constructor(bytes: Uint8Array) {
		this.#bytes = bytes;
	}

	getZip64EndOfCentralDirectoryOffset(): number {
		// Unlike the 32-bit fields, this offset may exceed what a number holds exactly, and then
		// throws.
		return readSafeUint64(this.#bytes, 8, "Archive not supported");
	}

	getNumberOfDisks(): number {
		return readUint32(this.#bytes, 16);
	}
}

export class Zip64EndOfCentralDirectory implements IEndOfCentralDirectory {
	readonly #bytes: Uint8Array;

	constructor(bytes: Uint8Array) {
		this.#bytes = bytes;
	}

	getTotalEntries(): number {
		return readSafeUint64(this.#bytes, 32, "TOTAL_NUM_ENTRIES_IN_CENTRAL_DIRECTORY");
	}

	getCentralDirectorySize(): number {
		return readSafeUint64(this.#bytes, 40, "SIZE_OF_CENTRAL_DIRECTORY");
	}

	getCentralDirectoryOffset(): number {
		return readSafeUint64(this.#bytes, 48, "OFFSET_TO_CENTRAL_DIRECTORY_FROM_STARTING_DISC");
	}
}

/** Where the part begins that must hold the archive's last record. */
export function getTailStart(size: number): number {
	// The tail is at most 22 + 65535 + 20 + 1 = 65578 bytes: for 100000 bytes it begins at 34422,
	// for a smaller archive than the tail at 0.
	return Math.max(0, size - tailLength);
}

/** Searches the end of the archive, whose last record may be followed by a comment of any text. */
export async function findEndOfCentralDirectory(reader: ZipChunkReader): Promise<ZipEndOfCentralDirectory> {
	const size = reader.getSize();
	const tailStart = getTailStart(size);
	const tail = await reader.readBytes(tailStart, size);
	// Starts at the last place where a full record fits, so the match nearest to the end wins. A
	// tail shorter than 22 bytes skips the loop and ends in the error below.
	for (let index = tail.length - endRecordLength; index > 0; index--) {
		if (hasSignature(tail, index, 5, 6)) {
			const locatorStart = index - locatorLength;
			// With the longest comment the record is at index 21 of a full tail and the locator at
			// 1, which still passes this test.
			const hasLocator = locatorStart > 0 && hasSignature(tail, locatorStart, 6, 7);
			// The record gets its place in the archive, not in the tail: index 65556 in a tail
			// from 34422 gives 99978. The directory compares it with the promised end to find
			// bytes put before the archive.
			return new ZipEndOfCentralDirectory(
				tail.subarray(index),
				tailStart + index,
				hasLocator ? new Zip64EndOfCentralDirectoryLocator(tail.subarray(locatorStart, index)) : null,
			);
		}
	}
	throw new ZipWorkerError(ZipWorkerErrorType.END_OF_CENTRAL_DIRECTORY_SIGNATURE_NOT_FOUND);
}

export async function readZip64EndOfCentralDirectory(
	reader: ZipChunkReader,
	offset: number,
): Promise<Zip64EndOfCentralDirectory> {
	// A wrong offset fails either in the range check of the reader or at the signature; both
	// reject, and the caller can fall back to the plain record.
	const bytes = await reader.readBytes(offset, offset + zip64RecordLength);
	if (!hasSignature(bytes, 0, 6, 6)) {
		throw new ZipWorkerError(ZipWorkerErrorType.INVALID_ZIP64_END_OF_CENTRAL_DIRECTORY_SIGNATURE);
	}
	return new Zip64EndOfCentralDirectory(bytes);
}

function readSafeUint64(bytes: Uint8Array, offset: number, field: string): number {
	const value = readUint64(bytes, offset);
	// Null stands for a value too large to use; rounding it would point to wrong bytes.
	if (value === null) {
		throw new ZipWorkerError(ZipWorkerErrorType.ZIP64_FIELD_LARGER_THAN_52BITS, field);
	}
	return value;
}
