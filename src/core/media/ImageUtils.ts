import { type ImageDimensions, readImageDimensions } from "./imageDimensions.ts";

const defaultTimeout = 4000;

// A picture of one pixel on a screen of any size: the size stands in the bytes 6 to 9.
const blankGif = [
	0x47, 0x49, 0x46, 0x38, 0x39, 0x61, 0, 0, 0, 0, 0x80, 0, 0, 0, 0, 0, 0, 0, 0, 0x2c, 0, 0, 0, 0, 1, 0, 1, 0,
	0, 2, 2, 0x44, 1, 0, 0x3b,
];

/** What can be done with images without decoding them. */
export class ImageUtils {
	/** A rectangle of one colour. All of the text must be Latin-1. */
	static createBlankSvgImageDataUri(width: number, height: number, fill: string): string {
		const svg = `<?xml version="1.0" encoding="UTF-8"?>
<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">
    <path d="M0 0h${width}v${height}H0z" fill="${fill}"/>
</svg>
`;
		return `data:image/svg+xml;base64,${btoa(svg)}`;
	}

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

	/** Fails, without a reason, when the image can't be loaded. A time-out is no failure. */
	static waitUntilImageLoaded(image: HTMLImageElement, timeout = defaultTimeout): Promise<void> {
		if (image.complete) {
			return Promise.resolve();
		}
		return new Promise((resolve, reject) => {
			const settle = (action: () => void) => () => {
				clearTimeout(timer);
				image.removeEventListener("load", loaded);
				image.removeEventListener("error", failed);
				image.removeEventListener("abort", failed);
				action();
			};
			const loaded = settle(resolve);
			const failed = settle(reject);
			const timer = setTimeout(
				settle(() => {
					console.warn("ImageUtils.waitUntilImageLoaded() timed out.");
					resolve();
				}),
				timeout,
			);
			image.addEventListener("load", loaded);
			image.addEventListener("error", failed);
			image.addEventListener("abort", failed);
		});
	}
}
