/*
 * Limits a drawing given as markup or as a data URL, along with the drawings nested in it. The
 * functions call each other: markup is parsed, the data URLs in its attributes are read, and their
 * markup takes the same path. What needs no change comes back as the same text, which callers
 * compare to learn whether anything happened.
 */
import {
	attributesOf,
	childNodesOf,
	findAllInDocument,
	nodeTypeOf,
	removeNode,
} from "../../../core/dom/documentMembers.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import { foreignCharacter, isHarmlessDrawing, readDrawingUrl } from "./drawingMarkup.ts";
import { limitDrawings } from "./limitDrawings.ts";

/** For a drawing in a file of its own. */
export function limitDrawingMarkup(markup: string): string {
	if (isHarmlessDrawing(markup)) {
		return markup;
	}
	if (foreignCharacter.test(markup)) {
		return "";
	}
	const drawing = new DOMParser().parseFromString(markup, MediaType.IMAGE_SVG);
	// Kept apart from the condition below, where `||` would skip it once the drawing itself had
	// changed.
	const hasLessData = limitNestedData(drawing);
	return limitDrawings(drawing, true).isChanged || hasLessData
		? new XMLSerializer().serializeToString(drawing)
		: markup;
}

/** Pictures load what their own text holds, where nobody else looks it through: stylesheets and further drawings. */
function limitNestedData(drawing: Document): boolean {
	const instructions = Array.from(childNodesOf(drawing)).filter(
		(node) => nodeTypeOf(node) === Node.PROCESSING_INSTRUCTION_NODE,
	);
	const stylesheets = [...instructions, ...findAllInDocument(drawing, "link")];
	stylesheets.forEach(removeNode);
	let isChanged = stylesheets.length > 0;
	for (const element of findAllInDocument(drawing, '[*|href*="svg+xml" i], [src*="svg+xml" i]')) {
		for (const attribute of Array.from(attributesOf(element))) {
			const limited = limitDrawingUrl(attribute.value);
			// Once true, this skips the comparison but not the assignment below, so later
			// attributes are limited as well.
			isChanged ||= limited !== attribute.value;
			attribute.value = limited;
		}
	}
	return isChanged;
}

/** URLs of anything else stay as they are. */
export function limitDrawingUrl(url: string): string {
	// Null stands for a URL that isn't such a drawing.
	const markup = readDrawingUrl(url);
	const limited = markup === null ? null : limitDrawingMarkup(markup);
	return limited === null || limited === markup
		? url
		: `data:${MediaType.IMAGE_SVG},${encodeURIComponent(limited)}`;
}
