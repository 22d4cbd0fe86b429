import { expect, it } from "vitest";
import { getSelectionText } from "../../src/pdf/textlayer/selectionText.ts";

it.each([
	["a word that is drawn in pieces", "<span>Don</span><span>'</span><span>t</span>", "Don't"],
	["two lines", "<span>one</span><br><span>two</span>", "one two"],
	["texts with a gap", "<span>one</span><span style='margin-left: 1em'>two</span>", "one two"],
	["a wide blank", "<span>one</span><span>  </span><span>two </span>", "one two"],
])("Selected are %s", (_, html, expected) => {
	document.body.innerHTML = html;
	const range = document.createRange();
	range.selectNodeContents(document.body);
	expect(getSelectionText(range)).toBe(expected);
});
