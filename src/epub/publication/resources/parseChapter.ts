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
import { ContentDocumentLayout } from "../../../core/publication/enumerations.ts";
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import { repairSelfClosingTags } from "../../../core/xml/repairSelfClosingTags.ts";
import { XhtmlParser } from "../../../core/xml/XhtmlParser.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { parkDirections, restoreDirections } from "../../documents/preparation/automaticDirections.ts";
import { limitShapesInText } from "../../documents/preparation/limits/drawings/limitShapesInText.ts";
import { dropEmptyRuns } from "../../documents/preparation/limits/dropEmptyRuns.ts";
import { dropEndlessMarks } from "../../documents/preparation/limits/dropEndlessMarks.ts";
import { endFloats } from "../../documents/preparation/limits/endFloats.ts";
import { limitAttributes } from "../../documents/preparation/limits/limitAttributes.ts";
import { limitCostlyTags } from "../../documents/preparation/limits/limitCostlyTags.ts";
import { limitDirectionMarks } from "../../documents/preparation/limits/limitDirectionMarks.ts";
import { limitFixedPage } from "../../documents/preparation/limits/limitFixedPage.ts";
import { limitFormulaMarkup, limitFormulas } from "../../documents/preparation/limits/limitFormulas.ts";
import { limitFractions } from "../../documents/preparation/limits/limitFractions.ts";
import { limitLists } from "../../documents/preparation/limits/limitLists.ts";
import { limitMarkup } from "../../documents/preparation/limits/limitMarkup.ts";
import { limitRubies } from "../../documents/preparation/limits/limitRubies.ts";
import { limitStyleAttributes } from "../../documents/preparation/limits/limitStyleAttributes.ts";
import { limitTabs } from "../../documents/preparation/limits/limitTabs.ts";
import { openLongPhrases } from "../../documents/preparation/limits/openLongPhrases.ts";
import { restoreFields } from "../../documents/preparation/restoreFields.ts";

/** Parses a chapter, without what would stop a browser. */
export async function parseChapter(
	text: string,
	contentDocument: EpubContentDocument,
	{ packedSize }: IResourceMetadata,
): Promise<XhtmlParser> {
	const start = performance.now();
	const { pathname } = contentDocument.getContentUrl();
	const markup = limitMarkup(text, packedSize);
	// XML that ends early is none, and to try it would take as long again.
	const isCut = markup !== text;
	const isHtml = isCut || isHtmlMediaType(contentDocument.getMediaType());
	const shown = limitShapesInText(limitCostlyTags(isCut ? repairSelfClosingTags(markup) : markup, isHtml));
	const limited = limitStyleAttributes(limitFormulaMarkup(shown));
	const parked = parkDirections(limited);
	const parser = new XhtmlParser(parked, pathname, isHtml);
	const document = parser.getDocument();
	if (!document) {
		const error = parser.getParserError();
		const errorRoot = error && rootOf(error);
		throw new EpubFormatAdapterError(
			EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED,
			(errorRoot && textContentOf(errorRoot)) ?? "",
		);
	}
	await restAfterLongWork(start);
	nameAnchors(document);
	limitAttributes(document, text, parser.isHtmlDocument());
	restoreFields(document, text, parser.isHtmlDocument());
	if (contentDocument.getLayout() === ContentDocumentLayout.PRE_PAGINATED) {
		limitFixedPage(document);
	}
	dropEmptyRuns(document);
	limitFormulas(document);
	limitFractions(document);
	limitLists(document);
	limitRubies(document);
	openLongPhrases(document);
	if (parked !== limited) {
		restoreDirections(document);
	}
	dropEndlessMarks(document, text);
	limitDirectionMarks(document, text);
	limitTabs(document, text);
	endFloats(document);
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
