/*
 * Runs the layout mends on small pages in a real browser and measures the result. Most tests put
 * markup with known sizes on a page 300 px wide, let a mend work on it and compare rectangles or
 * computed styles. Fixers go through runInRounds, whose steps finishWork carries out to the end,
 * while simpler mends are plain functions that get an element or the document. A few tests run the
 * whole list of cutMends, because what one mend does there may affect another. Media tests await
 * runProcessors, since pictures have to load first.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { finishWork } from "../../../../src/engine/support/BackgroundWork.ts";
import { DomMutationRecorder } from "../../../../src/epub/documents/dom/DomMutationRecorder.ts";
import { stackTallColumns } from "../../../../src/epub/documents/layout/beforeCut/columnsInRow.ts";
import { keepCaptions } from "../../../../src/epub/documents/layout/beforeCut/keepCaptions.ts";
import { partPagePictures } from "../../../../src/epub/documents/layout/beforeCut/partPagePictures.ts";
import { raiseHeadings } from "../../../../src/epub/documents/layout/beforeCut/raiseHeadings.ts";
import { shrinkFloatingPictures } from "../../../../src/epub/documents/layout/beforeCut/shrinkFloatingPictures.ts";
import { TableLayoutFixer } from "../../../../src/epub/documents/layout/beforeCut/TableLayoutFixer.ts";
import { cutMends } from "../../../../src/epub/documents/layout/cutMends.ts";
import { mendElements } from "../../../../src/epub/documents/layout/mendLayout.ts";
import { keepNumbersOffText } from "../../../../src/epub/documents/layout/overlaps/keepNumbersOffText.ts";
import { loosenHeadings } from "../../../../src/epub/documents/layout/overlaps/loosenHeadings.ts";
import { openBox } from "../../../../src/epub/documents/layout/overlaps/openBox.ts";
import { separateSpeakers } from "../../../../src/epub/documents/layout/overlaps/separateSpeakers.ts";
import { fixDrawingHeights } from "../../../../src/epub/documents/layout/pictures/fixDrawingHeights.ts";
import { fixMediaSizes } from "../../../../src/epub/documents/layout/pictures/fixMediaSizes.ts";
import { fixNarrowFloats } from "../../../../src/epub/documents/layout/pictures/fixNarrowFloats.ts";
import { fixPicturesInColumn } from "../../../../src/epub/documents/layout/pictures/fixPicturesInColumn.ts";
import { fixSqueezedPictures } from "../../../../src/epub/documents/layout/pictures/fixSqueezedPictures.ts";
import { MediaLoadWaiter } from "../../../../src/epub/documents/layout/pictures/MediaLoadWaiter.ts";
import { runInRounds } from "../../../../src/epub/documents/layout/runInRounds.ts";
import { alignListings } from "../../../../src/epub/documents/layout/width/alignListings.ts";
import { capSideSpace } from "../../../../src/epub/documents/layout/width/capSideSpace.ts";
import { fixNegativeMargins } from "../../../../src/epub/documents/layout/width/fixNegativeMargins.ts";
import { HorizontalOverflowFixer } from "../../../../src/epub/documents/layout/width/HorizontalOverflowFixer.ts";
import { LineStartFixer } from "../../../../src/epub/documents/layout/width/LineStartFixer.ts";
import { ListIndentFixer } from "../../../../src/epub/documents/layout/width/ListIndentFixer.ts";
import { MarginOverflowFixer } from "../../../../src/epub/documents/layout/width/MarginOverflowFixer.ts";
import { shrinkFormula } from "../../../../src/epub/documents/layout/width/shrinkFormula.ts";
import { WholeLineFixer } from "../../../../src/epub/documents/layout/width/WholeLineFixer.ts";
import { WideRowFixer } from "../../../../src/epub/documents/layout/width/WideRowFixer.ts";
import { hideFarBlocks, showFarBlocks } from "../../../../src/epub/documents/longChapters/farBlocks.ts";
import { rectOf, removePages, runProcessors, showPage } from "./shownPage.ts";

/**
 * The picture is a data URL that needs no network and draws nothing; just its own width and height
 * count. The SVG uses single quotes inside, so the result can stand in a src attribute with double
 * quotes.
 */
const picture = (width: number, height: number) =>
	`data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='${width}' height='${height}'/>`;

// Pages stay open until a test has ended, so a test can open a second page and compare it with the
// first.
afterEach(removePages);

describe("what doesn't fit a page", () => {
	// Each case gives a name, the markup, the inline transform expected on #x and what isMitigated
	// should report. An empty transform means that #x came back by other means than moving or
	// scaling. The numbers follow from the page width of 300 px: a box at 250 px that is 100 px
	// wide ends at 350 and moves by -50 px, and a box of 450 px is scaled by 300 / 450 = 0.666667.
	// The page number at 270 px is 60 px wide, and half of that ends exactly at 300.
	it.each<[string, string, string, boolean]>([
		["text without spaces", `<p id="x">${"a".repeat(40)}</p>`, "", true],
		["a word that would become too small to read", `<p id="x">a ${"b".repeat(600)}</p>`, "", false],
		[
			"a word of letters with a size of their own",
			`<p id="x"><b style="font-size: 16px">${"a".repeat(31)}</b>,</p>`,
			"",
			false,
		],
		[
			"a word of a title",
			`<p><b id="x"><span style="font-size: 40px">${"a".repeat(18)}</span></b></p>`,
			"",
			true,
		],
		[
			"a word with wide spaces between its letters",
			`<h1 style="letter-spacing: 4px; font: 30px/1 monospace"><i id="x">${"a".repeat(15)}</i></h1>`,
			"",
			true,
		],
		["a web address", `<p id="x">https://${"a".repeat(28)}</p>`, "", false],
		[
			"a web address in a table",
			`<table id="x"><tr><td>a<td><a>https://${"a".repeat(52)}</a></table>`,
			"",
			false,
		],
		["a web address in a listing", `<pre id="x">a\nhttps://${"a".repeat(28)}</pre>`, "", true],
		[
			"lines of code that would become too small to read",
			`<pre id="x">${"a b ".repeat(50)}</pre>`,
			"",
			false,
		],
		[
			"rubies without spaces that would become too small to read",
			`<p id="x">${"<ruby>a<rt>b</rt></ruby>".repeat(200)}</p>`,
			"",
			false,
		],
		["a word behind a wide indent", '<p id="x" style="text-indent: 280px">words</p>', "", false],
		["a box in the middle", '<div id="x" style="width: 450px; margin: auto">a</div>', "", false],
		["a box of a fixed width", '<div id="x" style="width: 450px">a</div>', "", false],
		[
			"a table with cells of a fixed width",
			'<table id="x" width="450"><tr><td width="150">a<td width="300">a</table>',
			"",
			false,
		],
		["a box made for wide screens", '<div id="x" style="min-width: 450px">a</div>', "", false],
		[
			"a drawing behind placed labels",
			'<div id="x" style="width: 600px; height: 90px; background: linear-gradient(red, red)"></div>',
			"scale(0.5)",
			true,
		],
		[
			"a picture below placed labels",
			`<div id="x" style="position: relative; width: 600px"><img src="${picture(600, 90)}" style="width: 100%"/><i style="position: absolute; left: 200px; top: 9px">a</i></div>`,
			"scale(0.5)",
			true,
		],
		[
			"a picture whose labels move with it",
			`<div id="x" style="position: relative; width: 600px"><img src="${picture(600, 90)}" style="width: 100%"/><i style="position: absolute; left: 30%; top: 9px">a</i></div>`,
			"",
			false,
		],
		[
			"a formula between paragraphs",
			`<p>a</p><math id="x" display="block"><mrow>${"<mi>a</mi><mo>+</mo>".repeat(15)}</mrow></math>`,
			"",
			true,
		],
		["preformatted text", `<pre id="x" style="width: 450px">${"a b ".repeat(10)}</pre>`, "", true],
		[
			"code in a box as wide as some letters",
			`<pre id="x" style="width: 10em">${"a".repeat(18)}</pre>`,
			"",
			true,
		],
		[
			"a box that is placed",
			'<div id="x" style="position: absolute; left: 250px; width: 100px">a</div>',
			"translateX(-50px)",
			false,
		],
		[
			"a page number beside the text",
			'<i id="x" style="position: absolute; left: 270px; width: 60px">9</i>',
			"scale(0.5)",
			false,
		],
		[
			"a line number",
			'<i id="x" style="position: absolute; left: -20px; width: 60px">9</i>',
			"translateX(20px)",
			false,
		],
		[
			"a box with a negative margin",
			'<div id="x" style="width: 100px; margin-left: -20px">a</div>',
			"translateX(20px)",
			false,
		],
		[
			"a number that the book has moved to the margin",
			'<i id="x" style="position: absolute; left: 20px; width: 40px; transform: translateX(-100%)">9</i>',
			"translateX(20px) matrix(1, 0, 0, 1, -40, 0)",
			false,
		],
		[
			"a wide box that the book has moved to the middle",
			'<div id="x" style="position: absolute; left: 50%; width: 400px; transform: translateX(-50%)">a</div>',
			"translateX(-150px) scale(0.75)",
			true,
		],
		[
			"a placed box that is too wide",
			'<div id="x" style="position: absolute; left: 0; width: 450px">a</div>',
			"scale(0.666667)",
			true,
		],
	])("what sticks out of a page is brought back: %s", async (_, body, transform, isMitigated) => {
		// Two cases start with a transform from the book. The number spans -20 to 20 px, so a move
		// of 20 px is put in front of the book's own, which the browser reports as a matrix. The
		// centred box spans -50 to 350 px, and its transform is replaced: scaled by 0.75 it is 300
		// px wide, and -150 px takes it from left: 50% to the edge.
		const page = await showPage(body);
		// The first argument says how to treat a box that cuts off or scrolls its content, and
		// other tests pass openBox there. It is left out here, so just the treatment of formulas
		// is plugged in.
		const fixer = new HorizontalOverflowFixer(undefined, shrinkFormula);
		finishWork(runInRounds([page.documentElement], [fixer]));
		const { left, right } = rectOf(page, "#x");
		// One pixel of tolerance on each side allows for rounding, which is why 301 and not 300 is
		// the limit throughout these tests.
		expect(left).toBeGreaterThanOrEqual(-1);
		expect(right).toBeLessThanOrEqual(301);
		expect(page.body.scrollWidth).toBeLessThanOrEqual(301);
		// The letters of the whole document must not shrink for the sake of one wide element, so
		// the body may not get a font size of its own.
		expect(page.body.style.fontSize).toBe("");
		// The style is compared as text, so the order of the functions and the rounding to six
		// digits count as well.
		expect((page.querySelector("#x") as HTMLElement).style.transform).toBe(transform);
		// The flag can't be told from the transform: the page number is scaled to half and still
		// expects false, while text without spaces gets no transform and expects true.
		expect(fixer.isMitigated()).toBe(isMitigated);
	});

	// The formula stands in the middle of a line of text. It may become smaller or break, but its
	// paragraph has to stay at 16 px, or one long formula would change the look of the words
	// around it.
	it("the text around a wide formula keeps its size", async () => {
		const formula = `<math><mrow>${"<mi>a</mi><mo>+</mo>".repeat(20)}</mrow></math>`;
		const page = await showPage(`<p id="x">${"text ".repeat(9)}${formula}</p>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(undefined, shrinkFormula)]));
		expect(page.body.scrollWidth).toBeLessThanOrEqual(301);
		expect(getComputedStyle(page.querySelector("p") as Element).fontSize).toBe("16px");
	});

	// Each case wraps the same parts differently, because a row, loose children of the formula and
	// a formula with an annotation are different trees in which the places for line breaks have to
	// be found.
	it.each<[string, (parts: string) => string]>([
		["with its parts in a row", (parts) => `<mrow>${parts}</mrow>`],
		// WebKit can't break its lines.
		...(navigator.userAgent.includes("Chrome")
			? [["with its parts in no row", (parts: string) => parts] as [string, (parts: string) => string]]
			: []),
		[
			"with a note",
			(parts: string) => `<semantics><mrow>${parts}</mrow><annotation>a</annotation></semantics>`,
		],
	])("a formula that would become too small to read is broken into lines: %s", async (_, wrap) => {
		// A small matrix stands at the start, followed by 60 pairs of a plus sign and a letter.
		// Line breaks belong between those pairs, not inside the matrix.
		const matrix = "<mtable><mtr><mtd>a</mtd></mtr><mtr><mtd>b</mtd></mtr></mtable>";
		const parts = matrix + "<mo>+</mo><mi>a</mi>".repeat(60);
		const page = await showPage(`<math display="block">${wrap(parts)}</math>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(undefined, shrinkFormula)]));
		const formula = page.querySelector("math") as Element;
		expect(getComputedStyle(formula).fontSize).toBe("16px");
		// The 120 signs would be far higher than this if each stood in a line of its own, so the
		// limit tells broken lines from a mere column of signs.
		expect(formula.getBoundingClientRect().height).toBeLessThan(250);
		const [upper, lower] = Array.from(page.querySelectorAll("mtd"), (cell) => cell.getBoundingClientRect());
		// The two rows of the matrix still have to lie one below the other. A missing cell gives
		// NaN, and no comparison with NaN holds, so the test fails instead of passing on nothing.
		expect(lower?.top).toBeGreaterThanOrEqual(upper?.bottom ?? Number.NaN);
		expect(page.body.scrollWidth).toBeLessThanOrEqual(301);
	});

	// Five equations of three cells each fill one row: a letter, a value with some space behind
	// it, and an empty cell that parts it from the next one. Shrinking 15 cells to the page width
	// would leave tiny letters, so the size has to remain 16 px.
	it("equations side by side come one below the other rather than become tiny", async () => {
		const equation = "<mtd><mi>a</mi></mtd><mtd><mo>=</mo><mn>1000000</mn><mspace width='2em'/></mtd><mtd/>";
		const page = await showPage(`<math><mtable><mtr>${equation.repeat(5)}</mtr></mtable></math>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(undefined, shrinkFormula)]));
		expect(getComputedStyle(page.querySelector("math") as Element).fontSize).toBe("16px");
		expect(page.body.scrollWidth).toBeLessThanOrEqual(301);
	});

	// Both rows have an empty first cell and a long sum in the second, as in a derivation where
	// the left side isn't repeated. The sum has to break inside its cell while the table keeps its
	// rows.
	it("the lines of a derivation are broken where they are too long for the page", async () => {
		const sum = `<mtd><mrow><mo>=</mo>${"<mi>a</mi><mo>+</mo>".repeat(30)}</mrow></mtd>`;
		const page = await showPage(`<math><mtable>${`<mtr><mtd/>${sum}</mtr>`.repeat(2)}</mtable></math>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(undefined, shrinkFormula)]));
		expect(getComputedStyle(page.querySelector("math") as Element).fontSize).toBe("16px");
		const letters = Array.from(page.querySelectorAll("mi"), (letter) => letter.getBoundingClientRect());
		expect(Math.max(...letters.map(({ right }) => right))).toBeLessThanOrEqual(301);
		// The first row holds the letters 0 to 29, so letter 30 opens the second row. It must
		// start below the last broken line of the first row, not beside or over it.
		expect(letters[30]?.top).toBeGreaterThanOrEqual(letters[29]?.bottom ?? Number.NaN);
	});

	// Here the cells hold bare numbers in 14 columns, and breaking the row would destroy the
	// matrix. Cell 13 is the last one of the first row: its top must equal that of cell 0, and its
	// right edge must fit the page, which leaves a smaller size as the way out.
	it("a matrix that is too wide is made smaller and keeps its columns", async () => {
		const row = `<mtr>${"<mtd><mn>12345</mn></mtd>".repeat(14)}</mtr>`;
		const page = await showPage(`<math><mtable>${row.repeat(2)}</mtable></math>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(undefined, shrinkFormula)]));
		const cells = Array.from(page.querySelectorAll("mtd"), (cell) => cell.getBoundingClientRect());
		expect(cells[13]?.top).toBe(cells[0]?.top);
		expect(cells[13]?.right).toBeLessThanOrEqual(301);
	});

	// The box spans 20 to 280 px and the number reaches 10 px beyond it, to 290. That is outside
	// the box but inside the page, so there is nothing to mend.
	it("text keeps its size where a number sticks out of its box, but not out of the page", async () => {
		const number = '<i style="position: absolute; right: -10px">9</i>';
		const page = await showPage(`<div id="x" style="position: relative; margin: 0 20px">a ${number}</div>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
		expect(getComputedStyle(page.querySelector("#x") as Element).fontSize).toBe("16px");
	});

	// The line breaks are forbidden at different places in these cases: on the code, on the
	// phrases in it, or by inline blocks that hold a line each. The same long word has to break in
	// all of them.
	it.each([
		["a box for each line", "pre", "code { white-space: pre-wrap } i { display: inline-block }"],
		["lines that stay whole", "pre", "code { white-space: pre }"],
		[
			"a box for each line, and lines that stay whole",
			"pre",
			"code { white-space: pre } i { display: inline-block }",
		],
		["phrases that stay whole", "p", "code { font: inherit; white-space: nowrap }"],
		["phrases that stay whole in a box", "div", "code { font: inherit; white-space: nowrap }"],
		["phrases in italics that stay whole", "p", "i { white-space: nowrap }"],
	])("a word that is too long is broken, not made smaller, in code with %s", async (_, name, css) => {
		// The markup is built by a function because the test needs it twice, once with the long
		// word and once with a short text as a measure.
		const show = (text: string) => showPage(`<${name}><code><i>${text}</i>\n<i>c</i></code></${name}>`, css);
		const page = await show(`a ${"b".repeat(60)}`);
		finishWork(runInRounds([page.documentElement], [new WholeLineFixer(), new HorizontalOverflowFixer()]));
		expect(page.body.scrollWidth).toBe(300);
		// The second phrase, "c", has to be as wide as on a page where nothing is too long. That
		// shows that its letters kept their size and that its box wasn't stretched.
		expect(rectOf(page, "i:last-child").width).toBe(rectOf(await show("a"), "i:last-child").width);
	});

	// The phrase from "Section" to the exclamation mark has 33 characters. At roughly 18 px each
	// it needs about twice the page width, so its no-break spaces become plain ones. The space
	// before the mark stays as it is, since a line should not begin with it, and "10 am" is short
	// enough to remain whole.
	it("a long phrase with no-break spaces is parted at them, and a short one stays whole", async () => {
		const page = await showPage(
			"<p>Go to Section\u00a0One\u00a0\u00a0Introduction\u00a0Again\u00a0! at 10\u00a0am</p>",
		);
		page.body.style.font = "30px monospace";
		finishWork(runInRounds([page.documentElement], [new WholeLineFixer(), new HorizontalOverflowFixer()]));
		const paragraph = page.querySelector("p") as Element;
		expect(getComputedStyle(paragraph).fontSize).toBe("30px");
		// The double space keeps its two characters: spaces are exchanged one for one, so the text
		// keeps its length.
		expect(paragraph.textContent).toBe("Go to Section One  Introduction Again\u00a0! at 10\u00a0am");
	});

	// The table needs 450 px and stands in a section with margins of 8 px. The table alone may
	// change, and the paragraph beside it in the same section has to stay at 16 px.
	it("the text around a table that is too wide keeps its size", async () => {
		const table = '<table><tr><td style="min-width: 450px">a</table>';
		const page = await showPage(`<section><p>a</p>${table}</section>`, "section { margin: 0 8px }");
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
		expect(getComputedStyle(page.querySelector("p") as Element).fontSize).toBe("16px");
	});

	// The first cell claims 280 px, which leaves about 20 px for the code. If the word were simply
	// allowed to break anywhere, it would become a narrow column of two or three letters, so a
	// width above 60 px is required.
	it("a long word in a wide table is not broken after every few letters", async () => {
		const page = await showPage(
			`<table><tr><td style="min-width: 280px">a<td><code>${"b".repeat(30)}</code></table>`,
		);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
		expect(rectOf(page, "table").right).toBeLessThanOrEqual(301);
		expect(rectOf(page, "code").width).toBeGreaterThan(60);
	});

	// The italic element has a padding of 400 px and no text, so the page stays too wide whatever
	// is done. The code fits by itself and must not be made smaller in a useless attempt, and the
	// fixer may not report a change.
	it("code keeps its size where something else sticks out of the page and can't be brought back", async () => {
		const page = await showPage('<p><i style="padding-left: 400px"></i></p><pre>code</pre>');
		const { width } = rectOf(page, "pre");
		const readSize = () => getComputedStyle(page.querySelector("pre") as Element).fontSize;
		const size = readSize();
		const fixer = new HorizontalOverflowFixer();
		finishWork(runInRounds([page.documentElement], [fixer]));
		// This confirms the premise of the test: the page is still too wide after the fixer has
		// run.
		expect(page.body.scrollWidth).toBeGreaterThan(width);
		expect(readSize()).toBe(size);
		expect(fixer.isMitigated()).toBe(false);
	});

	// The paragraph holds 60 letters, each inside 50 nested elements, which makes 3000 elements.
	// Turning the steps into an array carries them out as well as counting them, so finishWork
	// isn't needed here.
	it("text that is too wide is brought back in a few steps, however many elements it stands in", async () => {
		const page = await showPage(`<p id="x">${`${"<b>".repeat(50)}a${"</b>".repeat(50)}`.repeat(60)}</p>`);
		// Each step may cost a layout.
		const steps = Array.from(runInRounds([page.documentElement], [new HorizontalOverflowFixer()])).length;
		// With a step for each element there would be thousands, so the limit shows that the work
		// doesn't grow with the depth of the markup.
		expect(steps).toBeLessThan(200);
		expect(page.body.scrollWidth).toBeLessThanOrEqual(301);
	});

	// The first box is 301 px wide, within the tolerance of one pixel. The second one sticks out
	// only inside a box that scrolls, and without openBox such content counts as reachable. The
	// markup is compared as a whole, so not even an empty style attribute may be left behind.
	it("what sticks out by a pixel, or can be scrolled to, is left alone", async () => {
		const markup =
			'<div style="width: 301px">a</div><div style="overflow: auto"><div style="width: 450px">a</div></div>';
		const page = await showPage(markup);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
		expect(page.body.innerHTML).toBe(markup);
	});

	// With openBox the same kind of box is treated differently. Its 60 px can't hold the text, so
	// it has to grow until its height equals its scroll height, and the lines have to wrap within
	// 300 px.
	it("a box that scrolls shows all its text on a page, where nobody can scroll", async () => {
		const style = "overflow: auto; height: 60px";
		const page = await showPage(`<pre id="x" style="${style}">${"a b ".repeat(50)}</pre><p id="y">a</p>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(openBox)]));
		const { scrollHeight, scrollWidth } = page.querySelector("#x") as Element;
		expect(scrollWidth).toBe(300);
		expect(rectOf(page, "#x").height).toBe(scrollHeight);
	});

	// A box shows all its text when its height equals its scroll height. The cases limit the
	// height in different ways: directly, with clipping, through max-height, with lines of 80 px
	// in a box of 20 px, and through top and bottom of a placed box. Removing one property would
	// not mend all of them.
	it.each([
		"height: 40px",
		"height: 40px; overflow: hidden",
		"max-height: 3em",
		"height: 20px; font: 40px/2 serif",
		"position: absolute; top: 0; bottom: 90%",
	])("a box that is too small for its text becomes as high as the text: %s", async (style) => {
		const page = await showPage(`<div id="x" style="${style}">${"words ".repeat(60)}</div>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(openBox)]));
		expect(rectOf(page, "#x").height).toBe(page.querySelector("#x")?.scrollHeight);
	});

	// The box is anchored at its bottom edge, 400 px below the top of its container. Its bottom is
	// measured beforehand and has to be the same afterwards, so the added height goes up and
	// pushes nothing over the text below.
	it("a box at the bottom of another grows upwards when it is too small for its text", async () => {
		const page = await showPage(
			`<div style="position: relative; height: 400px"><p id="x" style="position: absolute; bottom: 0; height: 20px">${"words ".repeat(30)}</p></div>`,
		);
		const { bottom } = rectOf(page, "#x");
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(openBox)]));
		expect(rectOf(page, "#x").height).toBe(page.querySelector("#x")?.scrollHeight);
		expect(rectOf(page, "#x").bottom).toBe(bottom);
	});

	// Placed boxes take no room in the flow, so a frame of 60 px says nothing about how far their
	// text reaches. Once such boxes are opened, they would lie over each other or over the
	// paragraph that follows.
	it.each([
		["on a picture", `<img src="${picture(300, 60)}"/><div class="placed">${"words ".repeat(60)}</div>`],
		["side by side", `<div class="placed">${"words ".repeat(60)}</div>`.repeat(2)],
		[
			"beside a picture, in a frame of a fixed height",
			`<div class="placed" style="left: 50%"><img src="${picture(90, 60)}"></div>
			<div class="placed" style="height: 60px">${"words ".repeat(60)}</div>`,
		],
	])("long texts that a book has placed %s cover nothing that follows", async (_, content) => {
		const page = await showPage(
			`<style>.placed { position: absolute; top: 0; width: 40% }</style>
			<div style="position: relative; height: 60px">${content}</div><p id="y">what follows</p>`,
		);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(openBox)]));
		// The list holds whole rectangles in document order, with the paragraph that follows at
		// the end.
		const tops = Array.from(page.querySelectorAll(".placed, #y"), (text) => text.getBoundingClientRect());
		for (const [index, { top }] of tops.entries()) {
			// Each box has to begin at or below the end of the one before it. The first has no
			// predecessor and is compared with 0, the top of the page.
			expect(top).toBeGreaterThanOrEqual(tops[index - 1]?.bottom ?? 0);
		}
	});

	// The large number has a negative z-index and is meant to lie under the title. The check
	// therefore asks for an overlap: the title must still begin above the lower edge of the
	// number, so the mend for overlapping boxes may not part the two.
	it("an ornament behind a title stays there", async () => {
		const page = await showPage(
			'<div id="x"><i>12</i><h2>Title</h2></div>',
			"#x { position: relative } i { position: absolute; z-index: -1; font-size: 80px; line-height: 1 }",
		);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(openBox)]));
		expect(rectOf(page, "h2").top).toBeLessThan(rectOf(page, "i").bottom);
	});

	// Flex items, grid cells and table cells need different styles to leave their row, but the
	// outcome is the same: three boxes that start at 0 and are 300 px wide. In the grid each word
	// of 12 letters would have just 100 px.
	it.each([
		"div { display: flex }",
		"div { display: grid; grid-template-columns: 1fr 1fr 1fr }",
		"i { display: table-cell }",
	])("boxes in a row that is too wide for the page come one below the other: %s", async (css) => {
		const items = `<i>${"a".repeat(12)}</i>`.repeat(3);
		const page = await showPage(`<div>${items}</div>`, css);
		finishWork(runInRounds([page.documentElement], [new WideRowFixer()]));
		const boxes = Array.from(page.querySelectorAll("i"), (item) => item.getBoundingClientRect());
		expect(boxes.map(({ left, width }) => [left, width])).toEqual(Array(3).fill([0, 300]));
		expect(boxes[2]?.top).toBeGreaterThanOrEqual(boxes[1]?.bottom ?? Number.NaN);
	});

	// Books move titles for screen readers far outside the page. Bringing one back would show text
	// that should not be seen, and making room for it would ruin the page, so both mends have to
	// ignore it.
	it.each(["left: -999em", "right: -999em", "margin-left: -9999px"])(
		"a title that a book hides far outside the page stays hidden: %s",
		async (place) => {
			const page = await showPage(
				`<div><h2>For <i>listeners</i></h2>text</div>`,
				`h2 { position: absolute; ${place} }`,
			);
			// The title matches the selector and hangs out on the left in two of the cases. Taken
			// for a negative margin, it would push the document thousands of pixels to the right,
			// which the check of the block's left edge at 0 rules out.
			fixNegativeMargins(page, ["h2"]);
			finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
			const { left, right } = rectOf(page, "i");
			expect(right < 0 || left > 300).toBe(true);
			expect(rectOf(page, "div").left).toBe(0);
			expect(getComputedStyle(page.querySelector("div") as Element).fontSize).toBe("16px");
		},
	);

	// A width of 100 % plus the margin of 24 px makes 324 px. The table gives up 24 px of its
	// width and keeps its margin, so it spans 24 to 300 px instead of being moved or scaled.
	it("a table that should fill the page fills the room beside its margin", async () => {
		const page = await showPage("<table><tr><td>1<td>2</table>", "table { width: 100%; margin-left: 24px }");
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
		expect(rectOf(page, "table")).toMatchObject({ left: 24, right: 300 });
	});

	// The padding of 100 px ends the text at 200 px, and the notes use the room beside it: the
	// first spans 220 to 300 px and the other two 210 to 290 px. If capSideSpace narrowed this
	// margin as it does elsewhere, the text would run under the note.
	it.each([
		"position: absolute; right: 0; width: 80px",
		"float: right; width: 80px; margin-right: -90px",
		"float: right; width: 80px; position: relative; right: -90px",
	])("a note beside the text keeps the margin that it stands in: %s", async (style) => {
		const css = `body { position: relative; padding-right: 100px } i { ${style} }`;
		const page = await showPage(`<p>${"word ".repeat(20)}<i>note</i></p>`, css);
		capSideSpace(page);
		const { left, right } = rectOf(page, "i");
		expect(left).toBeGreaterThanOrEqual(rectOf(page, "p").right);
		expect(right).toBeLessThanOrEqual(300);
	});

	// The numbers stand at 60 px, inside the left padding of 100 px, and two of three lines have
	// none beside them in a poem like this. The text has to stay at 100 px all the same.
	it("the numbers of a poem's lines keep the margin that they stand in", async () => {
		const lines = ["5", "10", "15"].map((number) => `<p>Line</p><p>Line<i>${number}</i></p>`);
		const css = "body { padding-left: 100px } i { position: absolute; left: 60px }";
		const page = await showPage(lines.join(""), css);
		capSideSpace(page);
		expect(rectOf(page, "p").left).toBe(100);
	});

	// These are the exceptions to the rule that a note keeps its margin: the number of a printed
	// page, text that is invisible, and a float that stands in a box reaching into the margin. The
	// padding shrinks from 100 to 30 px here, so the paragraph becomes 270 px wide.
	it.each([
		["the number of a printed page", "[Pg 9]", "position: absolute; right: 0"],
		["a word for voices alone", "note", "position: absolute; right: 0; visibility: hidden"],
		["a float in a wide box", "note", "float: right"],
	])("wide margins are given up beside %s", async (_, content, style) => {
		const css = `body { position: relative; padding-right: 100px } div { width: 290px } i { ${style}; width: 80px }`;
		const page = await showPage(`<p>${"word ".repeat(20)}</p><div><i>${content}</i></div>`, css);
		capSideSpace(page);
		expect(rectOf(page, "p").width).toBe(270);
	});

	// Margins of 120 and 60 px leave 120 px for a content of 200 px. With 100 px to spare for
	// margins that ask for 180, the share is about 0.556. At 55 % they come to 66 and 33 px, so
	// the content spans 66 to 266 px and both sides keep their proportion.
	it("a box with wide margins gets narrower ones before its content is squeezed", async () => {
		const page = await showPage(
			'<div id="x" style="margin: 0 60px 0 120px"><div id="y" style="width: 200px">a</div></div>',
		);
		finishWork(runInRounds([page.documentElement], [new MarginOverflowFixer()]));
		const { left, right } = rectOf(page, "#y");
		expect(left).toBeCloseTo(66);
		expect(right).toBeCloseTo(266);
	});

	// The code has 400 characters in a line and wouldn't fit without the margins either. Giving
	// them up would gain nothing and move the paragraph, so it stays at 20 px.
	it("text keeps its margins above code that is wider than the page", async () => {
		const page = await showPage(
			`<div><p id="x">a</p><pre>${"a ".repeat(200)}</pre></div>`,
			"div { margin: 0 20px }",
		);
		finishWork(runInRounds([page.documentElement], [new MarginOverflowFixer()]));
		expect(rectOf(page, "#x").left).toBe(20);
	});

	// The margins leave 70 px, about one word in a line. The long paragraph and the heading get
	// 180 px, which is 60 % of the page. The paragraph of one word gains nothing from more room
	// and keeps its left edge at 220 px.
	it("text gets narrower margins where they leave only a word in each line", async () => {
		const page = await showPage(
			`<p id="x">${"word ".repeat(9)}</p><p id="y">word</p><h2 id="z">word word word</h2>`,
			"p, h2 { margin: 0 10px 0 220px; font-size: 16px }",
		);
		finishWork(runInRounds([page.documentElement], [new MarginOverflowFixer()]));
		expect(rectOf(page, "#x").width).toBeCloseTo(180, 0);
		expect(rectOf(page, "#y").left).toBe(220);
		expect(rectOf(page, "#z").width).toBeCloseTo(180, 0);
	});

	// The margins are 3em, so letters of 25 px make them 75 px on each side and leave just 150 px.
	// A width of 225 px means that both margins together shrink to 75 px, half of what the book
	// asks for.
	it("the margins of a quote don't grow without end when the letters do", async () => {
		const text = `<blockquote>${"word ".repeat(20)}</blockquote>`;
		const page = await showPage(text, "html, body { font-size: 25px } blockquote { margin: 0 3em }");
		finishWork(runInRounds([page.documentElement], [new MarginOverflowFixer()]));
		expect(rectOf(page, "blockquote").width).toBeCloseTo(225, 0);
	});

	// Three quotes inside each other take 3 x 80 = 240 of the 280 px and leave 40 for the text. No
	// single margin of 40 px looks too wide, so the sum along the nesting has to be judged. The
	// outer box stays centred, at (300 - 280) / 2 = 10 px.
	it("text in quotes inside each other gets room, though the margins of each quote are small", async () => {
		const text = `<p>${"word ".repeat(9)}</p>`;
		const quote = (content: string) => `<blockquote>${content}</blockquote>`;
		const fixed = `<div style="width: 280px; margin: 0 auto">${quote(quote(quote(text) + quote(text)))}</div>`;
		const page = await showPage(fixed, "blockquote { margin: 0 40px }");
		finishWork(runInRounds([page.documentElement], [new MarginOverflowFixer()]));
		expect(rectOf(page, "p").width).toBeGreaterThan(150);
		expect(rectOf(page, "div").left).toBe(10);
	});

	// The content of 302 px wouldn't fit even without margins. A share computed from the missing
	// room could come out larger than the present margins, so the box must not become narrower
	// than 300 - 2 = 298 px.
	it("a box with narrow margins never gets wider ones", async () => {
		const page = await showPage('<div id="x" style="margin: 0 1px"><div style="width: 302px">a</div></div>');
		finishWork(runInRounds([page.documentElement], [new MarginOverflowFixer()]));
		expect(rectOf(page, "#x").width).toBeGreaterThanOrEqual(298);
	});

	// Each case expects a position and whether the number has a transform. The text begins at 40
	// px and the number at 10. At 10 px a monospace "[12]" takes about 24 px and ends before the
	// text, but at 20 px it takes about 48 and has to be scaled. A number placed at 40 px lies on
	// the text and goes into the line instead. Clipped numbers and words that are not numbers are
	// left alone.
	it.each<[string, string, string]>([
		["stays in a wide margin", '<span id="x" class="p">[12]</span>', "absolute none"],
		[
			"gets smaller in a narrow margin",
			'<span id="x" class="p" style="font-size: 20px">[12]</span>',
			"absolute smaller",
		],
		[
			"stands between the words where there is no margin",
			'<span id="x" class="p" style="left: 40px">[12]</span>',
			"static none",
		],
		[
			"stays hidden where the book hides it",
			'<span id="x" class="p" style="left: 40px; clip: rect(0 0 0 0)">[12]</span>',
			"absolute none",
		],
		["is not mixed up with a note", '<span id="x" class="p" style="left: 40px">Note</span>', "absolute none"],
	])("the number of a printed page %s", async (_name, number, expected) => {
		const css =
			"body { margin: 0 40px; font: 16px/1.5 monospace } .p { position: absolute; left: 10px; font-size: 10px }";
		const page = await showPage(`<p>${"word ".repeat(9)}${number} ${"word ".repeat(9)}</p>`, css);
		keepNumbersOffText(page.documentElement);
		const { position, transform } = getComputedStyle(page.querySelector("#x") as Element);
		// Any transform counts as smaller here, because the exact factor depends on the width of
		// the font's digits.
		expect(`${position} ${transform === "none" ? transform : "smaller"}`).toBe(expected);
	});

	// One page collects several kinds of lines that start left of their text, and each is checked
	// at two letter sizes. In text from right to left the same rules have to hold for the right
	// edge.
	it.each(["ltr", "rtl"])("large list numbers and hanging lines get room: %s", async (direction) => {
		// Both lists end with the number 101: the first counts from 90 over 12 items, the second
		// has 100 and its successor. The span with the text "101. " can therefore serve as a ruler
		// for the widest number of each.
		const body = `<ol start="90">${"<li>a</li>".repeat(12)}</ol><ol><li value="100">a</li><li>a</li></ol>
			<ul><li>a</li></ul><ul id="menu"><li style="display: inline">a</li></ul>
			<span id="number">101. </span>
			<div style="text-indent: -2em"><p id="x">a</p><p id="y"><span>a</span></p></div>
			<h1 style="text-indent: -999px">Hidden</h1>`;
		const css = `html { direction: ${direction} } span { white-space: pre }
			ol { padding-inline-start: 40px } ul { padding: 0 20px } #x { margin: 0 90px } #y { margin: 0 24px }`;
		const small = await showPage(body, `${css} body { font: 12px sans-serif }`);
		const markup = small.body.innerHTML;
		finishWork(runInRounds([small.documentElement], [new LineStartFixer()]));
		// With letters of 12 px all numbers and indents fit, so the markup has to come out
		// unchanged. That also covers the heading with an indent of -999 px, which the book hides
		// on purpose.
		expect(small.body.innerHTML).toBe(markup);

		const large = await showPage(body, `${css} body { font: 36px sans-serif }`);
		finishWork(runInRounds([large.documentElement], [new LineStartFixer()]));
		for (const list of large.querySelectorAll("ol")) {
			const padding = Number.parseFloat(getComputedStyle(list).paddingInlineStart);
			// Browsers leave up to a third of a letter behind the number.
			const gap = Math.round(padding - rectOf(large, "#number").width);
			// The padding equals the width of the number, or exceeds it by a third of the 36 px
			// letters, which is 12 px. More would waste room, and less would cut the number off.
			expect([0, 12]).toContain(gap);
		}
		// The bullets need more than their 20 px with letters this large. The second list has
		// inline items without bullets, so it gets no padding written into its style.
		const [bullets, menu] = Array.from(large.querySelectorAll("ul"), (list) => list.style.paddingInlineStart);
		expect(Number.parseFloat(bullets ?? "")).toBeGreaterThan(30);
		expect(menu).toBe("");
		// The hanging indent of 2em is 72 px, and the margin of 90 px has room for it, so it
		// stays. The other paragraph has a margin of just 24 px and would start at -48 px, so its
		// first line has to begin exactly at the edge of the page.
		expect(getComputedStyle(large.querySelector("#x") as Element).textIndent).toBe("-72px");
		const { left, right } = rectOf(large, "#y span");
		expect(direction === "ltr" ? left : 300 - right).toBe(0);
	});

	// The floating number inherits the negative indent of its paragraph. Its own first line would
	// then begin 2em to the left, and its box would shrink to almost nothing while the digits lie
	// outside it. A width above 10 px shows that the box surrounds them again.
	it("a number that floats at the end of a hanging line covers no text", async () => {
		const page = await showPage("<p><i>12</i>A line</p>", "p { text-indent: -2em } i { float: right }");
		finishWork(runInRounds([page.documentElement], [new LineStartFixer()]));
		expect(rectOf(page, "i").width).toBeGreaterThan(10);
	});

	// Both lines may not wrap in their original styles, the second because it is one inline block
	// in preformatted text that has also been moved 40 px to the left. A height above 40 px shows
	// that the line was broken rather than made tiny.
	it.each([
		[
			"in the cells of a table",
			`<table><tr><td>1</td><td id="x" style="white-space: pre">${"call() ".repeat(20)}</td></tr></table>`,
		],
		[
			"behind line numbers on the left",
			`<pre><b id="x" style="display: inline-block; position: relative; left: -40px">1 ${"call() ".repeat(20)}</b></pre>`,
		],
	])("long lines of code are broken to fit the page: %s", async (_, listing) => {
		const page = await showPage(listing);
		finishWork(runInRounds([page.documentElement], [new WholeLineFixer(), new HorizontalOverflowFixer()]));
		const { left, right, height } = rectOf(page, "#x");
		expect(height).toBeGreaterThan(40);
		expect(left).toBeGreaterThanOrEqual(0);
		expect(right).toBeLessThanOrEqual(300);
	});

	// Both lines begin at -40 px because the book moves them there. If only the long one were
	// treated, its line number would no longer stand below the other, so both have to end up at 0.
	it("numbered lines of code stay aligned when one of them is too long", async () => {
		const lines = ["call()", "b".repeat(40)].map((line) => `<span>1 <b>${line}</b></span>`).join("\n");
		const page = await showPage(
			`<pre><code>${lines}</code></pre>`,
			"span { display: inline-block; position: relative; left: -40px }",
		);
		finishWork(runInRounds([page.documentElement], [new WholeLineFixer(), new HorizontalOverflowFixer()]));
		const lefts = Array.from(page.querySelectorAll("span"), (line) => line.getBoundingClientRect().left);
		expect(lefts).toEqual([0, 0]);
	});

	// Three lists with 40 px each put the long word at 120 px. Its 25 letters take about 240 px,
	// so the lists have to give up some indent. Items of the same level in the neighbouring branch
	// must follow, although no long word stands there.
	it("lists in lists get smaller indents to make room for a long word, and stay aligned", async () => {
		const list = (items: string) => `<ol>${items}</ol>`;
		const words = `<li>a</li><li id="x">${"a".repeat(25)}</li>`;
		const css = "ol { padding: 0 0 0 40px } li { list-style: none; font: 16px/1 monospace }";
		const lists = list(
			`<li>b${list(`<li>c${list(words)}</li>`)}</li><li id="y">b${list("<li id='z'>c</li>")}</li>`,
		);
		const page = await showPage(lists, css);
		finishWork(runInRounds([page.documentElement], [new ListIndentFixer()]));
		const { clientWidth, scrollWidth } = page.querySelector("#x") as Element;
		// Equal widths mean that the word doesn't reach beyond its item.
		expect(scrollWidth).toBe(clientWidth);
		expect(rectOf(page, "#y").left).toBe(0);
		// The first item of the second level and the one in the other branch have to share one
		// left edge, or the nesting would be unreadable.
		expect(rectOf(page, "#z").left).toBe(rectOf(page, "ol ol > li").left);

		const wider = await showPage(lists.replace(/a{25}/, "a".repeat(60)), css);
		finishWork(runInRounds([wider.documentElement], [new ListIndentFixer()]));
		// A word of 60 letters is wider than the whole page even without indents. Taking them away
		// wouldn't help, so the item stays at 3 x 40 = 120 px.
		expect(rectOf(wider, "#x").left).toBe(120);
	});

	// The numbers are generated content that the book places 40 px before the text, so they are no
	// elements that could be measured. The indent of 50 px looks like room for the long word, but
	// anything below 40 px would push the numbers off the page.
	it.each([
		["placed, in the list's padding", "ltr", "padding-inline-start", "position: absolute; left: -40px"],
		["placed, in the list's margin", "rtl", "margin-inline-start", "position: absolute; right: -40px"],
		["floating", "ltr", "padding-inline-start", "float: left; margin-left: -40px"],
	])(
		"numbers that a book makes itself stay on the page beside a long word: %s",
		async (_, direction, indent, number) => {
			const css = `html { direction: ${direction} } ol { padding: 0; margin: 0; ${indent}: 50px; list-style: none }
			li { position: relative } li::before { content: "1"; ${number} }`;
			const page = await showPage(`<ol><li>${"a".repeat(29)}</li></ol>`, css);
			// The whole list of mends runs here, because any of them that makes room for the word
			// could take the indent.
			finishWork(mendElements([page.documentElement], cutMends));
			const { left, right } = rectOf(page, "li");
			expect(direction === "ltr" ? left : 300 - right).toBeGreaterThanOrEqual(40);
			expect(page.body.scrollWidth).toBe(300);
		},
	);

	// The box holds only a no-break space, so its size is all that it shows. Height and borders
	// add up to 20 px in each case: 19 + 1, 18 + 2 and 20. The width has to fall to 300 px, even
	// against the min-width of the last case, without the height falling to that of its content or
	// growing.
	it.each([
		["a line to fill in", "display: inline-block; height: 19px; border-bottom: 1px solid"],
		["a frame to write in", "display: block; height: 18px; border: 1px solid; margin: 0 auto"],
		["a coloured field", "display: block; height: 20px; background: silver; min-width: 450px"],
	])("an empty box that is too wide becomes narrower, and no less high: %s", async (_, style) => {
		const page = await showPage(`<p>Name: <i id="x" style="width: 450px; ${style}">\u00a0</i></p>`);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer(openBox)]));
		expect(rectOf(page, "#x")).toMatchObject({ left: 0, right: 300, height: 20 });
	});

	// All lines are placed, so the box has no content in the flow that would hold it open. If its
	// fixed height were dropped along with its width, it would be 0 px high and hide everything.
	// The second line starts at 40 px, so the box has to be higher than that.
	it("a wide box doesn't collapse when all its lines are placed in it", async () => {
		const line = (top: number) =>
			`<div style="position: absolute; top: ${top}px">A line of a printed page</div>`;
		const page = await showPage(
			`<div id="x" style="position: relative; width: 900px; height: 400px; overflow: hidden">${line(0)}${line(40)}</div>`,
		);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
		expect(rectOf(page, "#x").height).toBeGreaterThan(40);
	});

	// At 80 px a monospace letter is about 48 px wide, so "chapters" alone needs around 384 px.
	// The title has to wrap and become smaller as well.
	it("a long title that should stay in one line is broken between its words", async () => {
		const page = await showPage(
			`<style>html { font-size: 60px }</style>
			<h1 id="x" style="font: 80px/1 monospace; white-space: nowrap">chapters eleven</h1>`,
		);
		finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
		const title = page.querySelector("#x") as Element;
		expect(title.scrollWidth).toBe(300);
		// With a line height of 1, the height divided by the letter size is the number of lines.
		// Two means one break between the words and none inside them.
		expect(title.clientHeight / Number.parseFloat(getComputedStyle(title).fontSize)).toBeCloseTo(2, 1);
	});

	// The largest overhang decides the padding: the paragraph hangs out by 12 px and the bold text
	// by 30, so the document moves by 30 px and nothing is left outside.
	it("a whole document moves to the right when its text hangs out on the left", async () => {
		const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
		const page = await showPage(
			'<p style="margin-left: -12px">a</p><p><span> </span><b style="margin-left: -30px">b</b></p>',
		);
		// The selector in the middle is invalid. It has to be logged and skipped, and the one
		// after it still has to count, or the padding would be 12 px.
		fixNegativeMargins(page, ["p", "{", "b"]);
		expect(page.documentElement.style.paddingLeft).toBe("30px");
		expect(rectOf(page, "b").left).toBe(0);
		expect(warn.mock.calls[0]?.[0]).toMatchObject({ errorType: "INVALID_CSS_SELECTOR", errorMessage: "{" });
		warn.mockRestore();
	});

	// These elements reach beyond the page on purpose, to fill it from edge to edge. Room for them
	// would indent all the text of the chapter, so the element itself is brought to the edge and
	// the document gets no padding.
	it.each([
		["a coloured box", '<h2 id="x" style="margin: 0 -40px; padding: 0 40px">a</h2>'],
		["a picture", '<p><img id="x" style="width: 100%; height: 9px; margin-left: -25%"></p>'],
		[
			"a picture in the middle",
			'<p><img id="x" style="position: relative; left: 50%; width: 400px; height: 9px; margin-left: -200px"></p>',
		],
	])("the text gives up no room to %s that should fill the page", async (_, body) => {
		const page = await showPage(body);
		fixNegativeMargins(page, ["#x"]);
		expect(page.documentElement.style.paddingLeft).toBe("");
		expect(rectOf(page, "#x").left).toBe(0);
	});
});

describe("media", () => {
	// The natural size is 60 x 30 px, and a missing side follows from that proportion: 50 % of 300
	// is 150 and gives 75, a width of 20 gives 10, and a height of 90 gives 180. The negative
	// width is invalid and counts as missing. Where both sides are given they stay, even if they
	// distort the picture.
	it.each<[string, [string, string]]>([
		["", ["60", "30"]],
		['width="50%"', ["150", "75"]],
		['width="20"', ["20", "10"]],
		['height="90" width="-1"', ["180", "90"]],
		['width="7" height="8"', ["7", "8"]],
	])("the size of a picture is written down once it is loaded: <img %s>", async (attributes, size) => {
		// The picture is added after the page is shown, so it may still be loading when the waiter
		// starts.
		const page = await showPage("");
		page.body.innerHTML = `<img src="${picture(60, 30)}" ${attributes}>`;
		await runProcessors(page, new MediaLoadWaiter());
		const image = page.querySelector("img");
		expect([image?.getAttribute("width"), image?.getAttribute("height")]).toEqual(size);
	});

	// With max-width in percent a picture has no firm least width, so a long text in the same row
	// can press it together. The size that is written down has to be the natural 60 px and not the
	// squeezed one.
	it.each([
		"<table><tr><td>{}</td><td>{text}</td></tr></table>",
		'<div style="display: flex"><div><b>{}</b></div><div>{text}</div></div>',
		'<div style="display: grid; grid-template-columns: auto auto">{}<p>{text}</p>{}<p>{text}</p></div>',
	])("pictures keep their size beside a long text: %s", async (markup) => {
		const page = await showPage("", "img { max-width: 100% }");
		// The two marks in the markup stand for a picture and a long text, and a case may use each
		// more than once.
		page.body.innerHTML = markup
			.replaceAll("{}", `<img src="${picture(60, 30)}">`)
			.replaceAll("{text}", "word ".repeat(99));
		await runProcessors(page, new MediaLoadWaiter(fixSqueezedPictures));
		expect(page.querySelector("img")?.getAttribute("width")).toBe("60");
	});

	// Margins of 145 px on both sides leave a column of 10 px. The picture is limited to it at
	// this moment, but that margin won't last, so its own 60 px have to be written down.
	it("pictures keep their size between margins made for wide screens", async () => {
		const css = "body { margin: 0 145px !important } img { max-width: 100% }";
		const page = await showPage(`<img src="${picture(60, 30)}">`, css);
		await runProcessors(page, new MediaLoadWaiter(fixSqueezedPictures));
		expect(page.querySelector("img")?.getAttribute("width")).toBe("60");
	});

	// A picture with broken data never loads, so the waiter must end on its failure too and log it
	// once. The mock keeps the expected error out of the console.
	it("media that can't be loaded hold up nothing, and videos without a poster get a black one", async () => {
		const error = vi.spyOn(Logger, "logError").mockImplementation(() => {});
		const page = await showPage("");
		page.body.innerHTML = '<img src="data:image/png,x"><video></video>';
		await runProcessors(page, new MediaLoadWaiter());
		expect(error).toHaveBeenCalledTimes(1);
		error.mockRestore();
		const video = page.querySelector("video");
		// Without a poster nothing tells the size of the video, so it gets the proportion 16 : 9
		// with a height of 100. The width is a fraction and is compared as a number, because the
		// attribute holds text.
		expect([Number(video?.getAttribute("width")), video?.getAttribute("height")]).toEqual([
			(100 * 16) / 9,
			"100",
		]);
		expect(video?.poster).toMatch(/^data:image\/svg\+xml;base64,/);
	});

	// The spy watches the src setter of the image class in this window. The size of the poster has
	// to be found, as the width of 60 shows, without an image element of this window loading it.
	it("the media of a document are not loaded in the reader page, where its policy doesn't hold", async () => {
		const load = vi.spyOn(HTMLImageElement.prototype, "src", "set");
		const page = await showPage("");
		page.body.innerHTML = `<video poster="${picture(60, 30)}"></video>`;
		await runProcessors(page, new MediaLoadWaiter());
		expect(page.querySelector("video")?.getAttribute("width")).toBe("60");
		expect(load).not.toHaveBeenCalled();
		load.mockRestore();
	});

	// Each case gives attributes, the natural size and the size on the page. The proportion
	// decides: a picture of 300 x 600 px in a height of 100 becomes 50 wide. With a frame it
	// counts for the content alone, so 80 - 20 = 60 gives 30, and 30 + 20 = 50. The icon of 25 x
	// 24 px becomes 12 x 11.52. The dot is the exception, since stretching one pixel is how books
	// draw lines.
	it.each<[what: string, attributes: string, size: [number, number], shown: [number, number]]>([
		["that is too wide", "", [600, 300], [300, 150]],
		[
			"that is too wide and has a height of its own",
			'style="max-width: 100%" width="600" height="300"',
			[600, 300],
			[300, 150],
		],
		["that is too high for its width", 'style="width: 60px; height: 80px"', [60, 30], [60, 30]],
		["that is too wide for its height", 'style="width: 100%; height: 100px"', [300, 600], [50, 100]],
		["with a frame", 'style="box-sizing: border-box; width: 80px; padding: 10px"', [60, 30], [80, 50]],
		["that is a small icon of a rounded size", 'style="width: 12px; height: 12px"', [25, 24], [12, 11.52]],
		["of a dot drawn out to a line", 'style="width: 100%; height: 2px"', [1, 1], [300, 2]],
		["that needs no change", "", [60, 30], [60, 30]],
		["in a block that was scaled", 'style="transform: scale(0.25)"', [600, 300], [150, 75]],
	])("a picture %s is shown in the right size", async (_, attributes, [width, height], shown) => {
		const page = await showPage(`<img src="${picture(width, height)}" ${attributes}>`);
		fixMediaSizes(page.body);
		const rect = rectOf(page, "img");
		expect(rect.width).toBeCloseTo(shown[0], 1);
		expect(rect.height).toBeCloseTo(shown[1], 1);
	});

	// The box is 450 px wide and the picture 350. It is wider than the page, but this step may not
	// enlarge it to fill its box.
	it("a picture doesn't grow with a box that is wider than the page", async () => {
		const img = `<img src="${picture(350, 90)}" style="position: absolute">`;
		const page = await showPage(`<div style="position: relative; width: 450px">${img}</div>`);
		fixMediaSizes(page.body);
		expect(rectOf(page, "img").width).toBe(350);
	});

	// An indent of 20 px would push a picture of 300 px out of its column, so it is dropped there,
	// while a narrower picture keeps it. In the last case the paragraph begins with words, and
	// these should stay indented although the picture below them is too wide.
	it.each([
		["as wide as its column is not indented", 300, "", 0],
		["as wide as its column is not indented in text from right to left", 300, "rtl", 0],
		["less wide than its column is indented", 200, "", 20],
		["wider than its column leaves the text above it its indent", 310, "", 20, "<b>Text</b> "],
	])("a picture %s", async (_, width, dir, left, text = "") => {
		const img = `<p dir="${dir}">${text}<i><img src="${picture(width, 90)}"></i><br>A caption</p>`;
		const page = await showPage(img, "p { text-indent: 20px }");
		fixPicturesInColumn(page.body);
		// The first child is the element around the picture or, in the last case, the bold text in
		// front of it.
		expect(rectOf(page, "p > :first-child").left).toBe(left);
	});

	// The book's two columns first leave each picture its old size: two of at least 173 px don't
	// fit 300, and margins of 80 px on both sides leave 140. Once the columns are stacked or the
	// margins reduced, there is more room, which the pictures have to use.
	it.each([
		[
			"come one below the other",
			173,
			'<div style="display: flex">',
			'<div style="flex: 1; min-width: 173px">',
			1,
		],
		["get narrower margins", 140, "<div>", '<div style="margin: 0 80px">', 20],
	])(
		"pictures fill their columns and keep their proportions where these %s",
		async (_, size, row, column, letters) => {
			// As their sizes were written down before.
			const images = [`height="${size}" style="width: 100%"`, `height="${size}" width="${size}"`];
			// One picture has a fixed height and a width in percent, the other has both sides
			// fixed. If only the width followed the column, both would be distorted.
			const columns = images.map(
				(attributes) =>
					`${column}<img src="${picture(400, 400)}" ${attributes}><p>${"a".repeat(letters)}</p></div>`,
			);
			const page = await showPage(`${row}${columns.join("")}</div>`, "img { max-width: 100% }");
			finishWork(mendElements([page.documentElement], cutMends));
			const { width } = rectOf(page, "div > div");
			expect(width).toBeGreaterThan(size);
			for (const image of page.querySelectorAll("img")) {
				// The pictures are square, so width and height both have to equal the new width of
				// the column.
				expect(image.getBoundingClientRect()).toMatchObject({ width, height: width });
			}
		},
	);

	// Unlike the pictures above, this one is 40 px wide because the book says so. When the note no
	// longer fits beside it and moves below, the icon must not grow to the width of the freed row.
	it("an icon beside a note keeps its size where the note comes below it", async () => {
		const page = await showPage(
			`<div style="display: flex"><div><img src="${picture(400, 400)}" style="width: 40px"></div><p>${"a".repeat(29)}</p></div>`,
		);
		finishWork(mendElements([page.documentElement], cutMends));
		expect(rectOf(page, "p").top).toBeGreaterThanOrEqual(40);
		expect(rectOf(page, "img").width).toBe(40);
	});

	// The first drawing shrinks from 600 to 300 px, so its height has to fall from 400 to 200. The
	// second has a relative width and a height of its own, which is not a result of shrinking and
	// stays 40 px.
	it("drawings that get narrower get less high, too", async () => {
		const page = await showPage(
			'<svg width="600" height="400" viewBox="0 0 60 40"></svg><svg width="100%" height="40" viewBox="0 0 9 9"></svg>',
			"svg { max-width: 100% }",
		);
		fixDrawingHeights(page.body);
		const heights = Array.from(page.querySelectorAll("svg"), (drawing) => getComputedStyle(drawing).height);
		expect(heights).toEqual(["200px", "40px"]);
	});

	// Padding and border add 20 px to the width. Limited to 100 % of the column without counting
	// them, the picture would be 320 px wide, so the whole box including its frame has to be 300
	// px in both directions.
	it("a picture with a frame stays in its column", async () => {
		const page = await showPage(
			`<p><img src="${picture(500, 500)}"></p>`,
			"img { max-width: 100%; padding: 9px; border: 1px solid }",
		);
		fixPicturesInColumn(page.body);
		expect(rectOf(page, "img")).toMatchObject({ width: 300, height: 300 });
	});
});

// The picture is 100 x 500 px. Beside a text it shrinks to a height of 200 px, and the floating
// box has to follow from 100 to 40 px, or an empty strip would remain between picture and text.
// That is why the expected width is a fifth of the height in both cases.
it.each([
	["gets smaller to stand on one page with the text beside it", "<p>text</p>", 200],
	["keeps its size without text beside it", "<img>", 500],
])("a floating picture higher than the page %s", async (_, next, height) => {
	const img = `<img id="x" src="${picture(100, 500)}">`;
	const page = await showPage(`<div style="float: left; width: 100px">${img}</div> ${next}`);
	shrinkFloatingPictures(page.body);
	expect(rectOf(page, "#x").height).toBe(height);
	expect(rectOf(page, "div").width).toBe(height / 5);
});

// The column is made up of a picture and a caption of several lines. Whether it floats on depends
// on the picture: a very high one can be reduced so that the column fits beside the text, while a
// lower one keeps its size and the column has to stand alone.
it.each([
	["stays beside the text when it is higher than the page", 500, "text", "left"],
	["stands alone when it isn't made smaller", 150, "text", "none"],
	["stands alone without text beside it", 250, "", "none"],
])("a floating picture with a long caption %s", async (_, height, text, cssFloat) => {
	const figure = `<figure><img src="${picture(100, height)}"><br>${"word ".repeat(32)}</figure>`;
	const page = await showPage(
		`${figure}<p>${text}</p>`,
		"figure { float: left; width: 150px; margin: 0; font: 10px/14px monospace }",
	);
	// Columns are stacked before pictures are reduced, so the first step has to leave alone a
	// float that the second one will make fit.
	stackTallColumns(page.documentElement);
	shrinkFloatingPictures(page.body);
	expect(getComputedStyle(page.querySelector("figure") as Element).cssFloat).toBe(cssFloat);
	expect(rectOf(page, "figure").height).toBeLessThan(400);
});

// A box of 250 px leaves 50 px for the text, about one word in a line, and gives up its place.
// With 150 px the text has as much room as the box. In the second case another float follows
// directly, so the two form columns and the box stays.
it.each([
	["that leaves the text only a word in each line stands alone", 250, "", "none"],
	[
		"beside another one stays beside it",
		250,
		'<p style="float: right">Some text in a column of its own</p>',
		"right",
	],
	["that leaves the text enough room stays beside it", 150, "", "right"],
])("a floating box %s", async (_, width, next, float) => {
	const text = "<p>Some text that is longer than a line beside the box</p>";
	const page = await showPage(`<aside style="float: right; width: ${width}px">Note</aside>${next}${text}`);
	fixNarrowFloats(page.body);
	expect(getComputedStyle(page.querySelector("aside") as Element).cssFloat).toBe(float);
});

// A long note in 70 px would have a word in each line and gets all 300 px. At 100 px it is left
// alone, as are digits, which have to stay beside their lines. The last case has 50 spaces in its
// markup that the browser collapses, so they must not count as length.
it.each([
	["too narrow for its words gets the whole column", 70, "a note ".repeat(20), 300],
	["wide enough to read keeps its width", 100, "a note ".repeat(20), 100],
	["of line numbers stays beside its code", 70, "12 ".repeat(20), 70],
	["of one word stays at the side, however far its markup is indented", 70, `${" ".repeat(50)}May`, 70],
])("a floating note %s", async (_, width, text, expected) => {
	const note = `<span id="x" style="float: right; width: ${width}px">${text}</span>`;
	const page = await showPage(`<p>A sentence${note} that goes on</p>`);
	fixNarrowFloats(page.body);
	expect(rectOf(page, "#x").width).toBe(expected);
});

// Here the width comes from the picture inside and not from a style. At 250 px the text has 50 px
// left and at 300 px none at all, and in both cases the figure has to stop floating.
it.each([
	["leaves the text only a word in each line stands alone", 250, "none"],
	["leaves the text no room stands alone", 300, "none"],
	["leaves the text enough room stays beside it", 150, "right"],
])("a floating picture that %s", async (_, width, float) => {
	const page = await showPage(
		`<figure style="float: right; margin: 0"><img src="${picture(width, 50)}"></figure><p>Some text</p>`,
	);
	fixNarrowFloats(page.body);
	expect(getComputedStyle(page.querySelector("figure") as Element).cssFloat).toBe(float);
});

// Side space is cut to 30 px on each side, a tenth of the page. The margin of 15em is 240 px and
// becomes 30, which leaves 270. Margin and padding of 40 px each count together as 80 and leave
// 300 - 60 = 240. In the last case the margins result from centring a fixed width, and the column
// stays at 200 px.
it.each([
	["a margin for wide screens", "margin: 0 15em 0 0", 270],
	["a margin on both sides that is half padding", "margin: 0 40px; padding: 0 40px", 240],
	["a column of a fixed width in the middle", "margin: 0 auto; width: 200px", 200],
])("a document with %s leaves its text room", async (_, style, width) => {
	const page = await showPage("<p>a</p>", `body { ${style} }`);
	capSideSpace(page);
	expect(rectOf(page, "p").width).toBe(width);
});

// The heading has 280 px because of its margin, less than the page. Measured against the page, the
// word could seem to fit and then break at its last letters.
it("a word of a title stays whole in a block that is narrower than the page", async () => {
	const page = await showPage(
		`<h1 style="margin: 0 20px 0 0"><span style="font-size: 40px">${"a".repeat(14)}</span></h1>`,
	);
	finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
	// An inline element has one rectangle for each line that it stands in, so a single one means
	// that the word isn't broken.
	expect(page.querySelector("span")?.getClientRects()).toHaveLength(1);
});

// The 12 letters form one word, though each is an element. If they were treated one by one, those
// past the edge would become smaller or move to the next line. One top and one height for all of
// them show that the word was handled as a whole.
it("letters of a title that are elements of their own keep one size", async () => {
	const page = await showPage(
		`<p style="font-size: 40px">${[..."Rainbows!!!!"].map((a) => `<b>${a}</b>`).join("")}</p>`,
	);
	finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
	const letters = Array.from(page.querySelectorAll("b"), (letter) => letter.getBoundingClientRect());
	expect(new Set(letters.map(({ top }) => top)).size).toBe(1);
	expect(new Set(letters.map(({ height }) => height)).size).toBe(1);
	expect(letters[letters.length - 1]?.right).toBeLessThanOrEqual(301);
});

// No line can break between the quotation marks and the word, so they belong to the piece that is
// too long although they stand outside the italic element. The paragraph holding the marks must
// still keep its 20 px.
it("a long word in quotation marks makes no other text smaller", async () => {
	const page = await showPage(`<p style="font-size: 20px">Some text “<i>${"a".repeat(35)}</i>”</p>`);
	finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
	expect(getComputedStyle(page.querySelector("p") as Element).fontSize).toBe("20px");
});

// The table is 600 px wide and is scaled by one half. A transform changes what is drawn but not
// the room in the flow, so without a correction the paragraph would follow at 200 px, below an
// empty strip. It has to start at 100 px.
it("a scaled block gives back the room that it doesn't need", async () => {
	const page = await showPage(
		'<table style="border-spacing: 0"><tr><td style="min-width: 600px; height: 200px; padding: 0">a</td></tr></table><p style="margin: 0">b</p>',
	);
	finishWork(runInRounds([page.documentElement], [new HorizontalOverflowFixer()]));
	expect(rectOf(page, "table").height).toBeCloseTo(100, 0);
	expect(rectOf(page, "p").top).toBeCloseTo(100, 0);
});

// Browsers compute column widths from all rows, so taking out the one with the long text would
// shift the columns of the rest. The cases vary the length of the text and the widths the book
// asks for, including a word that needs more than its 10 %.
it.each([
	["a long text", ""],
	["a".repeat(40), ""],
	["a".repeat(15), '<col style="width: 10%"><col style="width: 90%">'],
	["a".repeat(35), '<col style="width: 10%"><col style="width: 90%">'],
])("table columns keep their widths when rows are taken away: <td>%s</td> %s", async (text, columns) => {
	const page = await showPage(
		`<p>a</p><table>${columns}<tr><td>${text}</td><td>b<table><tr><td>c</td></tr></table></td></tr><tr id='r'><td>d</td><td>e e</td></tr></table><p>f</p>`,
	);
	const before = page.querySelector("#r td")?.getBoundingClientRect().width;
	finishWork(runInRounds([page.documentElement], [new TableLayoutFixer()]));
	// The table has to stay a direct child of the body, with no wrapper or extra element around
	// it.
	expect(Array.from(page.body.children, ({ localName }) => localName)).toEqual(["p", "table", "p"]);
	// This removes the first row and the nested table with it. The remaining row, whose width was
	// measured before the mend, must not notice.
	page.querySelector("tr")?.remove();
	expect(page.querySelector("#r td")?.getBoundingClientRect().width).toBeCloseTo(before ?? 0, 0);
});

// One column element stands for two columns and gives each of them 20 %. Taken for a single
// column, its width would go to the wrong cells, so the first cell of the second row is compared
// with its width before the mend.
it("columns of a table that a book describes together stay as narrow as they are", async () => {
	const page = await showPage(
		'<table style="width: 100%"><col span="2" style="width: 20%"><col><tr><th colspan="2">a</th><th>b</th></tr><tr><td>c</td><td>d</td><td>e</td></tr></table>',
	);
	const { width } = rectOf(page, "td");
	finishWork(runInRounds([page.documentElement], [new TableLayoutFixer()]));
	expect(rectOf(page, "td").width).toBeCloseTo(width, 0);
});

// Listings inherit the justified text and would have their spaces stretched. The second one stands
// in a centring element, whose alignment is the book's own wish for it and stays.
it("lines of code are not stretched where a book justifies its text", async () => {
	const page = await showPage("<pre>a</pre><center><pre>b</pre></center>", "body { text-align: justify }");
	alignListings(page.documentElement);
	const alignments = Array.from(
		page.querySelectorAll("pre"),
		(listing) => getComputedStyle(listing).textAlign,
	);
	expect(alignments).toEqual(["start", "-webkit-center"]);
});

// The line height of 1.25em is computed on the body, so headings inherit 20 px however large their
// letters are. Letters of 40 px then overlap as soon as there are two lines, and 44 px, 1.1 times
// their size, parts them. A single line has nothing to overlap, and the small heading fits its 20
// px.
it("lines of a heading don't overlap where the book made them for smaller text", async () => {
	const page = await showPage(
		`<style>body { font-size: 16px; line-height: 1.25em } h1 { font-size: 40px }</style>
		<h1>One line</h1><h1>One line<br>and another</h1><h3>One line<br>and another</h3>`,
	);
	loosenHeadings(page.documentElement);
	const heights = Array.from(
		page.querySelectorAll("h1, h3"),
		(heading) => getComputedStyle(heading).lineHeight,
	);
	expect(heights).toEqual(["20px", "44px", "20px"]);
});

// The margin of 5em is 100 px for the first heading but 300 px for the second, whose letters are
// 60 px. Its column has room for one letter in a line, which makes four lines of 60 px, so the
// space above falls to 40 px. The short heading keeps its margin.
it("a heading of many lines gets less space above it, so that both fit a page", async () => {
	const page = await showPage(
		'<h2>a</h2><h2 style="font-size: 60px; line-height: 60px">a b c d</h2>',
		"h2 { margin: 5em 0 1em; width: 60px; font: 20px/20px monospace }",
	);
	raiseHeadings(page.documentElement);
	const margins = Array.from(page.querySelectorAll("h2"), (heading) => getComputedStyle(heading).marginTop);
	expect(margins).toEqual(["100px", "40px"]);
});

// The names are placed and take no room in the flow. Each speech is one line of 20 px, so the
// second would start at 20 px, over the rest of the first name.
it("the names of speakers don't overlap where they need more lines than their speeches", async () => {
	const speech = (name: string) => `<p><b>${name}</b>Words</p>`;
	const page = await showPage(
		speech("The second gravedigger") + speech("Hamlet") + speech("Hamlet"),
		"p { margin: 0 0 0 90px; line-height: 20px } b { position: absolute; left: 0; width: 90px }",
	);
	separateSpeakers(page.documentElement);
	const names = Array.from(page.querySelectorAll("b"), (name) => name.getBoundingClientRect().bottom);
	const speeches = Array.from(page.querySelectorAll("p"), (speech) => speech.getBoundingClientRect().top);
	// The second speech has to begin exactly where the first name ends, not lower, since too much
	// space would be as visible as an overlap.
	expect(speeches.slice(1)).toEqual([names[0], 80]);
});

// Only the second picture follows another large one directly and gets a page of its own. The third
// comes after words, the fourth is just 30 px high, and the fifth follows that small one, so they
// all stay where the flow puts them.
it("pictures that fill a page come one to a page, unless a text stands between them", async () => {
	const large = `<p><img src="${picture(290, 300)}"></p>`;
	const page = await showPage(`${large}${large}text${large}<img src="${picture(290, 30)}">${large}`);
	partPagePictures(page.documentElement);
	const breaks = Array.from(page.images, (image) => getComputedStyle(image).breakBefore);
	expect(breaks).toEqual(["auto", "page", "auto", "auto", "auto"]);
});

// Short lines below a heading are kept with what follows, such as a dedication, even a longer one
// that is aligned to the right. The paragraph of nine words is ordinary text, and "By M." already
// has a page break behind it that must not be overwritten.
it("heads of tables stay with their rows, and short lines below headings with the text after them", async () => {
	const page = await showPage(
		`<h2>Poem</h2><p>For M.</p><p>a</p><h2>Ode</h2><p align="right">For M. and J., who waited on the pier</p><p>a</p><h2>Story</h2><p>${"word ".repeat(9)}</p><h2>Title</h2><p style="break-after: page">By M.</p><h2>End</h2><p>a</p>
		<table><caption></caption><tr><th>a</th><th>b</th></tr><tr><th>c</th><td>d</td></tr></table><table><tr><th>e</th><td>f</td></tr></table>`,
	);
	keepCaptions(page.documentElement);
	const kept = Array.from(page.querySelectorAll("p, tr")).filter(
		(element) => getComputedStyle(element).breakAfter === "avoid",
	);
	// The last two entries are the paragraph between the last heading and the tables, and the
	// first table's row of head cells. A row with just one head cell in front of data is no head
	// of the table.
	expect(kept.map(({ textContent }) => textContent)).toEqual([
		"For M.",
		"For M. and J., who waited on the pier",
		"a",
		"ab",
	]);
});

// Manuals mark figures, tables and examples with classes, and the title may stand above or below.
// What comes first of the two is kept with the second: the box with the picture when its title is
// below, and the title when it is above. The last table has a note head beside an empty cell that
// spans both rows.
it("titles and notes in manuals stay with what they name", async () => {
	const page = await showPage(
		`<div class="figure"><div><img src="${picture(9, 9)}">Picture</div><p class="title">Below</p></div>
		<div class="table"><a></a><p class="title">Above</p><div>a</div></div>
		<div class="example"><div class="example-title">Example</div><pre>a</pre></div>
		<table><tr><td rowspan="2"></td><th>Note</th></tr><tr><td>a</td></tr></table>`,
	);
	keepCaptions(page.documentElement);
	// All elements are searched, so a wrapper or a cell that was marked by mistake would show up
	// as well.
	const kept = Array.from(page.querySelectorAll("*")).filter(
		(element) => getComputedStyle(element).breakAfter === "avoid",
	);
	expect(kept.map(({ textContent }) => textContent)).toEqual(["Picture", "Above", "Example", "Note"]);
});

// The elements that should be kept carry data-kept, and the others are near misses. Italic, bold
// or centred text counts as a caption, as long as it isn't far too long: 350 characters are
// accepted and 630 are not. Plain text, headings, large titles and a picture within a sentence
// don't count. Where the same kind of line stands above and below pictures, nothing says which
// belongs to which, so nothing is kept.
it("captions and titles stay with what they name, whatever their maker calls them", async () => {
	const image = `<img src="${picture(90, 90)}">`;
	const table = "<table><tr><td>a</td></tr></table>";
	const page = await showPage(
		`<p data-kept>${image}</p><p style="font-style: italic">Italic</p>
		<p data-kept>${image}</p><p><b>Bold</b></p>
		<p data-kept>${image}</p><p align="center">${"long ".repeat(70)}</p>
		<div><img data-kept src="${picture(90, 90)}"><p>In its box</p></div>
		<p>${image}</p><p>Text like any other</p>
		<p>${image}</p><h4>Heading</h4><p>${image}</p><p align="center" style="font-size: 2em">Title</p>
		<p>${image}</p><p align="center">${"too long ".repeat(70)}</p>
		<p>Press ${image} <b>OK</b></p>
		<p class="caption" data-kept>Title</p>${table}
		<p data-kept><i>Title</i></p><div>${table}</div>
		<p>Text</p>${table}
		<section><p>Above</p><p>${image}</p><p>Above</p><p>${image}</p></section>
		<p data-kept>${image}</p><p class="caption">Of the picture</p>${table}`,
	);
	keepCaptions(page.documentElement);
	const kept = Array.from(page.querySelectorAll("*")).filter(
		(element) => getComputedStyle(element).breakAfter === "avoid",
	);
	// Both lists are in document order and hold the elements themselves, so this finds missing
	// marks as well as extra ones.
	expect(kept).toEqual(Array.from(page.querySelectorAll("[data-kept]")));
});

// Hidden rows can't take part in the layout of the table, so its columns could be computed
// differently for the head and for the rows that are shown later.
it("heads of endless tables share the columns of the rows below them", async () => {
	const rows = `<tr><td>abcdef</td><td>${"word ".repeat(200)}</td></tr>`.repeat(400);
	const page = await showPage(
		`<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody>${rows}</tbody></table>`,
	);
	hideFarBlocks(page.documentElement, new DomMutationRecorder());
	finishWork(showFarBlocks(page.documentElement));
	// Without this check the test could pass although no row had been treated at all.
	expect(page.querySelectorAll("tr[style]").length).toBeGreaterThan(0);
	expect(rectOf(page, "th").width).toBe(rectOf(page, "td").width);
});

// The mend runs once on the whole document or separately on each block that holds no picture. In
// the second case the paragraph of a picture is never passed in itself, but it still has to be
// marked when its caption is, so the neighbours of a block have to be looked at.
it.each([
	["in a whole document", "html"],
	["in blocks that come later", "body > :not(:has(img))"],
])("captions stay with their pictures, and heads of tables with their rows, %s", async (_, blocks) => {
	const image = `<p><img src="${picture(90, 90)}"></p>`;
	const page = await showPage(
		`<p>a</p>${image}<p class="figCaption">Below</p><p>a</p><p class="caption">Above</p>${image}<p>a</p>
		<table><caption>a</caption><thead><tr><th>a</th></tr></thead><tr><td>b</td></tr></table>
		${image}<p style="font-size: 12px">Small</p><p>a</p>`,
	);
	page.querySelectorAll(blocks).forEach(keepCaptions);
	const breaks = Array.from(
		page.querySelectorAll("p, caption, thead"),
		(element) => getComputedStyle(element).breakAfter,
	);
	// The values follow the document: the first picture is kept with the caption below it, the
	// line "Above" with the picture after it, the table's caption and head with what comes next,
	// and the last picture with its small caption.
	expect(breaks.map((value) => value === "avoid")).toEqual([0, 1, 0, 0, 1, 0, 0, 1, 1, 1, 0, 0].map(Boolean));
});

describe("columns", () => {
	// Both paragraphs have the same text, so the number of words alone decides whether the two
	// columns fit the height of a page.
	const columns = (words: number) => `<p>${"word ".repeat(words)}</p>`.repeat(2);
	const css = `p { width: 50%; margin: 0; float: left } #flex { display: flex } #lines { font-size: 0; clear: both }
		#lines p { display: inline-block; float: none; font-size: 16px } td { padding: 0; width: 150px }
		#table { display: table; width: 100% } #table p { display: table-cell; float: none }`;

	// The same two columns are built in five ways: as flex items, floats, inline blocks, table
	// cells and boxes that are styled as cells. With 170 words they all have to take the full 300
	// px, and with 3 words they all stay at 150.
	it.each([
		["come one below the other when they are too high for a page", 170, 300],
		["stay there when they fit a page", 3, 150],
	])("columns side by side %s", async (_, words, width) => {
		// The replacement hits opening and closing tags alike, since both end in the same two
		// characters.
		const cells = columns(words).replace(/p>/g, "td>");
		const page = await showPage(
			`<div id="flex">${columns(words)}</div><div>${columns(words)}</div><div id="lines">${columns(words)}</div>
			<table cellspacing="0"><tr>${cells}</tr></table><div id="table">${columns(words)}</div>`,
			css,
		);
		stackTallColumns(page.documentElement);
		const widths = Array.from(page.querySelectorAll<HTMLElement>("p, td"), ({ offsetWidth }) => offsetWidth);
		// Five containers with two columns each give ten widths.
		expect(widths).toEqual(Array(10).fill(width));
	});

	// Four columns of a quarter each stand in one row, and just the last two are too high. If only
	// those were stacked, the short ones would be left behind in a torn row, so all four get the
	// full width.
	it("columns side by side come one below the other even when only one is too high for a page", async () => {
		const page = await showPage(`<p>Ingredients</p><p>Spices</p>${columns(170)}`, `${css} p { width: 25% }`);
		stackTallColumns(page.documentElement);
		const widths = Array.from(page.querySelectorAll("p"), ({ offsetWidth }) => offsetWidth);
		expect(widths).toEqual([300, 300, 300, 300]);
	});

	// Numbers and code stand in two cells. Stacked, all the numbers would come first and refer to
	// nothing, so they are left out. Too many lines or too long ones both lead there, since
	// wrapped lines would no longer match their numbers either.
	it.each([
		["high", 50, "call()"],
		["wide", 30, "call() ".repeat(12)],
	])("a listing that is too %s for a page leaves out its line numbers", async (_, count, call) => {
		const lines = Array.from({ length: count }, (_, line) => line + 1).join("\n");
		const code = `<td><pre>${`${call}\n`.repeat(count)}</pre></td>`;
		const page = await showPage(`<table><tr><td id="x"><pre>${lines}</pre></td>${code}</tr></table>`);
		stackTallColumns(page.documentElement);
		expect(rectOf(page, "#x").height).toBe(0);
		// The code itself has to survive in full, which the height above 400 px shows.
		expect(rectOf(page, "td + td").height).toBeGreaterThan(400);
	});

	// There is no table element here, so the columns and their row can be recognised by their
	// computed display alone.
	it("columns in a table made of styles alone come one below the other when they are too high", async () => {
		const row = `<div style="display: table-row">${columns(170)}</div>`;
		const page = await showPage(
			`<div style="display: table">${row}</div>`,
			"p { display: table-cell; width: 50% }",
		);
		stackTallColumns(page.documentElement);
		expect(rectOf(page, "p").width).toBe(300);
	});

	// The margin of 40 % is 120 px and exists only to keep the text clear of the floating column
	// of 38 %. Once that column stands above, the margin would leave an empty strip, so the text
	// has to start at 0. The second case is high because of its many short lines, not because of
	// much text.
	it.each([
		["a long text", "word ".repeat(100)],
		["a short list that is higher than the page", "word<br>".repeat(21)],
	])("text loses its margin for a floating column that now stands above it: %s", async (_, text) => {
		const float = `<div style="float: left; width: 38%">${text}</div>`;
		const page = await showPage(`${float}<div id="x" style="margin-left: 40%">a</div>`);
		stackTallColumns(page.documentElement);
		expect(rectOf(page, "#x").left).toBe(0);
	});
});
