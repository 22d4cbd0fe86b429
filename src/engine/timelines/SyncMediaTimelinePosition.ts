/*
 * Represents an immutable place in synchronized media as a segment index plus milliseconds into
 * that segment. The constructor brings both numbers into range, and the comparisons build on that.
 * Ordering works only within one timeline object, whereas equality can be asked across timelines.
 * The JSON form leaves the timeline out, so restoring a position needs the timeline passed in
 * again.
 */
import { clamp } from "../../core/util/clamp.ts";
import type { ISyncMediaSegment, ISyncMediaTimeline } from "../contracts/timelines.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";

export interface SyncMediaTimelinePositionData {
	readonly offsetWithinSegmentMs: number;
	readonly segmentIndex: number;
}

/** A place in one timeline of synchronized media. The index behind the last segment is the timeline's end. */
export class SyncMediaTimelinePosition {
	readonly #timeline: ISyncMediaTimeline;
	readonly #segmentIndex: number;
	readonly #offsetWithinSegmentMs: number;

	constructor(timeline: ISyncMediaTimeline, segmentIndex: number, offsetWithinSegmentMs: number) {
		const numberOfSegments = timeline.getSegments().length;
		// Tested on the index as given, before clamping, because an offset means nothing once the
		// index was moved. With 3 segments, index 7 and offset 400 become index 3 and offset 0,
		// and index -1 with offset 400 becomes 0 and 0.
		const isInside = segmentIndex >= 0 && segmentIndex < numberOfSegments;
		this.#timeline = timeline;
		this.#segmentIndex = clamp(Math.floor(segmentIndex), 0, numberOfSegments);
		// Negative offsets become 0, but there is no upper limit: the segment's duration isn't
		// consulted.
		this.#offsetWithinSegmentMs = isInside ? Math.max(Math.round(offsetWithinSegmentMs), 0) : 0;
	}

	static createFromData(
		data: SyncMediaTimelinePositionData,
		timeline: ISyncMediaTimeline,
	): SyncMediaTimelinePosition {
		// Goes through the constructor, so stored data that points beyond a shorter timeline lands
		// on its end.
		return new SyncMediaTimelinePosition(timeline, data.segmentIndex, data.offsetWithinSegmentMs);
	}

	/** -1 or 1 between segments, the difference of the offsets within one. */
	compareTo(other: SyncMediaTimelinePosition): number {
		if (other.#timeline !== this.#timeline) {
			throw new EngineError(
				EngineErrorType.INVALID_SYNC_MEDIA_TIMELINE_POSITION,
				"Trying to compare timeline positions from different timelines.",
			);
		}
		// The offsets count only when the sign is 0, that is, within one segment. Segment 1 at 900
		// ms against segment 2 at 100 ms gives -1; against segment 1 at 400 ms it gives 500.
		return (
			Math.sign(this.#segmentIndex - other.#segmentIndex) ||
			this.#offsetWithinSegmentMs - other.#offsetWithinSegmentMs
		);
	}

	/**
	 * Unlike compareTo, answers false for a position of another timeline instead of throwing.
	 */
	equals(other: SyncMediaTimelinePosition): boolean {
		return (
			other.#timeline === this.#timeline &&
			other.#segmentIndex === this.#segmentIndex &&
			other.#offsetWithinSegmentMs === this.#offsetWithinSegmentMs
		);
	}

	getOffsetWithinSegmentMs(): number {
		return this.#offsetWithinSegmentMs;
	}

	/** Null at the end of the timeline. */
	getSegment(): ISyncMediaSegment | null {
		return this.#timeline.getSegments()[this.#segmentIndex] ?? null;
	}

	getSegmentIndex(): number {
		return this.#segmentIndex;
	}

	getTimeline(): ISyncMediaTimeline {
		return this.#timeline;
	}

	isAfter(other: SyncMediaTimelinePosition): boolean {
		return this.compareTo(other) > 0;
	}

	isBefore(other: SyncMediaTimelinePosition): boolean {
		return this.compareTo(other) < 0;
	}

	toJSON(): SyncMediaTimelinePositionData {
		return { offsetWithinSegmentMs: this.#offsetWithinSegmentMs, segmentIndex: this.#segmentIndex };
	}

	/** For embedders. */
	toString(): string {
		return `SyncMediaTimelinePosition - segmentIndex: ${this.#segmentIndex}, offsetMs: ${this.#offsetWithinSegmentMs}`;
	}
}
