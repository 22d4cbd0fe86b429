/*
 * Checks the limits put on a transform and the parsing of values that shape it. The rows for
 * clampTransform are held against one shared container, maxPanOffset turns a length or CSS text
 * into pixels, and parseEasing turns CSS text into a function of time. Spies on the logger are
 * restored after each test.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { LengthUnit } from "../../../../src/core/util/LengthUtils.ts";
import { parseEasing } from "../../../../src/engine/view/transform/cubicBezierEasing.ts";
import { TransformMatrix } from "../../../../src/engine/view/transform/TransformMatrix.ts";
import { clampTransform, maxPanOffset } from "../../../../src/engine/view/transform/transformLimits.ts";

afterEach(() => {
	vi.restoreAllMocks();
});

describe("a transform", () => {
	// Pages fill the 400 by 600 container, but for bars of 100 above and below.
	const limits = {
		rendererBox: { x: 0, y: 0, width: 400, height: 400 },
		bounds: { x: 0, y: -100, width: 400, height: 600 },
		displayRect: { x: 0, y: 0, width: 400, height: 400 },
		maxPanOffsetX: 0,
		maxPanOffsetY: 0,
		maxScaleFactor: 5,
	};

	// At scale 2 the pages are 800 wide in 400, so x runs from -400 to 0. At 1.25 they are 500
	// high in 600, which leaves 50 on both sides, hence y = -100 + 50. From scale 10 to 5 the
	// content point 200 stays at the centre: 200 - 5 * 200 = -800.
	it.each([
		["within the limits stays", [2, -100, -150], 0, [2, -100, -150]],
		["that uncovers the left edge is moved back", [2, 30, -150], 0, [2, 0, -150]],
		["that uncovers the right edge is moved back", [2, -500, -150], 0, [2, -400, -150]],
		["may pull the edge in as far as allowed", [2, 150, -150], 100, [2, 100, -150]],
		["smaller than the container is centred in it", [1.25, 0, 70], 0, [1.25, 0, -50]],
		["above the largest scale keeps the content at the centre there", [10, -1800, -1800], 0, [5, -800, -800]],
		["below the smallest scale is none", [0.5, 10, 10], 0, [1, 0, 0]],
	] as const)("%s", (_, [scale, x, y], maxPanOffsetX, expected) => {
		const { a, d, e, f } = clampTransform(TransformMatrix.of(scale, x, y), { ...limits, maxPanOffsetX });
		expect(a).toBe(d);
		// Rounding hides floating point noise, and adding 0 turns -0 into 0, which toEqual tells
		// apart.
		expect([a, e, f].map((value) => Math.round(value * 1e6) / 1e6 + 0)).toEqual(expected);
		expect(a >= 1 && a <= 5).toBe(true);
	});

	it("that nobody could see is none, since pages with a transform can't be turned by a swipe", () => {
		// Raising 0.96 to 1 around the centre uses up the offset of 8 and leaves about a millionth
		// of a pixel, which must count as nothing.
		for (const [scale, x, isNone] of [
			[0.96, 8 + 1e-6, true],
			[1, 0.1, false],
			[1.001, 0, false],
		] as const) {
			const transform = clampTransform(TransformMatrix.of(scale, x, x), { ...limits, maxPanOffsetX: 100 });
			expect(transform.isIdentity()).toBe(isNone);
		}
	});

	// The length goes before the text: 10 percent of 200 is 20, although the text says 30px. Text
	// without a readable number and unit, a bare number and null all give 100.
	it.each([
		[{ value: 10, unit: LengthUnit.PERCENT }, "30px", 20],
		[null, "25%", 50],
		[null, "30px", 30],
		[null, "wide", 100],
		[null, "x%", 100],
		[null, 30, 100],
		[null, null, 100],
	])("may be pulled past the edge by %j or else %s", (length, text, pixels) => {
		expect(maxPanOffset(length, text, 200)).toBe(pixels);
	});
});

describe("easing", () => {
	// Values of the CSS keyword "ease".
	it("follows the curve that CSS defines", () => {
		const ease = parseEasing(" cubic-bezier(0.25, 0.1, 0.25, 1.0) ");
		expect([0, 0.25, 0.5, 0.75, 1].map((time) => Number(ease(time).toFixed(3)))).toEqual([
			0, 0.409, 0.802, 0.96, 1,
		]);
	});

	it.each(["ease", "cubic-bezier(0, 0, 1)", "cubic-bezier(0,,1,1)", "cubic-bezier(2, 0, 1, 1)"])(
		"falls back to the standard curve for %s",
		(text) => {
			const log = vi.spyOn(Logger, "logError").mockImplementation(() => {});
			const standard = parseEasing("cubic-bezier(0.4, 0, 0.2, 1)");
			expect(parseEasing(text)(0.3)).toBe(standard(0.3));
			expect(String(log.mock.calls[0]?.[0])).toContain(`Invalid transform easing function: ${text}`);
		},
	);
});
