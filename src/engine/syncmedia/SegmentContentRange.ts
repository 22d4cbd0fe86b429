import { logFailure } from "../../core/logging/logFailure.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { ISyncMediaTimeline } from "../contracts/timelines.ts";
import { SyncMediaTimelinePosition } from "../timelines/SyncMediaTimelinePosition.ts";

/** Looks up which content a segment covers, once for as long as the same segment is asked for. */
export class SegmentContentRange {
	readonly #timeline: ISyncMediaTimeline;
	#segmentIndex = -1;
	#range: Promise<IContentLocation | undefined> | null = null;

	constructor(timeline: ISyncMediaTimeline) {
		this.#timeline = timeline;
	}

	/** Undefined when it can't be told: pages turn without it. */
	fetch(segmentIndex: number): Promise<IContentLocation | undefined> {
		if (this.#range && this.#segmentIndex === segmentIndex) {
			return this.#range;
		}
		const range = this.#fetch(segmentIndex).catch((error) => {
			logFailure(error);
			// Another attempt may succeed.
			if (this.#range === range) {
				this.#range = null;
			}
			return undefined;
		});
		this.#segmentIndex = segmentIndex;
		this.#range = range;
		return range;
	}

	async #fetch(segmentIndex: number): Promise<IContentLocation> {
		const locate = (offsetMs: number) =>
			this.#timeline.fetchContentLocation(
				new SyncMediaTimelinePosition(this.#timeline, segmentIndex, offsetMs),
			);
		const [start, end] = await Promise.all([locate(0), locate(Number.MAX_SAFE_INTEGER)]);
		// Places on a PDF page are ordered from left to right, also where its text runs the other way.
		return end.isBefore(start) ? end.createRangeTo(start) : start.createRangeTo(end);
	}
}
