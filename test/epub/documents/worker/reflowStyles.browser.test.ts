/*
 * Runs stylesheet plugins on parsed CSS and checks the result in a real browser, by the computed
 * styles of a page written into an iframe. Each test hands `show` its CSS, a body and the plugins
 * in the order they are to run, and gets back a function that reads one property of one element or
 * pseudo-element. The frames stay in the test page while values are read, because computed styles
 * need a live document, and are removed after each test.
 */
import { afterEach, expect, it } from "vitest";
import type { IStylesheetPluginDescriptor } from "../../../../src/epub/documents/stylesheets/stylesheetPluginTypes.ts";
import type { DocumentResources } from "../../../../src/epub/documents/worker/DocumentResources.ts";
import { DocumentStyles } from "../../../../src/epub/documents/worker/DocumentStyles.ts";
import { parseStylesheet } from "../../../../src/epub/documents/worker/parseCss.ts";
import { runPlugin } from "../../../../src/epub/documents/worker/runPlugin.ts";
import { writeRules } from "../../../../src/epub/documents/worker/writeCss.ts";

const frames: HTMLIFrameElement[] = [];

afterEach(() => {
	// `splice(0)` hands over the frames and empties the list in one go, so the next test doesn't
	// try to remove them again.
	for (const frame of frames.splice(0)) {
		frame.remove();
	}
});

/** Shows a body under rewritten styles and reads computed values. */
async function show(css: string, body: string, plugins: IStylesheetPluginDescriptor[]) {
	const stylesheet = { baseUrl: "https://book/", rules: parseStylesheet(css) };
	const styles = new DocumentStyles("https://book/", [stylesheet], []);
	// Plugins change `styles` in place and run one after another, so a later one sees what an
	// earlier one left. The resources are an empty object, which suits only plugins that load
	// nothing.
	for (const plugin of plugins) {
		await runPlugin(plugin, styles, {} as DocumentResources);
	}
	const frame = document.createElement("iframe");
	frames.push(frame);
	// An iframe has no `contentDocument` until it is attached, so this comes before the document
	// is read.
	document.body.append(frame);
	const page = frame.contentDocument as Document;
	const style = styles.getAllStylesheets().map(({ rules }) => `<style>${writeRules(rules)}</style>`);
	// The doctype keeps the page out of quirks mode. Bodies may leave tags open, since the parser
	// closes them: a second `<p>` ends the first.
	page.write(`<!doctype html>${style.join("")}${body}`);
	page.close();
	return (selector: string, property: string, pseudo?: string) => {
		const element = page.querySelector(selector) as Element;
		return (frame.contentWindow as Window).getComputedStyle(element, pseudo).getPropertyValue(property);
	};
}

// The first paragraph is a continuation, so its top padding, border and margin go, and so does the
// minimum height. It must not count as a first child or get a first letter either: its colour
// stays black and its first letter 16px. `#next` has no fragment attribute and keeps its indent
// and its own first letter.
it("hides the seams of a paragraph that goes on from the page before", async () => {
	const read = await show(
		`p {padding: 9px; border: 3px solid; text-indent: 20px; min-height: 200px}
		p:first-child {color: red} p::first-letter {font-size: 99px} #next::first-letter {font-size: 50px}`,
		`<body data-lumestra-fragmented-at-start><p data-lumestra-fragmented-at-start>a<p id=next>b`,
		[
			{ name: "defaultReflowableCss", options: { removeTopMarginsOnFragmentedElements: true } },
			{ name: "firstPseudoSelectorRewriter", options: null },
		],
	);
	for (const name of ["padding-top", "border-top-width", "margin-top", "min-height"]) {
		expect(read("p", name), name).toBe("0px");
	}
	expect(["padding-bottom", "color"].map((name) => read("p", name))).toEqual(["9px", "rgb(0, 0, 0)"]);
	expect(read("p", "font-size", "::first-letter")).toBe("16px");
	expect(read("#next", "text-indent")).toBe("20px");
	expect(read("#next", "font-size", "::first-letter")).toBe("50px");
});

it("writes what styles add to an element only at its start and end", async () => {
	const read = await show(
		`p::before {content: "a"} p::after {content: "b"}`,
		`<body><p id=first data-lumestra-fragmented-at-end>a<p id=last data-lumestra-fragmented-at-start>b`,
		[{ name: "defaultReflowableCss", options: { removeTopMarginsOnFragmentedElements: false } }],
	);
	// The order is before and after of `#first`, then of `#last`. The part that ends at a break
	// keeps `"a"` and loses its `::after`; the part that starts at one keeps `"b"` and loses its
	// `::before`.
	const contents = ["#first", "#last"].flatMap((selector) =>
		["::before", "::after"].map((pseudo) => read(selector, "content", pseudo)),
	);
	expect(contents).toEqual(['"a"', "none", "none", '"b"']);
});

it("keeps the document as high as its content", async () => {
	const read = await show(
		"html, body {height: 100%; overflow: hidden; column-count: 2; -webkit-writing-mode: vertical-rl}",
		`<body style="height: 50px"><div style="height: 3000px">`,
		[{ name: "unsupportedReflowDeclarationRemover", options: null }],
	);
	// The inline `height: 50px` is in the body markup, not in the parsed CSS, so a height of
	// 3000px means that the rewritten styles win over inline ones.
	const values = ["height", "overflow-y", "column-count", "writing-mode"];
	expect(values.map((name) => read("body", name))).toEqual(["3000px", "visible", "auto", "horizontal-tb"]);
});

it("puts fixed boxes into the text, with what is placed in them", async () => {
	const read = await show(
		`#box {position: fixed; top: 50%; height: 60px; margin: -30px 0; transform: translateY(-50%)}
		#inside {position: absolute; top: 0; bottom: 0}`,
		"<div id=box><p id=inside>a",
		[{ name: "unsupportedReflowDeclarationRemover", options: null }],
	);
	expect(["position", "margin-top"].map((name) => read("#box", name))).toEqual(["static", "0px"]);
	// An identity matrix, unlike `none`, still makes the box the containing block of `#inside`
	// although it is now static. That gives the height below: 60px less the paragraph's default
	// margins of 16px at top and bottom is 28px.
	expect(read("#box", "transform")).toBe("matrix(1, 0, 0, 1, 0, 0)");
	expect(read("#inside", "height")).toBe("28px");
});

it("turns the spacing of vertical text, but not what hides its seams", async () => {
	const read = await show(
		"html {writing-mode: vertical-rl} p {padding: 1px 2px 3px 4px}",
		"<body><p data-lumestra-fragmented-at-start>a",
		[
			{ name: "defaultReflowableCss", options: { removeTopMarginsOnFragmentedElements: true } },
			{ name: "turnVerticalSpacing", options: { rootClasses: [] } },
			{ name: "unsupportedReflowDeclarationRemover", options: null },
		],
	);
	// Each side moves a quarter turn: bottom 3px goes to the right, left 4px to the bottom, top
	// 1px to the left. The right 2px would land on top, but the seam rule holds that at 0px. Were
	// the seam rule turned too, the zero would end up on the left.
	expect(["top", "right", "bottom", "left"].map((side) => read("p", `padding-${side}`))).toEqual([
		"0px",
		"3px",
		"4px",
		"1px",
	]);
});

it("scales text once, however the sizes are written", async () => {
	const read = await show(
		"html, body {font-size: 75%} .px {font-size: 10px} .em {font-size: 2em} .rem {font-size: 1rem}",
		"<p>a<p class=px>b<p class=em>c<p class=rem>d",
		[
			{ name: "fontScale", options: { scaleFactor: 2, rootClasses: [] } },
			{ name: "lineHeightScale", options: { scaleFactor: 1.5 } },
		],
	);
	// With a 16px default, `html` is 16 × 0.75 × 2 = 24px. The body takes 75% of that, 18px,
	// without being doubled again. Absolute sizes are doubled, 10px to 20px, while `2em` and
	// `1rem` follow their already scaled bases to 36px and 24px.
	const sizes = ["html", "p", ".px", ".em", ".rem"].map((selector) => read(selector, "font-size"));
	expect(sizes).toEqual(["24px", "18px", "20px", "36px", "24px"]);
	expect(read(".px", "line-height")).toBe("36px");
});
