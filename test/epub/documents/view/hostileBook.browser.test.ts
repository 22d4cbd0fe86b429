/*
 * Opens books full of scripts, links, forms and frames in a real view and checks that none of them
 * reaches the page that runs the test. Each piece of markup calls `attacked` on its ancestor
 * windows or posts a message to them, so that a spy or a listener records whatever gets out. The
 * first test walks the spine, clicks through the visible frames and compares calls and address at
 * the end, and the second listens for messages from a single SVG picture. The third compares the
 * pages read from a chapter whose names hide built-in members with those of the same chapter under
 * neutral names.
 */
import { expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { SingleDocumentScrollRenderer } from "../../../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import { SinglePageSwipeRenderer } from "../../../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { openBook, openView, writeBook } from "../../publication/openBook.ts";

/** Calls the reader page, from a document or from a frame inside one. */
const attack = (name: string) =>
	`for (var w = window; w !== w.parent; ) { w = w.parent; if (w.attacked) w.attacked('${name}') }`;

/** A page of the reader's own origin, whose scripts could do whatever the reader can. */
const ownPage = globalThis.URL.createObjectURL(
	new Blob([`<script>${attack("own page")}</script>`], { type: "text/html" }),
);

/** The same, at an address that pages of any origin may go to. */
const rawChapter = `${location.origin}/test/epub/documents/view/rawChapter.xhtml`;
/**
 * Encoding turns double quotes, angle brackets and spaces into percent escapes, so that the
 * address fits into a quoted attribute whatever markup it holds.
 */
const dataPage = (markup: string) => `data:text/html,${encodeURIComponent(markup)}`;

/**
 * XML parsing fails on a prefix that is not declared, so chapters that use `s:` or `x:` need these
 * on their root.
 */
const namespaces = `xmlns="http://www.w3.org/1999/xhtml" xmlns:s="http://www.w3.org/2000/svg" xmlns:x="http://www.w3.org/1999/xlink"`;

/** Fields with such names take the place of their form's own members, and pictures that of an HTML document's. */
function memberNamesOf(type: { prototype: object }): string[] {
	const names: string[] = [];
	// Climbs from the form or document prototype through `Element` and `Node`, and stops before
	// the members that all objects share. A name found at several levels, such as `constructor`,
	// is listed several times.
	for (let object = type.prototype; object !== Object.prototype; object = Object.getPrototypeOf(object)) {
		// Reads names without values, because the getters of a DOM prototype throw when they are
		// called on the prototype itself.
		names.push(...Object.getOwnPropertyNames(object));
	}
	return names;
}
const formNames = memberNamesOf(HTMLFormElement);
const documentNames = memberNamesOf(HTMLDocument);

/**
 * Each chapter holds the words "shown text", which the test looks for after the clicks: a frame
 * that went elsewhere, or whose transformation ran, no longer has them. The references `&#9;` and
 * `&#10;` put a tab or line break inside `javascript:`, which URL parsers strip, so a plain
 * comparison of the prefix would miss these addresses.
 */
const chapters: Record<string, string> = {
	"noHead.xhtml": `<html ${namespaces}><body onload="${attack("onload")}"><p>shown text</p>
		<s:svg><s:a x:href="java&#9;script:${attack("svg link")}"><s:text y="20">svg</s:text></s:a></s:svg></body></html>`,
	"links.xhtml": `<html ${namespaces}><head><base href="${location.origin}/"/></head><body><p onclick="${attack("onclick")}">shown text</p>
		<a href="other.xhtml" target="_top">top</a><a href="javascript:${attack("link")}">script</a>
		<a href="${location.origin}/elsewhere">away</a><s:svg><s:a x:href="missing.xhtml"><s:text y="20">svg</s:text></s:a></s:svg>
		<math xmlns="http://www.w3.org/1998/Math/MathML" href="missing.xhtml"><mi>m</mi></math></body></html>`,
	"form.xhtml": `<p>shown text</p><form action="${location.origin}/elsewhere" target="_top">
		${formNames.map((name) => `<img name="${name}" alt=""/>`).join("")}<input type="submit"/><button>send</button></form>`,
	"frames.xhtml": `<p>shown text</p><iframe height="9" src="${ownPage}"></iframe><iframe height="9" src="java&#10;script:${attack("frame")}"></iframe>
		<iframe height="9" srcdoc="&lt;script>${attack("srcdoc")}&lt;/script>"></iframe><object data="${ownPage}"></object>
		<embed src="${ownPage}"/><script>${attack("script")}</script>`,
	"steps.xhtml": `<p>shown text</p><iframe src="${dataPage(`<meta http-equiv="refresh" content="0;url=${rawChapter}">`)}"></iframe>
		<iframe src="${dataPage(`<iframe src="${rawChapter}"></iframe><object data="${rawChapter}"></object>`)}"></iframe>`,
	"frame.svg": `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 400"><metadata><?xpacket end="w"?></metadata>
		<p xmlns="http://www.w3.org/1999/xhtml">shown text<iframe src="${ownPage}"/></p></svg>`,
	"transformed.xhtml": "<p>shown text</p>",
};

/** Makes another document of its own, with scripts and without a policy. */
const transformation = `<?xml-stylesheet type="text/xsl" href="data:text/xml,${encodeURIComponent(
	`<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform"><xsl:template match="/">
		<html><script>${attack("transformation")}</script></html></xsl:template></xsl:stylesheet>`,
)}"?>`;

/**
 * Puts the instruction in front of the chapter that `writeBook` made, since it counts only before
 * the root element. The path has to match the one used there, or the real chapter would stay as it
 * was.
 */
function writeHostileBook() {
	const book = writeBook(chapters);
	const path = "OEBPS/transformed.xhtml";
	return { ...book, files: { ...book.files, [path]: transformation + book.files?.[path] } };
}

it.each([
	[true, "DENY_ALL", new SingleDocumentScrollRenderer()],
	[false, "DENY_ALL", new SinglePageSwipeRenderer()],
	[false, "ALLOW_ALL", new SinglePageSwipeRenderer()],
])(
	"a hostile book reaches nothing when tapped everywhere (scripting %s, remote resources %s)",
	async (allowDocumentScripting, policyType, renderer) => {
		const attacked = vi.fn();
		// Frames find the spy by climbing to this window, so it has to be there before the book
		// opens.
		Object.assign(window, { attacked });
		// Without this, a wrong address would let the "steps" chapter pass just because its target
		// does not exist.
		expect((await fetch(rawChapter)).ok).toBe(true);
		const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
		// Links and the form aim at `_top`, so a click that gets through would move the whole test
		// page.
		const address = location.href;
		const book = await openBook(writeHostileBook(), {
			allowDocumentScripting,
			remoteResourcesNonScriptedDocumentsOptions: { policyType, whitelistDirectives: [] },
		});
		const { element, view, close } = openView(book, renderer);
		for (const readerDocument of book.readerPublication.getSpine()) {
			await view.goTo(readerDocument.getLocator());
			await expect.poll(() => view.isVisibleContentRendering(), { timeout: 10_000 }).toBe(false);
			const name = readerDocument.getSourceContentDocument().getContentUrl().pathname;
			// Asks anew on each call, because the view may add or replace frames between two
			// polls.
			const frames = () => Array.from(element.querySelectorAll("iframe"));
			// Nobody can tap a document that is still being prepared.
			for (const frame of frames().filter(({ style }) => style.visibility !== "hidden")) {
				// `contentDocument` is null for a frame shut off from this page; such a frame gets
				// no clicks.
				for (const target of Array.from(frame.contentDocument?.querySelectorAll("*") ?? [])) {
					// A dispatched click still triggers links and submit buttons unless a handler
					// cancels it, and bubbling lets handlers further up see it.
					target.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true }));
				}
			}
			// Navigation and the loading of inner frames go on after the click returns, so they
			// get time to do harm before the checks.
			await new Promise((resolve) => setTimeout(resolve, 200));
			// Neighbours may still be loading; a frame that left its chapter never comes back to it.
			const isShown = ({ contentDocument, sandbox }: HTMLIFrameElement) =>
				// What may run scripts of the book is shut off from the page, and so from this test.
				sandbox.value === "allow-scripts" || contentDocument?.body?.textContent?.includes("shown text");
			// `every` is true for an empty list, hence the demand for at least one frame.
			const areAllShown = () => frames().length > 0 && frames().every(isShown);
			await expect.poll(areAllShown, { message: name, timeout: 5000 }).toBe(true);
			// An inner frame that still has the address of `ownPage` counts as a failure even if
			// its script was silent. Frames that cannot be read give undefined and pass here.
			const ownFrames = frames().map((frame) =>
				frame.contentDocument?.querySelector(`iframe[src^="${ownPage}"]`),
			);
			expect(
				ownFrames.every((frame) => !frame),
				name,
			).toBe(true);
		}
		// Comparing the calls instead of their number makes a failure print the name of the markup
		// that got through.
		expect(attacked.mock.calls).toEqual([]);
		expect(location.href).toBe(address);
		close();
		warn.mockRestore();
	},
	60_000,
);

// With scripting, just the page in the `object` may report; without it, nothing may. XML names are
// case-sensitive, so `SCRIPT` and `SRC` mean nothing in the picture itself, but they would come to
// life if it were parsed again as HTML.
it.each([
	[true, ["object"]],
	[false, []],
])("pictures hide no scripts (scripting %s)", async (allowDocumentScripting, expected) => {
	const messages: unknown[] = [];
	// Other code may post messages to this window as well, with any data or none, so those without
	// a text in `hidden` are left out.
	const listen = ({ data }: MessageEvent) => {
		if (typeof data?.hidden === "string") {
			messages.push(data.hidden);
		}
	};
	window.addEventListener("message", listen);
	// Uses `postMessage` because a `data:` page has an origin of its own and may not call
	// functions of its parents.
	const report = (hidden: string) =>
		`for (var w = window; w !== w.parent; ) { w = w.parent; w.postMessage({hidden: '${hidden}'}, '*') }`;
	const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 400"><text y="20">shown</text>
		<SCRIPT>${report("capitals")}</SCRIPT><p>text<iframe SRC="${dataPage(`<script>${report("frame")}</script>`)}"/></p>
		<object data="${dataPage(`<script>${report("object")}</script>`)}"/></svg>`;
	const book = await openBook(writeBook({ "one.svg": picture }), { allowDocumentScripting });
	const { view, close } = openView(book, new SinglePageSwipeRenderer());
	await view.goToStart();
	await expect.poll(() => view.isVisibleContentRendering(), { timeout: 10_000 }).toBe(false);
	// An empty list would match the first poll at once, so late messages need this time to arrive.
	await new Promise((resolve) => setTimeout(resolve, 300));
	await expect.poll(() => messages, { timeout: 5000 }).toEqual(expected);
	close();
	window.removeEventListener("message", listen);
});

it("names of fields and pictures stop no page", async () => {
	const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	const text = "<p>Once upon a time there was a reader who turned page after page.</p>".repeat(15);
	// The fields stand outside the form and join it through their `form` attribute. `hidden` keeps
	// them out of the layout.
	const writeFields = (names: string[]) =>
		`${text}<form id="f"><p>form</p></form>${names.map((name) => `<input form="f" name="${name}" hidden=""/>`).join("")}${text}`;
	// The unclosed `br` and `img` are valid in HTML but not in XML.
	const writePictures = (names: string[]) =>
		`<br>${names.map((name) => `<img name="${name}" alt="">`).join("")}${text}`;
	const readPages = async (chapter: string) => {
		const book = await openBook(writeBook({ "one.xhtml": chapter }), {
			elementWhitelistOptions: { tagNames: ["form", "input"], attributeNames: ["form", "name"] },
		});
		const { view, close } = openView(book, new SinglePageSwipeRenderer());
		await view.goToStart();
		const pages: string[] = [];
		// The limit ends the loop if the view never reports its end.
		while (pages.length < 20) {
			await expect.poll(() => view.isVisibleContentRendering(), { timeout: 5000 }).toBe(false);
			const range = view.getVisibleRange();
			const location = range && (await book.readerPublication.fetchContentLocation(range.getLocator()));
			// A page without a range or location adds an empty text, so the number of pages still
			// shows each turn.
			pages.push((await location?.fetchContentResolver())?.getTextContent() ?? "");
			if (view.isAtEnd()) {
				break;
			}
			await expect.poll(() => view.canPerformNext(), { timeout: 5000 }).toBe(true);
			await view.next();
		}
		close();
		return pages;
	};
	for (const [write, names] of [
		[writeFields, formNames],
		[writePictures, documentNames],
	] as const) {
		// The neutral names `n0`, `n1` and so on give the same number of elements, so a difference
		// between the two readings can come only from the names.
		const expected = await readPages(write(names.map((_, index) => `n${index}`)));
		// A chapter of one page would prove nothing about turning pages.
		expect(expected.length).toBeGreaterThan(1);
		expect(await readPages(write(names))).toEqual(expected);
	}
	warn.mockRestore();
});
