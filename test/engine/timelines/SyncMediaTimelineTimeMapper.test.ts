/*
 * Checks the arithmetic between segments, positions and time: how positions are fitted and
 * compared, which segments are preloaded around one, and whether the mapper agrees with plain
 * addition. The timelines are bare lists of durations built by createTimeline, and the mapper test
 * changes such a list while it runs to see that the mapper keeps up.
 */
import { describe, expect, it } from "vitest";
import type { ISyncMediaSegment, ISyncMediaTimeline } from "../../../src/engine/contracts/timelines.ts";
import { getSegmentPreloadRange } from "../../../src/engine/timelines/getSegmentPreloadRange.ts";
import { SyncMediaTimelinePosition } from "../../../src/engine/timelines/SyncMediaTimelinePosition.ts";
import { SyncMediaTimelineTimeMapper } from "../../../src/engine/timelines/SyncMediaTimelineTimeMapper.ts";

function createTimeline(durations: readonly number[]): ISyncMediaTimeline {
	// Durations are read from the caller's array at each call, so changing that array later
	// changes what the segments report.
	const segments = durations.map((_, index) => ({ getApproximateDurationMs: () => durations[index] ?? 0 }));
	return { getSegments: () => segments } as unknown as ISyncMediaTimeline;
}

describe("a timeline position", () => {
	it("is fitted into its timeline", () => {
		const timeline = createTimeline([1, 1, 1, 1]);
		for (const [[index, offset], expected] of [
			[
				[4, 900],
				[4, 0],
			],
			[
				[9, 900],
				[4, 0],
			],
			[
				[-5, 900],
				[0, 0],
			],
			[
				[3.5, 12.5],
				[3, 13],
			],
			[
				[3, -3],
				[3, 0],
			],
		] as const) {
			// The index may equal the number of segments, which means the end: no segment and
			// offset 0. An index outside the range also loses its offset, 3.5 is cut to 3 and 12.5
			// rounds to 13. The offset is not limited by the duration, which is 1 ms here.
			const position = new SyncMediaTimelinePosition(timeline, index, offset);
			expect([position.getSegmentIndex(), position.getOffsetWithinSegmentMs()]).toEqual(expected);
			expect(position.getSegment() === null).toBe(expected[0] === 4);
			expect(SyncMediaTimelinePosition.createFromData(position.toJSON(), timeline).equals(position)).toBe(
				true,
			);
		}
		expect(String(new SyncMediaTimelinePosition(timeline, 3, 1250))).toBe(
			"SyncMediaTimelinePosition - segmentIndex: 3, offsetMs: 1250",
		);
	});

	it("compares within its timeline only", () => {
		const timeline = createTimeline([1, 1, 1]);
		const at = (index: number, offset: number) => new SyncMediaTimelinePosition(timeline, index, offset);
		expect(at(2, 500).compareTo(at(2, 200))).toBe(300);
		// Within a segment the result is the difference in milliseconds, across segments only a
		// sign.
		expect(at(1, 900).compareTo(at(2, 0))).toBe(-1);
		expect([at(1, 900).isBefore(at(2, 0)), at(2, 0).isAfter(at(1, 900)), at(2, 0).isAfter(at(2, 0))]).toEqual(
			[true, true, false],
		);
		const foreign = new SyncMediaTimelinePosition(createTimeline([1]), 0, 0);
		expect(at(0, 0).equals(foreign)).toBe(false);
		// Equality with another timeline's position is simply false, but there is no order between
		// the two, so asking for one throws.
		expect(() => at(0, 0).isAfter(foreign)).toThrow("INVALID_SYNC_MEDIA_TIMELINE_POSITION");
	});
});

it("preloads the segments around a position, counting a second for each neighbour at least", () => {
	const getRange = (preloadBehindMs: number, preloadAheadMs: number, index: number, offset: number) =>
		getSegmentPreloadRange(
			[3000, 500, 500, 4000].map(
				(duration) => ({ getApproximateDurationMs: () => duration }) as ISyncMediaSegment,
			),
			{ preloadAheadMs, preloadBehindMs },
			index,
			offset,
		);
	// The range is half open, so [0, 4] means all four segments.
	expect(getRange(5000, 2000, 1, 200)).toEqual([0, 4]);
	expect(getRange(0, 0, 1, 200)).toEqual([1, 2]);
	// Offset 600 lies 100 ms past the end of a segment of 500 ms, so the next one is needed even
	// with nothing to preload ahead.
	expect(getRange(0, 0, 1, 600)).toEqual([1, 3]);
	// Index 9 is taken as the last segment, 3. Behind it two segments of 500 ms count 1000 each
	// and cover the 1100 ms; with their real lengths segment 0 would be needed too.
	expect(getRange(1100, 0, 9, 0)).toEqual([1, 4]);
});

it("maps between time and position as adding up all segments would", () => {
	for (const numberOfSegments of [1, 15, 16, 17, 32, 40]) {
		// Segments 12 to 17 have no length. Time passes over them: with 40 segments, 1266 ms is
		// the start of segment 12 but has to be found at segment 18.
		const durations = Array.from({ length: numberOfSegments }, (_, index) =>
			index >= 12 && index < 18 ? 0 : 100 + index,
		);
		const timeline = createTimeline(durations);
		const mapper = new SyncMediaTimelineTimeMapper(timeline);
		const sumBefore = (index: number) =>
			durations.slice(0, index).reduce((sum, duration) => sum + duration, 0);
		const findSegment = (time: number) => {
			let index = 0;
			while (index < durations.length && sumBefore(index + 1) <= time) {
				index++;
			}
			return index;
		};
		const check = () => {
			for (let index = 0; index <= numberOfSegments; index++) {
				const start = sumBefore(index);
				const position = new SyncMediaTimelinePosition(timeline, index, 0);
				expect(mapper.getApproximateElapsedTimeMsForTimelinePosition(position)).toBe(start);
				// The millisecond before, the start itself and a fraction after it: fractions are
				// cut off, and -1 is taken as the very beginning.
				for (const time of [start - 1, start, start + 0.9]) {
					const found = mapper.getTimelinePositionForApproximateTimeMs(time);
					const segmentIndex = findSegment(Math.trunc(time));
					const offsetWithinSegmentMs =
						time < 0 || segmentIndex === numberOfSegments ? 0 : Math.trunc(time) - sumBefore(segmentIndex);
					expect(found.toJSON()).toEqual({ offsetWithinSegmentMs, segmentIndex });
				}
			}
		};
		check();
		for (const [segmentIndex, newDurationMs] of [
			[0, 5000],
			[15, 70],
			[16, 0],
			[99, 1],
		] as const) {
			const oldDurationMs = durations[segmentIndex] ?? 0;
			// The first check has already used the mapper, so it must correct what it knows.
			// Indexes beyond the timeline, such as 99, must change nothing.
			mapper._onSegmentDurationChanged({ newDurationMs, oldDurationMs, segmentIndex });
			// Without this condition, index 99 would lengthen the array and the plain sums would
			// count segments that don't exist.
			if (segmentIndex < numberOfSegments) {
				durations[segmentIndex] = newDurationMs;
			}
		}
		check();
	}
	const foreign = new SyncMediaTimelinePosition(createTimeline([1]), 0, 0);
	expect(() =>
		new SyncMediaTimelineTimeMapper(createTimeline([1])).getApproximateElapsedTimeMsForTimelinePosition(
			foreign,
		),
	).toThrow("Position is from a different timeline");
});
