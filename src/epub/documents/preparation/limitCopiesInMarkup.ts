import { BomAwareTextDecoder } from "../../../core/io/BomAwareTextDecoder.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import { percentDecode } from "../../../core/url/percentEncoding.ts";
import { limitCopies } from "./limitCopies.ts";

const reference = /<(?:[\w-]+:)?use\b|url\(/gi;
const shapeLength = 10;
const harmlessCount = 20_000;

/** For a drawing in a file of its own. Most have few references, and are not even parsed. */
export function limitCopiesInMarkup(markup: string): string {
	if (isHarmless(markup)) {
		return markup;
	}
	const drawing = new DOMParser().parseFromString(markup, MediaType.IMAGE_SVG);
	return limitCopies(drawing) ? new XMLSerializer().serializeToString(drawing) : markup;
}

/** The URL must be one of data. */
export function limitCopiesInDataUrl(url: string): string {
	const start = url.indexOf(",") + 1;
	const body = percentDecode(url.slice(start));
	const markup = /;\s*base64\s*,$/i.test(url.slice(0, start)) ? decodeBase64(body) : body;
	const limited = limitCopiesInMarkup(markup);
	return limited === markup ? url : `data:${MediaType.IMAGE_SVG},${encodeURIComponent(limited)}`;
}

/** Copies of copies multiply most when there are three of each. */
function isHarmless(markup: string): boolean {
	const count = (markup.match(reference) ?? []).length;
	const mostShapes = count > 0 ? (3 ** (count / 3) * markup.length) / shapeLength : 0;
	// Entities can stand for more references, and escapes hide them.
	return mostShapes <= harmlessCount && !/<!ENTITY|\\/.test(markup);
}

/** Empty for what no browser could decode either. */
function decodeBase64(text: string): string {
	try {
		return BomAwareTextDecoder.getInstance().decode(
			Uint8Array.from(atob(text), (character) => character.charCodeAt(0)),
		);
	} catch {
		return "";
	}
}
