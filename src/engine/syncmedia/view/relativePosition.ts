import { SyncMediaPositionRelativeToVisibleRange } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { ISyncMediaTimelineRange } from "../../contracts/timelines.ts";
import type { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import { isInTimelineRange } from "../timelineRange.ts";

const { AFTER_NEXT, BEFORE_PREVIOUS, NEXT, NO_MATCHING_DOCUMENT, PREVIOUS, VISIBLE } =
	SyncMediaPositionRelativeToVisibleRange;

/** What a view shows, and what it would show one step before and after. */
export interface TimelineRanges {
	previous: ISyncMediaTimelineRange | null;
	visible: ISyncMediaTimelineRange;
	next: ISyncMediaTimelineRange | null;
}

/** A position in a gap between the ranges, or beyond a range without neighbour, matches no document. */
export function getRelativePosition(
	position: SyncMediaTimelinePosition,
	{ previous, visible, next }: TimelineRanges,
): SyncMediaPositionRelativeToVisibleRange {
	if (isInTimelineRange(position, visible)) {
		return VISIBLE;
	}
	if (position.isBefore(visible.start)) {
		if (previous && position.isBefore(previous.end)) {
			return position.isBefore(previous.start) ? BEFORE_PREVIOUS : PREVIOUS;
		}
	} else if (next && !position.isBefore(next.start)) {
		return position.isBefore(next.end) ? NEXT : AFTER_NEXT;
	}
	return NO_MATCHING_DOCUMENT;
}
