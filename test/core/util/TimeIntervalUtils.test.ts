/*
 * Checks in both argument orders whether two time intervals intersect.
 */
import { expect, it } from "vitest";
import { TimeIntervalUtils } from "../../../src/core/util/TimeIntervalUtils.ts";

// The end is exclusive, so 0 to 5 and 5 to 9 do not meet. An interval without an end runs on for
// good, and an empty one counts as the point at its start.
it.each<[[number, number?], [number, number?], boolean]>([
	[[0, 5], [4, 9], true],
	[[0, 5], [5, 9], false],
	[[5, 5], [5, 10], true],
	[[5, 5], [0, 5], false],
	[[5, 5], [5, 5], true],
	[[0], [100, 200], true],
	[[200], [100, 200], false],
	[[100], [5], true],
	[[5, 5], [5], true],
])("%j and %j intersect: %s", ([startA, endA], [startB, endB], expected) => {
	const a = { startMs: startA, endMs: endA };
	const b = { startMs: startB, endMs: endB };
	expect([TimeIntervalUtils.isIntersecting(a, b), TimeIntervalUtils.isIntersecting(b, a)]).toEqual([
		expected,
		expected,
	]);
});
