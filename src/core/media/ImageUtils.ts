import { type ImageDimensions, readImageDimensions } from "./imageDimensions.ts";
import { createBlankSvgImageDataUri, waitUntilImageLoaded } from "./shownImages.ts";

// A picture of one pixel on a screen of any size: the size stands in the bytes 6 to 9.
const blankGif = [
	0x47, 0x49, 0x46, 0x38, 0x39, 0x61, 0, 0, 0, 0, 0x80, 0, 0, 0, 0, 0, 0, 0, 0, 0x2c, 0, 0, 0, 0, 1, 0, 1, 0,
	0, 2, 2, 0x44, 1, 0, 0x3b,
];

/** What can be done with images without decoding them. */
export class ImageUtils {
	// For embedders: the reader page imports these two from their own file.
	static readonly createBlankSvgImageDataUri = createBlankSvgImageDataUri;
	static readonly waitUntilImageLoaded = waitUntilImageLoaded;

	static createBlankGifImageData(width: number, height: number): Uint8Array {
		const bytes = Uint8Array.from(blankGif);
		const view = new DataView(bytes.buffer);
		view.setUint16(6, width, true);
		view.setUint16(8, height, true);
		return bytes;
	}

	/** Reads the size from the first bytes of an image file; null when they don't tell. */
	static getImageDimensions(bytes: Uint8Array): ImageDimensions | null {
		return readImageDimensions(bytes);
	}
}
