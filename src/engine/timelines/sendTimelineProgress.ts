/*
 * Reports one step of progress twice, first to the caller's own callback and then as an event on
 * the engine's bus.
 */
import { Logger } from "../../core/logging/Logger.ts";
import type { IReaderPublication } from "../contracts/publication.ts";
import type { TimelineProgressCallback } from "../contracts/timelines.ts";
import type { EngineEvent } from "../events/EngineEvent.ts";
import type { TimelineProgressEngineEventRecord } from "../events/timelineProgressEvents.ts";

/** Tells the builder's caller and the engine's listeners how far a timeline is. */
export function sendTimelineProgress(
	ProgressEvent: new (record: TimelineProgressEngineEventRecord) => EngineEvent,
	readerPublication: IReaderPublication,
	timelineName: string,
	onProgress: TimelineProgressCallback | null | undefined,
	progress: number,
): void {
	// An error thrown by the callback is logged and goes no further, so the event is still sent
	// and the builder carries on.
	try {
		onProgress?.(progress);
	} catch (error) {
		Logger.logError(error);
	}
	// Only exactly 1 marks the end; 0.99 is still under way.
	const event = new ProgressEvent({ timelineName, progress, done: progress === 1, readerView: null });
	readerPublication.getReadingSystemEngine().getEventBus().emitAsync(event);
}
