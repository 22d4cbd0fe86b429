/*
 * Reads the two headers that describe an entry of a ZIP archive from raw bytes. The central one
 * gives path, method, sizes and the place of the local one; its constructor reads the fixed 46
 * bytes first and then the extra fields, which may replace sizes and offset by 64-bit values. The
 * local one only yields its own length, since the entry's data starts right behind it.
 */
import { BomAwareTextDecoder } from "../../../core/io/BomAwareTextDecoder.ts";
import { decodeCodePage437 } from "./codePage437.ts";
import { hasSignature, readUint16, readUint32, readUint64 } from "./littleEndian.ts";
import { ZipWorkerError, ZipWorkerErrorType } from "./ZipWorkerError.ts";

const centralHeaderLength = 46;
const localHeaderLength = 30;
const encryptedFlag = 1;
const utf8NameFlag = 1 << 11;
const zip64FieldId = 1;
/** Says that the value stands in the extra field. */
const overflow = 0xffffffff;

/** What the central directory says of one entry. */
export class ZipCentralDirectoryHeader {
	readonly path: string;
	readonly isEncrypted: boolean;
	readonly compressionMethod: number;
	/** Bytes of the header itself; the next one follows. */
	readonly length: number;
	compressedSize: number;
	uncompressedSize: number;
	localHeaderOffset: number;

	constructor(bytes: Uint8Array, offset: number) {
		const nameStart = offset + centralHeaderLength;
		const extraStart = nameStart + readUint16(bytes, offset + 28);
		const extraEnd = extraStart + readUint16(bytes, offset + 30);
		const end = extraEnd + readUint16(bytes, offset + 32);
		// Checked after the lengths are read, which is harmless: readUint16 takes bytes past the
		// end as 0. A header whose name, extra fields or comment would run past the bytes is
		// refused like one with a wrong signature.
		if (!hasSignature(bytes, offset, 1, 2) || end > bytes.length) {
			throw new ZipWorkerError(ZipWorkerErrorType.INVALID_CENTRAL_DIRECTORY_FILE_HEADER_SIGNATURE);
		}
		const flags = readUint16(bytes, offset + 8);
		const name = bytes.subarray(nameStart, extraStart);
		this.path =
			flags & utf8NameFlag ? BomAwareTextDecoder.getInstance().decode(name) : decodeCodePage437(name);
		this.isEncrypted = (flags & encryptedFlag) !== 0;
		this.compressionMethod = readUint16(bytes, offset + 10);
		this.length = end - offset;
		this.compressedSize = readUint32(bytes, offset + 20);
		this.uncompressedSize = readUint32(bytes, offset + 24);
		this.localHeaderOffset = readUint32(bytes, offset + 42);
		this.#readExtraFields(bytes.subarray(extraStart, extraEnd));
	}

	#readExtraFields(bytes: Uint8Array): void {
		// Each field is an id and a size of two bytes each, then its data. The step is at least 4,
		// so the loop ends even for empty fields; a rest under 4 bytes is ignored.
		for (let start = 0; start + 4 <= bytes.length; ) {
			const end = start + 4 + readUint16(bytes, start + 2);
			if (readUint16(bytes, start) === zip64FieldId) {
				this.#readZip64Field(bytes.subarray(start + 4, end));
			}
			start = end;
		}
	}

	/**
	 * Complete fields hold all three values. Most writers leave out those that fit into the header, and the
	 * others move up.
	 */
	#readZip64Field(bytes: Uint8Array): void {
		const sizes = [this.uncompressedSize, this.compressedSize, this.localHeaderOffset];
		// With an uncompressed size and offset of 0xffffffff, a compressed size of 500 and a field
		// of 16 bytes, the field is not complete: bytes 0 to 7 give the uncompressed size, 500
		// stays, and bytes 8 to 15 give the offset.
		const isComplete = bytes.length >= 24 || !sizes.includes(overflow);
		let position = 0;
		const [uncompressed, compressed, offset] = sizes.map((size) => {
			if ((!isComplete && size !== overflow) || position + 8 > bytes.length) {
				return size;
			}
			position += 8;
			return readUint64(bytes, position - 8);
		});
		this.uncompressedSize = uncompressed ?? this.uncompressedSize;
		this.compressedSize = requireSafe(compressed, "Compressed size");
		this.localHeaderOffset = requireSafe(offset, "Offset to local header");
	}
}

/** The header right before an entry's data. Its name and extra fields may differ from the directory's. */
export class ZipLocalFileHeader {
	readonly length: number;

	constructor(bytes: Uint8Array, offset: number) {
		if (!hasSignature(bytes, offset, 3, 4)) {
			throw new ZipWorkerError(ZipWorkerErrorType.INVALID_LOCAL_HEADER_SIGNATURE);
		}
		this.length = localHeaderLength + readUint16(bytes, offset + 26) + readUint16(bytes, offset + 28);
	}
}

function requireSafe(value: number | null | undefined, field: string): number {
	if (value === null || value === undefined) {
		throw new ZipWorkerError(ZipWorkerErrorType.ZIP64_FIELD_LARGER_THAN_52BITS, field);
	}
	return value;
}
