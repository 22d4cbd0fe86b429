import { BomAwareTextDecoder } from "../../../../../core/io/BomAwareTextDecoder.ts";
import { MediaType } from "../../../../../core/io/MediaType.ts";
import { percentDecode } from "../../../../../core/url/percentEncoding.ts";
import { hasCostlyDeclarations } from "../../../../../core/xml/hasCostlyDeclarations.ts";
import { dataUrlMediaType, readBase64Url } from "../../dataUrls.ts";
import { resolveCssEscapes } from "../../resolveCssEscapes.ts";
import { holdsHugePicture } from "../countPixels.ts";

const reference = /<(?:[\w-]+:)?use\b|url\(/gi;
const picture = /data:image\/(?!svg)[^"')]+/gi;
const shapeLength = 10;
const harmlessCount = 10_000;
/** In characters. More elements than it has cost something with any stylesheet, fewer with some. */
const harmlessLength = 50_000;
const stylesheet = /[<:]style\b/i;
const costlyStyle = /~|:has|highlight|var\(/i;
/** Entities can stand for more than there is to see, and escapes hide it. */
const needsReading =
	/<!ENTITY|&#|\\|<\?xml-|<(?:[\w-]+:)?(?:fe[A-Z]|textPath|(?:text|tspan)\b[^>]*>[^<]{1000})|dasharray|font-face|shadow|blur|path\(|import|stylesheet|svg\+xml/i;
/** Of drawings in encodings that hide their markup from us, which are read as others. */
export const foreignCharacter = /[^\t\n\r -\uffff]/;

/** Most drawings are, and needn't be parsed. */
export function isHarmlessDrawing(markup: string): boolean {
	const count = (markup.match(reference) ?? []).length;
	// Copies of copies multiply most when there are three of each.
	const mostShapes = (3 ** (count / 3) * markup.length) / shapeLength;
	return (
		mostShapes <= harmlessCount &&
		!needsReading.test(markup) &&
		!((markup.length > harmlessLength || costlyStyle.test(markup)) && stylesheet.test(markup)) &&
		!foreignCharacter.test(markup) &&
		!hasCostlyDeclarations(markup) &&
		!markup.match(picture)?.some(holdsHugePicture)
	);
}

/** Whether an `@import` or a processing instruction may bring its stylesheet along, which nobody else looks through. */
export function mayHoldData(reference: string): boolean {
	return /&#|data:/i.test(resolveCssEscapes(reference).replace(/[\\\t\n\r]/g, ""));
}

/** Null for what is no drawing. */
export function readDrawingUrl(url: string): string | null {
	if (dataUrlMediaType(url) !== MediaType.IMAGE_SVG) {
		return null;
	}
	const bytes = readBase64Url(url);
	return bytes
		? BomAwareTextDecoder.getInstance().decode(bytes)
		: percentDecode(url.slice(url.indexOf(",") + 1));
}
