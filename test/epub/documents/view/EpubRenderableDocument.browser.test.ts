/*
 * Shows real pages in iframes and checks their life cycle, their size and the coordinates they
 * report. A test creates a document through the helper, shows it in a target element and measures
 * the frame against that target. The expected numbers come from a view 400 px wide and 600 px
 * high. The shown document is shared with the clean-up after each test, so a test must assign it
 * before anything can fail.
 */
import { afterEach, describe, expect, it } from "vitest";
import { PageSpreadSlot } from "../../../../src/core/publication/enumerations.ts";
import { RenderableState } from "../../../../src/core/readingsystem/viewEnumerations.ts";
import { setSpreadAlignment } from "../../../../src/engine/view/spreadAlignment.ts";
import type { EpubRenderableDocument } from "../../../../src/epub/documents/view/EpubRenderableDocument.ts";
import { createShownDocument, type ShownDocument, untilRendered } from "./showDocument.ts";

let shown: ShownDocument;

// Tests that loop have already closed their last document by then, so closing twice must be
// possible.
afterEach(() => shown.close());

/**
 * A line is 20 px high, so text(3) makes a chapter of 60 px.
 */
const text = (lines: number) => `<p>${"line<br/>".repeat(lines)}</p>`;

const { CREATED, ATTACHED_TO_DOM, VISIBLE, DESTROYED } = RenderableState;

describe("the life of a page", () => {
	// An action followed by what must hold after it: the state, whether rendering is completed,
	// and the number of iframes in the target.
	type Step = [
		act: (page: EpubRenderableDocument) => unknown,
		state: RenderableState,
		ready: boolean,
		iframes: number,
	];
	// Reads the target when the step runs, since the table is built before any document exists.
	const render = (page: EpubRenderableDocument) => page.renderTo(shown.target);
	// Steps build on one another within a life. Removal returns a page to CREATED, from where it
	// can be rendered anew, but DESTROYED is final and later calls change nothing. Rendering a
	// visible page again makes it hidden. A paused page gets no iframe until it is resumed, while
	// pausing a completed one leaves its iframe alone.
	const lives: [string, Step[]][] = [
		[
			"rendered, shown, hidden and removed",
			[
				[render, ATTACHED_TO_DOM, false, 1],
				[untilRendered, ATTACHED_TO_DOM, true, 1],
				[(page) => page.setVisible(true), VISIBLE, true, 1],
				[(page) => page.setVisible(false), ATTACHED_TO_DOM, true, 1],
				[(page) => page.remove(), CREATED, false, 0],
				[render, ATTACHED_TO_DOM, false, 1],
			],
		],
		[
			"rendered again elsewhere while it loads",
			[
				[render, ATTACHED_TO_DOM, false, 1],
				[(page) => page.setVisible(true), VISIBLE, false, 1],
				[render, ATTACHED_TO_DOM, false, 1],
				[untilRendered, ATTACHED_TO_DOM, true, 1],
			],
		],
		[
			"paused before it was rendered",
			[
				[(page) => page.setRenderingPaused(true), CREATED, false, 0],
				[render, ATTACHED_TO_DOM, false, 0],
				[(page) => page.setVisible(true), VISIBLE, false, 0],
				[(page) => page.setRenderingPaused(false), VISIBLE, false, 1],
				[untilRendered, VISIBLE, true, 1],
				[(page) => page.setRenderingPaused(true), VISIBLE, true, 1],
			],
		],
		[
			"destroyed while it loads",
			[
				[render, ATTACHED_TO_DOM, false, 1],
				[(page) => page.destroy(), DESTROYED, false, 0],
				[render, DESTROYED, false, 0],
				[(page) => page.remove(), DESTROYED, false, 0],
			],
		],
	];

	it.each(lives)("%s", async (_name, steps) => {
		shown = createShownDocument({ body: text(3) });
		const { page, target } = shown;
		for (const [index, [act, ...expected]] of steps.entries()) {
			await act(page);
			const found = [page.getState(), page.isRenderingCompleted(), target.querySelectorAll("iframe").length];
			expect(found, `after step ${index}`).toEqual(expected);
		}
	});

	it("lets go of the keys when it is hidden", async () => {
		shown = createShownDocument({ body: '<a href="two.xhtml">On</a>' });
		const { body } = await shown.show();
		// Focus on a link inside the frame makes the iframe the active element outside, where it
		// would go on receiving the keys.
		body.querySelector("a")?.focus();
		expect(document.activeElement?.nodeName).toBe("IFRAME");
		shown.page.setVisible(false);
		expect(document.activeElement).toBe(document.body);
	});

	it("leaves neither frames nor URLs behind", async () => {
		// The originals are wrapped to keep a set of URLs not yet revoked, and put back at the end
		// because other tests share the same global.
		const { createObjectURL, revokeObjectURL } = globalThis.URL;
		const urls = new Set<string>();
		globalThis.URL.createObjectURL = (content) => {
			const url = createObjectURL.call(globalThis.URL, content);
			urls.add(url);
			return url;
		};
		globalThis.URL.revokeObjectURL = (url) => {
			urls.delete(url);
			revokeObjectURL.call(globalThis.URL, url);
		};
		try {
			for (let turn = 0; turn < 20; turn++) {
				shown = createShownDocument({ body: text(3) });
				await shown.show();
				expect(urls.size).toBe(1);
				// Removal must revoke the URL as well, and the page must still be able to load its
				// content again. The second URL is left for close, which the final count checks.
				shown.page.remove();
				expect(urls.size).toBe(0);
				expect((await shown.show()).body.textContent).toBe("line".repeat(3));
				shown.close();
			}
			expect([urls.size, document.querySelectorAll("iframe").length]).toEqual([0, 0]);
		} finally {
			Object.assign(globalThis.URL, { createObjectURL, revokeObjectURL });
		}
	});
});

describe("the size of a page", () => {
	// Left, top, width and height relative to the target, rounded because scaling and layout can
	// give fractions.
	const sizeOf = (element: Element) => {
		const { left, top, width, height } = element.getBoundingClientRect();
		const origin = shown.target.getBoundingClientRect();
		return [left - origin.left, top - origin.top, width, height].map(Math.round);
	};

	it("follows the content of a whole chapter, short ones too", async () => {
		// The style hides this paragraph, yet the chapter is expected to be one line high, so the
		// text must be shown and measured all the same.
		const far = '<style>[data-lumestra-far] { display: none }</style><p data-lumestra-far="1">Far text</p>';
		for (const [lines, body] of [
			[3, text(3)],
			[100, text(100)],
			[1, far],
		] as const) {
			// Of 400 px, 24 go to the margin on each side, which leaves 352. The height is that of
			// the lines, even where they fill little of the view.
			shown = createShownDocument({ body });
			await shown.show();
			// Margins are 6 % of the width.
			expect(sizeOf(shown.page.getIframeElement() as Element)).toEqual([24, 24, 352, lines * 20]);
			shown.close();
		}
	});

	it.each([
		["portrait", 4000],
		["landscape", 2000],
	])("follows a chapter whose lines are higher in %s frames", async (orientation, height) => {
		// The style depends on the shape of the frame, which in turn follows the content. A frame
		// 352 px wide and thousands high is portrait: the portrait rule gives 100 lines of 40 px,
		// while the landscape rule must not hold in the end and leaves 20 px. The height may need
		// some time to settle, so it is polled.
		const style = `<style>@media (orientation: ${orientation}) {p {line-height: 40px !important}}</style>`;
		shown = createShownDocument({ body: style + text(100) });
		await shown.show();
		await expect.poll(() => sizeOf(shown.page.getIframeElement() as Element)[3]).toBe(height);
	});

	it("is that of the view for a page cut from a chapter", async () => {
		shown = createShownDocument({ body: text(3), isWhole: false });
		const { defaultView } = await shown.show();
		// The height is 600 less two margins of 24, though the text needs only 60.
		expect(sizeOf(shown.page.getIframeElement() as Element)).toEqual([24, 24, 352, 552]);
		expect(defaultView?.innerHeight).toBe(552);
	});

	it("keeps the proportions of a fixed page, in the middle of its slot", async () => {
		for (const isScrolled of [false, true]) {
			shown = createShownDocument({ body: text(3), viewport: { width: 800, height: 600 }, isScrolled });
			const { defaultView } = await shown.show();
			// A page of 800 by 600 is halved to fit the width of 400 and becomes 300 high. The
			// remaining 300 px are split evenly, except in a scrolled view, where the page starts
			// at the top. Inside, the page still sees its own width of 800.
			const top = isScrolled ? 0 : 150;
			expect(sizeOf(shown.page.getIframeElement() as Element)).toEqual([0, top, 400, 300]);
			expect(defaultView?.innerWidth).toBe(800);
			shown.close();
		}
	});

	it("holds all of a fixed page that doesn't tell its size", async () => {
		// Content wider and higher than the view, content that is only too high, and content whose
		// height depends on the frame itself. The frame fills the view each time, and the root
		// must have nothing left to scroll.
		for (const style of ["width: 1200px; height: 1600px", "width: 100px; height: 3000px", "height: 100vh"]) {
			shown = createShownDocument({ body: `<p style="${style}"/>`, isSizeMissing: true });
			const { documentElement: root } = await shown.show();
			expect(sizeOf(shown.page.getIframeElement() as Element)).toEqual([0, 0, 400, 600]);
			expect(root.scrollWidth).toBeLessThanOrEqual(root.clientWidth);
			expect(root.scrollHeight).toBeLessThanOrEqual(root.clientHeight);
			shown.close();
		}
	});

	it("lets facing pages meet in the middle of the spread", async () => {
		const lefts: unknown[] = [];
		// A page 300 px wide leaves 100 free. The left page moves all the way to the right, the
		// right page stays at 0, and a centered one gets half.
		for (const slot of [PageSpreadSlot.LEFT, PageSpreadSlot.RIGHT, PageSpreadSlot.CENTER]) {
			shown = createShownDocument({ body: text(3), viewport: { width: 300, height: 600 } });
			setSpreadAlignment(shown.target, slot);
			await shown.show();
			lefts.push(sizeOf(shown.page.getIframeElement() as Element)[0]);
			shown.close();
		}
		expect(lefts).toEqual([100, 0, 50]);
	});
});

it("gives rectangles in the coordinates of overlays and of the reader page", async () => {
	shown = createShownDocument({
		body: `<img alt="" width="100" height="40" style="position: absolute; left: 20px; top: 60px"/>`,
		viewport: { width: 800, height: 1200 },
	});
	shown.target.style.cssText += "; position: absolute; left: 100px; top: 50px";
	await shown.show();
	// An empty path with offsets 0 to 1 covers the first child, here the image.
	const location = shown.createLocation({ path: [], offset: 0 }, { path: [], offset: 1 });
	const overlay = async () => {
		const { collapsed, rects } = await shown.page.fetchOverlayRectsForContentLocation(location);
		return [collapsed, ...rects.map(({ x, y, width, height }) => [x, y, width, height])];
	};
	const visible = async () => (await shown.page.fetchRectsForVisibleContent(location)).boundingClientRect;
	// Scaled by 400 / 800, the image lies at 10, 30 with a size of 50 by 20. Overlays use just
	// that, whereas the reader page adds the target's position of 100, 50.
	expect(await overlay()).toEqual([false, [10, 30, 50, 20]]);
	expect(await visible()).toEqual({ x: 110, y: 80, width: 50, height: 20 });
	// Zooming from the top left corner keeps the target at 100, 50. The image then lies at 100 + 2
	// * 10 and 50 + 2 * 30, while its overlay coordinates stay as they were.
	shown.target.style.transformOrigin = "0 0";
	shown.target.style.transform = "scale(2)";
	expect(await overlay(), "overlays are zoomed along").toEqual([false, [10, 30, 50, 20]]);
	expect(await visible()).toEqual({ x: 120, y: 110, width: 100, height: 40 });
});

it("finds the content of a scrolled view below its margin", async () => {
	// Below the margin of 24 px, paragraph n starts at 24 + 100 * n, so the offsets 324, 624 and
	// 924 used below are the tops of paragraphs 3, 6 and 9.
	const paragraphs = Array.from({ length: 10 }, (_, index) => `<p style="height: 100px">${index}</p>`);
	shown = createShownDocument({ body: paragraphs.join("") });
	await shown.show();
	// The four offsets bound three adjoining ranges: previous, visible and next.
	const ranges = async (...offsets: [number, number, number, number]) => {
		const { previous, visible, next } = await shown.page.fetchContentRangesByTopOffsets(offsets);
		return [previous, visible, next].map(String);
	};
	// Each number stands in the first 20 of its 100 px.
	expect(await ranges(0, 324, 624, 924)).toEqual([":0 to :3", ":3 to 6/0:0", "6/0:0 to 9/0:0"]);
	// The content ends at 1024, so 2000 lies beyond it and the visible range runs to the end. The
	// margin above and the space below hold nothing, which gives null rather than an empty range.
	expect(await ranges(0, 24, 2000, 2000), "everything is visible").toEqual(["null", ":0 to :10", "null"]);
	expect(String(await shown.page.fetchContentLocationByTopOffset(324, false, true))).toBe(":3");
});
