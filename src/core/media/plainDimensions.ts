import { MediaType } from "../io/MediaType.ts";
import { MediaTypeDetector } from "../io/MediaTypeDetector.ts";
import { dataViewOf } from "../util/bytes.ts";
import { hasText } from "./hasText.ts";
import { findJpegSegments, type ImageDimensions, readImageDimensions } from "./imageDimensions.ts";

/** The older compressions. Not all browsers know the others. */
const commonFrames = [0xc0, 0xc1, 0xc2];

const orientationTag = 0x0112;
const resolutionTags = [0x011a, 0x011b];
const furtherTagsTag = 0x8769;
const dimensionTags = [0xa002, 0xa003];
/** Dots per inch, where one is as large as a pixel of CSS. */
const usualResolution = 72;

/**
 * The size in which browsers lay a picture out, by its first bytes. Null for those that are turned or shown in another
 * resolution, that move, and wherever more is needed to be sure.
 */
export function readPlainDimensions(bytes: Uint8Array): ImageDimensions | null {
	const view = dataViewOf(bytes);
	const size = readImageDimensions(bytes);
	if (!size?.width || !size.height) {
		return null;
	}
	try {
		switch (MediaTypeDetector.detectFromUint8Array(bytes)) {
			case MediaType.IMAGE_JPEG:
				return isPlainJpeg(view, size) ? size : null;
			case MediaType.IMAGE_PNG:
				return isPlainPng(view) ? size : null;
			default:
				return null;
		}
	} catch (error) {
		if (error instanceof RangeError) {
			// It says that something lies behind its beginning.
			return null;
		}
		throw error;
	}
}

function isPlainJpeg(view: DataView, size: ImageDimensions): boolean {
	for (const { marker, start, length } of findJpegSegments(view)) {
		if (marker === 0xda) {
			return true;
		}
		const isFrame = marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4;
		if (isFrame && !(commonFrames.includes(marker) && view.getUint8(start + 2) === 8)) {
			return false;
		}
		const isExif = marker === 0xe1 && length > 8 && hasText(view, start + 2, "Exif\0\0");
		if (isExif && !isPlainExif(new DataView(view.buffer, view.byteOffset + start + 8, length - 8), size)) {
			return false;
		}
	}
	return false;
}

/** Programs write both kinds of notes before the data of the picture. */
function isPlainPng(view: DataView): boolean {
	for (let offset = 8; !hasText(view, offset + 4, "IDAT"); offset += view.getUint32(offset) + 12) {
		if (hasText(view, offset + 4, "eXIf") || hasText(view, offset + 4, "acTL")) {
			return false;
		}
	}
	return true;
}

function isPlainExif(view: DataView, { width, height }: ImageDimensions): boolean {
	const isLittleEndian = view.getUint16(0) === 0x4949;
	const tags = new Map<number, number>();
	/** Of texts and fractions the place, of all others the value. */
	const readTags = (offset: number) => {
		const count = view.getUint16(offset, isLittleEndian);
		for (let entry = offset + 2; entry < offset + 2 + count * 12; entry += 12) {
			const isShort = view.getUint16(entry + 2, isLittleEndian) === 3;
			const value = isShort
				? view.getUint16(entry + 8, isLittleEndian)
				: view.getUint32(entry + 8, isLittleEndian);
			tags.set(view.getUint16(entry, isLittleEndian), value);
		}
	};
	readTags(view.getUint32(4, isLittleEndian));
	const furtherTags = tags.get(furtherTagsTag);
	if (furtherTags !== undefined) {
		readTags(furtherTags);
	}
	const isResized = [width, height].some((length, index) => {
		const place = tags.get(resolutionTags[index] as number);
		const shownLength = tags.get(dimensionTags[index] as number) ?? length;
		if (place === undefined || shownLength === length) {
			return false;
		}
		const resolution = view.getUint32(place, isLittleEndian) / view.getUint32(place + 4, isLittleEndian);
		return Math.abs((length * usualResolution) / resolution - shownLength) < 2;
	});
	return (tags.get(orientationTag) ?? 1) === 1 && !isResized;
}
