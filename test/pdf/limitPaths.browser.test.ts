/*
 * Importing limitPaths is enough to make an ordinary Path2D drop what comes after too many steps.
 */
import { expect, it } from "vitest";
import "../../src/pdf/library/limitPaths.ts";

it("a path that crosses a page without end is cut short, and others are whole", () => {
	const context = document.createElement("canvas").getContext("2d");
	const reachesItsEnd = (crossings: number) => {
		const path = new Path2D();
		for (let index = 0; index < crossings; index++) {
			path.lineTo((index % 2) * 100, (index / crossings) * 90);
		}
		// The crossings stay above y = 90, so just the end of this curve can touch the point (50,
		// 100).
		path.bezierCurveTo(10, 100, 40, 100, 50, 100);
		return context?.isPointInStroke(path, 50, 100);
	};
	expect([reachesItsEnd(16_000), reachesItsEnd(32_000)]).toEqual([true, false]);
});
