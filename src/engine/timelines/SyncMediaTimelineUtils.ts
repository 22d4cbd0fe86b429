/*
 * Names timelines of synchronized media and reports the progress of building them, passing its own
 * event class to the shared sender.
 */
import type { IReaderPublication } from "../contracts/publication.ts";
import type { TimelineProgressCallback } from "../contracts/timelines.ts";
import { SyncMediaTimelineCreateProgressEngineEvent } from "../events/timelineProgressEvents.ts";
import { sendTimelineProgress } from "./sendTimelineProgress.ts";

let lastGeneratedNumber = 0;

export class SyncMediaTimelineUtils {
	static getOrGenerateTimelineName(name?: string | null): string {
		// An empty name counts as missing too. The counter belongs to the module, so publications
		// share it, and the first generated name ends in 1.
		return name || `SyncMediaTimeline_${++lastGeneratedNumber}`;
	}

	/** The progress goes from 0 to 1. */
	static sendProgressEvent(
		readerPublication: IReaderPublication,
		timelineName: string,
		onProgress: TimelineProgressCallback | null | undefined,
		progress: number,
	): void {
		const ProgressEvent = SyncMediaTimelineCreateProgressEngineEvent;
		sendTimelineProgress(ProgressEvent, readerPublication, timelineName, onProgress, progress);
	}
}
