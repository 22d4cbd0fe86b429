/*
 * Turns a CFI that may pass through several documents into a content location with a start, an
 * optional end and a side bias. The resolver stops at each indirection; the loop hands it the next
 * document, or skips the step, until none is left, and only then is the target read. The resolved
 * paths become DOM positions, with fallbacks for points in the package document or outside the
 * content. Separately, a CFI that needed repairs gets a fresh selector built from the range it led
 * to, while a good one keeps the locator it came with.
 */
import type { EpubCfiResolvedPath } from "../../../containers/epubcfi/EpubCfiResolvedPath.ts";
import { EpubCfiSideBias } from "../../../containers/epubcfi/EpubCfiResolvedPath.ts";
import type { EpubCfiResolvedTarget } from "../../../containers/epubcfi/EpubCfiResolvedTarget.ts";
import type { EpubCfiSelector } from "../../../containers/epubcfi/EpubCfiSelector.ts";
import { childIndexOf } from "../../../core/dom/childIndexOf.ts";
import { parentOf, rootOf } from "../../../core/dom/documentMembers.ts";
import { Locator } from "../../../core/locators/Locator.ts";
import type { DomPosition, IEpubReaderDocument } from "../../contracts.ts";
import {
	contentRootOf,
	documentStart,
	domPositionFromPoint,
	getDocumentEnd,
} from "../../documents/dom/domPositions.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { createCfiSelector } from "./cfiSelectors.ts";
import type { CfiResolution, EpubCfiUnresolvedContentLocation } from "./EpubCfiUnresolvedContentLocation.ts";
import { EpubContentLocation } from "./EpubContentLocation.ts";

/** Follows the CFI of a location through its documents. What failed goes on where it stopped. */
export async function resolveCfiLocation(
	location: EpubCfiUnresolvedContentLocation,
	cfi: CfiResolution,
): Promise<EpubContentLocation> {
	const { resolver } = cfi;
	const readerDocuments = location.getReaderDocuments();
	// Progress lives on the cfi object, not in a local variable. It is overwritten only once a
	// fetch has succeeded, so after a rejected fetch it still names the same indirection and a
	// later call takes up there.
	for (let next = cfi.nextIndirection; next; next = cfi.nextIndirection) {
		if (next.element.localName === "itemref") {
			const readerDocument = getDocumentOfItemRef(readerDocuments, next.element);
			const { href } = readerDocument.getSourceContentDocument().getContentUrl();
			cfi.nextIndirection = resolver.continueResolving(await readerDocument.fetchDomDocument(), href);
		} else {
			// Documents inside documents have no place in a location.
			cfi.nextIndirection = resolver.skipNextIndirection();
		}
	}
	const target = resolver.getResolvedTarget();
	const selector = createCorrectedSelector(target, readerDocuments);
	const locator = location.getLocator();
	// A locator with a new selector keeps the source URL of the old one. For a CFI without range
	// paths the parent path gives the start and the end stays undefined.
	return new EpubContentLocation(
		selector ? new Locator(locator.getSourceUrl(), [selector]) : locator,
		readerDocuments,
		location.getReaderPublication(),
		{
			start: domPositionFromResolvedPath(target.hasRangePaths() ? target.rangeStartPath : target.parentPath),
			end: target.hasRangePaths() ? await fetchEnd(target.rangeEndPath, readerDocuments) : undefined,
			sideBiasBefore: target.getSideBias() === EpubCfiSideBias.BEFORE,
		},
	);
}

function getDocumentOfItemRef(
	readerDocuments: readonly IEpubReaderDocument[],
	itemRef: Element,
): IEpubReaderDocument {
	// Compared by identity: the itemref must be the very element that the spine item holds, not
	// one with an equal id.
	const readerDocument = readerDocuments.find(
		(candidate) => candidate.getSourceContentDocument().getOpfSpineItemElement() === itemRef,
	);
	if (!readerDocument) {
		throw new EpubFormatAdapterError(
			EpubFormatAdapterErrorType.INVALID_READER_DOCUMENT,
			"ReaderDocument not in ContentLocation",
		);
	}
	return readerDocument;
}

/** A range that ends in the package document takes in all of its last document. */
async function fetchEnd(
	path: EpubCfiResolvedPath | null,
	readerDocuments: readonly IEpubReaderDocument[],
): Promise<DomPosition> {
	const lastDocument = readerDocuments[readerDocuments.length - 1];
	// Without a path, or with a package path but no documents, this falls through to the start of
	// the document.
	return path?.isTargetingOpfDocument() && lastDocument
		? getDocumentEnd(await lastDocument.fetchDomDocument())
		: domPositionFromResolvedPath(path);
}

/** Whatever stands outside the content root becomes its nearest end. */
function domPositionFromResolvedPath(path: EpubCfiResolvedPath | null): DomPosition {
	if (!path || path.isTargetingOpfDocument()) {
		return documentStart;
	}
	const { container, offset } = path;
	const position = domPositionFromPoint(container, offset);
	if (position) {
		return position;
	}
	const document = path.getDocument();
	const contentRoot = document && contentRootOf(document);
	// Decides for a point directly in the root element. If the content root is child 1, offset 2
	// lies behind it and gives the document's end, while offset 1 stands just before it and gives
	// the start. Points elsewhere outside the content, as in the head, give the start too.
	const isBehindContent =
		contentRoot &&
		container === rootOf(document) &&
		container === parentOf(contentRoot) &&
		offset > childIndexOf(contentRoot);
	return isBehindContent ? getDocumentEnd(document) : documentStart;
}

/** A CFI that only led somewhere with repairs is handed back as it should be; null for a good one. */
function createCorrectedSelector(
	target: EpubCfiResolvedTarget,
	readerDocuments: readonly IEpubReaderDocument[],
): EpubCfiSelector | null {
	const needsCorrection =
		target.getResolverErrors().length > 0 ||
		target.getParserErrors().length > 0 ||
		target.isRepairedWithXmlIdAssertions();
	// The range is built only when a correction is due, so a good CFI leaves here with null and
	// its locator unchanged.
	const range = needsCorrection ? target.createDomRange() : null;
	const firstDocument = readerDocuments[0]?.getSourceContentDocument();
	const selector =
		range && firstDocument && createCfiSelector(firstDocument, (cfi) => cfi.appendTerminalDomRange(range));
	const { rangeEndPath } = target;
	// One selector is enough for a target within a single document. A range across documents needs
	// a second one, since its end is addressed through another spine item.
	if (!selector || !rangeEndPath || target.isOwnedBySingleDocument()) {
		return selector || null;
	}
	const lastDocument = readerDocuments[readerDocuments.length - 1]?.getSourceContentDocument();
	const endSelector =
		lastDocument &&
		createCfiSelector(lastDocument, (cfi) =>
			cfi.appendTerminalDomPosition(rangeEndPath.container, rangeEndPath.offset),
		);
	// If the end can't be expressed, the half-finished correction is dropped as a whole, and the
	// caller keeps the original locator instead of one that covers the start alone.
	return endSelector ? selector.createRangeSelectorTo(endSelector) : null;
}
