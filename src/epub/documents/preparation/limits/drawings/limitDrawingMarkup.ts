/*
 * Limits a drawing that comes as text, be it a file or a data URL. Harmless markup is returned
 * without being parsed, and what is too long or can't be judged becomes empty. The rest is parsed,
 * cleared of costly data that it embeds, limited as a document and written out again if that
 * changed anything. Drawings inside data URLs go through the same functions, so nesting is handled
 * by recursion.
 */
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
import { hasCostlyDeclarations } from "../../../../../core/xml/hasCostlyDeclarations.ts";
import { limitComments } from "../../../../../core/xml/limitComments.ts";
import { parkFields } from "../../../../../core/xml/parkFields.ts";
import { finishWork, type StepwiseWork } from "../../../../../engine/support/BackgroundWork.ts";
import { editUrls, writeUrl } from "../../../worker/cssValues.ts";
import { holdsHugePicture } from "../countPixels.ts";
import { isTooLongDrawing } from "../limitMarkup.ts";
import { foreignCharacter, isHarmlessDrawing, mayHoldData, readDrawingUrl } from "./drawingMarkup.ts";
import { limitDrawings } from "./limitDrawings.ts";

/** May name an old encoding. What is written anew is UTF-8. */
const declaration = /^<\?xml\s.*?\?>/s;

/** For a drawing in a file of its own. */
export function limitDrawingMarkup(original: string): string {
	return finishWork(limitDrawingFile(original));
}

/** The same in steps. */
export function* limitDrawingFile(original: string, packedSize?: number): StepwiseWork<string> {
	const markup = parkFields(limitComments(original));
	if (isHarmlessDrawing(markup)) {
		return markup;
	}
	// Decided on the text alone, since parsing such markup could already cost too much.
	if (
		isTooLongDrawing(markup, packedSize) ||
		foreignCharacter.test(markup) ||
		hasCostlyDeclarations(markup)
	) {
		return "";
	}
	const drawing = new DOMParser().parseFromString(markup, MediaType.IMAGE_SVG);
	yield;
	// Kept apart from the other result, so that both limits run whatever the first one finds.
	const hasLessData = limitNestedData(drawing);
	const { isChanged } = yield* limitDrawings(drawing);
	yield;
	// Without a change the text is returned as it was before parsing, not serialized:
	// limitDrawingUrl compares strings to see whether a URL must be rewritten.
	return isChanged || hasLessData
		? new XMLSerializer().serializeToString(drawing).replace(declaration, "")
		: markup;
}

/** Pictures load what their own text holds, where nobody else looks it through: stylesheets and further drawings. */
function limitNestedData(drawing: Document): boolean {
	// Copied into an array first, because removing nodes while walking a live list would skip
	// some.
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
	// The selector only picks elements; then each of their attributes is looked at, as a picture
	// may stand in any of them. Values that hold no data URL of a picture come back the same.
	for (const element of findAllInDocument(drawing, '[*|href*="data:" i], [src*="data:" i], [style]')) {
		for (const attribute of Array.from(attributesOf(element))) {
			const limit = attribute.localName === "style" ? limitStyleInDrawing : limitDrawingUrl;
			const limited = limit(attribute.value);
			isChanged ||= limited !== attribute.value;
			attribute.value = limited;
		}
	}
	for (const element of findAllInDocument(drawing, "style")) {
		const css = textContentOf(element) ?? "";
		const limited = limitStyleInDrawing(css);
		// Writing the text replaces all child nodes of the element, so it is done only for a
		// stylesheet that differs.
		if (limited !== css) {
			element.textContent = limited;
			isChanged = true;
		}
	}
	return isChanged;
}

function limitStyleInDrawing(css: string): string {
	return editUrls(css, (url) => {
		const limited = limitDrawingUrl(url);
		return limited === url ? null : writeUrl(limited);
	});
}

/** URLs of anything else stay as they are, but for those of huge pictures. */
export function limitDrawingUrl(url: string): string {
	// Comes first, as pictures other than drawings have no markup to limit. The empty data URL
	// that replaces one loads nothing.
	if (holdsHugePicture(url)) {
		return "data:,";
	}
	const markup = readDrawingUrl(url);
	// Null stands for a URL that holds no drawing, while an empty string is a drawing that was
	// refused and does replace the old one.
	const limited = markup === null ? null : limitDrawingMarkup(markup);
	return limited === null || limited === markup
		? url
		: `data:${MediaType.IMAGE_SVG},${encodeURIComponent(limited)}`;
}
