/*
 * Finds an image's width and height in its header. The detected media type picks the reader: some
 * formats have the size at fixed offsets, JPEG needs a walk over its segments, and what is not
 * recognised is read as WebP if it bears that name, otherwise as SVG. Lengths are checked before
 * each read, because a DataView throws beyond its end.
 */
import { MediaType } from "../io/MediaType.ts";
import { MediaTypeDetector } from "../io/MediaTypeDetector.ts";
import { dataViewOf } from "../util/bytes.ts";
import { hasText } from "./hasText.ts";
import { readSvgDimensions } from "./svgDimensions.ts";

/** In pixels. */
export interface ImageDimensions {
	width: number;
	height: number;
}

/** Reads the size from the first bytes of an image file; null when they don't tell. */
export function readImageDimensions(bytes: Uint8Array): ImageDimensions | null {
	const view = dataViewOf(bytes);
	switch (MediaTypeDetector.detectFromUint8Array(bytes)) {
		case MediaType.IMAGE_JPEG:
			return readJpeg(view);
		case MediaType.IMAGE_GIF:
			return view.byteLength < 10
				? null
				: { width: view.getUint16(6, true), height: view.getUint16(8, true) };
		case MediaType.IMAGE_PNG:
			// The size counts only if IHDR is the first chunk. PNG numbers are big-endian, hence
			// no "true" as for GIF and BMP.
			return view.byteLength < 24 || !hasText(view, 12, "IHDR")
				? null
				: { width: view.getUint32(16), height: view.getUint32(20) };
		case MediaType.IMAGE_BMP:
			return view.byteLength < 24
				? null
				: { width: view.getUint16(18, true), height: view.getUint16(22, true) };
		default:
			return view.byteLength >= 16 && hasText(view, 8, "WEBP") ? readWebp(view) : readSvgDimensions(bytes);
	}
}

function readJpeg(view: DataView): ImageDimensions | null {
	for (const { marker, start, length } of findJpegSegments(view)) {
		// C0 to CF start a frame, except C4, C8 and CC, which have other uses.
		const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
		if (isFrame && start + length > view.byteLength) {
			return null;
		}
		if (isFrame && length >= 7) {
			// Two length bytes and one precision byte come first, then the height, and only then
			// the width.
			return { width: view.getUint16(start + 5), height: view.getUint16(start + 3) };
		}
	}
	return null;
}

/** Those of the header, up to the start of the scan. A segment starts behind its marker. */
export function* findJpegSegments(
	view: DataView,
): Generator<{ marker: number; start: number; length: number }> {
	// Behind the two bytes of the start marker, FF D8.
	let offset = 2;
	while (offset + 2 <= view.byteLength && view.getUint8(offset) === 0xff) {
		// Any number of FF bytes may stand before a marker.
		while (offset < view.byteLength && view.getUint8(offset) === 0xff) {
			offset++;
		}
		if (offset === view.byteLength) {
			return;
		}
		const marker = view.getUint8(offset++);
		const length = jpegSegmentLength(view, marker, offset);
		if (length === null || marker === 0xd9) {
			return;
		}
		yield { marker, start: offset, length };
		// Compressed data follows the scan's header, and that is not divided into segments.
		if (marker === 0xda) {
			return;
		}
		// The length counts its own two bytes: a segment that starts at 4 with length 16 puts the
		// next marker at 20.
		offset += length;
	}
}

/** The bytes after the marker; null for what is no marker, or cut off. */
function jpegSegmentLength(view: DataView, marker: number, offset: number): number | null {
	// These markers stand alone, with no length field behind them.
	if ((marker >= 0xd0 && marker <= 0xd9) || marker === 0x01) {
		return 0;
	}
	if (marker === 0xdd) {
		return 4;
	}
	return marker >= 0xc0 && offset + 2 <= view.byteLength ? view.getUint16(offset) : null;
}

function readWebp(view: DataView): ImageDimensions | null {
	// The last letter of the first chunk's name: a space for lossy, "L" for lossless, "X" for
	// extended files.
	const format = view.getUint8(15);
	const size = view.byteLength;
	if (format === 0x20 && size >= 30 && view.getUint16(23) === 0x9d01 && view.getUint8(25) === 0x2a) {
		// The upper two bits of each number are a scaling hint, not size.
		return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
	}
	if (format === 0x4c && size >= 25 && view.getUint8(20) === 0x2f) {
		const bits = view.getUint32(21, true);
		// Both sizes are stored less one, in 14 bits each: 802915 is 49 * 16384 + 99, so 100 wide
		// and 50 high.
		return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >>> 14) & 0x3fff) };
	}
	if (format === 0x58 && size >= 30) {
		const readUint24 = (offset: number) => view.getUint16(offset, true) | (view.getUint8(offset + 2) << 16);
		// Also stored less one: the bytes 7F 07 00 read as 1919 and give 1920.
		return { width: 1 + readUint24(24), height: 1 + readUint24(27) };
	}
	return null;
}
