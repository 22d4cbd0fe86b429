/*
 * Checks three kinds of geometry in a real browser frame: the items and their lines in a range,
 * the rectangles of a range or caret, and the element to focus for a position. Each test opens its
 * own frame, builds positions with point and turns measured tops into line numbers with lineOf, so
 * that small differences between fonts don't matter.
 */
import { afterEach, expect, it } from "vitest";
import { finishWork } from "../../../../src/engine/support/BackgroundWork.ts";
import type { DomPoint } from "../../../../src/epub/documents/dom/domPositions.ts";
import { findFocusElement } from "../../../../src/epub/documents/geometry/focusTarget.ts";
import { getCaretRect, getRangeRects } from "../../../../src/epub/documents/geometry/overlayRects.ts";
import { collectVisibleContentItems } from "../../../../src/epub/documents/geometry/visibleContentItems.ts";
import { type OpenFrame, openFrame, writePoint } from "../view/openFrame.ts";

/**
 * Each test has to assign this before anything can fail, because the hook below closes whatever
 * frame it holds.
 */
let frame: OpenFrame;

afterEach(() => frame.close());

/** Lines are 20 px high whatever the font; the box of a text may be a little lower or higher. */
const lineOf = ({ top }: DOMRectReadOnly) => Math.round(top / 20);

/**
 * Without child, the offset counts the child nodes of the element itself. With child, the position
 * lies in that child node, so in a text the offset counts characters: point("b", 2, 0) stands
 * behind "bo" in "bold".
 */
const point = (selector: string, offset: number, child?: number): DomPoint => {
	const element = frame.document.querySelector(selector) as Element;
	return { node: child === undefined ? element : (element.childNodes[child] as Node), offset };
};

it("lists each line of text and each picture once", async () => {
	frame = await openFrame(
		`<p id="p">One <b>bold</b> word</p><pre>${"abc\n".repeat(9)}end</pre><p style="visibility: hidden">No</p><img alt="" width="40" height="40" style="display: block"/><script>"no"</script><p>last</p>`,
		400,
		"pre { margin: 0 }",
	);
	// Each item becomes its line number and the text between its two ends, so a picture shows up
	// as a number with nothing behind it.
	const list = (start: DomPoint, end: DomPoint) =>
		finishWork(collectVisibleContentItems(start, end, frame.body)).map((item) => {
			const range = new Range();
			range.setStart(item.start.node, item.start.offset);
			range.setEnd(item.end.node, item.end.offset);
			return `${lineOf(item.rect)}: ${range.toString().trim()}`;
		});
	const preformatted = Array.from({ length: 9 }, (_, index) => `${index + 1}: abc`);
	expect(list(point("body", 0), point("body", 6))).toEqual([
		"0: One bold word",
		...preformatted,
		"10: end",
		"12: ",
		"14: last",
	]);
	expect(list(point("#p", 2, 0), point("b", 2, 0))).toEqual(["0: e bo"]);
	expect(list(point("b", 1, 0), point("#p", 0)), "the end lies before the start").toEqual([]);
});

it("covers a range, and stands where a point is", async () => {
	frame = await openFrame(
		`<p id="p">Some <i>text</i></p><p id="empty"></p><div style="height: 40px"></div><p id="q">After\n\t\t\tall</p>`,
	);
	const rects = getRangeRects(point("#p", 2, 0), point("#q", 1, 0), frame.body);
	expect(rects.map(lineOf)).toEqual([0, 0, 1, 3]);
	expect(rects[1]?.left).toBeCloseTo(rects[0]?.right ?? 0);
	const carets: [DomPoint, number][] = [
		[point("i", 0), 0],
		[point("#empty", 0), 1],
		[point("#q", 3, 0), 3],
		[point("#q", 8, 0), 3],
		[point("body", 4), 4],
	];
	for (const [caret, line] of carets) {
		const rect = getCaretRect(caret, frame.body);
		expect([lineOf(rect), rect.width, rect.height], writePoint(caret)).toEqual([line, 0, 0]);
	}
	expect(getCaretRect(point("i", 0), frame.body).left).toBeCloseTo(rects[1]?.left ?? 0);
});

it("focuses what a screen reader should go on with", async () => {
	frame = await openFrame(
		`<div id="d"><p id="p">One <b id="b">two</b> three</p><ul id="u"><li id="l">item</li></ul></div><hr id="hr"/>`,
	);
	// Offset 1 in the body points at the rule, which holds no text, so the list item before it is
	// expected. With the block removed, only the body itself is left to focus.
	const cases: [DomPoint, string][] = [
		[point("#p", 1, 0), "p"],
		[point("#p", 2, 2), "b"],
		[point("#u", 0), "l"],
		[point("body", 0), "p"],
		[point("body", 1), "l"],
	];
	for (const [target, expected] of cases) {
		expect(findFocusElement(target, frame.body).id, writePoint(target)).toBe(expected);
	}
	(frame.body.firstElementChild as Element).remove();
	expect(findFocusElement(point("body", 0), frame.body)).toBe(frame.body);
});
