/*
 * Finds out which spine documents a locator's CFI points to, without going into those documents.
 * The resolver is run over the package document, and the itemref elements it reaches are looked up
 * in the spine. The resolver and its next indirection are then handed to the new location together
 * with the documents found. A CFI that can't be matched to the spine ends in an error that quotes
 * it.
 */
import type { EpubCfiResolvedPath } from "../../containers/epubcfi/EpubCfiResolvedPath.ts";
import type { EpubCfiResolvedTarget } from "../../containers/epubcfi/EpubCfiResolvedTarget.ts";
import { EpubCfiResolver } from "../../containers/epubcfi/EpubCfiResolver.ts";
import { EpubCfiSelector } from "../../containers/epubcfi/EpubCfiSelector.ts";
import type { Locator } from "../../core/locators/Locator.ts";
import type { IEpubReaderDocument } from "../contracts.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../documents/EpubFormatAdapterError.ts";
import type { EpubReaderPublication } from "./EpubReaderPublication.ts";
import { EpubCfiUnresolvedContentLocation } from "./locations/EpubCfiUnresolvedContentLocation.ts";

/** Follows the CFI of a locator through the package document. Fails when it leads into no document of the spine. */
export function createUnresolvedContentLocation(
	locator: Locator,
	readerPublication: EpubReaderPublication,
): EpubCfiUnresolvedContentLocation {
	const selectors = locator.getSelectors();
	// The first CFI selector counts; further ones are ignored.
	const selector = selectors.find((candidate) => candidate instanceof EpubCfiSelector);
	if (!selector) {
		const type = EpubFormatAdapterErrorType.UNSUPPORTED_EPUB_SELECTOR;
		throw new EpubFormatAdapterError(type, JSON.stringify(selectors));
	}
	const publication = readerPublication.getSourcePublication();
	const resolver = new EpubCfiResolver(selector.getRootNode());
	const opfUrl = publication.getOpfDocumentUrl().href;
	// Has to run before the resolved target is read below, as this step is what follows the CFI
	// through the package document.
	const nextIndirection = resolver.continueResolving(publication.getOpfDocument(), opfUrl);
	const readerDocuments = findReaderDocumentsOfTarget(
		resolver.getResolvedTarget(),
		readerPublication.getSpine(),
		selector.getValue(),
	);
	// The same resolver goes along, with the place where it stopped, so its state belongs to the
	// location from here on.
	const cfi = { resolver, nextIndirection };
	return new EpubCfiUnresolvedContentLocation(locator, readerDocuments, readerPublication, cfi);
}

/** The documents that a CFI spans, once it was followed through the package document. */
function findReaderDocumentsOfTarget(
	target: EpubCfiResolvedTarget,
	spine: readonly IEpubReaderDocument[],
	cfi: string,
): IEpubReaderDocument[] {
	const { parentPath, rangeStartPath, rangeEndPath } = target;
	// Both range paths are set when start and end already part in the package document. Otherwise
	// the parent path names the one document.
	if (rangeStartPath && rangeEndPath) {
		return findRange(rangeStartPath, rangeEndPath, spine, cfi);
	}
	if (!parentPath) {
		throw documentNotFound("Target document not found: ", cfi);
	}
	const itemRef = getItemRef(parentPath);
	if (!itemRef) {
		throw documentNotFound("Target documents not found: ", cfi);
	}
	// An itemref that no spine document has gives -1, and reading that place yields undefined,
	// which leads to the error below.
	const readerDocument = spine[findIndex(spine, itemRef)];
	if (!readerDocument) {
		throw documentNotFound("Target document not present in runtime spine: ", cfi);
	}
	return [readerDocument];
}

/** Start and end name different items of the spine. */
function findRange(
	startPath: EpubCfiResolvedPath,
	endPath: EpubCfiResolvedPath,
	spine: readonly IEpubReaderDocument[],
	cfi: string,
): IEpubReaderDocument[] {
	const startItemRef = getItemRef(startPath);
	const endItemRef = getItemRef(endPath);
	if (!startItemRef || !endItemRef) {
		throw documentNotFound("Target documents not found: ", cfi);
	}
	const start = findIndex(spine, startItemRef);
	const endItem = findIndex(spine, endItemRef);
	// An end that doesn't lead into its document lies before it.
	const end = endPath.indirectionsResolved ? endItem - 1 : endItem;
	// With start 2 and endItem 4, an end that stops at its itemref gives documents 2 and 3, any
	// other end 2 to 4. If start and endItem are both 3, the former leaves end at 2 and the range
	// is refused as empty. Testing endItem itself catches an end item that isn't in the spine.
	if (start < 0 || endItem < 0 || start > end) {
		throw new EpubFormatAdapterError(
			EpubFormatAdapterErrorType.EPUBCFI_TARGET_INVALID_RANGE,
			`Invalid range in epubcfi: ${cfi}`,
		);
	}
	return spine.slice(start, end + 1);
}

/**
 * Null both for a path without a target element and for one that ends at some other element;
 * callers turn either into an error.
 */
function getItemRef(path: EpubCfiResolvedPath): Element | null {
	const element = path.getTargetElement();
	return element?.localName === "itemref" ? element : null;
}

function findIndex(spine: readonly IEpubReaderDocument[], itemRef: Element): number {
	// Compares the elements themselves, not their ids, so the CFI has to be resolved in the same
	// parsed package document that the spine items were taken from.
	return spine.findIndex(
		(readerDocument) => readerDocument.getSourceContentDocument().getOpfSpineItemElement() === itemRef,
	);
}

/**
 * Returns the error rather than throwing it, so that the throw stands at the caller and the
 * compiler knows the checked value isn't null after it.
 */
function documentNotFound(message: string, cfi: string): EpubFormatAdapterError {
	const type = EpubFormatAdapterErrorType.EPUBCFI_TARGET_DOCUMENT_NOT_FOUND;
	return new EpubFormatAdapterError(type, message + cfi);
}
