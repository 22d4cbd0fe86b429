import type { EpubContentDocument } from "../../../containers/epub/EpubContentDocument.ts";
import { rootOf, textContentOf } from "../../../core/dom/documentMembers.ts";
import { isHtmlMediaType } from "../../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { DomParser } from "../../../core/xml/DomParser.ts";
import { XhtmlParser } from "../../../core/xml/XhtmlParser.ts";
import type { IContentDocumentCache } from "../../contracts.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { ParseCache } from "./ParseCache.ts";

/** The parsed documents of one publication, which everybody shares and nobody changes. */
export class ContentDocumentCache implements IContentDocumentCache {
	readonly #xhtmlParses: ParseCache<XhtmlParser>;
	readonly #xmlParses: ParseCache<Document>;

	constructor(provider: IResourceProvider) {
		this.#xhtmlParses = new ParseCache(provider, parseXhtml);
		this.#xmlParses = new ParseCache(provider, (text, _contentDocument, { pathRelativeToBaseUrl, url }) =>
			new DomParser().parseXmlString(text, pathRelativeToBaseUrl ?? url),
		);
	}

	fetchXhtmlDocument(contentDocument: EpubContentDocument, hold: boolean): Promise<XhtmlParser> {
		return this.#xhtmlParses.fetch(contentDocument, hold);
	}

	fetchXmlDocument(contentDocument: EpubContentDocument, hold: boolean): Promise<Document> {
		return this.#xmlParses.fetch(contentDocument, hold);
	}

	releaseXhtmlDocument(contentDocument: EpubContentDocument): void {
		this.#xhtmlParses.release(contentDocument);
	}

	releaseXmlDocument(contentDocument: EpubContentDocument): void {
		this.#xmlParses.release(contentDocument);
	}

	destroy(): void {
		this.#xhtmlParses.destroy();
		this.#xmlParses.destroy();
	}
}

function parseXhtml(text: string, contentDocument: EpubContentDocument): XhtmlParser {
	const { pathname } = contentDocument.getContentUrl();
	const parser = new XhtmlParser(text, pathname, isHtmlMediaType(contentDocument.getMediaType()));
	if (!parser.getDocument()) {
		const error = parser.getParserError();
		const errorRoot = error && rootOf(error);
		throw new EpubFormatAdapterError(
			EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED,
			(errorRoot && textContentOf(errorRoot)) ?? "",
		);
	}
	return parser;
}
