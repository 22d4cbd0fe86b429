/*
 * Estimates a speech timeline for a list of reader documents before anything is spoken. A
 * low-priority task per document reads the block tree and text layout, cuts them into spoken texts
 * and appends a segment for each to one shared list. The timeline takes that list as it is, so the
 * tasks have to append in document order. Errors are kept aside while the other documents are
 * read, and decide the outcome only at the end.
 */
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import type { TimelineProgressCallback } from "../../contracts/timelines.ts";
import { createLowPriorityScheduler } from "../../createLowPriorityScheduler.ts";
import { EngineError } from "../../EngineError.ts";
import { ReadingSystemUtils } from "../../ReadingSystemUtils.ts";
import { BackgroundWork } from "../../support/BackgroundWork.ts";
import { SyncMediaTimelineUtils } from "../../timelines/SyncMediaTimelineUtils.ts";
import { msPerCharacter } from "./speechTiming.ts";
import { readSpokenTexts } from "./spokenText.ts";
import { TtsSyncMediaSegment } from "./TtsSyncMediaSegment.ts";
import { type ITtsSyncMediaTimelineOptions, TtsSyncMediaTimeline } from "./TtsSyncMediaTimeline.ts";

export class TtsSyncMediaTimelineBuilder {
	/** Reads one document after the other, while no view is busy. A document that can't be read stays silent. */
	static async createTimeline(
		readerDocuments: readonly IReaderDocument[],
		options?: ITtsSyncMediaTimelineOptions | null,
		onProgress?: TimelineProgressCallback | null,
	): Promise<TtsSyncMediaTimeline> {
		const readerPublication = readerDocuments[0]?.getReaderPublication();
		const listError = ReadingSystemUtils.getReaderDocumentListErrorForTimelineCreation(
			readerDocuments,
			readerPublication,
		);
		if (listError || !readerPublication) {
			throw listError;
		}
		const name = SyncMediaTimelineUtils.getOrGenerateTimelineName(options?.name);
		const sendProgress = (progress: number) =>
			SyncMediaTimelineUtils.sendProgressEvent(readerPublication, name, onProgress, progress);
		const imageAltTextPrefix = options?.contentTransformationOptions?.imageAltTextPrefix ?? "";
		const segments: TtsSyncMediaSegment[] = [];
		// Only the first error is kept for the caller; every one is logged.
		let failure: unknown = null;
		sendProgress(0);
		const engine = readerPublication.getReadingSystemEngine();
		const scheduler = createLowPriorityScheduler(engine);
		const work = new BackgroundWork(engine);
		try {
			const readDocument = async (readerDocument: IReaderDocument, index: number) => {
				try {
					await appendSegments(readerDocument, imageAltTextPrefix, segments, work);
					// Counts places in the list: after the third of four documents this is 0.75. A
					// document that fails sends nothing.
					sendProgress((index + 1) / readerDocuments.length);
				} catch (error) {
					failure ??= error;
					logFailure(error);
				}
			};
			await Promise.all(
				readerDocuments.map((readerDocument, index) =>
					scheduler.scheduleTask(() => readDocument(readerDocument, index)),
				),
			);
		} finally {
			scheduler.destroy();
		}
		// Asked before the kept error is looked at, so that closing the publication is reported as
		// an abort and not as the reading error it may have caused.
		if (readerPublication.isDestroyed()) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
		// One readable document is enough for a timeline. Without any error an empty one is fine
		// too, for documents with nothing to say.
		if (segments.length === 0 && failure) {
			throw failure;
		}
		return new TtsSyncMediaTimeline(readerPublication, segments, options ?? {});
	}
}

async function appendSegments(
	readerDocument: IReaderDocument,
	imageAltTextPrefix: string,
	segments: TtsSyncMediaSegment[],
	work: BackgroundWork,
): Promise<void> {
	// As when searching, missing documents take no time.
	await work.rest();
	const tree = await readerDocument.fetchContentBlockTree();
	const layout = await tree.fetchTextLayout();
	const indexInSpine = readerDocument.getIndexInSpine();
	for (const ref of readSpokenTexts(tree, layout, imageAltTextPrefix)) {
		// 100 characters take 8253 ms, at about 82.53 ms each. Fractions are dropped.
		const durationMs = Math.trunc(msPerCharacter * ref.text.value.length);
		segments.push(new TtsSyncMediaSegment(ref, durationMs, indexInSpine));
		// The generator finds the next text only when asked, so a long document is worked off in
		// small portions.
		await work.rest();
	}
}
