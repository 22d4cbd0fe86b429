/*
 * Checks in a real browser how pages of 300 by 400 pixels are made to fit, how media give up
 * height and how long the wait for fonts lasts. A test lets showPage build an iframe, attaches a
 * behaviour to the page in it and reads rectangles or inline styles right afterwards, so fonts and
 * pictures must have loaded before. A whole page gets the amount to shrink by as an argument, a
 * medium in a data attribute.
 */
import lowFont from "pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf?url";
import { afterEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { URL } from "../../../../src/core/url/URL.ts";
import { FontLoadWaiter } from "../../../../src/epub/documents/layout/FontLoadWaiter.ts";
import { FitToViewportBehaviour } from "../../../../src/epub/documents/layout/page/FitToViewportBehaviour.ts";
import { ShrinkingElementBehaviour } from "../../../../src/epub/documents/layout/page/ShrinkingElementBehaviour.ts";
import type { IProcessedDocument } from "../../../../src/epub/documents/preparation/IProcessedDocument.ts";
import { rectOf, removePages, runProcessors, showPage } from "./shownPage.ts";

afterEach(removePages);

/**
 * The single quotes inside let the URL stand in a double-quoted src attribute. Its 100 by 100
 * pixels are the starting size in the sums below.
 */
const square = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='100' height='100'/>";

describe("a page that was cut", () => {
	const fitPage = (page: Document, shrinkAmount = 0) => {
		const source = { getContentUrl: () => new URL("https://book.test/a.xhtml") } as IProcessedDocument;
		new FitToViewportBehaviour(page.documentElement, shrinkAmount, source).attach();
		return page.documentElement.style;
	};

	// The last column is the start of the expected transform, empty for a page that isn't scaled.
	// What can be seen below the edge counts, not the height of a box: ten lines of 41 pixels make
	// 410, but the letters of the last one end above 400. The 100 in the last row gives 400 / (400
	// + 100) = 0.8.
	it.each<[string, string, number, string]>([
		["that fits fills its frame", '<div style="height: 90px">a</div>', 0, ""],
		["that is 5 % too tall is scaled", '<div style="height: 420px"></div><hr>', 0, "scale(0."],
		["that is 0.5 % too tall is not", '<div style="height: 402px"></div>', 0, ""],
		[
			"whose last line sticks out by its leading is not",
			'<p style="margin: 0; line-height: 41px">a<br>b<br>c<br>d<br>e<br>f<br>g<br>h<br>i<br>j</p>',
			0,
			"",
		],
		[
			"that ends with a title in the middle of a box as high as a page is not",
			'<p>a</p><div style="height: 400px; display: flex; align-items: center"><h1>a</h1></div>',
			0,
			"",
		],
		[
			"that ends with a text in a box that hides what is too much is",
			`<div style="height: 430px; overflow: hidden">${"a<br>".repeat(21)}</div>`,
			0,
			"scale(0.",
		],
		["that had to give up more is scaled by as much", "a", 100, "scale(0.8)"],
	])("%s", async (_, body, shrinkAmount, transform) => {
		const info = vi.spyOn(Logger, "logInfo").mockImplementation(() => {});
		const style = fitPage(await showPage(body), shrinkAmount);
		// An empty expectation has length 0, and slice(0, undefined) keeps the whole string, so an
		// unexpected transform still fails the comparison.
		expect(style.transform.slice(0, transform.length || undefined)).toBe(transform);
		expect(info.mock.calls).toHaveLength(transform ? 1 : 0);
		info.mockRestore();
	});

	it.each([
		["reach a little into the margin below", 3, 20, 0],
		["just fill the page", 4, 18, 0],
		["do so under a margin of the whole document", 3, 20, 30],
	])("shows its last letters whole where they %s", async (_, padding, lineHeight, margin) => {
		// A line height of 20 gives 19 lines and the one with the b element, 20 * 20 + 3 = 403
		// pixels. With 18 it is 22 * 18 + 4 = 400. The last letters reach the edge at 400 either
		// way, so the viewport has to grow to show them whole.
		const lines = "g<br>".repeat(Math.floor(400 / lineHeight) - 1);
		const page = await showPage(
			`<p style="margin: -${margin}px 0 0; padding-top: ${padding}px; line-height: ${lineHeight}px">${lines}<b>g</b></p>`,
			`html { margin-top: ${margin}px }`,
		);
		fitPage(page);
		const { bottom } = rectOf(page, "b");
		expect(bottom).toBeGreaterThanOrEqual(400);
		expect(page.defaultView?.innerHeight).toBeGreaterThan(bottom);
	});

	// WebKit lets no style change what a font claims.
	it.runIf("ascentOverride" in FontFace.prototype)(
		"has room for letters that their font denies",
		async () => {
			// The face claims no room under the baseline, so the rectangle of the b element leaves
			// out the tail of the g. The last line spans 372 to 412, the claimed 14 pixels sit in
			// its middle from 385 to 399, and the tail hangs below them.
			const css = `@font-face { font-family: low; src: url("${lowFont}"); ascent-override: 70%; descent-override: 0% }`;
			const lines = "g<br>".repeat(9);
			const page = await showPage(
				`<p style="margin: 0; padding-top: 12px; font: 20px/40px low">${lines}<b>g</b></p>`,
				css,
			);
			// Measured any earlier, the lines could still be set in the fallback font.
			await page.fonts.ready;
			fitPage(page);
			expect(page.defaultView?.innerHeight).toBeGreaterThan(rectOf(page, "b").bottom + 4);
		},
	);

	it("shrinks its pictures first", async () => {
		const page = await showPage(
			`<img src="${square}" style="display: block; height: 300px"><div style="height: 160px">a</div>`,
		);
		fitPage(page, 70);
		const { width, height } = rectOf(page, "img");
		// The content is just 60 pixels too tall, but the 70 that were passed decide: 300 - 3 - 70
		// = 227, where the 3 are another 1 % of the picture.
		expect(height).toBeCloseTo(300 * (1 - 0.01 - 70 / 300));
		expect(width).toBeCloseTo(height);
		expect(page.documentElement.style.transform).toBe("");
	});

	it("keeps the proportions of pictures in a last box that gives up its room", async () => {
		// Half of the box is 200 at first. The width attribute would hold the width there while
		// the height shrinks with the box.
		const picture = `<img src="${square}" width="200" height="200" style="height: 50%">`;
		const page = await showPage(`<p>a</p><div style="height: 400px">${picture}</div>`);
		fitPage(page);
		const { width, height } = rectOf(page, "img");
		expect(height).toBeLessThan(199);
		expect(width).toBeCloseTo(height);
	});
});

describe("a medium that must become lower", () => {
	const shrink = async (wrapperStyle: string, imageStyle = "", attributes = "") => {
		const image = `<img src="${square}" data-lumestra-shrinking-element="40" ${attributes} style="${imageStyle}">`;
		const page = await showPage(`<p>a</p><div id="w" style="${wrapperStyle}">${image}</div>`);
		new ShrinkingElementBehaviour(page.querySelector("img") as HTMLElement).attach();
		const { width, height } = rectOf(page, "img");
		return [width, height, rectOf(page, "#w").height].map(Math.round);
	};

	it("keeps its proportions", async () => {
		expect((await shrink("")).slice(0, 2)).toEqual([60, 60]);
	});

	it("takes a wrapper of a fixed height with it", async () => {
		expect(await shrink("height: 100px")).toEqual([60, 60, 60]);
	});

	it("lets a wrapper give its empty room first", async () => {
		// Of the 40 pixels, 130 - 100 = 30 are empty room. The picture loses the other 10, so both
		// end at 90.
		expect(await shrink("height: 130px")).toEqual([90, 90, 90]);
	});

	it("fills its line when it was made a block", async () => {
		expect(await shrink("", "display: block", "data-lumestra-blockified=''")).toEqual([300, 60, 60]);
	});

	it.each([
		['<div align="center">', "center"],
		['<div dir="rtl">', "right"],
		['<div dir="rtl" style="text-align: end">', "left"],
		['<div style="text-align: right">', "right"],
	])("stays in its place in the line of %s", async (wrapper, position) => {
		const attributes = 'data-lumestra-shrinking-element="40" data-lumestra-blockified=""';
		const page = await showPage(`${wrapper}<img src="${square}" ${attributes} style="display: block"></div>`);
		const image = page.querySelector("img") as HTMLElement;
		new ShrinkingElementBehaviour(image).attach();
		expect(image.style.objectPosition.split(" ")[0]).toBe(position);
	});

	it("gives back the room that a scaled block took for it", async () => {
		// The block is 100 high, shows 50 and hands back the rest through its margin. With a
		// picture of 60 it shows 30, and the margin has to become -30. Left at -50, it would pull
		// the paragraph up to 10.
		const styles = "width: 200px; margin-bottom: -50px; transform: scale(0.5)";
		const page = await showPage(
			`<div data-lumestra-scale="0.5 0" style="${styles}"><img src="${square}" style="display: block"
				data-lumestra-shrinking-element="40"></div><p>a</p>`,
			"p { margin: 0 } div { transform-origin: left top }",
		);
		new ShrinkingElementBehaviour(page.querySelector("img") as HTMLElement).attach();
		expect([rectOf(page, "div").bottom, rectOf(page, "p").top]).toEqual([30, 30]);
	});

	it("is left alone without an amount", async () => {
		const page = await showPage(`<img src="${square}" data-lumestra-shrinking-element="x">`);
		new ShrinkingElementBehaviour(page.querySelector("img") as HTMLElement).attach();
		expect(rectOf(page, "img").height).toBe(100);
	});
});

describe("the wait for fonts", () => {
	it("ends when they are there", async () => {
		const page = await showPage("a");
		await runProcessors(page, new FontLoadWaiter(["a"]));
	});

	it("ends after two seconds when they are not", async () => {
		const page = await showPage("a");
		vi.useFakeTimers();
		// An own property hides the getter of the prototype for this page alone. Its promise never
		// settles, so the wait can end by its time limit only.
		Object.defineProperty(page.fonts, "ready", { value: new Promise(() => {}) });
		const ended = vi.fn();
		const waiting = runProcessors(page, new FontLoadWaiter([])).then(ended);
		await vi.advanceTimersByTimeAsync(1999);
		expect(ended).not.toHaveBeenCalled();
		await vi.advanceTimersByTimeAsync(1);
		await waiting;
		vi.useRealTimers();
	});
});
