/*
 * Builds the narration timeline for a list of documents. The overlays they name are fetched first,
 * which takes the progress from 0 to 0.5; then the segments are collected from one overlay after
 * another and the metadata of the audio files is fetched, which takes it to 1. Both halves fill
 * one list of media objects, overlays before audio files, and segments refer to that list by
 * index, so this order must hold. An overlay that can't be read costs its own segments, not the
 * whole timeline.
 */
import type { EpubPublication } from "../../../containers/epub/EpubPublication.ts";
import { isTransferFailure } from "../../../containers/epub/isTransferFailure.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { OptionsPatch } from "../../../core/options/mergeOptions.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { TimelineProgressCallback } from "../../../engine/contracts/timelines.ts";
import { createLowPriorityScheduler } from "../../../engine/createLowPriorityScheduler.ts";
import type { ReadingSystemAsyncTaskScheduler } from "../../../engine/ReadingSystemAsyncTaskScheduler.ts";
import type { ISyncMediaAudioRendererOptions } from "../../../engine/syncmedia/audio/SyncMediaAudioRenderer.ts";
import { SyncMediaTimelineUtils } from "../../../engine/timelines/SyncMediaTimelineUtils.ts";
import { EpubFormatAdapterError } from "../../documents/EpubFormatAdapterError.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import { EpubMediaOverlaySyncMediaTimeline } from "./EpubMediaOverlaySyncMediaTimeline.ts";
import { MediaOverlayAudioFiles } from "./MediaOverlayAudioFiles.ts";
import { MediaOverlaySegmentCollector, type MediaOverlaySource } from "./MediaOverlaySegmentCollector.ts";
import { EpubMediaOverlayMediaObject, type EpubMediaOverlaySegment } from "./records.ts";

export interface MediaOverlayTimelineOptions {
	/** Names the timeline in the events that tell of its progress. */
	name?: string | undefined;
	/**
	 * Handed on to the timeline as given.
	 */
	defaultAudioRendererOptions?: OptionsPatch<ISyncMediaAudioRendererOptions> | null | undefined;
}

/** The list must have been checked. Waits while a reader view is busy with what the user sees. */
export async function buildMediaOverlayTimeline(
	readerDocuments: readonly EpubReaderDocument[],
	readerPublication: EpubReaderPublication,
	options: MediaOverlayTimelineOptions,
	onProgress: TimelineProgressCallback | undefined,
): Promise<EpubMediaOverlaySyncMediaTimeline> {
	const name = SyncMediaTimelineUtils.getOrGenerateTimelineName(options.name);
	const report = (progress: number) =>
		SyncMediaTimelineUtils.sendProgressEvent(readerPublication, name, onProgress, progress);
	report(0);
	const scheduler = createLowPriorityScheduler(readerPublication.getReadingSystemEngine(), 2);
	try {
		const publication = readerPublication.getSourcePublication();
		const mediaObjects: EpubMediaOverlayMediaObject[] = [];
		let failure: unknown = null;
		// Called for an overlay that can't be read. It keeps the first transfer failure for the
		// check at the end, logs the error and answers null, so that the others go on. Once the
		// publication is closed it throws instead, which ends the whole build.
		const skip = (error: unknown) => {
			throwIfClosed(readerPublication);
			failure ??= isTransferFailure(error) ? error : null;
			logFailure(error);
			return null;
		};
		const overlays = await fetchOverlays(readerDocuments, publication, mediaObjects, scheduler, report, skip);
		// By now the list has one object per overlay that could be read, so its length is the
		// index at which the audio files begin. Taken any earlier, it would be too small and audio
		// indexes would collide with those of overlays.
		const audioFiles = new MediaOverlayAudioFiles(publication.getEpubResourceProvider(), mediaObjects.length);
		const segments = new Map<EpubReaderDocument, readonly EpubMediaOverlaySegment[]>();
		for (const [index, overlay] of overlays.entries()) {
			if (overlay) {
				for (const [readerDocument, found] of new MediaOverlaySegmentCollector(
					overlay,
					publication,
					audioFiles,
				).collect()) {
					// A document names at most one overlay and is listed under that one alone, so
					// no other overlay's segments are overwritten.
					segments.set(readerDocument, found);
				}
				await scheduler.scheduleTask(() => audioFiles.fetchMetadata());
			}
			// Skipped overlays count too. With four in the list, the second brings 0.5 + 0.5 * 2 /
			// 4 = 0.75.
			report(0.5 + (0.5 * (index + 1)) / overlays.length);
		}
		for (const metadata of await audioFiles.fetchMetadata()) {
			mediaObjects.push(new EpubMediaOverlayMediaObject(metadata));
		}
		throwIfClosed(readerPublication);
		// Segments from some overlays outweigh the failure of others. With none at all, a transfer
		// failure is thrown, since the result may be empty for that reason alone; other errors
		// have been logged and leave an empty timeline.
		if (segments.size === 0 && failure) {
			throw failure;
		}
		// Segments follow the order of the given documents, not that of the overlays. Documents
		// without segments add nothing.
		return new EpubMediaOverlaySyncMediaTimeline(
			mediaObjects,
			readerDocuments.flatMap((readerDocument) => segments.get(readerDocument) ?? []),
			readerPublication,
			options.defaultAudioRendererOptions,
		);
	} finally {
		scheduler.destroy();
	}
}

/** Nobody waits for the narration of a closed book, nor for what its files fail with. */
function throwIfClosed(readerPublication: EpubReaderPublication): void {
	if (readerPublication.isDestroyed()) {
		throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
	}
}

/** Each overlay once, however many documents name it; null for those that can't be read. */
async function fetchOverlays(
	readerDocuments: readonly EpubReaderDocument[],
	publication: EpubPublication,
	mediaObjects: EpubMediaOverlayMediaObject[],
	scheduler: ReadingSystemAsyncTaskScheduler,
	report: (progress: number) => void,
	skip: (error: unknown) => null,
): Promise<(MediaOverlaySource | null)[]> {
	const documentsByUrl = new Map<string, { fullUrl: URL; readerDocuments: EpubReaderDocument[] }>();
	for (const readerDocument of readerDocuments) {
		const fullUrl = readerDocument.getSourceContentDocument().getMediaOverlayUrl();
		const url = fullUrl && URLUtils.getOriginAndPath(fullUrl);
		// Documents whose overlay URLs differ just in query or fragment share an entry, which is
		// fetched with the full URL of the first.
		const known = url && documentsByUrl.get(url);
		if (known) {
			known.readerDocuments.push(readerDocument);
		} else if (url) {
			documentsByUrl.set(url, { fullUrl, readerDocuments: [readerDocument] });
		}
	}
	let finished = 0;
	const tasks = Array.from(documentsByUrl, ([url, { fullUrl, readerDocuments }]) =>
		scheduler.scheduleTask(async () => {
			try {
				const { mediaOverlay, metadata } = await publication.fetchMediaOverlay(fullUrl);
				// Runs before the increment below, hence the + 1: with four overlays, the third to
				// finish reports 0.5 * 3 / 4 = 0.375. A failed one reports nothing but is counted,
				// so the next report jumps ahead.
				report((0.5 * (finished + 1)) / documentsByUrl.size);
				return { root: mediaOverlay, url, metadata, readerDocuments };
			} catch (error) {
				return skip(error);
			} finally {
				finished++;
			}
		}),
	);
	// In reading order, whichever was there first.
	return (await Promise.all(tasks)).map((overlay) => {
		if (!overlay) {
			return null;
		}
		const { metadata, ...source } = overlay;
		// Indexes are given out after all fetches have ended, so they don't depend on which was
		// faster. If the first of three overlays failed, the other two get 0 and 1.
		return {
			...source,
			mediaObjectIndex: mediaObjects.push(new EpubMediaOverlayMediaObject(metadata)) - 1,
		};
	});
}
