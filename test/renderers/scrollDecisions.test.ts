/*
 * Tests the decisions behind the scroll renderer as plain calculations: whether a sideways drag
 * turns to another document, how large the reading area is, and where to scroll for text read
 * aloud. Numbers go in and an action, offsets or a scroll position come out, with null meaning
 * that nothing should happen. The fakes supply just the places and rectangles that the
 * calculations ask for.
 */
import { describe, expect, it } from "vitest";
import type { IContentLocation } from "../../src/engine/contracts/content.ts";
import { DragMeter } from "../../src/engine/input/DragMeter.ts";
import type { IRenderableDocumentPage } from "../../src/engine/view/renderableTypes.ts";
import { getSwipeAction } from "../../src/renderers/scroll/getSwipeAction.ts";
import { findScrollTopToKeepInView } from "../../src/renderers/scroll/keepInView.ts";
import { getReadingAreaOffsets } from "../../src/renderers/scroll/readingArea.ts";
import { FakeContentLocation } from "../support/FakeContentLocation.ts";
import { FakePage } from "../support/FakePage.ts";
import { FakeReaderPublication } from "../support/FakeReaderPublication.ts";

const possible = {
	current: true,
	nextContentRange: true,
	nextRenderablePage: true,
	previousContentRange: true,
	previousRenderablePage: true,
};

// In a view 400 wide, 80 pixels are enough and 50 are not. The last row has been 200 pixels away
// but comes back to 62, which cancels the swipe.
describe("a sideways swipe over a scrolled document", () => {
	it.each([
		["to the left", [-20, -80], 0, true, "NEXT_RENDERABLE_PAGE"],
		["to the left, right to left", [-20, -80], 0, false, "PREVIOUS_RENDERABLE_PAGE"],
		["to the right", [20, 80], 0, true, "PREVIOUS_RENDERABLE_PAGE"],
		["too short", [-20, -50], 0, true, null],
		["mostly downwards", [-20, -80], 100, true, null],
		["taken back", [-200, -130, -62], 0, true, null],
	] as const)("%s", (_, offsets, y, leftToRight, action) => {
		const finger = new DragMeter({ clientX: 0, pointerId: 1, screenX: 0, screenY: 0 }, 32);
		for (const x of offsets) {
			finger.move({ screenX: x, screenY: y });
		}
		const view = { isLeftToRight: leftToRight, possibleActions: possible, width: 400 };
		expect(getSwipeAction(finger.getDrag(), view)).toBe(action);
		// Moves by content range stay possible here, yet the swipe must not fall back on them.
		const atTheEnd = { ...possible, nextRenderablePage: false, previousRenderablePage: false };
		expect(getSwipeAction(finger.getDrag(), { ...view, possibleActions: atTheEnd })).toBeNull();
	});
});

it("the reading area keeps at least two fifths of the view", () => {
	const lengths = {
		readingAreaOffsetTop: { value: 50, unit: "PERCENT" },
		readingAreaOffsetBottom: { value: -5, unit: "CSS_PIXELS" },
	} as const;
	// Half of 1000 would be 500, but the top is held at 300. The same share at the bottom would
	// leave 400, the two fifths. A negative length counts as 0.
	expect(getReadingAreaOffsets(lengths, 1000)).toEqual({ top: 300, bottom: 0 });
});

describe("keeping in view what is read aloud", () => {
	// One page of the fake book is 1000 pixels high here, and so is the view, which begins at 2000.
	const [readerDocument] = new FakeReaderPublication([9]).documents;
	const locate = (start: number, end?: number) => {
		if (!readerDocument) {
			throw new Error("The book has no document.");
		}
		return FakeContentLocation.create(readerDocument, start, end);
	};
	const createPage = (): IRenderableDocumentPage => {
		const page = new FakePage(locate(0).getReaderDocuments()[0] as never, 0, 9);
		return Object.assign(page, {
			fetchOverlayRectsForContentLocation: async (location: IContentLocation) => {
				const { start, end } = location as FakeContentLocation;
				// A place without length still gets a height of 20 pixels.
				const rect = { top: start * 1000, bottom: Math.max(start * 1000 + 20, end * 1000) };
				return { collapsed: start === end, rects: [rect] };
			},
		});
	};
	// The defaults describe a view from 2000 to 3000 whose readable part lies between 2100 and
	// 2800. A row overrides them through more, which is spread last.
	const find = (target: number, range: [number, number] | undefined, more = {}) =>
		findScrollTopToKeepInView({
			page: createPage(),
			target: locate(target),
			range: range && locate(...range),
			isSameRange: false,
			visibleRange: locate(2, 3),
			followsReading: true,
			clientHeight: 1000,
			offsets: { top: 100, bottom: 200 },
			...more,
		});

	// The sentence that ends at 3100 must end at 800 in the view, hence 2300. A beginning is put
	// 150 below the top, the offset of 100 and 50 more: 2900 gives 2750, and 1500 gives 1350. In
	// the row that follows the word, 2750 makes 2850 to 3550 readable, and the word at 3500 lies
	// within.
	it.each([
		["stays while the sentence can be read", 2.4, [2.4, 2.5], {}, null],
		["moves on until a sentence cut off at the bottom can be read whole", 2.9, [2.9, 3.1], {}, 2300],
		["shows the beginning of a sentence that is longer than the view", 2.9, [2.9, 4.5], {}, 2750],
		["doesn't follow a voice that reads something above", 1.5, [1.5, 1.6], {}, null],
		["goes up to a sentence that the reader asks for", 1.5, [1.5, 1.6], { followsReading: false }, 1350],
		["follows the word when the sentence was shown before", 3.5, [2.5, 4.5], { isSameRange: true }, 2750],
		["brings a lone place above the view to the top", 1.5, undefined, {}, 1350],
	] as const)("%s", async (_, target, range, more, scrollTop) => {
		const result = await find(target, range && [...range], more);
		// Rounding hides floating-point noise. Null is kept apart, because Math.round would turn
		// it into 0, a real position.
		expect(result === null ? null : Math.round(result)).toBe(scrollTop);
	});
});
