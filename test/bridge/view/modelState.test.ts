/*
 * Checks what the host is told about the view: the change flags that go with a state, the
 * renderer's id, and whether a pointer event keeps its media. A single reporter goes through all
 * the steps, so moving or removing one changes what the next must report.
 */
import { expect, it } from "vitest";
import { ModelStateReporter } from "../../../src/bridge/view/ModelStateReporter.ts";
import { withoutLargeMedia } from "../../../src/bridge/view/viewEvents.ts";
import type { EngineEventData } from "../../../src/engine/events/EngineEvent.ts";
import type { ReaderViewData } from "../../../src/engine/view/ReaderViewState.ts";

const locator = (...selectors: string[]) => ({ sourceUrl: "book:1", selectors });
const page = (index: number, more = {}) => ({
	pageIndexInReflowedDocument: index,
	rangeLocator: locator("a"),
	...more,
});
const transform = { animating: false, scale: 2, userGestureActive: false, x: 0, y: 0 };

/** Each state is compared with the one before it. */
it("tells the host which parts of the view's state are new", () => {
	// Every step builds new objects, so equal contents must count as unchanged. The order of
	// selectors matters: "a", "b" turned into "b", "a" is a new position. A bounding rectangle
	// added to a page, or a transform that merely starts animating, is not reported.
	const steps: [state: object, flags: string][] = [
		[{}, ""],
		[
			{ readingPosition: locator("a", "b"), visibleRange: locator("a"), visiblePages: [page(0)] },
			"position pages range",
		],
		[{ readingPosition: locator("a", "b"), visibleRange: locator("a"), visiblePages: [page(0)] }, ""],
		[
			{
				readingPosition: locator("b", "a"),
				visibleRange: locator("a"),
				visiblePages: [page(0, { boundingClientRect: {} })],
			},
			"position",
		],
		[{ visiblePages: [page(0), page(1)], activeTransform: transform }, "transform position pages range"],
		[{ visiblePages: [page(0), page(2)], activeTransform: { ...transform, animating: true } }, "pages"],
		[{}, "transform pages"],
	];
	const reporter = new ModelStateReporter();
	// Fills in what a step leaves out, so leaving out a part means that it went away, which counts
	// as a change too.
	const empty = {
		activeRendererName: null,
		activeTransform: null,
		readingPosition: null,
		visiblePages: [],
		visibleRange: null,
	};
	for (const [state, flags] of steps) {
		const message = reporter.createMessage({ ...empty, ...state } as unknown as ReaderViewData);
		const { activeTransformChanged, readingPositionChanged, visiblePagesChanged, visibleRangeChanged } =
			message;
		// The flags in the steps have to be written in this order.
		const told = [
			activeTransformChanged && "transform",
			readingPositionChanged && "position",
			visiblePagesChanged && "pages",
			visibleRangeChanged && "range",
		];
		expect(told.filter(Boolean).join(" ")).toBe(flags);
	}
	const named = reporter.createMessage({ ...empty, activeRendererName: "12" } as unknown as ReaderViewData);
	expect(named.activeRendererId).toBe(12);
});

it.each([
	["a picture of a million characters", true, 1_000_000, true],
	["a larger picture", true, 1_000_001, false],
	["a long address", false, 1_000_001, true],
])("sends pointer events with %s: %s", (_, isDataUrl, length, isKept) => {
	// The limit is inclusive and holds for data URLs only: 1,000,000 characters stay, 1,000,001
	// are dropped, and a plain address of that length stays.
	const mediaResource = { isDataUrl, resourceUrl: "x".repeat(length) };
	const event = { type: "pointermove", mediaResource } as unknown as EngineEventData;
	expect(withoutLargeMedia(event).mediaResource).toBe(isKept ? mediaResource : null);
});
