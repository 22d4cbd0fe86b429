import type { IContentLocation } from "../contracts/content.ts";
import type { ISyncMediaTimeline } from "../contracts/timelines.ts";
import { SyncMediaTimelinePosition } from "../timelines/SyncMediaTimelinePosition.ts";

/** Looks up which content a segment covers, once for as long as the same segment is asked for. */
export class SegmentContentRange {
	readonly #timeline: ISyncMediaTimeline;
	#segmentIndex = -1;
	#range: Promise<IContentLocation> | null = null;

	constructor(timeline: ISyncMediaTimeline) {
		this.#timeline = timeline;
	}

	fetch(segmentIndex: number): Promise<IContentLocation> {
		if (this.#range && this.#segmentIndex === segmentIndex) {
			return this.#range;
		}
		const range = this.#fetch(segmentIndex);
		this.#segmentIndex = segmentIndex;
		this.#range = range;
		range.catch(() => {
			// Another attempt may succeed.
			if (this.#range === range) {
				this.#range = null;
			}
		});
		return range;
	}

	async #fetch(segmentIndex: number): Promise<IContentLocation> {
		const locate = (offsetMs: number) =>
			this.#timeline.fetchContentLocation(
				new SyncMediaTimelinePosition(this.#timeline, segmentIndex, offsetMs),
			);
		const [start, end] = await Promise.all([locate(0), locate(Number.MAX_SAFE_INTEGER)]);
		return start.createRangeTo(end);
	}
}
