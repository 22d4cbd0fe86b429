/*
 * Lays out small pieces of HTML in the browser and checks what text a range over them yields, and
 * which boxes cover it. Real layout is needed, because gaps and columns follow from where the
 * spans stand.
 */
import { expect, it } from "vitest";
import { getSelectionText, measureSelectedColumns } from "../../src/pdf/textlayer/selectionText.ts";

it.each([
	["a word that is drawn in pieces", "<span>Don</span><span>'</span><span>t</span>", "Don't"],
	["two lines", "<span>one</span><br><span>two</span>", "one two"],
	["a Japanese word in two lines", "<span>言</span><br><span>葉</span>", "言葉"],
	["texts with a gap", "<span>one</span><span style='margin-left: 1em'>two</span>", "one two"],
	["a wide blank", "<span>one</span><span>  </span><span>two </span>", "one two"],
])("Selected are %s", (_, html, expected) => {
	document.body.innerHTML = html;
	const range = document.createRange();
	range.selectNodeContents(document.body);
	expect(getSelectionText(range)).toBe(expected);
});

it.each([
	["over two columns covers the selected part of each", [], ["0,80", "200,0"]],
	["that runs over both columns covers them together", ["0; top: 0; letter-spacing: 80px"], ["0,0"]],
	["of a line that runs upwards is one box", ["0; top: 160px", "0; top: 120px"], ["0,80", "200,0"]],
])("A selection %s", (_, firstPlaces, expected) => {
	// The last three spans form a left column at 0 and a right one from 200. The first added span
	// is stretched to over 320 pixels and so bridges both, while the other two extend the left
	// column downwards and leave its top at 80.
	document.body.innerHTML = [...firstPlaces, "0; top: 80px", "200px; top: 0", "250px; top: 40px"]
		.map((place) => `<span style="position: absolute; left: ${place}">word</span>`)
		.join("<br>");
	const range = document.createRange();
	range.selectNodeContents(document.body);
	expect(measureSelectedColumns(range).map(({ x, y }) => `${x},${y}`)).toEqual(expected);
});
