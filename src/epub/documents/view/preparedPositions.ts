import type { IContentLocation } from "../../../engine/contracts/content.ts";
import type { DomPosition, IEpubLocatorContext } from "../../contracts.ts";
import { mapDomPositionForward } from "../dom/positionMapping.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";

/** Where a location lies in a document as it is shown. */
export interface PreparedPositions {
	readonly start: DomPosition;
	/** Null for a point. */
	readonly end: DomPosition | null;
}

/** Of the part of the location that lies in the document; null for locations of other formats. */
export function getPreparedPositions(
	location: IContentLocation,
	processedDocument: IProcessedDocument,
	locatorContext: IEpubLocatorContext,
): PreparedPositions | null {
	if (!locatorContext.isEpubContentLocation(location)) {
		return null;
	}
	const { start, end } = locatorContext.getPositionsInReaderDocument(
		location,
		processedDocument.getReaderDocument(),
		processedDocument.getSourceDocument(),
	);
	const records = processedDocument.getDomMutationRecords();
	return {
		start: mapDomPositionForward(start, records),
		end: end ? mapDomPositionForward(end, records) : null,
	};
}
