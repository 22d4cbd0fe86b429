/*
 * Lays out a page whose first line may have ink above its top, lets keepBelowTop make room, and
 * tells by the last paragraph whether anything moved down. The same body then serves as a
 * following page that holds only that paragraph, so no room from the first call may be left over.
 */
import { expect, it } from "vitest";
import { keepBelowTop } from "../../../../src/epub/publication/pages/keepBelowTop.ts";
import { openPageFrame, ownStyles } from "../reflow/pageFrame.ts";

/**
 * The span is positioned so that an absolute chord inside it is placed from its word and not from
 * the page.
 */
const chord = (style: string) => `<span style="position: relative"><b style="${style}">Am</b>Down</span>`;
/**
 * A 16px line that starts 20px up ends 4px above the edge it is measured from.
 */
const above = "position: absolute; left: 0; top: -20px; line-height: 16px";

it.each<[string, string, boolean]>([
	["marks above capitals", `<p>${"ẤẪ ".repeat(99)}</p>`, true],
	["marks that styles put above capitals", `<p style="text-transform: uppercase">été</p>`, true],
	["marks behind other letters", "<p>a <i>b</i> <i>Ẫ</i></p>", true],
	["marks in the second line", "<p>a<br>Ẫ</p>", false],
	["marks in lines with room", `<p style="line-height: 2">Ẫ</p>`, false],
	["letters without marks", "<p>Ode<sup>1</sup></p>", false],
	["chords above the first word", `<p>${chord(above)} by the river</p>`, true],
	["chords above a later word", `<p>a ${chord(above)} by the river</p>`, true],
	[
		"a large number whose ink is whole",
		`<p>${chord("position: absolute; top: -4px; font: 60px/1 serif")}</p>`,
		false,
	],
	["text for screen readers", `<p>a ${chord("position: absolute; top: -999px")}</p>`, false],
])("a page's first line: %s", async (_, markup, needsRoom) => {
	const { contentDocument } = await openPageFrame(
		`${markup}<p>Last</p>`,
		`${ownStyles} p { line-height: 1 }`,
	);
	const { body } = contentDocument as Document;
	const last = body.lastElementChild as Element;
	const before = last.getBoundingClientRect().top;
	keepBelowTop(body);
	expect(last.getBoundingClientRect().top > before).toBe(needsRoom);

	// The next page begins with other text.
	body.setAttribute("data-lumestra-fragmented-at-start", "");
	body.replaceChildren(last);
	keepBelowTop(body);
	expect(last.getBoundingClientRect().top).toBe(0);
});
