/*
 * Holds a snapshot of where player and view stand to each other at one moment. The tracker fills a
 * record once both positions are resolved, and the constructor spreads it over read-only fields.
 * The synchronizer and the wait controller then decide from it, so it must not be taken for the
 * player's present position later on. `toJSON` turns it into plain data.
 */
import type {
	SyncMediaPositionRelativeToVisibleRange,
	SyncMediaSyncEventTrigger,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { ISyncMediaTimelineRange } from "../../contracts/timelines.ts";
import type { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import { isTimelineRangeEmpty, toTimelineRangeData } from "../timelineRange.ts";
import type { TimelineRanges } from "./relativePosition.ts";

/** One place, in the timeline and in the content. */
export interface ISyncMediaResolvedPosition {
	contentLocation: IContentLocation;
	syncMediaTimelinePosition: SyncMediaTimelinePosition;
}

/**
 * `relativePosition` has to belong to the same `ranges`. The tracker drops a resolved result if
 * either has changed in the meantime.
 */
export interface SynchronizationStateRecord {
	ranges: TimelineRanges;
	relativePosition: SyncMediaPositionRelativeToVisibleRange;
	/**
	 * Here the timeline position is the source and the content location is looked up from it; for
	 * `readingPosition` it is the other way round.
	 */
	mediaPlayerPosition: ISyncMediaResolvedPosition;
	readingPosition: ISyncMediaResolvedPosition;
	trigger: SyncMediaSyncEventTrigger;
}

/** How what plays lies to what the view shows, and what made it so. */
export class SyncMediaReaderViewSynchronizationState {
	readonly mediaPlayerPositionRelativeToVisibleRange: SyncMediaPositionRelativeToVisibleRange;
	/**
	 * Null, like the previous one, if there is no such neighbour or its range couldn't be fetched.
	 */
	readonly nextTimelineRange: ISyncMediaTimelineRange | null;
	readonly previousTimelineRange: ISyncMediaTimelineRange | null;
	readonly resolvedMediaPlayerPosition: ISyncMediaResolvedPosition;
	readonly resolvedReaderViewReadingPosition: ISyncMediaResolvedPosition;
	readonly triggeredBy: SyncMediaSyncEventTrigger;
	/**
	 * Not null even if the pages have no media: the range is then empty, which has to be tested
	 * before its start is relied on.
	 */
	readonly visibleTimelineRange: ISyncMediaTimelineRange;

	constructor(record: SynchronizationStateRecord) {
		this.mediaPlayerPositionRelativeToVisibleRange = record.relativePosition;
		this.nextTimelineRange = record.ranges.next;
		this.previousTimelineRange = record.ranges.previous;
		this.resolvedMediaPlayerPosition = record.mediaPlayerPosition;
		this.resolvedReaderViewReadingPosition = record.readingPosition;
		this.triggeredBy = record.trigger;
		this.visibleTimelineRange = record.ranges.visible;
	}

	/** Whether the position lies in the segment with which the visible pages begin, perhaps on the page before. */
	isInFirstVisibleSegment(position: SyncMediaTimelinePosition): boolean {
		// Only the segment counts, not the offset: if the pages begin in segment 7 at 4000, a
		// position in segment 7 at 1000 gives true. An empty range has a start too, but shows
		// nothing of that segment, hence the second test.
		return (
			position.getSegmentIndex() === this.visibleTimelineRange.start.getSegmentIndex() &&
			!isTimelineRangeEmpty(this.visibleTimelineRange)
		);
	}

	/**
	 * `JSON.stringify` calls this by itself. A missing neighbour stays null.
	 */
	toJSON() {
		return {
			mediaPlayerPositionRelativeToVisibleRange: this.mediaPlayerPositionRelativeToVisibleRange,
			nextTimelineRange: this.nextTimelineRange && toTimelineRangeData(this.nextTimelineRange),
			previousTimelineRange: this.previousTimelineRange && toTimelineRangeData(this.previousTimelineRange),
			resolvedMediaPlayerPosition: toResolvedPositionData(this.resolvedMediaPlayerPosition),
			resolvedReaderViewReadingPosition: toResolvedPositionData(this.resolvedReaderViewReadingPosition),
			triggeredBy: this.triggeredBy,
			visibleTimelineRange: toTimelineRangeData(this.visibleTimelineRange),
		};
	}
}

/**
 * Only the first document of the location is named. If there is none, the index is undefined and
 * `JSON.stringify` leaves it out.
 */
function toResolvedPositionData({ contentLocation, syncMediaTimelinePosition }: ISyncMediaResolvedPosition) {
	return {
		locator: contentLocation.toJSON(),
		readerDocumentIndexInSpine: contentLocation.getReaderDocuments()[0]?.getIndexInSpine(),
		syncMediaTimelinePosition: syncMediaTimelinePosition.toJSON(),
	};
}
