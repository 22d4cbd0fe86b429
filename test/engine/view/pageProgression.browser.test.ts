/*
 * Opens books with a known number of pages, waits for the timeline that numbers them, and compares
 * places in the book with page indexes in both directions. Each test goes through count(), which
 * keeps the view for the cleanup after the test. Estimates can be planted there, so that the
 * timeline and the real pages disagree on purpose.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { FakeContentLocation } from "../../support/FakeContentLocation.ts";
import { type OpenView, openView, type ViewParts } from "./openView.ts";

let opened: OpenView | null = null;
afterEach(() => {
	opened?.close();
	opened = null;
});

/** Opens a book at its start and waits until its pages are counted. */
async function count(parts: ViewParts, estimates: number[] = []) {
	const view = openView(parts);
	opened = view;
	// Done before the first navigation, as the counting may ask for the estimates from then on.
	// Documents without an entry keep their own estimate.
	estimates.forEach((pages, index) => {
		const document = view.publication.documents[index];
		if (document) {
			document.fetchEstimatedNumberOfPages = async () => pages;
		}
	});
	await view.view.goToStart();
	const timeline = await vi.waitUntil(() => view.view.getPageProgressionTimeline(), { timeout: 5000 });
	return { ...view, timeline };
}

describe("the page progression timeline", () => {
	it("numbers the pages of all documents and follows the reader", async () => {
		// The estimates 2.3, 0 and 5 count as 3, 1 and 5 pages, 9 in all. The third document thus
		// begins at index 4: its page 2 has index 6, and position 4.5, on its page 4, has index 8.
		const { view, timeline, events, record, publication } = await count(
			{ documents: [3, 1, 5] },
			[2.3, 0, 5],
		);
		expect(timeline.toJSON()).toEqual({
			timelineType: "ESTIMATED_PAGES",
			totalNumberOfPages: 9,
			visibleTimelineRange: {
				start: { pageIndex: 0, offset: 0 },
				end: { pageIndex: 0, offset: 1 - Number.EPSILON },
			},
		});
		record("pageProgressionTimelineVisibleRangeChanged", "pageProgressionTimelineRecalculated");
		await view.goTo("https://book.test/2.xhtml#page=2");
		expect(timeline.getVisibleTimelineRange()).toMatchObject({
			start: { pageIndex: 6 },
			end: { pageIndex: 6 },
		});
		await vi.waitFor(() => expect(events).toEqual(["pageProgressionTimelineVisibleRangeChanged"]));
		const last = publication.documents[2];
		const location = last && FakeContentLocation.create(last, 4.5);
		expect(location && (await timeline.fetchPositionFromLocator(location))).toEqual({
			pageIndex: 8,
			offset: 0,
		});
		expect(await timeline.fetchPositionFromLocator("https://book.test/1.xhtml")).toEqual({
			pageIndex: 3,
			offset: 0,
		});
	});

	// Indexes are spread over the pages that really exist. With 10 indexes for 5 pages neighbours
	// share a page and the last stays at 4; with 5 indexes for 10 pages some are skipped, and
	// index 4 leads to page 7.
	it.each([
		["fewer pages than estimated", 5, 10, [0, 1, 1, 2, 2, 3, 3, 4, 4, 4]],
		["more pages than estimated", 10, 5, [0, 1, 3, 5, 7]],
	])("finds the place of a page in a document with %s", async (_, pages, estimate, expected) => {
		const { timeline } = await count({ documents: [pages] }, [estimate]);
		const found: number[] = [];
		for (let pageIndex = 0; pageIndex < estimate; pageIndex++) {
			const locator = await timeline.fetchLocatorFromPageIndex(pageIndex);
			// Takes the whole part of the page number and drops any fraction.
			found.push(Number(/page=(\d+)/.exec(String(locator))?.[1]));
		}
		expect(found).toEqual(expected);
	});

	// The first page stands alone on the second side, as a cover does.
	it.each(["LTR", "RTL"] as const)(
		"goes to the first page of a spread (%s)",
		async (forcePageProgressionDirection) => {
			const { timeline } = await count({
				documents: [4],
				options: {
					forcePageProgressionDirection,
					pageProgressionTimelineOptions: { forceCompleteRendition: true },
				},
				renderer: { spreadMode: "TWO_PAGES" },
			});
			expect(timeline.getTimelineType()).toBe("RENDERED_PAGES");
			// Pages 1 and 2 share a spread, so index 2 leads to page 1, while 0 and 3 each begin
			// one. Passing false below asks for the page itself.
			const places = await Promise.all([0, 2, 3].map((index) => timeline.fetchLocatorFromPageIndex(index)));
			expect(places.map(String)).toEqual([0, 1, 3].map((page) => `https://book.test/0.xhtml#page=${page}`));
			expect(String(await timeline.fetchLocatorFromPageIndex(2, false))).toMatch(/page=2$/);
			// Out of range stands for the nearest page.
			expect(String(await timeline.fetchLocatorFromPageIndex(99, false))).toMatch(/page=3$/);
		},
	);

	it("is made anew, once, for each layout", async () => {
		const { view, timeline, events, record } = await count({});
		record("pageProgressionTimelineRecalculated");
		view.refresh(true);
		// Between two layouts there may be no timeline at all, so both null and the old object are
		// passed over.
		await vi.waitUntil(() => ![null, timeline].includes(view.getPageProgressionTimeline()), {
			timeout: 5000,
		});
		// A turn of the page must not cause a second recalculation.
		await view.next();
		await vi.waitFor(() => expect(events).toEqual(["pageProgressionTimelineRecalculated"]));
	});
});
