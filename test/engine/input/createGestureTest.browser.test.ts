/*
 * Checks which finger movements the gesture test claims for the reader when the finger rests on a
 * box in the content. Native panning is denied in both directions and no gesture or navigation is
 * under way, so the box's overflow and width alone make the difference.
 */
import { afterEach, expect, it, vi } from "vitest";
import { BrowserDetector } from "../../../src/core/platform/BrowserDetector.ts";
import { createGestureTest } from "../../../src/engine/input/createGestureTest.ts";
import type { ActivePointer } from "../../../src/engine/input/PointerTracking.ts";

afterEach(() => {
	vi.restoreAllMocks();
	document.body.replaceChildren();
});

it("takes fingers back from boxes that could scroll, but have nothing to show that way", () => {
	vi.spyOn(BrowserDetector, "isRenderingEngine").mockReturnValue(true);
	const movesPages = createGestureTest(
		{ getActiveGestureType: () => null, isNavigating: () => false },
		{ isNativePanXAllowed: () => false, isNativePanYAllowed: () => false },
	);
	const press = (width: number, overflow: string) => {
		document.body.innerHTML = `<div style="width: 50px; height: 90px; overflow: ${overflow}"><p style="width: ${width}px">.</p></div>`;
		const text = document.querySelector("p");
		// Two separate moves from the origin, 9 pixels sideways and 9 pixels down, giving one
		// answer per axis.
		return [
			[9, 0],
			[0, 9],
		].map(([screenX, screenY]) =>
			movesPages?.(text, { startX: 0, startY: 0, last: { screenX, screenY } } as ActivePointer),
		);
	};
	expect(press(40, "auto")).toEqual([true, true]);
	// A 90 pixel paragraph overflows the 50 pixel box sideways, so the box keeps horizontal moves;
	// downwards nothing is hidden, and the reader takes those.
	expect(press(90, "auto")).toEqual([false, true]);
	expect(press(90, "hidden"), "the browser leaves these alone").toEqual([false, false]);
});
