/*
 * Checks that cutPath splits a long line drawing into pieces that still draw the same lines, and
 * that it shortens an area that covers itself again and again. A path is a flat row of numbers: a
 * step code, then x and y, except for closePath, which has no point.
 */
import { expect, it } from "vitest";
import { cutPath } from "../../src/pdf/library/cutPath.ts";

const [moveTo, lineTo, closePath] = [0, 1, 4];
const minMax = new Float32Array([0, 0, 100, 100]);
const zigzag = (count: number) =>
	Array.from({ length: count }, (_, index) => [lineTo, (index % 2) * 100, index % 100]).flat();

const manyParts = Array.from({ length: 300 }, () => [moveTo, 5, 5, ...zigzag(5), closePath]).flat();

/** The lines that are drawn, each from its start to its end. */
function listLines(paths: readonly Float32Array[]): string[] {
	const lines: string[] = [];
	for (const path of paths) {
		// Starts afresh for each piece, so a piece that forgets to move to its first point gives a
		// line with an empty start and fails the comparison.
		let [start, last] = ["", ""];
		for (let index = 0; index < path.length; ) {
			const step = path[index];
			// Closing counts as a line back to the start, so a piece may draw that line with
			// lineTo instead.
			const point = step === closePath ? start : path.slice(index + 1, index + 3).join();
			index += step === closePath ? 1 : 3;
			if (step === moveTo) {
				start = point;
			} else {
				lines.push(`${last} ${point}`);
			}
			last = point;
		}
	}
	return lines;
}

it.each([
	["a short line", [moveTo, 1, 2, ...zigzag(150), closePath], true, 1],
	["lines that cross the drawing without end", [moveTo, 1, 2, ...zigzag(2000), closePath], true, 6],
	["many parts", manyParts, true, 7],
	["an area of outlined letters", manyParts, false, 1],
])("%s: drawn whole, in as many pieces as needed", (_name, numbers, isLine, count) => {
	const path = new Float32Array(numbers);
	const pieces = cutPath(path, minMax, isLine);
	expect(pieces).toHaveLength(count);
	expect(listLines(pieces)).toEqual(listLines([path]));
});

it("cuts short an area that lies on itself thousands of times", () => {
	const [area] = cutPath(new Float32Array([moveTo, 0, 0, ...zigzag(50_000)]), minMax, false);
	expect(area?.length).toBeLessThan(3 * 5000);
});
