/*
 * Translates between numbers and places in the text of a publication's documents. The documents
 * lie end to end, and the sums of their lengths tell in which one a number falls; a walk through
 * its DOM then finds the unit. The other way round, the units before a place are counted and added
 * to the start of its document. Questions that need a DOM go through one scheduling step, which
 * may let busy reader views go first.
 */
import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { ContentPositionTimelineUnit } from "../../../core/readingsystem/viewEnumerations.ts";
import { clamp } from "../../../core/util/clamp.ts";
import type {
	AnyLocation,
	IContentLocation,
	IUnresolvedContentLocation,
} from "../../../engine/contracts/content.ts";
import type { IReaderDocument, LocatorInput } from "../../../engine/contracts/publication.ts";
import type {
	ContentPositionTimelineRange,
	IContentPositionTimeline,
} from "../../../engine/contracts/timelines.ts";
import { createLowPriorityScheduler } from "../../../engine/createLowPriorityScheduler.ts";
import { EngineError, EngineErrorType } from "../../../engine/EngineError.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { ContentPositionTimelineUtils } from "../../../engine/timelines/ContentPositionTimelineUtils.ts";
import { toContentLocation } from "../../../engine/toContentLocation.ts";
import {
	contentRootOf,
	documentStart,
	domPositionFromPoint,
	resolveDomPosition,
} from "../../documents/dom/domPositions.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import type { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import { getPositionsInReaderDocument } from "../locations/locationsInDocument.ts";
import type { EpubUnitCounter } from "./unitCounters.ts";
import { countUnitsBefore, findUnit, type UnitEdge } from "./unitWalk.ts";

export interface EpubContentPositionTimelineParts {
	readonly counter: EpubUnitCounter;
	readonly readerPublication: EpubReaderPublication;
	/** In spine order, at least one. */
	readonly readerDocuments: readonly EpubReaderDocument[];
	/** Of each document in units, at least 1. */
	readonly documentsLength: readonly number[];
	readonly optionsHash: string;
	/** Whether questions wait while a reader view is busy. */
	readonly isLowPriority: boolean;
}

/** Somebody waits for a place, so looking for it gives way to nothing. */
const work = new BackgroundWork();

/** Numbers the characters or words of an EPUB's documents. */
export class EpubContentPositionTimeline implements IContentPositionTimeline {
	readonly #parts: EpubContentPositionTimelineParts;
	/**
	 * Documents are looked up by identity, so a location belongs to the timeline only through the
	 * same reader document objects.
	 */
	readonly #indexes: ReadonlyMap<IReaderDocument, number>;
	/** The position at which each document begins, and the length of the timeline. */
	readonly #starts = [0];

	constructor(parts: EpubContentPositionTimelineParts) {
		this.#parts = parts;
		this.#indexes = new Map(parts.readerDocuments.map((readerDocument, index) => [readerDocument, index]));
		let start = 0;
		// Lengths of 100, 50 and 200 give the starts 0, 100, 150 and 350, one more than there are
		// documents.
		for (const length of parts.documentsLength) {
			start += length;
			this.#starts.push(start);
		}
	}

	/** Positions outside the timeline count as its start and end. */
	fetchContentLocation(position: number): Promise<EpubContentLocation> {
		return this.#schedule(() => this.#fetchLocation(position));
	}

	/** Without an end, one unit. */
	fetchContentLocationAsRange(start: number, end?: number): Promise<EpubContentLocation> {
		return this.#schedule(async () => {
			const length = this.getLength();
			// In a timeline of 350 units, a start of 349 without an end covers 349 to 350. A start
			// of 400 becomes 350 with nothing behind it, and an end before the start is raised to
			// the start; both give a collapsed location.
			const first = clamp(start, 0, length);
			const behindLast = clamp(end ?? first + 1, first, length);
			if (behindLast === first) {
				return this.#fetchLocation(first);
			}
			// The end is exclusive: 10 to 12 runs from the start of unit 10 to the end of unit 11.
			const [startLocation, endLocation] = await Promise.all([
				this.#findUnit(first, "start"),
				this.#findUnit(behindLast - 1, "end"),
			]);
			// Fractions can put the end first: 10.2 to 10.5 asks for the start of unit 10 and the
			// end of unit 9. The start alone is the answer then.
			return startLocation.isBefore(endLocation) ? startLocation.createRangeTo(endLocation) : startLocation;
		});
	}

	fetchTimelinePosition(value: AnyLocation | LocatorInput): Promise<number> {
		return this.#schedule(async () => this.#getPosition(await this.#toLocation(value), "start"));
	}

	fetchTimelineRange(value: AnyLocation | LocatorInput): Promise<ContentPositionTimelineRange> {
		return this.#schedule(async () => {
			const location = await this.#toLocation(value);
			const [start, end] = await Promise.all([
				this.#getPosition(location, "start"),
				this.#getPosition(location, "end"),
			]);
			return { start, end };
		});
	}

	getLength(): number {
		return this.#getStart(this.#parts.readerDocuments.length);
	}

	getReaderDocuments(): EpubReaderDocument[] {
		return [...this.#parts.readerDocuments];
	}

	getUnit(): ContentPositionTimelineUnit {
		return this.#parts.counter.getUnit();
	}

	intersectsContentLocation(location: IContentLocation | IUnresolvedContentLocation): boolean {
		return location.getReaderDocuments().some((readerDocument) => this.#indexes.has(readerDocument));
	}

	/**
	 * Stores with the lengths what they depend on: the book, the places in the spine and the
	 * options. readStoredLengths compares these before it takes the lengths over, so the two have
	 * to change together.
	 */
	toSerializedData(): string {
		const { documentsLength, optionsHash, readerDocuments, readerPublication } = this.#parts;
		return ContentPositionTimelineUtils.serialize({
			signature: readerPublication.getSourcePublication().getHashSignature(),
			documentsLength: [...documentsLength],
			indexesInSpine: readerDocuments.map((readerDocument) => readerDocument.getIndexInSpine()),
			optionsHash,
		});
	}

	async #schedule<Result>(task: () => Promise<Result>): Promise<Result> {
		const { isLowPriority, readerPublication } = this.#parts;
		if (!isLowPriority) {
			return task();
		}
		const scheduler = createLowPriorityScheduler(readerPublication.getReadingSystemEngine());
		try {
			// The await matters: without it the scheduler would be destroyed before the task has
			// run.
			return await scheduler.scheduleTask(task);
		} catch (error) {
			logFailure(error);
			throw error;
		} finally {
			scheduler.destroy();
		}
	}

	async #fetchLocation(position: number): Promise<EpubContentLocation> {
		// No unit begins at the length itself, so from there on the answer is the end of the last
		// document. With 350 units, 350 and 900 both lead there, while -3 leads to the start of
		// unit 0.
		const lastDocument = this.#parts.readerDocuments[this.#parts.readerDocuments.length - 1];
		return lastDocument && position >= this.getLength()
			? (await lastDocument.fetchContentLocationForEntireDocument()).collapseToEnd()
			: this.#findUnit(Math.max(position, 0), "start");
	}

	async #findUnit(position: number, edge: UnitEdge): Promise<EpubContentLocation> {
		const { counter, readerDocuments, readerPublication } = this.#parts;
		// Sliders of host apps give fractions, which lead into the middle of a word.
		const unit = Math.floor(position);
		// Looks for the last document that doesn't begin after the unit. With the starts 0, 100
		// and 150, unit 120 falls in the document at index 1 and is unit 20 within it.
		const index = binarySearch(readerDocuments.length, (i) => unit - this.#getStart(i), "before");
		const readerDocument = readerDocuments[index];
		if (!readerDocument) {
			throw new EngineError(EngineErrorType.READER_DOCUMENTS_EMPTY);
		}
		const sourceDocument = await readerDocument.fetchDomDocument();
		const contentRoot = contentRootOf(sourceDocument);
		const search = contentRoot && findUnit(contentRoot, counter, unit - this.#getStart(index), edge);
		const point = search && (await work.run(search));
		// A document without a content root, or a walk that finds no point, gives the start of the
		// document instead of a failure.
		return readerPublication
			.getLocatorContext()
			.createContentLocation(
				(point && domPositionFromPoint(point.node, point.offset)) ?? documentStart,
				null,
				{ getReaderDocument: () => readerDocument, getSourceDocument: () => sourceDocument },
			);
	}

	async #toLocation(value: AnyLocation | LocatorInput): Promise<EpubContentLocation> {
		const { readerPublication } = this.#parts;
		const location = await toContentLocation(value, readerPublication);
		// What follows reads DOM positions, so a location of another kind is refused before any
		// document is fetched.
		if (!readerPublication.getLocatorContext().isEpubContentLocation(location)) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INCOMPATIBLE_LOCATION,
				"Incompatible ContentLocation instance.",
			);
		}
		return location;
	}

	/** In a document outside the timeline, the start of the next one in it. */
	async #getPosition(location: EpubContentLocation, edge: UnitEdge): Promise<number> {
		const { counter, documentsLength, readerDocuments } = this.#parts;
		const documents = location.getReaderDocuments();
		// A range may span several documents: its end is looked for in the last one, its start in
		// the first.
		const readerDocument = (edge === "end" && documents[documents.length - 1]) || documents[0];
		const index = this.#indexes.get(readerDocument);
		if (index === undefined) {
			const getOrder = (i: number) =>
				readerDocument.getIndexInSpine() - (readerDocuments[i]?.getIndexInSpine() ?? 0);
			// With documents 2 and 5 of the spine in the timeline, a location in document 3 gets
			// the start of document 5. An index behind the last document gives the length of the
			// timeline.
			return this.#getStart(binarySearch(readerDocuments.length, getOrder, "after"));
		}
		const sourceDocument = await readerDocument.fetchDomDocument();
		const { start, end } = getPositionsInReaderDocument(location, readerDocument, sourceDocument);
		const contentRoot = contentRootOf(sourceDocument);
		if (!contentRoot) {
			return this.#getStart(index);
		}
		// A location without an end is a single point, so both edges are resolved from its start.
		const point = resolveDomPosition((edge === "end" && end) || start, contentRoot);
		const units = await work.run(countUnitsBefore(contentRoot, counter, point, edge));
		// The stored length may be smaller than today's count, as a document that couldn't be read
		// has the length 1. Without the limit the position would run past the start of the next
		// document: at start 100 and length 50, a count of 60 gives 150.
		return this.#getStart(index) + Math.min(units, documentsLength[index] ?? 0);
	}

	#getStart(index: number): number {
		return this.#starts[index] ?? 0;
	}
}
