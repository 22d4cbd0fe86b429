/*
 * Makes a timeline either from the lengths of an earlier one or by counting the documents anew.
 * The options are turned into a string first, because that string decides whether stored lengths
 * still fit; if they don't, this is logged and the count runs after all. Counting takes one
 * document at a time and reports its progress. The finished timeline receives the string along
 * with the lengths, so that it can be serialized and recognized later.
 */
import { LumestraError } from "../../../core/errors/LumestraError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { ContentPositionTimelineUnit } from "../../../core/readingsystem/viewEnumerations.ts";
import { Base64 } from "../../../core/util/Base64.ts";
import type { IReaderDocument } from "../../../engine/contracts/publication.ts";
import type { TimelineProgressCallback } from "../../../engine/contracts/timelines.ts";
import { createLowPriorityScheduler } from "../../../engine/createLowPriorityScheduler.ts";
import { ReadingSystemUtils } from "../../../engine/ReadingSystemUtils.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { ContentPositionTimelineUtils } from "../../../engine/timelines/ContentPositionTimelineUtils.ts";
import { contentRootOf } from "../../documents/dom/domPositions.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import { EpubContentPositionTimeline } from "./EpubContentPositionTimeline.ts";
import type { EpubUnitCounter } from "./unitCounters.ts";
import { countUnits } from "./unitWalk.ts";

export interface EpubContentPositionTimelineOptions {
	/** Whether questions to the timeline wait while a reader view is busy. */
	fetchWithLowPriority?: boolean;
	/** What counts how much, by unit. */
	mappingOptions?: object;
	/** For progress events. */
	name?: string;
	/** What an earlier timeline with the same options answered. */
	serializedData?: string;
	unit?: ContentPositionTimelineUnit;
}

/** Counts every document, unless the options hold the counts of an earlier time. */
export async function buildEpubContentPositionTimeline(
	readerPublication: EpubReaderPublication,
	readerDocuments: readonly IReaderDocument[],
	counter: EpubUnitCounter,
	options?: EpubContentPositionTimelineOptions | null,
	onProgress?: TimelineProgressCallback,
): Promise<EpubContentPositionTimeline> {
	// The check returns its error instead of throwing it. It comes before any progress is sent, so
	// a refused list causes no events.
	const listError = ReadingSystemUtils.getReaderDocumentListErrorForTimelineCreation(
		readerDocuments,
		readerPublication,
	);
	if (listError) {
		throw listError;
	}
	const name = ContentPositionTimelineUtils.getOrGenerateTimelineName(options?.name);
	const sendProgress = (progress: number): void =>
		ContentPositionTimelineUtils.sendProgressEvent(readerPublication, name, onProgress, progress);
	// All are documents of this publication.
	const documents = [...readerDocuments] as EpubReaderDocument[];
	const optionsHash = hashOptions(options);
	let documentsLength = null;
	if (options?.serializedData) {
		documentsLength = readStoredLengths(options.serializedData, readerPublication, documents, optionsHash);
		if (documentsLength) {
			// Nothing is left to count, so this is the only progress event in this case.
			sendProgress(1);
		} else {
			Logger.logError(
				new EpubFormatAdapterError(
					EpubFormatAdapterErrorType.INVALID_SERIALIZED_TIMELINE_DATA,
					"Failed to deserialize timeline, creating new timeline",
				),
			);
		}
	}
	documentsLength ??= await countDocuments(readerPublication, documents, counter, sendProgress);
	return new EpubContentPositionTimeline({
		counter,
		documentsLength,
		isLowPriority: options?.fetchWithLowPriority === true,
		optionsHash,
		readerDocuments: documents,
		readerPublication,
	});
}

/** Null for lengths of another book, of other documents, or counted in another way. */
function readStoredLengths(
	serializedData: string,
	readerPublication: EpubReaderPublication,
	readerDocuments: readonly EpubReaderDocument[],
	optionsHash: string,
): number[] | null {
	const stored = ContentPositionTimelineUtils.deserialize(serializedData);
	// If nothing could be deserialized, the first comparison fails, and the others needn't check
	// for it. Spine indexes are compared position by position, so the same documents in another
	// order don't fit either.
	const isValid =
		stored?.signature === readerPublication.getSourcePublication().getHashSignature() &&
		stored.optionsHash === optionsHash &&
		stored.documentsLength.length === readerDocuments.length &&
		stored.indexesInSpine.length === readerDocuments.length &&
		readerDocuments.every((document, index) => document.getIndexInSpine() === stored.indexesInSpine[index]);
	return isValid ? stored.documentsLength : null;
}

/** One after the other, while no reader view is busy. A document that can't be read has the length 1. */
async function countDocuments(
	readerPublication: EpubReaderPublication,
	readerDocuments: readonly EpubReaderDocument[],
	counter: EpubUnitCounter,
	sendProgress: (progress: number) => void,
): Promise<number[]> {
	const engine = readerPublication.getReadingSystemEngine();
	const scheduler = createLowPriorityScheduler(engine);
	// Made with the engine, so that counting can give way to its reader views. The timeline's own
	// instance has no engine, because its callers are waiting.
	const work = new BackgroundWork(engine);
	const lengths: number[] = [];
	sendProgress(0);
	try {
		for (const readerDocument of readerDocuments) {
			try {
				const document = await scheduler.scheduleTask(() => readerDocument.fetchDomDocument());
				const contentRoot = contentRootOf(document);
				// A document without content takes 1 and not 0. With 0 it would share its start
				// with the next document, and a search by position couldn't tell the two apart.
				lengths.push(contentRoot ? await work.run(countUnits(contentRoot, counter)) : 1);
				// The share of documents that are done: after the second of four, 0.5.
				sendProgress(lengths.length / readerDocuments.length);
			} catch (error) {
				// An abort ends the whole build. Treated like an unreadable document, it would
				// give the remaining ones the length 1 and produce a timeline with wrong
				// positions.
				if (LumestraError.isLumestraAbortedError(error)) {
					throw error;
				}
				Logger.logError(error);
				// The timeline pairs lengths with documents by index, so a failed document needs
				// its entry too.
				lengths.push(1);
			}
		}
		return lengths;
	} finally {
		// Runs after an abort as well as after a complete count.
		scheduler.destroy();
	}
}

/** In the order in which the host wrote them. */
function hashOptions(options: EpubContentPositionTimelineOptions | null | undefined): string {
	if (!options) {
		return "";
	}
	// The name and the stored data don't change what is counted. Left in, the stored data would
	// also make the string differ from the one saved inside them. The remaining options all take
	// part, so changing the unit makes earlier lengths unfit.
	const { name: _name, serializedData: _serializedData, ...rest } = options;
	// A readable encoding, not a digest, so it grows with the options. The text becomes UTF-8
	// bytes first, which lets it hold any characters, and JSON leaves out options that are
	// undefined.
	return Base64.encode(new TextEncoder().encode(JSON.stringify(rest)));
}
