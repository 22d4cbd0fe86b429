/*
 * Lets a host address a publication by document number, turning positions into content locations
 * and locations back into positions or half-open ranges. The builder checks the list and the unit,
 * reports progress and then constructs the timeline, which holds the list and a map from document
 * to position. Incoming positions are floored and clamped, while incoming locations are first
 * brought to a form that names its reader documents. The location behind the last document is
 * looked up on first need, and its promise is shared by later requests.
 */
import { binarySearch } from "../../core/collections/binarySearch.ts";
import { ContentDocumentLayout } from "../../core/publication/enumerations.ts";
import { ContentPositionTimelineUnit } from "../../core/readingsystem/viewEnumerations.ts";
import { clamp } from "../../core/util/clamp.ts";
import type { AnyLocation, IContentLocation, IUnresolvedContentLocation } from "../contracts/content.ts";
import type { IReaderDocument, IReaderPublication, LocatorInput } from "../contracts/publication.ts";
import type {
	ContentPositionTimelineRange,
	IContentPositionTimeline,
	TimelineProgressCallback,
} from "../contracts/timelines.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import { ReadingSystemUtils } from "../ReadingSystemUtils.ts";
import { ContentPositionTimelineUtils } from "./ContentPositionTimelineUtils.ts";

/** Counts each reader document as one position; the position behind the last is that document's end. */
export class ReaderDocumentContentPositionTimeline implements IContentPositionTimeline {
	readonly #unit: ContentPositionTimelineUnit;
	readonly #readerDocuments: readonly IReaderDocument[];
	readonly #readerPublication: IReaderPublication;
	// A PDF has a document for each page: looking them up in the list would take pages squared.
	readonly #positions: ReadonlyMap<IReaderDocument, number>;
	#endLocation: Promise<IContentLocation> | null = null;

	/** Takes at least one document, all of one publication and in spine order. */
	constructor(
		unit: ContentPositionTimelineUnit,
		readerDocuments: readonly IReaderDocument[],
		readerPublication: IReaderPublication,
	) {
		this.#unit = unit;
		// A copy, so that a caller who changes the array later can't put the list out of step with
		// the map of positions.
		this.#readerDocuments = [...readerDocuments];
		this.#readerPublication = readerPublication;
		this.#positions = new Map(readerDocuments.map((readerDocument, position) => [readerDocument, position]));
	}

	async fetchContentLocation(position: number): Promise<IContentLocation> {
		// The upper limit is the length itself, not the last index: with 5 documents, position 5
		// or 80 reads past the list, finds nothing and so gives the end location.
		const readerDocument = this.#readerDocuments[toWhole(position, 0, this.getLength())];
		return readerDocument ? readerDocument.getContentLocation() : this.#fetchEndLocation();
	}

	/**
	 * The end is exclusive and defaults to one document. With 5 documents, start 1.7 and end 4
	 * become 1 and 4, so the range runs from document 1 to document 3. An end at or before the
	 * start is raised to it and gives just the location of that document; a start at the length
	 * gives the end location.
	 */
	async fetchContentLocationAsRange(start: number, end?: number | null): Promise<IContentLocation> {
		const length = this.getLength();
		const first = toWhole(start, 0, length);
		const behindLast = toWhole(end ?? first + 1, first, length);
		const firstDocument = this.#readerDocuments[first];
		if (!firstDocument) {
			return this.#fetchEndLocation();
		}
		if (behindLast === first) {
			return firstDocument.getContentLocation();
		}
		const lastDocument = this.#readerDocuments[behindLast - 1] ?? firstDocument;
		if (lastDocument === firstDocument) {
			return firstDocument.fetchContentLocationForEntireDocument();
		}
		// A range that reaches the end of the timeline can use the end location that is kept,
		// instead of asking the last document once more.
		const endLocation =
			behindLast === length ? this.#fetchEndLocation() : lastDocument.fetchContentLocationForEntireDocument();
		return firstDocument.getContentLocation().createRangeTo(await endLocation);
	}

	async fetchTimelinePosition(location: AnyLocation | LocatorInput): Promise<number> {
		return this.#getPosition(await this.#toContentLocation(location));
	}

	async fetchTimelineRange(location: AnyLocation | LocatorInput): Promise<ContentPositionTimelineRange> {
		const target = await this.#toContentLocation(location);
		const readerDocuments = target.getReaderDocuments();
		const lastIndexInSpine = readerDocuments[readerDocuments.length - 1]?.getIndexInSpine() ?? -1;
		// A location wholly before the timeline gets an empty range. Without this check
		// #getPosition would answer 0 for it, and the range would wrongly cover the first
		// document. A location without documents counts as -1 and ends up here too.
		if (lastIndexInSpine < this.#getIndexInSpine(0)) {
			return { start: 0, end: 0 };
		}
		let start = this.#getPosition(target);
		let last = start;
		// A range needs both of its ends looked up, and an unresolved location has to be resolved
		// before it can be collapsed. Other locations skip that work, as their first document is
		// enough.
		if (await target.isRange()) {
			const range = ReadingSystemUtils.isUnresolvedContentLocation(target) ? await target.resolve() : target;
			start = this.#getPosition(range.collapseToStart());
			last = this.#getPosition(range.collapseToEnd());
		}
		// Turns the last position into an exclusive end: a range from position 2 to 4 gives 2 and
		// 5. Behind the timeline both values are the length, because the clamp takes back the
		// added 1.
		return { start, end: clamp(last + 1, start, this.getLength()) };
	}

	getLength(): number {
		return this.#readerDocuments.length;
	}

	getReaderDocuments(): IReaderDocument[] {
		return [...this.#readerDocuments];
	}

	getUnit(): ContentPositionTimelineUnit {
		return this.#unit;
	}

	intersectsContentLocation(location: IContentLocation | IUnresolvedContentLocation): boolean {
		return location.getReaderDocuments().some((readerDocument) => this.#positions.has(readerDocument));
	}

	/** Nothing here is costly to find out again. */
	toSerializedData(): string {
		return "";
	}

	async #toContentLocation(
		location: AnyLocation | LocatorInput,
	): Promise<IContentLocation | IUnresolvedContentLocation> {
		if (
			ReadingSystemUtils.isContentLocation(location) ||
			ReadingSystemUtils.isUnresolvedContentLocation(location)
		) {
			return location;
		}
		// Unresolved is enough here, since the position depends only on the documents the location
		// names.
		return this.#readerPublication.fetchUnresolvedContentLocation(location);
	}

	/** For a document outside the timeline, the position of the first one behind it. */
	#getPosition(location: IContentLocation | IUnresolvedContentLocation): number {
		const [readerDocument] = location.getReaderDocuments();
		if (!readerDocument) {
			return 0;
		}
		const indexInSpine = readerDocument.getIndexInSpine();
		// The map answers for the timeline's own documents. The search is for the others and
		// relies on spine order: if positions 0, 1 and 2 have the spine indexes 2, 5 and 9, a
		// document with index 6 gets position 2, and one with index 12 gets 3, the length.
		return (
			this.#positions.get(readerDocument) ??
			binarySearch(this.getLength(), (position) => indexInSpine - this.#getIndexInSpine(position), "after")
		);
	}

	#getIndexInSpine(position: number): number {
		return this.#readerDocuments[position]?.getIndexInSpine() ?? -1;
	}

	/** Kept once found; after a failure the next request asks again. */
	#fetchEndLocation(): Promise<IContentLocation> {
		// The promise is stored rather than its result, so requests made while the first is still
		// running share one lookup. The error is thrown again so that those waiting see the
		// failure.
		this.#endLocation ??= this.#findEndLocation().catch((error) => {
			this.#endLocation = null;
			throw error;
		});
		return this.#endLocation;
	}

	async #findEndLocation(): Promise<IContentLocation> {
		const lastDocument = this.#readerDocuments[this.getLength() - 1];
		if (!lastDocument) {
			throw new EngineError(EngineErrorType.READER_DOCUMENTS_EMPTY);
		}
		return (await lastDocument.fetchContentLocationForEntireDocument()).collapseToEnd();
	}
}

/** Sliders of host apps give fractions, which lead to no document. */
function toWhole(position: number, low: number, high: number): number {
	// Rounds down before limiting: 2.9 stays in document 2, and -0.5 becomes -1 and then 0.
	return clamp(Math.floor(position), low, high);
}

export class ReaderDocumentContentPositionTimelineBuilder {
	/** Counts documents, or pages where every document is one page. */
	static async createTimeline(
		unit: ContentPositionTimelineUnit,
		readerDocuments: readonly IReaderDocument[],
		readerPublication: IReaderPublication,
		name?: string | null,
		onProgress?: TimelineProgressCallback | null,
	): Promise<ReaderDocumentContentPositionTimeline> {
		// Runs before the name is generated and before any progress is sent, so a list that is
		// turned down uses up no number and reports nothing.
		const listError = ReadingSystemUtils.getReaderDocumentListErrorForTimelineCreation(
			readerDocuments,
			readerPublication,
		);
		if (listError) {
			throw listError;
		}
		const timelineName = ContentPositionTimelineUtils.getOrGenerateTimelineName(name);
		ContentPositionTimelineUtils.sendProgressEvent(readerPublication, timelineName, onProgress, 0);
		if (unit === ContentPositionTimelineUnit.PAGES && !readerDocuments.every(isPrePaginated)) {
			throw new EngineError(
				EngineErrorType.INCOMPATIBLE_CONTENT_POSITION_TIMELINE_UNIT,
				"Cannot use unit PAGES, some ReaderDocuments are not pre-paginated.",
			);
		}
		// Sent only once the unit has been accepted. No document is measured here, so there are no
		// steps between 0 and 1.
		ContentPositionTimelineUtils.sendProgressEvent(readerPublication, timelineName, onProgress, 1);
		return new ReaderDocumentContentPositionTimeline(unit, readerDocuments, readerPublication);
	}
}

function isPrePaginated(readerDocument: IReaderDocument): boolean {
	return readerDocument.getSourceContentDocument().getLayout() === ContentDocumentLayout.PRE_PAGINATED;
}
