/*
 * Checks that a long chapter can be laid out bit by bit without a reader noticing. The helpers
 * defer the far content of a parsed chapter, load what is written into a frame, attach the
 * deferred content to it and let the reflow engine cut pages until nothing is left. Most
 * comparisons run the same body twice, once deferred and once whole, and expect equal markup.
 * Others look at the frame early, to see that far text is neither shown nor laid out too soon, or
 * at the estimate and the fonts that are needed ahead.
 */
import { describe, expect, it, onTestFinished } from "vitest";
import { XmlSerializer } from "../../../../src/core/xml/XmlSerializer.ts";
import { finishWork, type StepwiseWork } from "../../../../src/engine/support/BackgroundWork.ts";
import { cutMends } from "../../../../src/epub/documents/layout/cutMends.ts";
import { mendElements } from "../../../../src/epub/documents/layout/mendLayout.ts";
import { measureElements } from "../../../../src/epub/documents/longChapters/measureElements.ts";
import { DeferredContent } from "../../../../src/epub/publication/pages/DeferredContent.ts";
import { loadFontsAhead } from "../../../../src/epub/publication/pages/loadFontsAhead.ts";
import { IframeReflowDocument } from "../../../../src/epub/publication/reflow/IframeReflowDocument.ts";
import { ReflowEngineProvider } from "../../../../src/epub/publication/reflow/ReflowEngineProvider.ts";
import { createPageContext, openBook, writeBook } from "../openBook.ts";
import { openPageFrame, ownStyles } from "../reflow/pageFrame.ts";

/**
 * Work on the elements of a stretch that has just been laid out, done in steps so that it can
 * pause.
 */
type Fit = (elements: readonly Element[]) => StepwiseWork<void>;

const words = "the whale turned slowly under a grey and quiet sea while nobody on deck said one word".split(
	" ",
);
/**
 * The start sets both the first word and the stride of 1 to 3 words, so text(1, 3) is "a and sea".
 * As 17 is prime, each stride passes through all words.
 */
const text = (start: number, count: number) =>
	Array.from(
		{ length: count },
		(_, index) => words[(start * 5 + index * (1 + (start % 3))) % words.length],
	).join(" ");
/**
 * The number at the start makes paragraphs unique, and some chapters below use it to pick the ones
 * that they change.
 */
const paragraphs = (count: number, length = 60) =>
	Array.from({ length: count }, (_, index) => `<p>${index} ${text(index, length)}</p>`).join("\n");
const picture = `<img alt="" src="data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='300' height='400'/%3E"/>`;

/**
 * The elements are measured here, before the deferring begins. Without a length, the class decides
 * for itself how far content has to be from the start.
 */
const deferContent = (root: Element, measured: readonly string[], fit: Fit, stretchLength?: number) =>
	new DeferredContent(root, measureElements(root), measured, fit, stretchLength);

/** The markup of all pages. Content that is far from the first page is deferred behind so many characters. */
async function cutAll(
	body: string,
	stretchLength: number,
): Promise<{ pages: string[]; stretches: number; stretchesOfFirstPage: number }> {
	const markup = `<html xmlns="http://www.w3.org/1999/xhtml"><head><title/></head><body>${body}</body></html>`;
	const chapter = new DOMParser().parseFromString(markup, "application/xhtml+xml");
	let stretches = 0;
	const fit = function* (elements: readonly Element[]): StepwiseWork<void> {
		// Runs when the work on a stretch begins, not when it is created, as the body of a
		// generator waits for its first step.
		stretches++;
		yield* mendElements(elements, cutMends);
	};
	// Deferring changes the parsed chapter, so it has to come before the chapter is written. The
	// other way round, the frame would get all of the text.
	const content = deferContent(chapter.documentElement, [".hanging"], fit, stretchLength);
	const written = new XMLSerializer().serializeToString(chapter);
	const frame = await openPageFrame(new Blob([written], { type: "application/xhtml+xml" }), ownStyles);
	const root = frame.contentDocument?.documentElement;
	if (root) {
		// From here on the content works on the copy in the frame, which is the one that gets cut.
		// The near part is mended by hand, since the function above only gets the stretches that
		// come later.
		content.attachTo(root);
		content.layOutWideWords();
		finishWork(mendElements([root], cutMends));
		content.hideMeasured();
	}
	const engine = new ReflowEngineProvider().getReflowEngine();
	const remaining = new IframeReflowDocument(frame, content, "[data-counts]");
	const pages: string[] = [];
	// Starts undefined and not as 0, because 0 is a valid count for a first page and must be kept
	// by the assignment below.
	let stretchesOfFirstPage: number | undefined;
	// Each run takes one page off the same remaining document, until there is none left.
	for (let page = engine.runReflow(remaining); page; page = engine.runReflow(remaining)) {
		// Styles that were tried in vain leave an empty attribute.
		pages.push(new XMLSerializer().serializeToString(page.pageContent).replaceAll(' style=""', ""));
		stretchesOfFirstPage ??= stretches;
	}
	return { pages, stretches, stretchesOfFirstPage: stretchesOfFirstPage ?? 0 };
}

/**
 * Each body is a case where cutting early could change the layout, such as counters, sibling
 * styles, widths set by the longest line or wanted page ends. The last value is false where the
 * chapter must be laid out in one piece, and counts as true when it is left out. The replacements
 * use the paragraph numbers: breaks go before 5, 15 and so on up to 55, and pictures into numbers
 * that end in 0 or 7.
 */
const chapters: [what: string, body: string, isDivisible?: boolean][] = [
	["paragraphs side by side", paragraphs(60)],
	["sections", `<section>${paragraphs(9)}</section>`.repeat(7)],
	["one long paragraph", `<h1>One</h1><p>${text(1, 4000)}</p><p>End</p>`],
	[
		"a long text in elements that stand in lines",
		`<h1>One</h1><p><i><b>${text(1, 4000)}</b></i></p><p>End</p>`,
	],
	["paragraphs deep inside a line", `${"<i>".repeat(60)}a${paragraphs(60)}b${"</i>".repeat(60)}`],
	["text without paragraphs", Array.from({ length: 300 }, (_, line) => text(line, 12)).join("<br/>")],
	["no spaces", `<p>${"吾輩は猫である。名前はまだ無い。".repeat(500)}</p>`],
	["a reversed list", `<ol reversed="">${paragraphs(60).replace(/p>/g, "li>")}</ol>`],
	[
		"page ends that the book wants",
		paragraphs(60).replace(/<p>(\d*5) /g, '<p style="break-before: page">$1 '),
	],
	[
		"styles that count siblings",
		`<style>p:last-child, h2:only-of-type, p:nth-last-child(20) { padding: 30px } div:only-child { margin: 50px }</style>
		<div><h2>One</h2>${paragraphs(40)}</div><div>${paragraphs(20)}<h2>Two</h2></div>`,
	],
	[
		"styles that count across page ends",
		`<style>div[data-counts] { counter-reset: line } p[data-counts] { counter-increment: line }
		p[data-counts]::before { content: counter(line) open-quote } p:nth-of-type(7n)::after { content: close-quote }</style>
		${`<div data-counts="">${paragraphs(25).replace(/<p>/g, '<p data-counts="">')}</div>`.repeat(3)}`,
	],
	["a listing of marked words", `<pre>${`<b>let</b> <i>x</i> ${text(1, 12)}\n`.repeat(600)}</pre>`],
	[
		"a listing of marked lines",
		`<p>a</p><pre><code>${`<span>  <b>let</b> ${text(1, 12)}</span>\n`.repeat(600)}</code></pre><p>b</p>`,
	],
	["objects that show their text", `<object>${paragraphs(6)}</object>`.repeat(10)],
	["pictures", paragraphs(60).replace(/(\d*[07]) /g, `$1 ${picture}`)],
	[
		"a column as wide as its widest line",
		`<div style="display: table">${paragraphs(150, 3)}</div>`.repeat(4),
	],
	[
		"a far formula too wide for the margins",
		`<div style="margin: 0 2em">${paragraphs(60)}<p><math xmlns="http://www.w3.org/1998/Math/MathML" display="block">
		${"<mi>x</mi><mo>+</mo>".repeat(16)}</math></p></div>`,
	],
	[
		"a far word too long for the margins",
		`<div style="margin: 0 2em">${paragraphs(60)}<p>${"x".repeat(40)}</p></div>`,
		false,
	],
	[
		"a word too long for its narrow column",
		`<div style="margin: 0 7em">${paragraphs(40)}${"x".repeat(40)}</div>`,
		false,
	],
];

describe("a chapter that is laid out bit by bit", () => {
	it.each(["application/xhtml+xml", "text/html"] as const)("shows no far text as %s", async (type) => {
		const markup = `<html xmlns="http://www.w3.org/1999/xhtml"><head></head><body>${paragraphs(60)}</body></html>`;
		const chapter = new DOMParser().parseFromString(markup, type);
		// With 2500 characters as the length, the 60 paragraphs are too much for the near part, so
		// something must be held back.
		expect(deferContent(chapter.documentElement, [], function* () {}, 2500).isEmpty()).toBe(false);
		const written = new XmlSerializer().serializeXml(chapter.documentElement);
		const { contentDocument } = await openPageFrame(new Blob([written], { type }), ownStyles);
		// An element that isn't rendered has no offsetParent. The paragraph must still be in the
		// document, as a missing one would give undefined here and fail.
		expect(contentDocument?.querySelector<HTMLElement>("p:last-child")?.offsetParent).toBeNull();
	});

	it.each([
		["marked lines", "<span>let x = 1</span>\n"],
		["marked words", "<b>let</b> <i>x</i> = 1\n"],
	])("leaves no blank lines of a far listing: %s", async (_, line) => {
		// Both kinds of line have 10 characters with their line break, so the whole listing has
		// 50000. Fewer than 2500 may be left, and line breaks that stayed behind would count too.
		const markup = `<html xmlns="http://www.w3.org/1999/xhtml"><head></head><body><pre>${line.repeat(5000)}</pre></body></html>`;
		const chapter = new DOMParser().parseFromString(markup, "application/xhtml+xml");
		const content = deferContent(chapter.documentElement, [], function* () {}, 2500);
		const written = new XMLSerializer().serializeToString(chapter);
		const { contentDocument } = await openPageFrame(new Blob([written], { type: "text/html" }), ownStyles);
		content.attachTo(contentDocument?.documentElement as Element);
		expect(contentDocument?.querySelector("pre")?.textContent?.length).toBeLessThan(2500);
	});

	it.each(chapters)(
		"has the pages of one that is laid out at once: %s",
		async (_, body, isDivisible = true) => {
			// An endless length defers nothing and gives the pages to compare with, for which no
			// stretch may be counted.
			const whole = await cutAll(body, Number.POSITIVE_INFINITY);
			const deferred = await cutAll(body, 2500);
			expect(deferred.pages).toEqual(whole.pages);
			// Shorter chapters would prove little, as their far content might never be reached.
			expect(whole.pages.length).toBeGreaterThan(8);
			expect([whole.stretches, deferred.stretches > 0]).toEqual([0, isDivisible]);
		},
	);
});

it.each([
	["table", `<table>${`<tr>${"<td>a</td>".repeat(40)}</tr>`.repeat(800)}</table>`],
	["row", `<table><tr><td>${"<p>a</p>".repeat(32_000)}</td></tr></table>`],
	["narrow column", `<div style="width: 100px">${"<p>a</p>".repeat(32_000)}</div>`],
	["object", `<object>${"<p>a</p>".repeat(32_000)}</object>`],
	["grid", `<div style="display: grid">${"<p>a</p>".repeat(32_000)}</div>`],
	["wrapping column", `<div style="display: flex; flex-flow: column wrap">${"<p>a</p>".repeat(5000)}</div>`],
])("lays out a %s bit by bit when it is too long for anything else", async (_, body) => {
	const markup = `<html xmlns="http://www.w3.org/1999/xhtml"><head><title/></head><body>${body}</body></html>`;
	const chapter = new DOMParser().parseFromString(markup, "application/xhtml+xml");
	// The function for new stretches does nothing, as only the amount of laid out text matters
	// here. The usual length applies, which is why the bodies are so large.
	const content = deferContent(chapter.documentElement, [], function* () {});
	const frame = await openPageFrame(
		new Blob([new XMLSerializer().serializeToString(chapter)], { type: "application/xhtml+xml" }),
	);
	const root = frame.contentDocument?.documentElement as HTMLElement;
	content.attachTo(root);
	// Lays out the sample completely, so the count below doesn't depend on how its work is divided
	// into steps.
	finishWork(content.layOutSample());
	// Counts anew on each call, and only in the body, so that styles in the head don't matter.
	const countLetters = () => root.querySelector("body")?.textContent.length ?? 0;
	const letters = countLetters();
	// The table alone has 40 * 800 = 32000 letters, so a count below 2000 shows that nearly all of
	// it is still held back.
	expect(letters).toBeLessThan(2000);
	content.layOutMore();
	expect(countLetters()).toBeGreaterThan(letters);
	// The rest of the work comes in steps, so that the page can answer in between.
	expect(content.takeStep()).toBe(true);
});

it("the first page needs no more than its part of a word that may break anywhere", async () => {
	// The word can break behind each letter, so a first page needs only its beginning. If it took
	// half of the stretches or more, the rest would be laid out far too early.
	const { stretches, stretchesOfFirstPage } = await cutAll(`<p>${"a<wbr/>".repeat(20_000)}</p>`, 6000);
	expect(stretchesOfFirstPage).toBeLessThan(stretches / 2);
});

it("shows the first page of a novel before the rest is laid out, and knows about how long it is", async () => {
	const book = await openBook(writeBook({ "one.xhtml": `<h1>Novel</h1>${paragraphs(400)}` }));
	// Registered before anything can fail, so the engine goes even if the test doesn't reach its
	// end.
	onTestFinished(() => book.engine.destroy());
	const context = await createPageContext(book);
	const iterator = await book.readerPublication.getSpine()[0]?.createRenderableDocumentPageIterator(context);
	// The frame has to be found now, while the iterator still has pages to give.
	const hidden = document.querySelector<HTMLIFrameElement>(
		'body > [aria-hidden="true"] iframe',
	)?.contentDocument;
	const estimate = iterator?.getEstimatedNumberOfPages() ?? 0;
	let last = iterator?.next();
	// Looks at the layout after the first page only. For an estimate of 40 pages of 600 pixels,
	// the hidden body would have to be lower than 6000.
	expect(hidden?.body.scrollHeight).toBeLessThan(
		(estimate * context.getConstrainedPageDimensions().height) / 4,
	);
	let pageCount = 1;
	for (let next = iterator?.next(); next; next = iterator?.next()) {
		const [before, place] = [last?.getPageFragmentationContext(), next.getPageFragmentationContext()];
		// Later stretches must not move the earlier page ends: each page starts exactly where the
		// one before it ended.
		expect(place?.getStartOffset()).toBe(before?.getEndOffset());
		last = next;
		pageCount++;
	}
	const end = last?.getPageFragmentationContext();
	expect(end?.getEndOffset()).toBe(end?.getDocumentHeight());
	// For a novel of 100 pages, the estimate made at the start has to be between 71 and 109.
	expect(estimate / pageCount).toBeGreaterThan(0.7);
	expect(estimate / pageCount).toBeLessThan(1.1);
});

it("loads the fonts of far text before it is cut, but no others", async () => {
	// The fonts needn't be usable, because the test asks only whether loading was tried.
	const face = (family: string) =>
		`@font-face { font-family: "${family}"; src: url(data:font/woff2;base64,AAAA) }`;
	// The far family is named by a rule inside a media block, so nested rules have to be searched.
	// No element has this class yet, and the browser would not load the font by itself.
	const styles = `${face("Far Serif")} ${face("Unused")} @media all { .far { font-family: "Far Serif", serif } }`;
	const { contentDocument } = await openPageFrame("<p>near</p>", styles);
	if (contentDocument) {
		loadFontsAhead(contentDocument);
	}
	// Counts a failed font as well as a loading one, since both have left the state "unloaded".
	// The unused family must stay in it.
	const isLoading = Array.from(contentDocument?.fonts ?? [], ({ status }) => status !== "unloaded");
	expect(isLoading).toEqual([true, false]);
});
