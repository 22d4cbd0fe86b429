import type { EpubContentDocument } from "../../../containers/epub/EpubContentDocument.ts";
import {
	elementById,
	findAllInDocument,
	getAttribute,
	rootOf,
	setAttribute,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { isHtmlMediaType } from "../../../core/io/MediaType.ts";
import type { IResourceMetadata } from "../../../core/io/resource.ts";
import { repairSelfClosingTags } from "../../../core/xml/repairSelfClosingTags.ts";
import { XhtmlParser } from "../../../core/xml/XhtmlParser.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { limitCopies } from "../../documents/preparation/limits/limitCopies.ts";
import { limitMarkup, limitSpans } from "../../documents/preparation/limits/limitMarkup.ts";

export function parseChapter(
	text: string,
	contentDocument: EpubContentDocument,
	{ packedSize }: IResourceMetadata,
): XhtmlParser {
	const { pathname } = contentDocument.getContentUrl();
	const markup = limitMarkup(text, packedSize);
	// XML that ends early is none, and to try it would take as long again.
	const isCut = markup !== text;
	const isHtml = isCut || isHtmlMediaType(contentDocument.getMediaType());
	const parser = new XhtmlParser(isCut ? repairSelfClosingTags(markup) : markup, pathname, isHtml);
	const document = parser.getDocument();
	if (!document) {
		const error = parser.getParserError();
		const errorRoot = error && rootOf(error);
		throw new EpubFormatAdapterError(
			EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED,
			(errorRoot && textContentOf(errorRoot)) ?? "",
		);
	}
	nameAnchors(document);
	limitSpans(document);
	limitCopies(document);
	return parser;
}

/** Those whose id isn't the book's own. */
export const namedAnchors = new WeakSet<Element>();

/** Older books name the targets of their links so, and all that follows links looks for an id. */
function nameAnchors(document: Document): void {
	for (const anchor of findAllInDocument(document, "a[name]:not([id])")) {
		const name = getAttribute(anchor, "name");
		// An element that has the name as its id comes first, wherever it stands.
		if (name && !elementById(document, name)) {
			setAttribute(anchor, "id", name);
			namedAnchors.add(anchor);
		}
	}
}
