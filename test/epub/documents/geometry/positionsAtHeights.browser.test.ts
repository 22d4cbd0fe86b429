/*
 * Checks in a laid-out frame how a height on the page is turned into a point in the DOM, searched
 * from the top or from the bottom, and how such a point climbs to the highest element with the
 * same start or end. Points are compared in written form, where "<body>1" is the place before the
 * body's second child and "|" marks a place in a text. Further tests change the layout between two
 * searches and count how often it is read. The open frame is shared, and afterEach closes it.
 */
import { afterEach, expect, it, vi } from "vitest";
import { prepareAtomGroups } from "../../../../src/epub/documents/geometry/contentAtomIndexes.ts";
import {
	findPointFromBottom,
	findPointFromTop,
} from "../../../../src/epub/documents/geometry/contentPositionSearch.ts";
import {
	getShallowestEnd,
	getShallowestStart,
} from "../../../../src/epub/documents/geometry/shallowestPoint.ts";
import { type OpenFrame, openFrame, writePoint } from "../view/openFrame.ts";

let frame: OpenFrame;

afterEach(() => frame.close());

const box = (id: string, height = 100, style = "") =>
	`<img id="${id}" alt="" width="50" height="${height}" style="display: block; ${style}"/>`;

/**
 * Floats, a negative margin, an absolutely placed figure and empty paragraphs make the order in
 * the document differ from the order by height, so searching by height alone would go wrong.
 */
const scattered = `<div style="position: fixed; top: 0">${box("fixed", 30)}</div>
	<img id="float" alt="" width="80" height="300" style="float: right"/>
	${box("a")}<p></p>${box("b", 60, "margin-top: -30px")}
	<figure style="position: absolute; top: 650px">${box("placed")}</figure>
	${box("c")}<p style="height: 50px"></p><p>${box("d", 200)}</p>${box("e")}`;

it("finds the same pictures as a look at each one in turn", async () => {
	frame = await openFrame(scattered);
	// The fixed picture is left out because the search isn't expected to find it.
	const pictures = Array.from(frame.body.querySelectorAll("img")).filter(({ id }) => id !== "fixed");
	// A place behind the last child has no element and is called "end"; an empty paragraph has no
	// id and gives "".
	const idAt = (point: ReturnType<typeof findPointFromTop>) =>
		(point.node.childNodes[point.offset] as Element | undefined)?.id ?? "end";
	const isEmptyParagraph = (id: string) => id === "";
	for (let y = -20; y < 980; y += 20) {
		const rects = pictures.map((picture) => ({ id: picture.id, rect: picture.getBoundingClientRect() }));
		const fromTop = idAt(findPointFromTop(frame.body, y));
		// The slow way to the same answer: the first picture in document order that reaches below
		// the height, though a later one may lie higher up.
		const firstBelow = rects.find(({ rect }) => rect.bottom > y)?.id ?? "end";
		// Empty paragraphs are places too; the fixture has them where no picture is.
		expect(isEmptyParagraph(fromTop) ? firstBelow : fromTop, `from the top at ${y}`).toBe(firstBelow);

		// The last picture in document order that begins above the height. With none it is -1, so
		// the next one below is the first picture.
		const lastAbove = rects.reduce((found, { rect }, index) => (rect.top < y ? index : found), -1);
		const fromBottom = idAt(findPointFromBottom(frame.body, y));
		const next = rects[lastAbove + 1]?.id ?? "end";
		expect(isEmptyParagraph(fromBottom) ? next : fromBottom, `from the bottom at ${y}`).toBe(next);
	}
});

it("finds where the line at a height begins", async () => {
	frame = await openFrame(`<pre>one\ntwo\nthree</pre><p>last</p>`, 400, "pre { margin: 0 }");
	// Heights above the text give its very start, and heights below everything give "<body>2", the
	// place after both children.
	const cases: [typeof findPointFromTop, number, string][] = [
		[findPointFromTop, -5, "|one"],
		[findPointFromTop, 1, "|one"],
		[findPointFromTop, 10, "one|two"],
		[findPointFromTop, 30, "two|thr"],
		[findPointFromTop, 50, "|last"],
		[findPointFromTop, 500, "<body>2"],
		[findPointFromBottom, 30, "two|thr"],
		[findPointFromBottom, 61, "<body>2"],
		[findPointFromBottom, 500, "<body>2"],
	];
	for (const [find, y, expected] of cases) {
		// Whether a line break ends its line or begins the next one doesn't matter.
		const found = writePoint(find(frame.body, y)).replace(/\s/g, "");
		expect(found, `${find.name} ${y}`).toContain(expected);
	}
});

it("measures again after the layout changed", async () => {
	frame = await openFrame(`${box("a")}${box("b")}`);
	expect(writePoint(findPointFromTop(frame.body, 150))).toBe("<body>1");
	// The height 150 lay in the second box and now lies in the first. No one tells the search
	// about the change, so it has to notice by itself that its old measurements are out of date.
	(frame.body.firstElementChild as HTMLElement).style.height = "200px";
	expect(writePoint(findPointFromTop(frame.body, 150))).toBe("<body>0");
});

it("measures a chapter that never stands still", async () => {
	frame = await openFrame(`${box("a")}${box("b")}`);
	let height = 0;
	// The root is one pixel taller each time it is measured, so the layout never looks the same
	// twice. The preparation must still come to an end, and the search must find the second box.
	vi.spyOn(frame.document.documentElement, "getBoundingClientRect").mockImplementation(
		() => new DOMRect(0, 0, 0, height++),
	);
	await prepareAtomGroups(frame.body);
	expect(writePoint(findPointFromTop(frame.body, 150))).toBe("<body>1");
});

it("asks the layout no more often in a long chapter than in a short one", async () => {
	const countReads = async (paragraphs: number) => {
		frame = await openFrame(`<section>${`<p>${"Some words. ".repeat(20)}</p>`.repeat(paragraphs)}</section>`);
		const height = frame.body.scrollHeight;
		// Elements in the frame inherit from the frame's own Element class, so a spy on the class
		// of this window would miss their calls.
		const { Element: FrameElement } = frame.iframe.contentWindow as Window & typeof globalThis;
		const reads = [FrameElement, Range].map(({ prototype }) => vi.spyOn(prototype, "getBoundingClientRect"));
		const askAndCount = () => {
			// The spies count from the start, so the earlier total is taken off to get the reads
			// of this round alone.
			const before = reads.reduce((sum, { mock }) => sum + mock.calls.length, 0);
			for (const part of [0.1, 0.5, 0.9]) {
				getShallowestStart(findPointFromTop(frame.body, height * part), frame.body);
				getShallowestEnd(findPointFromBottom(frame.body, height * part), frame.body);
			}
			return reads.reduce((sum, { mock }) => sum + mock.calls.length, 0) - before;
		};
		// The order matters: the first round may have to measure the chapter, and the second shows
		// what a search costs after that.
		const counts = { first: askAndCount(), again: askAndCount() };
		// The spies go before the next chapter sets its own. The frame of the last chapter is
		// closed a second time by afterEach.
		vi.restoreAllMocks();
		frame.close();
		return counts;
	};
	const long = await countReads(1000);
	// A hundred times as many paragraphs may cost at most five more reads, so a repeated search
	// can't be walking through all of them.
	expect(long.again).toBeLessThanOrEqual((await countReads(10)).again + 5);
	// Not even the first time every paragraph is measured.
	expect(long.first).toBeLessThan(700);
});

it("climbs to the highest element that begins or ends with the same content", async () => {
	frame = await openFrame(
		`<section id="one"><p id="p">Text</p>${box("a")}</section><section id="two"><p style="display: none">x</p><p id="q"><b id="b">Word</b> more</p>${box("z")}</section>`,
	);
	const find = (id: string) => frame.body.querySelector(`#${id}`) as Element;
	// Each case names the climbing function, the point to start from and the point expected. For
	// "Word" the climb passes b and #q and ignores the hidden paragraph before them, which shows
	// nothing, so it ends before the whole second section at "<body>1". A point inside a text
	// can't climb at all.
	const cases: [string, typeof getShallowestStart, Node, number, string][] = [
		["start of the first text", getShallowestStart, find("p").firstChild as Node, 0, "<body>0"],
		["start of a later section", getShallowestStart, find("b").firstChild as Node, 0, "<body>1"],
		["inside a text", getShallowestStart, find("p").firstChild as Node, 2, "Te|xt"],
		["before a later picture", getShallowestStart, find("two"), 2, "<two>2"],
		["end before a section", getShallowestEnd, find("two"), 0, "<body>1"],
		// The picture is the last of its section, but the text before it belongs to what ends here.
		["end before a last picture", getShallowestEnd, find("one"), 1, "<one>1"],
		["end of a section", getShallowestEnd, find("one"), 2, "<body>1"],
		["end of everything", getShallowestEnd, frame.body, 2, "<body>2"],
	];
	for (const [name, climb, node, offset, expected] of cases) {
		expect(writePoint(climb({ node, offset }, frame.body)), name).toBe(expected);
	}
});
