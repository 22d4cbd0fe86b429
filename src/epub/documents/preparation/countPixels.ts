import { MediaType } from "../../../core/io/MediaType.ts";
import { readImageDimensions } from "../../../core/media/imageDimensions.ts";
import { Base64 } from "../../../core/util/Base64.ts";
import { chapterLimits } from "./chapterLimits.ts";
import { dataUrlMediaType } from "./dataUrls.ts";

/** Of the file of a picture, or of one in a data URL; 0 where its first bytes don't tell. Not for drawings. */
export function countPixels(picture: Uint8Array | string): number {
	const bytes = typeof picture === "string" ? readDataUrl(picture) : picture;
	const { width, height } = readImageDimensions(bytes) ?? { width: 0, height: 0 };
	return width * height;
}

/** Whether a data URL holds a picture that no browser has the memory for. */
export function holdsHugePicture(url: string): boolean {
	const type = dataUrlMediaType(url);
	return type.startsWith("image/") && type !== MediaType.IMAGE_SVG && countPixels(url) > chapterLimits.pixels;
}

/** Empty for what no browser could decode either. */
function readDataUrl(url: string): Uint8Array {
	const start = url.indexOf(",") + 1;
	const body = url
		.slice(start)
		.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
	try {
		if (/;\s*base64\s*,$/i.test(url.slice(0, start))) {
			const digits = body.replace(/[\s=]+/g, "");
			return Base64.decode(digits.padEnd(Math.ceil(digits.length / 4) * 4, "="));
		}
		return Uint8Array.from(body, (character) => character.charCodeAt(0));
	} catch {
		return new Uint8Array();
	}
}
