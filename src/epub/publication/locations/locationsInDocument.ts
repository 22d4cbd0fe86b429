/*
 * Cuts a location down to the part within one of its documents and turns that part into a DOM
 * range. Positions are paths below the content root, so they become nodes only when the range is
 * made, in the source document that the caller gives.
 */
import type { IReaderDocument } from "../../../engine/contracts/publication.ts";
import type { EpubContentLocationPositions, IEpubContentLocation } from "../../contracts.ts";
import {
	contentRootOf,
	documentStart,
	getDocumentEnd,
	resolveDomPosition,
} from "../../documents/dom/domPositions.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";

/** The positions of that part of a location that lies in one of its documents. */
export function getPositionsInReaderDocument(
	location: IEpubContentLocation,
	readerDocument: IReaderDocument,
	sourceDocument: Document,
): EpubContentLocationPositions {
	const readerDocuments = location.getReaderDocuments();
	if (!readerDocuments.includes(readerDocument)) {
		throw new EpubFormatAdapterError(
			EpubFormatAdapterErrorType.INVALID_READER_DOCUMENT,
			"ReaderDocument not in ContentLocation",
		);
	}
	const { start, end, sideBiasBefore } = location.getPositions();
	const isFirst = readerDocument === readerDocuments[0];
	const isLast = readerDocument === readerDocuments[readerDocuments.length - 1];
	// A range over the documents A, B and C gives A from the range's start to the document's end,
	// B whole, and C from the document's start to the range's end. For a point the end stays
	// undefined.
	return {
		start: isFirst ? start : documentStart,
		end: end && (isLast ? end : getDocumentEnd(sourceDocument)),
		sideBiasBefore,
	};
}

/** A point gives a collapsed range. Null when the document is empty. */
export function createDomRangeForReaderDocument(
	location: IEpubContentLocation,
	readerDocument: IReaderDocument,
	sourceDocument: Document,
): Range | null {
	const { start, end } = getPositionsInReaderDocument(location, readerDocument, sourceDocument);
	const contentRoot = contentRootOf(sourceDocument);
	return contentRoot && createDomRange(contentRoot, start, end);
}

export function createDomRange(
	contentRoot: Element,
	start: EpubContentLocationPositions["start"],
	end: EpubContentLocationPositions["end"] | null,
): Range {
	const range = new Range();
	const startPoint = resolveDomPosition(start, contentRoot);
	range.setStart(startPoint.node, startPoint.offset);
	// Puts the end on the start, which is all that a point needs.
	range.collapse(true);
	if (end) {
		const endPoint = resolveDomPosition(end, contentRoot);
		// Set after the start: the DOM moves the start along when the new end comes before it.
		range.setEnd(endPoint.node, endPoint.offset);
	}
	return range;
}
