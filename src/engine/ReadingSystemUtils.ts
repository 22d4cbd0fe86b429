/*
 * Averages the proportions of documents, checks a list of documents before a timeline is made from
 * it, tells two kinds of location apart and decides on touch events. The class keeps no state.
 * Locations are recognised by the methods they carry and not by their class, so any object with
 * the right methods passes, and none counts as both kinds.
 */
import { logFailureAsWarning } from "../core/logging/logFailure.ts";
import { BrowserDetector } from "../core/platform/BrowserDetector.ts";
import type { IContentLocation, IUnresolvedContentLocation } from "./contracts/content.ts";
import type { IReaderDocument, IReaderPublication, ViewportDimensions } from "./contracts/publication.ts";
import { EngineError, EngineErrorType } from "./EngineError.ts";
import type { ReadingSystemEngine } from "./ReadingSystemEngine.ts";
import { getSpineOrderError } from "./spineOrder.ts";

/** What all locations offer; only unresolved ones also have `resolve`. */
const locationOperations = ["getLocator", "getReaderDocuments", "fetchNavigationItemReferences"];

export class ReadingSystemUtils {
	/** Width by height, on average. Null when no document has a viewport of its own. */
	static async fetchAverageAspectRatioFromReaderDocuments(
		readerDocuments: readonly IReaderDocument[],
	): Promise<number | null> {
		const viewports = await Promise.all(readerDocuments.map(fetchViewport));
		// A missing viewport becomes an empty array, which flatMap drops, so it doesn't weigh on
		// the average: 600 by 800, null and 1600 by 800 give 0.75 and 2, thus 1.375.
		const ratios = viewports.flatMap((viewport) => (viewport ? viewport.width / viewport.height : []));
		return ratios.length > 0 ? ratios.reduce((sum, ratio) => sum + ratio) / ratios.length : null;
	}

	/** Answers the error rather than throwing it. */
	static getReaderDocumentListErrorForTimelineCreation(
		readerDocuments: readonly IReaderDocument[],
		readerPublication: IReaderPublication | undefined,
	): EngineError | null {
		// An empty list needs its own check, since some() below finds no foreign document in it.
		if (readerDocuments.length === 0) {
			return new EngineError(
				EngineErrorType.READER_DOCUMENTS_EMPTY,
				"Cannot create a timeline from an empty readerDocuments list.",
			);
		}
		if (
			readerDocuments.some((readerDocument) => readerDocument.getReaderPublication() !== readerPublication)
		) {
			return new EngineError(
				EngineErrorType.INVALID_READER_DOCUMENT_LIST,
				"ReaderDocument belongs to another ReaderPublication.",
			);
		}
		return getSpineOrderError(readerDocuments);
	}

	static isContentLocation(value: unknown): value is IContentLocation {
		return isLocation(value) && !hasOperation(value, "resolve");
	}

	static isUnresolvedContentLocation(value: unknown): value is IUnresolvedContentLocation {
		return isLocation(value) && hasOperation(value, "resolve");
	}

	/** Whether views take touch events instead of pointer events. An iPad may call itself a Mac. */
	static isTouchEventsForced(engine: Pick<ReadingSystemEngine, "getOptions">): boolean {
		return engine.getOptions().platformWorkaroundOptions.useTouchEventsOnIos && BrowserDetector.isIosDevice();
	}
}

async function fetchViewport(readerDocument: IReaderDocument): Promise<ViewportDimensions | null> {
	try {
		return await readerDocument.fetchViewportDimensions();
	} catch (error) {
		// A rejection here would fail the Promise.all over the whole list. Instead, the document
		// counts as one without a viewport.
		logFailureAsWarning(error);
		return null;
	}
}

function isLocation(value: unknown): value is object {
	return locationOperations.every((operation) => hasOperation(value, operation));
}

function hasOperation(value: unknown, name: string): boolean {
	// For null and undefined the optional access gives undefined, so the type guards answer false
	// instead of throwing.
	return typeof (value as Record<string, unknown> | null | undefined)?.[name] === "function";
}
