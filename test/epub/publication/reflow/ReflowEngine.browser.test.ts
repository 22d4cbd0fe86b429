/*
 * Cuts chapters into pages in a real browser and checks where the cuts fall and what becomes of
 * the content around them. Most tests take the same path: openPageFrame lays out a piece of HTML,
 * cutPages cuts it, and then textsOf gives the text of the pages or showCutPage shows one so that
 * its layout can be measured. Chapters are mostly made of numbered lines, so the text of a page
 * tells where it was cut. Tests that compare layouts read the whole chapter first and the pages
 * afterwards.
 */
import { describe, expect, it } from "vitest";
import type { StylesheetPluginResults } from "../../../../src/epub/documents/stylesheets/stylesheetPluginTypes.ts";
import type { DocumentResources } from "../../../../src/epub/documents/worker/DocumentResources.ts";
import { DocumentStyles, type Stylesheet } from "../../../../src/epub/documents/worker/DocumentStyles.ts";
import { parseStylesheet } from "../../../../src/epub/documents/worker/parseCss.ts";
import { runPlugin } from "../../../../src/epub/documents/worker/runPlugin.ts";
import { writeRules } from "../../../../src/epub/documents/worker/writeCss.ts";
import { describePageEnd } from "../../../../src/epub/publication/reflow/notePageEnd.ts";
import { ReflowEngineErrorType } from "../../../../src/epub/publication/reflow/ReflowEngineError.ts";
import { type ReflowResult, ReflowResultType } from "../../../../src/epub/publication/reflow/reflowTypes.ts";
import { cutPages, findFaults, openPageFrame, ownStyles, showCutPage, textsOf } from "./pageFrame.ts";

/**
 * Each number takes a line of its own, 20px high in these tests. Numbers from 100 to 999 have
 * three digits and a space, so three lines are 12 characters, and a count of 900 is the most that
 * keeps this so.
 */
const lines = (count: number, style = "", start = 100) =>
	`<p class="lines" style="${style}">${Array.from({ length: count }, (_, line) => start + line).join(" ")}</p>`;
/**
 * The size stands in the SVG itself, so the image needs no file. Encoding keeps its quotes from
 * ending the attribute.
 */
const image = (width: number, height: number) =>
	`<img src="data:image/svg+xml,${encodeURIComponent(
		`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`,
	)}" />`;
const repeat = (count: number, html: (index: number) => string) =>
	Array.from({ length: count }, (_, index) => html(index)).join("");
const words = "word ".repeat(50);

/** Gives the selectors whose finds are marked before a cut. */
async function rewriteSiblings(sheet: Stylesheet): Promise<readonly string[]> {
	// Callers write out the rules of the sheet only after this has run, and hand the selectors
	// that it gives to cutPages.
	const plugin = { name: "siblingSelectorRewriter", options: null } as const;
	const result = await runPlugin(plugin, new DocumentStyles("", [sheet], []), {} as DocumentResources);
	return (result as StylesheetPluginResults["siblingSelectorRewriter"]).siblingSelectors;
}

const prose = "Call me Ishmael. Some years ago, never mind how long precisely, I thought I would sail. ";

/** Bodies of chapters, with the number of pages that they make at 32 lines a page. */
const chapters: Record<string, [html: string, pages: number | null]> = {
	"one long paragraph": [lines(900), 29],
	"short paragraphs": [repeat(40, () => lines(4)), 5],
	"paragraphs with padding": [repeat(20, () => lines(5, "padding: 20px")), null],
	"padding that only just does not fit": [lines(31, "padding: 20px") + lines(9), 2],
	"a border that only just does not fit": [
		`<div style="border: 20px solid">${lines(31)}</div>${lines(9)}`,
		2,
	],
	"a wide line height": [repeat(9, () => lines(10, "font-size: 18px; line-height: 36px")), 6],
	"text straight in a body with a margin": [`<style>body { margin: 40px }</style>${prose.repeat(60)}`, null],
	"text straight in a body with space above and below": [
		`<style>html { margin: 40px 0 }</style><body class="lines">${repeat(110, (line) => `${100 + line} `)}`,
		4,
	],
	"a positioned body with a border": [
		`<style>body { position: relative; margin: 30px; border-top: 20px solid }</style>${lines(100)}`,
		4,
	],
	"a thick frame around everything": [
		`<div style="position: relative; border: 20px solid; padding: 10px">${lines(100)}</div>`,
		4,
	],
	"a transformed block": [
		`${lines(5)}<div style="transform: scale(1)">${repeat(8, () => lines(10))}</div>`,
		3,
	],
	"verse with a break element for every line": [repeat(400, (line) => `<span>verse ${line}</span><br/>`), 13],
	"no spaces": [`<p>${"吾輩は猫である。名前はまだ無い。".repeat(150)}</p>`, null],
	"a word longer than a page": [`<p style="overflow-wrap: anywhere">${"abcdefghij".repeat(1000)}</p>`, null],
	"a page-wide image between paragraphs": [`${lines(20)}<p>${image(361, 500)}</p>${lines(20)}`, null],
	"an image higher than the page": [`${lines(5)}<div>${image(200, 1500)}</div>${lines(5)}`, null],
	"two images in one parent": [`${lines(9)}<div>${image(361, 350)}${image(361, 350)}</div>${lines(9)}`, null],
	"floats beside text": [
		repeat(10, () => `<div style="float: left; width: 120px">${prose}</div><p>${prose.repeat(4)}</p>`),
		null,
	],
	"an absolute box higher than a page": [
		`<div style="position: relative"><div style="position: absolute">${lines(50)}</div>${lines(50)}</div>`,
		null,
	],
	"a table": [`<table>${repeat(150, (row) => `<tr><td>${row}</td><td>cell</td></tr>`)}</table>`, null],
	"a table of one cell": [`<table><tr><td>${repeat(20, () => lines(9))}</td></tr></table>`, 6],
	"a chapter in an inline block": [
		`<div style="display: inline-block">${repeat(20, () => lines(9))}</div>`,
		6,
	],
};

describe("cutting a chapter", () => {
	// The counts follow from 32 lines a page: 900 lines make 28.1 pages and so 29, 40 paragraphs
	// of four lines fill exactly 5, and 31 lines with 40px of padding are as high as 33 and need a
	// second page.
	it.each(Object.entries(chapters))("%s", async (_, [html, pageCount]) => {
		const frame = await openPageFrame(html, ownStyles);
		// Read before the cut, since the joined text of the pages must be the text of the uncut
		// chapter: nothing lost, doubled or moved.
		const text = frame.contentDocument?.body.textContent;
		const pages = cutPages(frame);
		expect(pages.map(({ pageContent }) => pageContent.textContent).join("")).toBe(text);
		expect(findFaults(frame, pages)).toEqual([]);
		expect(pages.length).toBeGreaterThan(1);
		// Where the count is null, the length is compared with itself, and only the check above
		// holds.
		expect(pages.length).toBe(pageCount ?? pages.length);
		expect(pages.at(-1)?.type).toBe(ReflowResultType.ALL_CONTENT);
	});
});

describe("a page end", () => {
	it("leaves two lines of a paragraph before it and three after it", async () => {
		// Six lines, of which four fit.
		const frame = await openPageFrame(lines(2, "", 500) + lines(6), ownStyles, 125);
		const [page] = cutPages(frame);
		// Without the price of the empty space, what is left is the price of the place itself.
		const prices = page?.candidateEvaluations?.map((candidate) => [
			candidate.breakPath.at(-1)?.nodeName,
			candidate.breakOffset,
			candidate.totalPenalty - candidate.whitespacePenalty,
		]);
		// Behind 102 the paragraph has three lines on each side, which costs nothing. Behind 103
		// only two would follow, which costs 400. The place before the paragraph costs nothing
		// either, but leaves more of the page empty.
		expect(prices).toEqual([
			["#text", "100 101 102 ".length, 0],
			["#text", "100 101 102 103 ".length, 400],
			["BODY", 1, 0],
		]);
		// The path leads to the second child of the body and its first child, a text, in which 12
		// characters stay on this page.
		expect(page).toMatchObject({
			type: "UNFORCED",
			containerType: 3,
			containerPath: [1, 0],
			breakOffset: 12,
		});
	});

	it.each([
		["Korean", "가나다라마바사아자차카타파하 "],
		["Tibetan", "བོད་ཀྱི་སྐད་ཡིག་ནི་གངས་ལྗོངས་ཀྱི་མི་རིགས་ཀྱི། "],
	])("leaves the last line whole in %s, where lines end within words", async (_, words) => {
		const frame = await openPageFrame(`<p>${words.repeat(300)}</p>`, ownStyles);
		const [page] = cutPages(frame);
		const range = document.createRange();
		range.selectNodeContents(showCutPage(frame, page as ReflowResult));
		// The first rectangle is the box of the paragraph and not a line, so it is dropped.
		const widths = Array.from(range.getClientRects(), ({ width }) => width).slice(1);
		// A cut within the last line would leave it short. If the widest line has 360px, the last
		// one must have more than 306px.
		expect(widths.at(-1)).toBeGreaterThan(Math.max(...widths) * 0.85);
	});

	it("is the later one of two that cost the same", async () => {
		const frame = await openPageFrame(
			repeat(40, (index) => lines(1, "", 100 + index)),
			ownStyles,
		);
		// Empty space costs nothing here, so that no place is dearer for standing higher on the
		// page.
		const freeWhitespace = { stops: [{ whitespaceRatio: 0, penalty: 0 }] };
		const [page] = cutPages(frame, { verticalWhitespacePenalizer: freeWhitespace });
		const offsets = page?.candidateEvaluations?.map(({ breakOffset }) => breakOffset) ?? [];
		expect(offsets.length).toBeGreaterThan(1);
		// The offset counts children of the body: 32 paragraphs of one line each fill the page.
		expect(page?.breakOffset).toBe(32);
		// Candidates are listed from the bottom of the page upwards. The copy is needed because
		// sort changes its array.
		expect(offsets).toEqual([...offsets].sort((a, b) => b - a));
	});

	it("says what it costs", async () => {
		const html = `${lines(30)}<h2>Two</h2>${lines(9)}<h2 style="break-before: page">Three</h2><p>three</p>`;
		// The same price for any amount of empty space makes the sums foreseeable: before the
		// first heading it is 164 - 80 = 84, and the next best place costs the full 164.
		const samePrice = { stops: [{ whitespaceRatio: 0, penalty: 164 }] };
		const pages = cutPages(await openPageFrame(html, ownStyles), { verticalWhitespacePenalizer: samePrice });
		expect(pages.map(describePageEnd)).toEqual([
			"UNFORCED 84 (h2 CustomElementPenalizerPlugin -80, empty 164), else 164",
			"FORCED (before h2: page)",
			"ALL_CONTENT",
		]);
	});

	it("isn't looked for among blocks that show nothing", async () => {
		const hidden = repeat(50, () => `<p style="display: none">hidden</p><p></p>`);
		const [page] = cutPages(await openPageFrame(lines(31) + hidden + lines(10), ownStyles));
		// One paragraph and 50 pairs of hidden ones are 101 children, so the page ends behind all
		// of them.
		expect(page?.breakOffset).toBe(101);
		// A candidate for each of the hidden blocks would make a hundred.
		expect(page?.candidateEvaluations?.length).toBeLessThan(10);
	});

	// Hangs 13px below the baseline, so the box of the line reaches lower than the boxes of its
	// text.
	const icon = `<svg width="9" height="26" style="vertical-align: -13px"></svg>`;
	const grid = "display: grid; grid-template-columns: 90px 1fr";
	const half = `<div style="display: inline-block; width: 45%; vertical-align: top">`;
	it.each([
		[
			"a line with a formula that reaches lower than its text",
			`<p>${repeat(90, (line) => `start${line} ${icon} <b>${icon}</b> end${line}<br/>`)}</p>`,
		],
		[
			"a row of a grid",
			`<div style="${grid}">${repeat(50, (row) => `<b>start${row} </b><p>${prose.repeat(2)} end${row}</p>`)}</div>`,
		],
		[
			"a row of inline blocks",
			repeat(20, (row) => `${half}start${row} ${prose.repeat(3)}</div> ${half}${prose} end${row}</div>`),
		],
	])("never parts %s", async (_, html) => {
		const texts = textsOf(cutPages(await openPageFrame(html, ownStyles)));
		expect(texts.length).toBeGreaterThan(3);
		for (const text of texts) {
			// Each row begins with its start and closes with its end, so a page that was cut
			// within a row fails at one of the two.
			expect(text).toMatch(/^start\d+ .* end\d+$/);
		}
	});

	it("parts neither surrogate pairs nor combining marks nor words that the browser hyphenates", async () => {
		// The first character is a surrogate pair and the second has a combining mark behind it. A
		// page may begin with either of them or with the whole word, but not with a lone half, a
		// mark or a later syllable.
		const html = `<p lang="en" style="hyphens: auto">${"𠮷が\u3099 extraordinarily".repeat(400)}</p>`;
		const texts = textsOf(cutPages(await openPageFrame(html, ownStyles)));
		expect(texts.length).toBeGreaterThan(3);
		// The first page begins where the chapter does, so it says nothing about a cut.
		for (const text of texts.slice(1)) {
			expect(text).toMatch(/^(𠮷|が\u3099|extraordinarily)/u);
		}
	});

	it("may stand behind the first letter of a text, where its line ends", async () => {
		const html = `<p class="lines">${"<i>word</i>-and ".repeat(9)}</p>`;
		const [text] = textsOf(cutPages(await openPageFrame(html, ownStyles, 105)));
		// Five lines fit into 105px: word-, and, word-, and, word-. The cut is therefore behind
		// the hyphen, at offset 1 of the text that follows the element.
		expect(text).toBe("word-and word-and word-");
	});

	it("leaves no short line in a justified paragraph that goes on", async () => {
		const readStyles = async (html: string) => {
			const pages = cutPages(await openPageFrame(html, `${ownStyles} p { text-align: justify }`));
			const styles = pages.map(({ pageContent }) => pageContent.querySelector("p")?.style.textAlignLast);
			// Gives the distinct values of all pages but the last, then a divider, then the value
			// of the last page, where the paragraph really ends and nothing may be set.
			return [...new Set(styles.slice(0, -1)), "end", styles.pop()];
		};
		expect(await readStyles(`<p>${prose.repeat(60)}</p>`)).toEqual(["justify", "end", ""]);
		expect(await readStyles(`<p>${`<i>${prose}</i> `.repeat(60)}</p>`)).toEqual(["justify", "end", ""]);
		// The property also acts on lines before a forced line break, so setting it would stretch
		// verses that end on their own.
		expect(await readStyles(`<p>${"<i>verse</i><br/>".repeat(60)}</p>`)).toEqual(["", "end", ""]);
		const letter = `<p>Dear Sir,<br/>${prose.repeat(60)}</p>`;
		// The first page holds the greeting with its line break and stays as it is. The later
		// pages have only prose and are set to justify.
		expect(await readStyles(letter)).toEqual(["", "justify", "end", ""]);
		expect(await readStyles(`<p style="text-align: left">${prose.repeat(60)}</p>`)).toEqual(["", "end", ""]);
	});

	it.each([
		["", (line: number) => `    line${line}`],
		[" with marked words", (line: number) => `    <b>line${line}</b>`],
		[" in elements", (line: number) => `<i>    <b>line${line}</b></i>`],
	])("leaves the line of code behind it its indent%s", async (_, writeLine) => {
		// A line break in the code is the place for a cut, and the spaces behind it belong to the
		// next page. Were they dropped like spaces between words, the first line there would lose
		// its indent.
		const code = Array.from({ length: 90 }, (_, line) => writeLine(line)).join("\n");
		const pages = cutPages(await openPageFrame(`<pre>${code}</pre>`, ownStyles));
		expect(pages.length).toBeGreaterThan(2);
		for (const { pageContent } of pages) {
			expect(pageContent.textContent).toMatch(/^ {4}line/);
		}
	});

	// The pattern is for the start of the second page. Where it begins with the heading, the
	// heading went over with its text although it would have fitted on the first page. Where it
	// begins with 100, the bold line belongs to what stands above it and stays there.
	it.each([
		["keeps a heading with the text below it", `${lines(30)}<h2>Heading</h2>`, /^Heading100/],
		["keeps a bold line with the text below it", `${lines(31)}<p><b>Heading</b></p>`, /^Heading100/],
		[
			"keeps a bold line below a rule with the text below it",
			`${lines(30)}<hr style="margin: 0"/><p><b>Heading</b></p>`,
			/^Heading100/,
		],
		[
			"keeps a title with its table",
			`${lines(30)}<p style="break-after: avoid">Title</p><table><col/><tr><td>a<br/>b</td></tr></table>`,
			/^Titleab/,
		],
		[
			"may stand below a caption that is a heading",
			`${lines(25)}<figure>${image(100, 100)}<figcaption><h2>Heading</h2></figcaption></figure>`,
			/^100/,
		],
		["may stand below a bold caption", `${lines(25)}<p>${image(100, 100)}</p><p><b>Caption</b></p>`, /^100/],
		[
			"may stand below a bold line that belongs to a table",
			`${lines(29)}<table><tr><td>Cell</td></tr></table><p><b>Caption</b></p>`,
			/^100/,
		],
	])("%s", async (_, html, nextPage) => {
		// A heading in the font of the text and images without a gap below them keep the sums of
		// lines simple.
		const styles = `${ownStyles} h2 { font: inherit } figure { margin: 0 } img { display: block }`;
		const texts = textsOf(cutPages(await openPageFrame(html + lines(9), styles)));
		expect(texts[1]).toMatch(nextPage);
	});

	it("parts a frame only when no page can hold it whole", async () => {
		// Framed lines count from 500, so the last number tells whether the frame was parted: 119
		// is the last line before it.
		const readFirstPage = async (height: number, margin = 0) => {
			const style = `border: 1px solid; margin: ${margin}px 0`;
			const html = `${lines(20)}<div style="${style}">${lines(height, "", 500)}</div>`;
			return textsOf(cutPages(await openPageFrame(html, ownStyles)))[0];
		};
		// With its border the frame is 622px high and fits on a page of its own, so it moves there
		// whole.
		expect(await readFirstPage(31)).toMatch(/119$/);
		// Margins of 20px above and below add the height of two lines. No page can hold 33 lines,
		// so the frame is parted, and ten of its lines stay here.
		expect(await readFirstPage(31, 20)).toMatch(/509$/);
		expect(await readFirstPage(60)).toMatch(/511$/);
	});

	it("parts a high quotation like text, and keeps a low one whole", async () => {
		const readFirstPage = async (before: number, height: number) => {
			const quotation = `<blockquote style="margin: 0">${lines(height, "", 500)}</blockquote>`;
			const html = `<dl style="margin: 0"><dt>Word</dt><dd>${lines(before)}${quotation}</dd></dl>`;
			return textsOf(cutPages(await openPageFrame(html + lines(9), ownStyles)))[0];
		};
		// The term and 20 lines leave room for 11 of the 15 quoted lines, up to 510.
		expect(await readFirstPage(20, 15)).toMatch(/510$/);
		// The term, 24 lines and 9 quoted ones are 34 lines. Seven of the nine would fit, but the
		// quotation goes over whole, and the page ends with 123.
		expect(await readFirstPage(24, 9)).toMatch(/123$/);
	});

	it.each([
		["stanza", (parts: string[]) => `<div>${parts.map((part) => `<p>${part}</p>`).join("")}</div>`],
		[
			"stanza in one paragraph",
			(parts: string[]) => `<p>${parts.map((part) => `<span>${part}</span>`).join("<br/>")}</p>`,
		],
		[
			"letter",
			([greeting, ...rest]: string[]) =>
				`<section><p>${greeting}</p>${lines(5)}<div><p>${rest.pop()}</p></div></section>`,
		],
	])("leaves no single line of a %s alone", async (_, write) => {
		const styles = `${ownStyles} div, p:has(span) { margin: 20px 0 } span { display: block } br { display: none }`;
		// Stanzas have from none to four verses between their first and last lines, so that page
		// ends meet them at different places.
		const html = repeat(60, (index) => write(["first", ...Array(index % 5).fill("verse"), "last"]));
		const texts = textsOf(cutPages(await openPageFrame(html, styles)));
		expect(texts.length).toBeGreaterThan(9);
		// Finds pages that begin with a last line or end with a first one. The two alternatives
		// are anchored separately.
		expect(texts.filter((text) => /^last|first$/.test(text))).toEqual([]);
	});

	it("parts a listing rather than leave most of the page empty, however many elements it has", async () => {
		const code = repeat(25, (line) => `<b>line</b>${line}\n`);
		// 12 lines and a listing of 25 don't fit on one page. Moving the listing as a whole would
		// leave 20 lines empty.
		const html = `${lines(12)}<pre><code><span>${code}</span></code></pre>${lines(9)}`;
		const texts = textsOf(cutPages(await openPageFrame(html, ownStyles)));
		expect(texts[0]).toMatch(/line\d+$/);
	});

	it("stands between floats where the page has no room for them side by side", async () => {
		// Two boxes of 60% can't stand side by side, so they stack: 15 lines and ten are 25, and
		// the next ten would make 35.
		const box = `<div style="float: left; width: 60%; border: 1px solid">${lines(10, "", 500)}</div>`;
		const texts = textsOf(cutPages(await openPageFrame(lines(15) + box.repeat(3), ownStyles)));
		expect(texts[0]).toMatch(/114500 .* 509$/);
	});

	it("never parts a label in the margin from its line", async () => {
		const label = '<b style="position: absolute; left: 0">label</b>';
		// Replaces only the first bracket, the end of the opening tag, so the label comes first in
		// its paragraph.
		const labelled = lines(3).replace(">", `>${label}`);
		const texts = textsOf(cutPages(await openPageFrame(lines(1) + labelled.repeat(30), ownStyles)));
		expect(texts.length).toBeGreaterThan(2);
		expect(texts.filter((text) => text.endsWith("label"))).toEqual([]);
	});

	it("never parts a number from the line before it that it stands beside", async () => {
		const entries = repeat(50, () => `<div>Entry <b style="float: right">12</b></div>`);
		const number = '<b style="position: absolute; top: 0; right: 0">12</b>';
		const formulas = repeat(
			20,
			() => `<div style="position: relative; margin: 50px 0">Formula ${number}</div>`,
		);
		const texts = textsOf(cutPages(await openPageFrame(entries + formulas, ownStyles)));
		expect(texts.length).toBeGreaterThan(3);
		// Entries and formulas both have their number last in the markup, so a page that ends with
		// anything else has lost one to the next page.
		expect(texts.filter((text) => !text.endsWith("12"))).toEqual([]);
	});

	it("stands before the number of a printed page, and not between it and its text", async () => {
		const number = (page: number) => `<div><span role="doc-pagebreak">${page}</span></div>`;
		// The forced break is on the heading, but the number before it must come along to the new
		// page.
		const heading = (page: number) => `${number(page)}<h1 style="page-break-before: always">Heading</h1>`;
		const html = `${heading(7)}${lines(3)}<section>${heading(8)}</section>${lines(28)}<h2>Title</h2>${number(9)}`;
		const anchor = '<span role="doc-pagebreak" id="page10"></span>';
		const pages = cutPages(await openPageFrame(html + lines(30) + anchor + lines(20), ownStyles));
		const texts = textsOf(pages);
		// The break before the first heading makes no page, as only the number 7 stands before it.
		expect(texts[0]).toBe("7Heading100 101 102");
		expect(texts[1]).toMatch(/^8Heading100 .* 127$/);
		expect(texts[2]).toMatch(/^Title9100 .* 129$/);
		// The anchor has no text to look for, so it is found by its id. It goes with the lines
		// behind it.
		expect(pages[3]?.pageContent.querySelector("#page10")).not.toBeNull();
	});

	it("is the same without a title that is hidden far outside the page, which goes with its text", async () => {
		const title = '<h2 style="position: absolute; left: -999em; margin: 600px 0">Title</h2>';
		// Were the hidden title with its margins of 600px counted, the 31 lines would not fit
		// below it.
		const pages = cutPages(await openPageFrame(title + lines(31) + title + lines(9), ownStyles));
		// The second title has no place on the page to go by, so its text must hold it: it opens
		// the second page instead of closing the first.
		expect(textsOf(pages)).toEqual([
			expect.stringMatching(/^Title100 .* 130$/),
			expect.stringMatching(/^Title100 .* 108$/),
		]);
	});

	it("stands between printed pages that books name like their numbers", async () => {
		// Here the role is on a block that holds a whole page of nine lines, not on a mere number.
		// Holding it back with what follows would run against the breaks before each block.
		const page = `<div role="doc-pagebreak" style="page-break-before: always">${lines(9)}</div>`;
		const texts = textsOf(cutPages(await openPageFrame(page.repeat(3), ownStyles)));
		expect(texts.map((text) => text.slice(-3))).toEqual(["108", "108", "108"]);
	});

	it("needs room for collapsed margins only once", async () => {
		const html = (border: string) =>
			`<div style="margin-bottom: 20px; ${border}"><p style="margin-bottom: 30px">text</p></div>`;
		const countPages = async (border: string) =>
			cutPages(await openPageFrame(lines(3) + html(border) + lines(1), ownStyles, 131)).length;
		// Three lines and the text are 80px, the margins collapse to 30px, and the last line
		// brings the sum to 130px, which fits into 131px.
		expect(await countPages("")).toBe(1);
		// Padding keeps the margins apart: 80 + 30 + 1 + 20 + 20 = 151px, which needs a second
		// page.
		expect(await countPages("padding-bottom: 1px")).toBe(2);
	});
});

it.each([
	["at the top stays on the first page", "no-repeat center top", ["url", "none", "none"]],
	["at the bottom comes with the last page", "repeat-x left bottom", ["none", "none", "url"]],
	["that covers the element is on all pages", "no-repeat 0 0 / cover", ["url", "url", "url"]],
	["that repeats downwards is on all pages", "repeat-y", ["url", "url", "url"]],
])("a picture behind the text %s", async (_, background, expected) => {
	// 90 lines make three pages, one for each expected entry, and the box with the picture is
	// split across all of them.
	const html = `<div id="x" style="background: url(data:,) ${background}">${lines(90)}</div>`;
	const frame = await openPageFrame(html, ownStyles);
	const pictures = cutPages(frame).map((page) => {
		const box = showCutPage(frame, page).querySelector("#x") as Element;
		// Cuts the computed value down to its kind: url("data:,") becomes url, and none stays
		// none.
		return getComputedStyle(box).backgroundImage.slice(0, 4).replace("(", "");
	});
	expect(pictures).toEqual(expected);
});

describe("a forced page end", () => {
	it("never leaves an empty page", async () => {
		// Breaks fall together in several ways here: one before the first content, two at the
		// start of a section, two behind empty blocks and one behind the last paragraph. Each may
		// end a page only if something is on it.
		const html = `
			<h1 style="page-break-before: always">One</h1>${lines(3)}
			<section style="break-before: right"><h1 style="page-break-before: always">Two</h1></section>
			<div style="break-after: page"></div><div style="break-after: page"></div>
			<p style="page-break-after: always">Three</p>`;
		const pages = cutPages(await openPageFrame(html, ownStyles));
		expect(textsOf(pages)).toEqual(["One100 101 102", "Two", "Three"]);
		// Of the two breaks at the same place, the one of the outer element is reported, with its
		// own mode.
		expect(pages[0]?.forcedBreak).toMatchObject({ nodeName: "SECTION", position: "before", mode: "right" });
	});

	it("stands where the host's markers are, and leaves comments in their place", async () => {
		const marker = `<hr class="page"/>`;
		// The markers at the very start and end would make empty pages, so only the one in the
		// middle ends a page.
		const html = `${marker}<div>${lines(3)}${marker}</div>${lines(4)}${marker}`;
		const rule = { selector: "hr.page", breakMode: "page" };
		const frame = await openPageFrame(html, ownStyles);
		const pages = cutPages(frame, {
			customForcedPageBreak: { breakAfterRules: [], breakBeforeRules: [], breakMarkersRules: [rule] },
		});
		expect(textsOf(pages)).toEqual(["100 101 102", "100 101 102 103"]);
		expect(pages[0]?.forcedBreak).toMatchObject({ nodeName: "HR", position: "marker", mode: "page" });
		// The comment may be on either side of the cut, so what is left in the frame and the first
		// page are searched together.
		const rest =
			frame.contentDocument?.body.innerHTML + (pages[0]?.pageContent.firstElementChild?.innerHTML ?? "");
		expect(rest).toContain("<!--ReflowEngine - Used forced-break marker: HR-->");
	});
});

describe("what a page end splits", () => {
	it("is marked on both sides, and lists go on counting", async () => {
		// At 25 lines a page, the first holds item one and 20 lines of the second, which then
		// fills the next page and begins the third.
		const items = [lines(5), lines(50), lines(5), lines(5), lines(5)].map(
			(text, index) => `<li ${index === 0 ? 'value="7"' : ""}>${text}</li>`,
		);
		const html = (attributes: string) => `<ol ${attributes}>${items.join("")}</ol>`;
		const startsOf = async (attributes: string) => {
			const pages = cutPages(await openPageFrame(html(attributes), ownStyles, 500));
			return pages.map(({ pageContent }) => {
				const list = pageContent.querySelector("ol");
				const first = list?.querySelector("li");
				// The number of a split item was shown on the page before, so its rest must show
				// none.
				return [list?.getAttribute("start"), first?.style.listStyleType];
			});
		};
		// The first item has the value 7, so the second is 8 whatever the list starts with.
		expect(await startsOf('start="5"')).toEqual([
			["5", ""],
			["8", "none"],
			["8", "none"],
		]);
		// Without a start, a reversed list begins with the count of its items. A page has only
		// some of them, so 5 must be written down. From 7 it counts back to 6.
		expect(await startsOf("reversed")).toEqual([
			["5", ""],
			["6", "none"],
			["6", "none"],
		]);
	});

	it("may be a row that is higher than the page, but no other row", async () => {
		const row = `<tr><td>${lines(10)}</td><td>side</td></tr>`;
		const html = `<table>${row.repeat(4)}<tr><td>${lines(70)}</td><td>last</td></tr></table>`;
		// The four rows have 40 lines, so the first page ends after whole rows. Only the row of 70
		// lines is too high for any page and may be split.
		const texts = textsOf(cutPages(await openPageFrame(html, ownStyles)));
		expect(texts.length).toBe(4);
		expect(texts[0]).toMatch(/109side$/);
		expect(texts.at(-1)).toMatch(/169last$/);
	});

	it("is no row of cells that stand straight in a table", async () => {
		// The cells have no row element around them, so it's the browser that treats them as a
		// row.
		const cell = (html: string) => `<div style="display: table-cell">${html}</div>`;
		const row = `<div style="display: table">${cell(lines(10))}${cell("side")}</div>`;
		const texts = textsOf(cutPages(await openPageFrame(lines(9) + row.repeat(4), ownStyles)));
		expect(texts[0]).toMatch(/109side$/);
	});

	it.each([
		["between rows", 2, "td"],
		["through rows higher than a page", 40, '[data-column="4"]'],
	])("keeps the columns of a table whose cells span rows, %s", async (_, height, cells) => {
		const cell = (column: number, attributes = "", text = String(column)) =>
			`<td data-column="${column}" ${attributes}>${text}</td>`;
		const group = `<tr>${cell(0, 'rowspan="5"')}${cell(1)}${cell(2, 'rowspan="3" colspan="2"')}${cell(4, "", lines(height))}</tr>
			<tr>${cell(1)}${cell(4)}</tr><tr>${cell(1)}${cell(4)}</tr>
			<tr>${cell(1)}${cell(2)}${cell(3)}${cell(4)}</tr><tr>${cell(1, 'colspan="4"')}</tr>`;
		// Five columns share 350px without spacing or padding, so column n begins at n times 70px.
		const styles = `${ownStyles} table { border-spacing: 0; table-layout: fixed; width: 350px } td { height: 50px; padding: 0 }`;
		const frame = await openPageFrame(`<table><tbody>${group.repeat(6)}</tbody></table>`, styles, 330);
		const pages = cutPages(frame);
		expect(pages.length).toBeGreaterThan(4);
		for (const page of pages) {
			const body = showCutPage(frame, page);
			for (const shown of body.querySelectorAll<HTMLElement>(cells)) {
				expect(shown.offsetLeft, shown.outerHTML).toBe(Number(shown.dataset.column) * 70);
			}
		}
	});

	it("leaves the next paragraph the indent that it has for following another one", async () => {
		const styles = `${ownStyles} p + p { text-indent: 24px } hr + p { text-indent: 0 }`;
		const frame = await openPageFrame(
			repeat(60, () => lines(2)),
			styles,
			330,
		);
		const indents = cutPages(frame).map((page) =>
			Array.from(showCutPage(frame, page).children, (paragraph) => getComputedStyle(paragraph).textIndent),
		);
		expect(indents.length).toBeGreaterThan(3);
		// Only the first paragraph of the chapter follows no other one. A second 0px would come
		// from a page whose first paragraph lost its neighbour and with it the rule.
		expect(indents.flat().filter((indent) => indent !== "24px")).toEqual(["0px"]);
	});

	it.each([
		"li:nth-child(2n)",
		"li:not(:nth-last-child(3n))",
		".b:nth-of-type(n + 30)",
		"li:last-of-type",
		"li:not(:first-of-type)",
		"h2 ~ li",
		"h2 ~ li + .b::before",
		".b + .a + .b",
	])("counts the siblings of the whole chapter in %s", async (selector) => {
		const sheet = { baseUrl: "", rules: parseStylesheet(`${selector} { color: red }`) };
		// Has to come before the rules are written into the frame below.
		const siblingSelectors = await rewriteSiblings(sheet);
		const list = repeat(
			99,
			(index) => `${index === 20 ? "<h2>a</h2>" : ""}<li class="${index % 2 ? "a" : "b"}">${index}</li>`,
		);
		const frame = await openPageFrame(`<ol>${list}`, ownStyles + writeRules(sheet.rules), 330);
		// Picks ::before from a selector that ends with it. For the others it is undefined, and
		// the element itself is read.
		const [pseudo] = /::.*/.exec(selector) ?? [];
		const readColours = (body: HTMLElement) =>
			Array.from(body.querySelectorAll("li"), (item) => getComputedStyle(item, pseudo).color);
		const colours = readColours(frame.contentDocument?.body as HTMLElement);
		// The selector must match some items and miss others, or the comparison below would prove
		// nothing.
		expect(new Set(colours).size).toBe(2);
		const pages = cutPages(frame, undefined, undefined, siblingSelectors);
		// Items are too short to be split, so the pages joined together give one colour for each
		// item of the chapter.
		expect(pages.flatMap((page) => readColours(showCutPage(frame, page)))).toEqual(colours);
	});

	it("styles the rest of what follows a heading as before, but for the room to it", async () => {
		const css = "h1 + p { color: red; margin: 60px 20px 0 }";
		const sheet = { baseUrl: "", rules: parseStylesheet(css) };
		const siblingSelectors = await rewriteSiblings(sheet);
		const frame = await openPageFrame(`<h1>a</h1>${lines(60)}`, ownStyles + writeRules(sheet.rules), 330);
		const pages = cutPages(frame, undefined, undefined, siblingSelectors).map((page) => {
			const paragraph = showCutPage(frame, page).querySelector("p") as Element;
			const { color, marginLeft, marginTop } = getComputedStyle(paragraph);
			return [color, marginLeft, marginTop].join(" ");
		});
		expect(pages.length).toBeGreaterThan(3);
		// The rest keeps its colour and side margin although the heading is now on another page.
		// Only the 60px above it go, as they were the distance to the heading.
		expect(new Set(pages)).toEqual(new Set(["rgb(255, 0, 0) 20px 60px", "rgb(255, 0, 0) 20px 0px"]));
	});

	it("apps can take away the room above what goes on, also where it began a page", async () => {
		const sheet = { baseUrl: "", rules: parseStylesheet("p + p { break-before: page; color: red }") };
		const siblingSelectors = await rewriteSiblings(sheet);
		// The attribute is on pieces that go on from the page before, which lets a stylesheet of
		// the app reach them.
		const styles = `p { margin-top: 30px } [data-lumestra-fragmented-at-start] { margin-top: 0 !important }`;
		const html = `<p>a</p>${lines(60)}`;
		const frame = await openPageFrame(html, ownStyles + styles + writeRules(sheet.rules), 330);
		const margins = cutPages(frame, undefined, undefined, siblingSelectors).map((page) => {
			const paragraph = showCutPage(frame, page).querySelector("p") as Element;
			return getComputedStyle(paragraph).marginTop;
		});
		// The second page holds the start of a paragraph, which begins there because of its break
		// and keeps its margin. The third and fourth pages hold its rest.
		expect(margins.slice(0, 4)).toEqual(["30px", "30px", "0px", "0px"]);
	});

	it.each([
		["paragraphs", `<p>${words}</p>`],
		["other blocks", `<div>${words}</div>`],
		["blocks with text between others", `<div>${words}<div>${words}</div>${words}</div>`],
		["items with paragraphs", `<li>${words}<p>${words}</p></li>`],
		["a paragraph with a block for each line", `<p>${"<b>word</b>".repeat(50)}</p>`],
		["text straight in the body", words],
		["a paragraph that has none behind its heading", `<b>word</b><p>${words}</p>`],
	])("leaves lines their indent only where a block begins: %s", async (_, html) => {
		// The indent is inherited from the body, so each block begins with one, and a rest that
		// became a block of its own would get one as well.
		const styles = `${ownStyles} body { text-indent: 24px } b { display: block } b + p { text-indent: 0 }`;
		const frame = await openPageFrame(`<body class="lines">${html.repeat(3)}`, styles, 330);
		const readLines = (body: HTMLElement) => {
			const range = body.ownerDocument.createRange();
			range.selectNodeContents(body);
			// Rectangles of 25px or more are boxes of blocks and not lines. The left edges of the
			// lines show which of them are indented.
			return Array.from(range.getClientRects())
				.filter(({ height }) => height < 25)
				.map(({ left }) => left);
		};
		// Taken before the cut: line by line, the pages must have the same left edges as the uncut
		// chapter.
		const lines = readLines(frame.contentDocument?.body as HTMLElement);
		const pages = cutPages(frame);
		expect(pages.length).toBeGreaterThan(3);
		expect(pages.flatMap((page) => readLines(showCutPage(frame, page)))).toEqual(lines);
	});

	it("counts on, in counters that nest and that siblings share", async () => {
		// A sign for each number, so that a number can be read from the room that it takes.
		const styles = `${ownStyles}
			@counter-style tally { system: symbolic; symbols: "x"; suffix: "" }
			ol { list-style: none; padding: 0; counter-reset: item } li { counter-increment: item }
			h2 { counter-reset: figure 2 } .figure::before { counter-increment: figure; content: counter(figure, tally) }
			li::before { content: counters(item, "", tally) } ul { list-style: none; padding: 0 }
			ul li::before { content: counter(list-item, tally) } li::before, .figure::before { font: 10px/20px monospace }`;
		const item = (number: number, content = "") =>
			`<li><b data-number="${number}">item</b>${lines(6)}${content}</li>`;
		// A nested item shows its outer and its inner number in one row: the second item in the
		// third list shows xxx and xx, which is 5, or index 2 + inner 1 + 2.
		const list = `<ol>${repeat(5, (index) => item(index + 1, `<ol>${repeat(3, (inner) => item(index + inner + 2))}</ol>`))}</ol>`;
		// The headings set the counter to 2, so the first figure is 3.
		const figures = repeat(
			9,
			(index) => `<p class="figure"><b data-number="${index + 3}">it</b></p>${lines(9)}`,
		);
		const plainList = `<ul>${repeat(5, (index) => item(index + 1))}</ul>`;
		const frame = await openPageFrame(
			`${list}${plainList}<h2>A</h2>${figures}<h2>B</h2>${figures}`,
			styles,
			330,
		);
		const sign = (body: HTMLElement) => body.querySelector<HTMLElement>("b")?.offsetLeft ?? 0;
		// The first item has the number 1, so the offset of its text is the width of a single
		// sign.
		const width = sign(frame.contentDocument?.body as HTMLElement);
		// The selector names the elements that reset or increment a counter, also those that do so
		// by a style attribute.
		const pages = cutPages(frame, undefined, 'ol, li, h2, .figure, [style*="counter-"]');
		expect(pages.length).toBeGreaterThan(12);
		const numbers = pages.flatMap((page) =>
			Array.from(showCutPage(frame, page).querySelectorAll<HTMLElement>("b"), (text) => [
				Math.round(text.offsetLeft / width),
				Number(text.dataset.number),
			]),
		);
		// 5 outer and 15 nested items, 5 plain ones and 18 figures are 43. Another count would
		// mean that a marked text was lost or doubled.
		expect(numbers.length).toBe(43);
		expect(numbers.map(([shown]) => shown)).toEqual(numbers.map(([, meant]) => meant));
	});
});

describe("media", () => {
	it("share what they must give up for the text to fit", async () => {
		const media = `<div>${image(200, 320)}<div></div>${image(200, 260)}</div>`;
		const [page] = cutPages(await openPageFrame(media + lines(4), ownStyles));
		const [shrunk] = page?.shrunkElements ?? [];
		const amounts = Array.from(page?.pageContent.querySelectorAll("img") ?? [], (medium) =>
			Number(medium.getAttribute("data-lumestra-shrinking-element")),
		);
		expect(page?.type).toBe(ReflowResultType.ALL_CONTENT);
		// The higher image gives up more than the lower one, but both give something.
		expect(amounts[0]).toBeGreaterThan(amounts[1] ?? 0);
		expect(amounts[1]).toBeGreaterThan(0);
		// The parts may be fractions, so their sum is only compared closely.
		expect(amounts.reduce((sum, amount) => sum + amount)).toBeCloseTo(shrunk?.shrinkAmount ?? 0);
		expect(shrunk?.shrinkAmount).toBeLessThan(shrunk?.maxShrinkAmount ?? 0);
	});

	it.each([
		["beside a title", "", true],
		["under a title that would outgrow them", "position: absolute; top: 0", false],
	])("shrink for the text behind them %s", async (_, style, isShrunk) => {
		// In the flow, the title adds to the height of the block. Positioned at the top, it lies
		// over the image, which would shrink while the title keeps its size.
		const picture = `<div style="position: relative">${image(300, 400)}<div style="${style}">Title</div></div>`;
		const [page] = cutPages(await openPageFrame(picture + lines(14), ownStyles));
		expect(page?.pageContent.querySelector("[data-lumestra-shrinking-element]") !== null).toBe(isShrunk);
	});

	it("make room for their caption", async () => {
		const html = `<figure>${image(200, 900)}<figcaption>Caption</figcaption></figure>${lines(40)}`;
		const [text] = textsOf(cutPages(await openPageFrame(html, ownStyles)));
		// The image has no text, so a page that begins with the caption holds both. At 900px the
		// image leaves no room for it unless it shrinks.
		expect(text).toMatch(/^Caption/);
	});

	it("become blocks when they are as wide as their column", async () => {
		// The column is 361px wide, so the second image falls short of it by 6px and stays in its
		// line.
		const html = `<p>${image(361, 90)}</p><p>${image(355, 90)}</p>`;
		const [page] = cutPages(await openPageFrame(html, ownStyles));
		const media = Array.from(page?.pageContent.querySelectorAll("img") ?? []);
		expect(media.map((medium) => medium.hasAttribute("data-lumestra-blockified"))).toEqual([true, false]);
	});
});

it("says what is wrong with a document that it cannot cut", async () => {
	const inline = await openPageFrame(`<body style="display: inline">text</body>`);
	expect(() => cutPages(inline)).toThrow(ReflowEngineErrorType.ROOT_IS_INLINE);
	// A frame that was never put into the document has no contentDocument.
	expect(() => cutPages(document.createElement("iframe"))).toThrow("iframe.contentDocument empty");
	// An empty document is no error, and gives no page at all rather than an empty one.
	expect(cutPages(await openPageFrame(""))).toEqual([]);
});
