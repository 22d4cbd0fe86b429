import { MediaType } from "../../../../core/io/MediaType.ts";
import { countFrames } from "../../../../core/media/countFrames.ts";
import { readImageDimensions } from "../../../../core/media/imageDimensions.ts";
import { dataUrlMediaType, readDataUrl } from "../dataUrls.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Of the file of a picture, in all frames of an animation; 0 where its bytes don't tell. Not for drawings. */
export function countPixels(bytes: Uint8Array): number {
	return countPixelsInFrame(bytes) * countFrames(bytes);
}

export function countPixelsInFrame(bytes: Uint8Array): number {
	const { width, height } = readImageDimensions(bytes) ?? { width: 0, height: 0 };
	return width * height;
}

/** Of the picture in a data URL, or of those inside a drawing; 0 where there is none. */
export function countPixelsInUrl(url: string): number {
	const type = dataUrlMediaType(url);
	if (type === MediaType.IMAGE_SVG) {
		return countPixelsInDrawing(new TextDecoder().decode(readDataUrl(url)));
	}
	return type.startsWith("image/") ? countPixels(readDataUrl(url)) : 0;
}

/** Of the pictures that it holds: it can show no others. */
export function countPixelsInDrawing(markup: string): number {
	const urls = markup.match(/data:image\/[^"')]+/gi) ?? [];
	return urls.reduce((sum, url) => sum + countPixelsInUrl(url), 0);
}

/** Whether a data URL holds a picture that no browser has the memory for, be it one frame of an animation. */
export function holdsHugePicture(url: string): boolean {
	const type = dataUrlMediaType(url);
	const isPicture = type.startsWith("image/") && type !== MediaType.IMAGE_SVG;
	return isPicture && countPixelsInFrame(readDataUrl(url)) > chapterLimits.pixels;
}
