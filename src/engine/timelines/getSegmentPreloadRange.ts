import type { ISyncMediaSegment, SyncMediaObjectRendererOptions } from "../contracts/timelines.ts";

/** What each neighbour counts at least, so that very short segments don't widen the range without end. */
const minimumNeighbourDurationMs = 1000;

/** The segments to keep loaded around a position: the index of the first and the one behind the last. */
export function getSegmentPreloadRange(
	segments: readonly ISyncMediaSegment[],
	options: SyncMediaObjectRendererOptions,
	segmentIndex: number,
	offsetMs: number,
): [first: number, end: number] {
	const durationOf = (index: number) => segments[index]?.getApproximateDurationMs() ?? 0;
	const current = Math.min(Math.max(segmentIndex, 0), segments.length - 1);

	let first = current;
	for (let behind = offsetMs; behind < options.preloadBehindMs && first > 0; ) {
		first--;
		behind += Math.max(durationOf(first), minimumNeighbourDurationMs);
	}
	let end = current + 1;
	for (
		let ahead = durationOf(current) - offsetMs;
		ahead < options.preloadAheadMs && end < segments.length;
		end++
	) {
		ahead += Math.max(durationOf(end), minimumNeighbourDurationMs);
	}
	return [first, end];
}
