/*
 * Looks up both ends of a content range as timeline positions, and compares, tests and serializes
 * such pairs, which are half-open: a range from a position to that same position contains nothing,
 * not even its start.
 */
import type { IContentLocation } from "../contracts/content.ts";
import type { ISyncMediaTimeline, ISyncMediaTimelineRange } from "../contracts/timelines.ts";
import type {
	SyncMediaTimelinePosition,
	SyncMediaTimelinePositionData,
} from "../timelines/SyncMediaTimelinePosition.ts";

/** Where the two ends of a content range lie in the timeline. */
export async function fetchRangeInTimeline(
	timeline: ISyncMediaTimeline,
	contentRange: IContentLocation,
): Promise<ISyncMediaTimelineRange> {
	const [start, end] = await Promise.all([
		timeline.fetchTimelinePosition(contentRange.collapseToStart()),
		timeline.fetchTimelinePosition(contentRange.collapseToEnd()),
	]);
	return { start, end };
}

export function areTimelineRangesEqual(
	one: ISyncMediaTimelineRange | null,
	other: ISyncMediaTimelineRange | null,
): boolean {
	// The identity check is reached only when at least one side is null, so it is true for two
	// nulls and false for null against a range.
	return one && other ? one.start.equals(other.start) && one.end.equals(other.end) : one === other;
}

export function isTimelineRangeEmpty({ start, end }: ISyncMediaTimelineRange): boolean {
	return start.equals(end);
}

/** The end lies outside. */
export function isInTimelineRange(
	position: SyncMediaTimelinePosition,
	{ start, end }: ISyncMediaTimelineRange,
): boolean {
	return !position.isBefore(start) && position.isBefore(end);
}

export function toTimelineRangeData({ start, end }: ISyncMediaTimelineRange): {
	start: SyncMediaTimelinePositionData;
	end: SyncMediaTimelinePositionData;
} {
	return { start: start.toJSON(), end: end.toJSON() };
}
