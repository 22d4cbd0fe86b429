import { MediaType } from "../../../core/io/MediaType.ts";
import { readImageDimensions } from "../../../core/media/imageDimensions.ts";
import { chapterLimits } from "./chapterLimits.ts";
import { dataUrlMediaType, readBase64Url } from "./dataUrls.ts";

/** Of the file of a picture, or of one in a data URL; 0 where its first bytes don't tell. Not for drawings. */
export function countPixels(picture: Uint8Array | string): number {
	const bytes = typeof picture === "string" ? (readBase64Url(picture) ?? readEscapedBytes(picture)) : picture;
	const { width, height } = readImageDimensions(bytes) ?? { width: 0, height: 0 };
	return width * height;
}

/** Whether a data URL holds a picture that no browser has the memory for. */
export function holdsHugePicture(url: string): boolean {
	const type = dataUrlMediaType(url);
	return type.startsWith("image/") && type !== MediaType.IMAGE_SVG && countPixels(url) > chapterLimits.pixels;
}

function readEscapedBytes(url: string): Uint8Array {
	const body = url
		.slice(url.indexOf(",") + 1)
		.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
	return Uint8Array.from(body, (character) => character.charCodeAt(0));
}
