/*
 * Parses the chapters and XML documents of a publication through two parse caches and puts block
 * trees on top of the chapters. A caller fetches a document with or without a hold, asks for the
 * tree of the document it received, and releases each hold when done. Block headers are worked out
 * once per content document and stay packed until the end, while a tree stays only as long as its
 * chapter is held. Destroying empties the maps and both caches before it drops the players of
 * chapters still in memory.
 */
import type { EpubContentDocument } from "../../../containers/epub/EpubContentDocument.ts";
import { dropPlayers } from "../../../core/dom/documentMembers.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { DomParser } from "../../../core/xml/DomParser.ts";
import type { XhtmlParser } from "../../../core/xml/XhtmlParser.ts";
import type { IContentDocumentCache, IEpubReaderDocument } from "../../contracts.ts";
import { limitCopies } from "../../documents/preparation/limits/limitCopies.ts";
import { ContentBlockTreeBuilder } from "../blocks/ContentBlockTreeBuilder.ts";
import {
	type ContentBlockHeader,
	packContentBlockHeaders,
	unpackContentBlockHeaders,
} from "../blocks/contentBlockHeaders.ts";
import { DisplayStyles } from "../blocks/DisplayStyles.ts";
import { EpubContentBlockTree } from "../blocks/EpubContentBlockTree.ts";
import type { EpubLocatorContext } from "../locations/EpubLocatorContext.ts";
import { ParseCache } from "./ParseCache.ts";
import { parseChapter } from "./parseChapter.ts";

/** The parsed documents of one publication, which everybody shares and nobody changes. */
export class ContentDocumentCache implements IContentDocumentCache {
	readonly #xhtmlParses: ParseCache<XhtmlParser>;
	readonly #xmlParses: ParseCache<Document>;
	/** Small, and kept for every document that was ever divided into blocks. */
	readonly #packedBlockHeaders = new Map<EpubContentDocument, Int32Array>();
	/** Of documents whose parse is held. */
	readonly #blockTrees = new Map<EpubContentDocument, EpubContentBlockTree>();

	/** All that were parsed since the book was opened, to free those that a browser keeps for their players. */
	readonly #chapters: WeakRef<Document>[] = [];

	readonly #displayStyles: DisplayStyles;

	constructor(provider: IResourceProvider) {
		this.#displayStyles = new DisplayStyles(provider);
		this.#xhtmlParses = new ParseCache(provider, (...chapter) => {
			const parser = parseChapter(...chapter);
			const document = parser.getDocument();
			if (document) {
				// Weak, so that this list alone keeps no chapter in memory.
				this.#chapters.push(new WeakRef(document));
			}
			return parser;
		});
		this.#xmlParses = new ParseCache(provider, (text, _contentDocument, metadata) => {
			const path = metadata.pathRelativeToBaseUrl ?? metadata.url;
			const document = new DomParser().parseXmlString(text, path);
			// Chapters go through the same limit inside parseChapter; plain XML has to get it
			// here.
			limitCopies(document);
			return document;
		});
	}

	fetchXhtmlDocument(contentDocument: EpubContentDocument, hold: boolean): Promise<XhtmlParser> {
		return this.#xhtmlParses.fetch(contentDocument, hold);
	}

	fetchXmlDocument(contentDocument: EpubContentDocument, hold: boolean): Promise<Document> {
		return this.#xmlParses.fetch(contentDocument, hold);
	}

	releaseXhtmlDocument(contentDocument: EpubContentDocument): void {
		// With no holds left the parse may leave the cache, and a tree that stayed would keep its
		// document in memory. While others hold the chapter, they go on sharing the tree.
		if (this.#xhtmlParses.release(contentDocument) === 0) {
			this.#blockTrees.delete(contentDocument);
		}
	}

	releaseXmlDocument(contentDocument: EpubContentDocument): void {
		this.#xmlParses.release(contentDocument);
	}

	/** Takes the parse that the blocks are to be read from. */
	getContentBlockTree(
		readerDocument: IEpubReaderDocument,
		document: Document,
		locatorContext: EpubLocatorContext,
	): EpubContentBlockTree {
		const contentDocument = readerDocument.getSourceContentDocument();
		const known = this.#blockTrees.get(contentDocument);
		// A chapter that was parsed again is another Document object, and a tree of the earlier
		// one would point to nodes outside it.
		if (known?.getSourceDocument() === document) {
			return known;
		}
		const headers = this.#getBlockHeaders(contentDocument, document);
		const tree = new EpubContentBlockTree(
			readerDocument,
			document,
			headers,
			locatorContext,
			this.#displayStyles,
		);
		// Without a hold there need not be a release that would remove the entry, so such a tree
		// belongs to the caller alone.
		if (this.#xhtmlParses.isHeld(contentDocument)) {
			this.#blockTrees.set(contentDocument, tree);
		}
		return tree;
	}

	destroy(): void {
		this.#blockTrees.clear();
		this.#packedBlockHeaders.clear();
		this.#xhtmlParses.destroy();
		this.#xmlParses.destroy();
		for (const chapter of this.#chapters) {
			const document = chapter.deref();
			if (document) {
				dropPlayers(document);
			}
		}
	}

	#getBlockHeaders(contentDocument: EpubContentDocument, document: Document): readonly ContentBlockHeader[] {
		// Keyed by the content document and not by its parse, so a chapter that is parsed again
		// skips the build. This relies on the parses of a chapter having the same structure.
		const packed = this.#packedBlockHeaders.get(contentDocument);
		if (packed) {
			return unpackContentBlockHeaders(packed);
		}
		const headers = new ContentBlockTreeBuilder().build(document);
		this.#packedBlockHeaders.set(contentDocument, packContentBlockHeaders(headers));
		return headers;
	}
}
