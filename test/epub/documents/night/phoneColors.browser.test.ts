/*
 * Checks that the colours of a book follow the page of the app and not the colour scheme of the
 * phone. The phone is made dark, then one chapter is opened without a palette and with a night
 * palette. It brings in dark rules by import, link, style element and media rule, next to drawings
 * that react to the scheme themselves. The emulation outlasts a test, so it is set back to light
 * after each one.
 */
import { afterEach, expect, it, vi } from "vitest";
import { cdp } from "vitest/browser";
import { isWebKit } from "../../../../src/core/platform/isWebKit.ts";
import { isMediaShown } from "../../../../src/epub/publication/blocks/displayRules.ts";
import { SinglePageSwipeRenderer } from "../../../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { openBook, openView, writeBook } from "../../publication/openBook.ts";

let close = () => {};
afterEach(async () => {
	close();
	await setPhoneColors("light");
});

/** WebKit's stay light. */
async function setPhoneColors(value: "light" | "dark"): Promise<void> {
	// The DevTools protocol isn't there in WebKit. The same expectations have to hold there on a
	// light phone.
	if (!isWebKit()) {
		await cdp().send("Emulation.setEmulatedMedia", { features: [{ name: "prefers-color-scheme", value }] });
	}
}

const dark = "(prefers-color-scheme: dark)";
const square = '<path d="M9 9h9v9h-9z"/>';
const drawing = (attributes: string, content = "") =>
	`<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40" ${attributes}>${content}${square}</svg>`;
const files = {
	"title.svg": drawing(""),
	"asks.svg": drawing("", `<style>@media ${dark} { path { fill: white } }</style>`),
	"adapts.svg": drawing('style="color-scheme: light dark; fill: CanvasText"'),
	"imported.css": "#imported { filter: invert(1) } p { border: 1px solid }",
	"linked.css": "#linked { filter: invert(1) } p { border: 1px solid }",
};
/**
 * The ids name the four ways in which the dark rule for a picture reaches the page. Each way also
 * tries to give paragraphs a border, which must not appear.
 */
const titles = ["imported", "linked", "styled", "ruled"];
const chapter = `<html xmlns="http://www.w3.org/1999/xhtml"><head><title/><meta name="color-scheme" content="dark light"/>
	<style>@import "imported.css" ${dark}</style>
	<link rel="stylesheet" href="linked.css" media="${dark}"/>
	<style media="${dark}">#styled { filter: invert(1) } p { border: 1px solid }</style>
	<style media="(prefers-color-scheme: light)">p { padding: 7px }</style>
	<style>@media ${dark} { #ruled, figure { filter: invert(1) } body { background: black; color: white } p { border: 1px solid } }</style>
	</head><body>${titles.map((id) => `<img id="${id}" alt="" src="title.svg"/>`).join("")}
	<img id="asks" alt="" src="asks.svg"/><img id="adapts" alt="" src="adapts.svg"/><figure><p>Text</p></figure></body></html>`;
const night = {
	accent: "#00f",
	backgroundDark: "#222",
	backgroundLight: "#111",
	foregroundDark: "#ddd",
	foregroundLight: "#eee",
};

it.each([
	["light", null, "none", "rgb(0, 0, 0)", "rgba(0, 0, 0, 0)"],
	["dark", night, "invert(1)", "rgb(221, 221, 221)", "rgb(221, 221, 221)"],
])("shows a book on a dark phone as the app's %s page needs it", async (_, palette, filter, ink, paper) => {
	await setPhoneColors("dark");
	// The hrefs leave out the OEBPS folder that the paths below have, since a manifest counts from
	// its package document.
	const manifest = Object.keys(files).map(
		(name) =>
			`<item id="${name}" href="${name}" media-type="${name.endsWith("svg") ? "image/svg+xml" : "text/css"}"/>`,
	);
	const parts = {
		files: Object.fromEntries(Object.entries(files).map(([name, text]) => [`OEBPS/${name}`, text])),
		manifest: manifest.join(""),
	};
	const book = await openBook(writeBook({ "1.xhtml": chapter }, parts));
	const shown = openView(book, new SinglePageSwipeRenderer(), { publicationStyleOptions: { palette } });
	close = shown.close;
	await shown.view.goToStart();
	// A view can hold several frames, and this finds the one with the chapter in it.
	const page = Array.from(shown.element.querySelectorAll("iframe"), (frame) => frame.contentDocument).find(
		(document) => document?.getElementById("asks"),
	) as Document;
	const styleOf = (selector: string) => getComputedStyle(page.querySelector(selector) as Element);
	// Black drawings get their paper last.
	await vi.waitUntil(() => styleOf("#adapts").backgroundColor === paper);
	// On the light page the wait above ends at once, as transparent is also where a picture
	// starts. On the night page it ends when the last drawing has its ground.
	expect(titles.map((id) => styleOf(`#${id}`).filter)).toEqual(titles.map(() => filter));
	// A picture that the book inverts itself gets no ground in addition.
	expect(titles.map((id) => styleOf(`#${id}`).backgroundColor)).toEqual(titles.map(() => "rgba(0, 0, 0, 0)"));
	expect(styleOf("#asks").backgroundColor).toBe(paper);
	expect(styleOf("figure").filter).toBe("none");
	const { borderTopWidth, color, padding } = styleOf("p");
	// From the dark rules a night page takes the filters of pictures, but neither the border nor
	// the white text: 221 comes from foregroundDark. The padding of the light rule holds in both
	// rows.
	expect({ borderTopWidth, color, padding }).toEqual({ borderTopWidth: "0px", color: ink, padding: "7px" });
	// The answer is no on the night page as well, and even while the phone is dark.
	expect(isMediaShown(dark)).toBe(false);
});
