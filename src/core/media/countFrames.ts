import { MediaType } from "../io/MediaType.ts";
import { MediaTypeDetector } from "../io/MediaTypeDetector.ts";
import { dataViewOf } from "../util/bytes.ts";
import { hasText } from "./hasText.ts";

/** WebKit decodes so many of an animation ahead, but all of a PNG file. */
const framesAhead = 5;
/** "fcTL", as a number: files can have millions of chunks. */
const frameControl = 0x66_63_54_4c;

/** How many frames of an image file browsers decode before they show it. */
export function countFrames(bytes: Uint8Array): number {
	const view = dataViewOf(bytes);
	switch (MediaTypeDetector.detectFromUint8Array(bytes)) {
		case MediaType.IMAGE_GIF:
			return isAnimatedGif(view) ? framesAhead : 1;
		case MediaType.IMAGE_PNG:
			return Math.max(countPngFrames(view), 1);
		default:
			return isAnimatedWebp(view) ? framesAhead : 1;
	}
}

/** Where the descriptions of the frames in a GIF file begin. */
export function* findGifFrames(view: DataView): Generator<number> {
	const byteAt = (offset: number) => (offset < view.byteLength ? view.getUint8(offset) : 0);
	const getPaletteSize = (flags: number) => (flags >= 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
	const skipBlocks = (start: number) => {
		let offset = start;
		while (byteAt(offset) > 0) {
			offset += byteAt(offset) + 1;
		}
		return offset + 1;
	};
	let offset = 13 + getPaletteSize(byteAt(10));
	while (byteAt(offset) === 0x21 || byteAt(offset) === 0x2c) {
		if (byteAt(offset) === 0x21) {
			offset = skipBlocks(offset + 2);
		} else {
			yield offset;
			offset = skipBlocks(offset + 11 + getPaletteSize(byteAt(offset + 9)));
		}
	}
}

/** Looks no further than at the second frame: files can hold millions. */
function isAnimatedGif(view: DataView): boolean {
	const frames = findGifFrames(view);
	frames.next();
	return !frames.next().done;
}

function countPngFrames(view: DataView): number {
	let count = 0;
	for (let offset = 8; offset + 8 <= view.byteLength; offset += view.getUint32(offset) + 12) {
		count += view.getUint32(offset + 4) === frameControl ? 1 : 0;
	}
	return count;
}

function isAnimatedWebp(view: DataView): boolean {
	const isExtended = view.byteLength >= 30 && hasText(view, 8, "WEBPVP8X");
	return isExtended && (view.getUint8(20) & 2) !== 0;
}
