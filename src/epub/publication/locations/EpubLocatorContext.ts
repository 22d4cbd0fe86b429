/*
 * Turns places in a book into locators, and DOM positions into content locations. Locators for a
 * content document go through #createLocator, with a callback that appends the last part of the
 * CFI, be it a position, a range, an element, an id or just the step into the document. Links are
 * first looked up in the publication and only then treated as leading outside. Content locations
 * count in the source document, so positions from a prepared DOM are mapped back before they are
 * used.
 */
import type { EpubContentDocument } from "../../../containers/epub/EpubContentDocument.ts";
import type { EpubCfiBuilder } from "../../../containers/epubcfi/EpubCfiBuilder.ts";
import { Locator } from "../../../core/locators/Locator.ts";
import type { LocatorFactory } from "../../../core/locators/LocatorFactory.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { percentDecode } from "../../../core/url/percentEncoding.ts";
import type { URL } from "../../../core/url/URL.ts";
import type { IReaderDocument } from "../../../engine/contracts/publication.ts";
import type {
	DomPosition,
	EpubContentLocationPositions,
	IEpubContentLocation,
	IEpubLocatorContext,
	IPreparedDocument,
	ISourceDocument,
} from "../../contracts.ts";
import { compareDomPositions, contentRootOf, resolveDomPosition } from "../../documents/dom/domPositions.ts";
import { mapDomPositionBackward } from "../../documents/dom/positionMapping.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import { createCfiSelector } from "./cfiSelectors.ts";
import { EpubContentLocation } from "./EpubContentLocation.ts";
import { createDomRange, getPositionsInReaderDocument } from "./locationsInDocument.ts";

/** What links of books must not open on a device: its apps, its files, and pages that the book itself makes up. */
const refusedProtocols: ReadonlySet<string> = new Set([
	"blob:",
	"content:",
	"data:",
	"file:",
	"intent:",
	"javascript:",
]);

/** Makes the locators and content locations of one publication. */
export class EpubLocatorContext implements IEpubLocatorContext {
	readonly #readerPublication: EpubReaderPublication;
	readonly #locatorFactory: LocatorFactory;
	readonly #sourceUrl: string;

	constructor(readerPublication: EpubReaderPublication, locatorFactory: LocatorFactory) {
		this.#readerPublication = readerPublication;
		this.#locatorFactory = locatorFactory;
		// Read once, so the locators built by #createLocator share one source URL.
		this.#sourceUrl = readerPublication.getDefaultLocatorUrl();
	}

	getLocatorFactory(): LocatorFactory {
		return this.#locatorFactory;
	}

	createPositionLocator(contentDocument: EpubContentDocument, node: Node, offset: number): Locator {
		return this.#createLocator(contentDocument, (cfi) => cfi.appendTerminalDomPosition(node, offset));
	}

	createDomRangeLocator(contentDocument: EpubContentDocument, range: Range): Locator {
		return this.#createLocator(contentDocument, (cfi) => cfi.appendTerminalDomRange(range));
	}

	createElementLocator(contentDocument: EpubContentDocument, element: Element): Locator {
		return this.#createLocator(contentDocument, (cfi) => cfi.appendLocalPathTo(element));
	}

	createDocumentStartLocator(contentDocument: EpubContentDocument): Locator {
		return this.#createLocator(contentDocument, (cfi) => cfi.appendTerminalIndirection());
	}

	/** Needs no parsed document: the id alone leads to the element. */
	createElementIdLocator(contentDocument: EpubContentDocument, id: string): Locator {
		return this.#createLocator(contentDocument, (cfi) => appendElementId(cfi, id));
	}

	/** Null for a URL outside the publication that makes no locator. */
	createLocatorForUrl(givenUrl: URL): Locator | null {
		const publication = this.#readerPublication.getSourcePublication();
		// A URL that the provider doesn't resolve is kept as given, and may still turn out to lead
		// outside.
		const url = publication.getEpubResourceProvider().resolveUrl(givenUrl) ?? givenUrl;
		const contentDocument = publication.getContentDocumentByUrl(url);
		// The protocol matters only for URLs that name no content document: one that does gets a
		// locator within the book.
		if (!contentDocument && refusedProtocols.has(url.protocol)) {
			// Cut to 200 characters, as a data: URL can hold a whole file.
			Logger.logWarning(`A link leads nowhere: ${url.href.slice(0, 200)}`);
			return null;
		}
		if (!contentDocument) {
			return this.#locatorFactory.parseLink(url);
		}
		// The fragment #a%20b becomes the id "a b", decoded and without its # sign. Without a
		// fragment the locator names the start of the document.
		return url.hash
			? this.createElementIdLocator(contentDocument, percentDecode(url.hash.slice(1)))
			: this.createDocumentStartLocator(contentDocument);
	}

	createContentLocation(
		start: DomPosition,
		end: DomPosition | null,
		document: ISourceDocument,
	): EpubContentLocation {
		const readerDocument = document.getReaderDocument();
		const sourceDocument = document.getSourceDocument();
		// Put off until somebody asks for the locator, as it means finding nodes and building a
		// CFI. The function holds on to the source document until then.
		const createLocator = () =>
			this.#createLocatorOfPositions(start, end, sourceDocument, readerDocument.getSourceContentDocument());
		return new EpubContentLocation(createLocator, [readerDocument], this.#readerPublication, {
			start,
			// What an empty chapter shows is a point, as its locator says: no range without content has a place in it.
			end: end && compareDomPositions(start, end) !== 0 ? end : undefined,
			sideBiasBefore: false,
		});
	}

	/**
	 * The mutation records connect the prepared DOM with the source. Both ends have to go back
	 * through them, since the locator is built from nodes of the source document and comparisons
	 * expect positions in it.
	 */
	createContentLocationFromPreparedDom(
		start: DomPosition,
		end: DomPosition | null,
		document: IPreparedDocument,
	): EpubContentLocation {
		const records = document.getDomMutationRecords();
		return this.createContentLocation(
			mapDomPositionBackward(start, records),
			end && mapDomPositionBackward(end, records),
			document,
		);
	}

	isEpubContentLocation(location: unknown): location is EpubContentLocation {
		return location instanceof EpubContentLocation;
	}

	getPositionsInReaderDocument(
		location: IEpubContentLocation,
		readerDocument: IReaderDocument,
		sourceDocument: Document,
	): EpubContentLocationPositions {
		return getPositionsInReaderDocument(location, readerDocument, sourceDocument);
	}

	#createLocatorOfPositions(
		start: DomPosition,
		end: DomPosition | null,
		sourceDocument: Document,
		contentDocument: EpubContentDocument,
	): Locator {
		const contentRoot = contentRootOf(sourceDocument);
		// Without a content root there are no nodes to point at, so the locator names the start of
		// the document.
		if (!contentRoot) {
			return this.createDocumentStartLocator(contentDocument);
		}
		// An end equal to the start still takes this branch and gives the locator of a collapsed
		// range.
		if (end) {
			return this.createDomRangeLocator(contentDocument, createDomRange(contentRoot, start, end));
		}
		const { node, offset } = resolveDomPosition(start, contentRoot);
		return this.createPositionLocator(contentDocument, node, offset);
	}

	#createLocator(contentDocument: EpubContentDocument, appendTarget: (cfi: EpubCfiBuilder) => void): Locator {
		// A document outside the spine has no selector, and its locator then holds only the source
		// URL.
		const selector = createCfiSelector(contentDocument, appendTarget);
		return new Locator(this.#sourceUrl, selector ? [selector] : []);
	}
}

/** A step to the start of the document, which the id then corrects. */
function appendElementId(cfi: EpubCfiBuilder, id: string): void {
	// Runs after the path to the spine item was appended. An empty id leaves the assertion out,
	// and the locator then names the start of the document.
	cfi.getEpubCfiRootNode().parentPath?.localPaths.push({
		type: "LOCAL_PATH",
		steps: [
			{
				type: "STEP_ELEMENT",
				stepValue: 0,
				assertion: id ? { type: "ASSERTION_XML_ID", xmlId: id, parameters: [] } : null,
			},
		],
		indirection: true,
	});
}
