import { isHeavyFont } from "../../../../../containers/fonts/isHeavyFont.ts";
import { isHeavyFontFile } from "../../../../../containers/fonts/isHeavyFontFile.ts";
import { isHeavyWoff2, isWoff2 } from "../../../../../containers/fonts/woff2/isHeavyWoff2.ts";
import {
	attributesOf,
	childNodesOf,
	findAllInDocument,
	getAttribute,
	nodeTypeOf,
	removeNode,
	textContentOf,
} from "../../../../../core/dom/documentMembers.ts";
import { MediaType } from "../../../../../core/io/MediaType.ts";
import { urlScheme } from "../../../../../core/url/urlScheme.ts";
import { hasCostlyDeclarations } from "../../../../../core/xml/hasCostlyDeclarations.ts";
import { limitComments } from "../../../../../core/xml/limitComments.ts";
import { parkFields } from "../../../../../core/xml/parkFields.ts";
import { finishWork, type StepwiseWork } from "../../../../../engine/support/BackgroundWork.ts";
import { editUrls, writeUrl } from "../../../worker/cssValues.ts";
import { readDataUrl } from "../../dataUrls.ts";
import { holdsHugePicture } from "../countPixels.ts";
import { isTooLongDrawing } from "../limitMarkup.ts";
import { foreignCharacter, isHarmlessDrawing, mayHoldData, readDrawingUrl } from "./drawingMarkup.ts";
import { limitDrawings } from "./limitDrawings.ts";

/** The format's first letters, as Base64 writes them. */
const packedFont = /data:[\w/;+-]*;base64,d09GM[g-v][\w+/=]*/g;
/** May name an old encoding. What is written anew is UTF-8. */
const declaration = /^<\?xml\s.*?\?>/s;

/** For a drawing in a file of its own. */
export function limitDrawingMarkup(original: string): string {
	return finishWork(limitDrawingFile(original));
}

/** The same in steps. `checkedFonts` are URLs, see `findCheckedFonts`. */
export function* limitDrawingFile(
	original: string,
	packedSize?: number,
	checkedFonts: ReadonlySet<string> = new Set(),
): StepwiseWork<string> {
	const markup = parkFields(limitComments(original));
	if (isHarmlessDrawing(markup)) {
		return markup;
	}
	if (
		isTooLongDrawing(markup, packedSize) ||
		foreignCharacter.test(markup) ||
		hasCostlyDeclarations(markup)
	) {
		return "";
	}
	const drawing = new DOMParser().parseFromString(markup, MediaType.IMAGE_SVG);
	yield;
	const hasLessData = limitNestedData(drawing, checkedFonts);
	const { isChanged } = yield* limitDrawings(drawing, true);
	yield;
	return isChanged || hasLessData
		? new XMLSerializer().serializeToString(drawing).replace(declaration, "")
		: markup;
}

/** The fonts packed as WOFF2 that a drawing may keep. Programs for sketches put theirs into each. */
export async function findCheckedFonts(markup: string): Promise<ReadonlySet<string>> {
	const urls = Array.from(new Set(markup.match(packedFont)));
	const areHeavy = await Promise.all(urls.map((url) => isHeavyWoff2(readDataUrl(url))));
	return new Set(urls.filter((_, index) => !areHeavy[index]));
}

/** Pictures load what their own text holds, where nobody else looks it through: stylesheets and further drawings. */
function limitNestedData(drawing: Document, checkedFonts: ReadonlySet<string>): boolean {
	const limitStyle = (css: string) => limitStyleInDrawing(css, checkedFonts);
	const instructions = Array.from(childNodesOf(drawing)).filter(
		(node) =>
			nodeTypeOf(node) === Node.PROCESSING_INSTRUCTION_NODE &&
			mayHoldData((node as ProcessingInstruction).data),
	);
	const links = findAllInDocument(drawing, "link").filter((link) =>
		mayHoldData(getAttribute(link, "href") ?? ""),
	);
	const stylesheets = [...instructions, ...links];
	stylesheets.forEach(removeNode);
	let isChanged = stylesheets.length > 0;
	for (const element of findAllInDocument(drawing, '[*|href*="data:" i], [src*="data:" i], [style]')) {
		for (const attribute of Array.from(attributesOf(element))) {
			const limit = attribute.localName === "style" ? limitStyle : limitDrawingUrl;
			const limited = limit(attribute.value);
			isChanged ||= limited !== attribute.value;
			attribute.value = limited;
		}
	}
	for (const element of findAllInDocument(drawing, "style")) {
		const css = textContentOf(element) ?? "";
		const limited = limitStyle(css);
		if (limited !== css) {
			element.textContent = limited;
			isChanged = true;
		}
	}
	return isChanged;
}

function limitStyleInDrawing(css: string, checkedFonts: ReadonlySet<string>): string {
	return editUrls(css, (url) => {
		const limited = checkedFonts.has(url) ? url : limitUrlInDrawing(url);
		return limited === url ? null : writeUrl(limited);
	});
}

/**
 * The same as for drawings, and without fonts that take too long to draw. Those packed as WOFF2 are left out: it takes a
 * worker to look into them, which nobody can wait for here.
 */
function limitUrlInDrawing(url: string): string {
	const font = readDataFont(url);
	return isWoff2(font) || isHeavyFont(font) ? "data:," : limitDrawingUrl(url);
}

/** The same for the styles of chapters. */
export async function limitStyleUrl(url: string): Promise<string> {
	return (await isHeavyFontFile(readDataFont(url))) ? "data:," : limitDrawingUrl(url);
}

/** What a data URL holds, whatever type it names. */
function readDataFont(url: string): Uint8Array {
	return urlScheme(url) === "data" ? readDataUrl(url) : new Uint8Array();
}

/** URLs of anything else stay as they are, but for those of huge pictures. */
export function limitDrawingUrl(url: string): string {
	if (holdsHugePicture(url)) {
		return "data:,";
	}
	const markup = readDrawingUrl(url);
	const limited = markup === null ? null : limitDrawingMarkup(markup);
	return limited === null || limited === markup
		? url
		: `data:${MediaType.IMAGE_SVG},${encodeURIComponent(limited)}`;
}
