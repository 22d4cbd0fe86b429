import { binarySearch } from "../../core/collections/binarySearch.ts";
import type { ISyncMediaSegment, ISyncMediaTimeline } from "../contracts/timelines.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import type { SyncMediaSegmentDurationChange } from "../events/syncMediaEvents.ts";
import { SyncMediaTimelinePosition } from "./SyncMediaTimelinePosition.ts";

/** Players ask at every report of their position: sums kept for blocks of segments make that cheap. */
const segmentsPerBlock = 16;

/** Converts between positions of a timeline and its playing time. */
export class SyncMediaTimelineTimeMapper {
	readonly #timeline: ISyncMediaTimeline;
	readonly #segments: readonly ISyncMediaSegment[];
	/** The time before each block. The last block may be empty: it then holds the timeline's end. */
	readonly #blockStartTimes: number[] = [];

	constructor(timeline: ISyncMediaTimeline) {
		this.#timeline = timeline;
		this.#segments = timeline.getSegments();
		let time = 0;
		for (let index = 0; index <= this.#segments.length; index++) {
			if (index % segmentsPerBlock === 0) {
				this.#blockStartTimes.push(time);
			}
			time += this.#getDuration(index);
		}
	}

	getApproximateElapsedTimeMsForTimelinePosition(position: SyncMediaTimelinePosition): number {
		if (position.getTimeline() !== this.#timeline) {
			throw new EngineError(
				EngineErrorType.INVALID_SYNC_MEDIA_TIMELINE_POSITION,
				"Position is from a different timeline",
			);
		}
		const segmentIndex = position.getSegmentIndex();
		const block = getBlock(segmentIndex);
		let time = this.#blockStartTimes[block] ?? 0;
		for (let index = block * segmentsPerBlock; index < segmentIndex; index++) {
			time += this.#getDuration(index);
		}
		return time + position.getOffsetWithinSegmentMs();
	}

	getTimelinePositionForApproximateTimeMs(timeMs: number): SyncMediaTimelinePosition {
		const time = Math.trunc(timeMs);
		const startTimes = this.#blockStartTimes;
		// No item ever matches: among blocks that start at the same time, the last one is wanted.
		const block = binarySearch(startTimes.length, (i) => (time < (startTimes[i] ?? 0) ? -1 : 1), "before");
		if (block < 0) {
			return new SyncMediaTimelinePosition(this.#timeline, 0, 0);
		}
		let index = block * segmentsPerBlock;
		let rest = time - (startTimes[block] ?? 0);
		while (index < this.#segments.length && rest >= this.#getDuration(index)) {
			rest -= this.#getDuration(index);
			index++;
		}
		return new SyncMediaTimelinePosition(this.#timeline, index, rest);
	}

	/** The timeline calls this before it stores the new duration. */
	_onSegmentDurationChanged({
		segmentIndex,
		newDurationMs,
		oldDurationMs,
	}: SyncMediaSegmentDurationChange): void {
		if (!this.#segments[segmentIndex]) {
			return;
		}
		for (let block = getBlock(segmentIndex) + 1; block < this.#blockStartTimes.length; block++) {
			this.#blockStartTimes[block] = (this.#blockStartTimes[block] ?? 0) + newDurationMs - oldDurationMs;
		}
	}

	#getDuration(segmentIndex: number): number {
		return this.#segments[segmentIndex]?.getApproximateDurationMs() ?? 0;
	}
}

function getBlock(segmentIndex: number): number {
	return Math.floor(segmentIndex / segmentsPerBlock);
}
