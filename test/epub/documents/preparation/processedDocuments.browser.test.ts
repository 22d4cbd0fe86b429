/*
 * Prepares XHTML chapters and SVG pictures from a fake publication held in memory and checks the
 * result in a real browser. Most chapters go through build, which keeps the fake in the shared
 * variable publication; the picture tests and the canceled build fill that variable themselves,
 * because they call a builder directly. Where styles matter, finish then runs the stylesheet steps
 * in order and returns the root. Several tests read publication.holds, which has to be back at
 * zero once a document is destroyed or couldn't be made.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { cdp } from "vitest/browser";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { BrowserDetector } from "../../../../src/core/platform/BrowserDetector.ts";
import { isWebKit } from "../../../../src/core/platform/isWebKit.ts";
import type { IEpubReaderPublicationOptions } from "../../../../src/epub/contracts.ts";
import { resolveDomPosition } from "../../../../src/epub/documents/dom/domPositions.ts";
import {
	mapDomPositionBackward,
	mapDomPositionForward,
} from "../../../../src/epub/documents/dom/positionMapping.ts";
import { buildSvgProcessedDocument } from "../../../../src/epub/documents/preparation/buildSvgProcessedDocument.ts";
import { buildXhtmlProcessedDocument } from "../../../../src/epub/documents/preparation/buildXhtmlProcessedDocument.ts";
import type { IProcessedDocument } from "../../../../src/epub/documents/preparation/IProcessedDocument.ts";
import { loadImageSources } from "../../../../src/epub/documents/preparation/loadImageSources.ts";
import { createChildIframeEntries } from "../../../../src/epub/documents/scripted/childIframeEntries.ts";
import { FontLoaderPlugin } from "../../../../src/epub/documents/stylesheets/resultPlugins.ts";
import { createFakePublication, type FakePublication } from "./fakePublication.ts";

const html = 'xmlns="http://www.w3.org/1999/xhtml"';
/**
 * Has to be set by every test, since afterEach destroys what stands here. A second build in one
 * test replaces the first fake.
 */
let publication: FakePublication;

/**
 * The first key of files is the chapter to prepare and the others are what it can refer to, so
 * their order matters. Paths start at the chapter's folder: sub/b.xhtml becomes /text/sub/b.xhtml.
 */
function build(
	files: Record<string, string>,
	options: Parameters<typeof createFakePublication>[1] = {},
): ReturnType<typeof buildXhtmlProcessedDocument> {
	publication = createFakePublication(files, options);
	const readerDocument = publication.getReaderDocument(Object.keys(files)[0] ?? "");
	const { context, resources } = publication;
	return buildXhtmlProcessedDocument(readerDocument, publication.options, context, resources, null, true);
}

const chapter = (body: string, head = "") => `<html ${html}><head>${head}</head><body>${body}</body></html>`;

const viewOf = (kind: "interactive" | "scrolled") => ({
	kind,
	allowRemote: false,
	isInline: kind === "interactive",
	fonts: new FontLoaderPlugin(false, null, null),
});

/**
 * The order counts: the sheets are rewritten for the view, then put into the document, and last
 * the inline styles, which building took off their elements, come back rewritten.
 */
async function finish(
	document: IProcessedDocument,
	kind: "interactive" | "scrolled" = "scrolled",
): Promise<Element> {
	await document.processStylesheets(viewOf(kind));
	document.insertStylesheets(false);
	document.applyInlineStyles();
	return document.getRootElement();
}

afterEach(() => {
	vi.restoreAllMocks();
	publication.destroy();
});

describe("a prepared chapter", () => {
	it("has its rewritten styles in the order of the cascade", async () => {
		const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
		const document = await build({
			"a.xhtml": chapter(
				'<p style="color: red; top: 100vh">a<style media="print">i { top: 50vh }</style>b</p>',
				'<link rel=" Stylesheet" href="../css/a.css"/><link rel="stylesheet" href="https://web.test/b.css"/>' +
					'<link rel="stylesheet" href="data:text/css"/><link rel="stylesheet" href="data:text/css;base64,dXt0b3A6MH0="/><link rel="stylesheet" href="data:text/css,%"/>',
			),
			"../css/a.css": "b { color: blue }",
		});
		expect(warn).toHaveBeenCalledTimes(1);
		expect(document.getRootElement().querySelector("p")?.hasAttribute("style")).toBe(false);
		expect(document.getStylesheetProcessing()).toBeNull();
		const root = await finish(document);
		await expect(document.getStylesheetProcessing()).resolves.toBeUndefined();
		const links = Array.from(root.querySelectorAll("link"));
		// A link without an address reads as an empty string but keeps its place, so the slice
		// below counts positions among all links.
		const sheets = await Promise.all(links.map(async ({ href }) => (href ? (await fetch(href)).text() : "")));
		// The page is 600 pixels high, with margins of 24.
		expect(sheets.map((css) => css.replace(/\s+/g, "")).slice(1, 4)).toEqual([
			"b{color:blue}",
			"u{top:0}",
			"i{top:276px}",
		]);
		expect(links.map(({ media }) => media)).toContain("print");
		expect(links.at(-2)?.hasAttribute("data-lumestra-css-pause-animation")).toBe(true);
		// Viewport units are measured on the page without its margins: 100vh is 600 - 2 * 24 = 552
		// pixels, and the 50vh in the sheet above is half of that, 276.
		expect(root.querySelector("p")?.getAttribute("style")).toMatch(/^color: red; ?top: 552px;?$/);
		const remote = document
			.getStyleDefs(true)
			.filter(({ attributes }) => attributes?.[0]?.value.includes("web.test"));
		expect(remote).toHaveLength(1);
		// In the source the paragraph holds a, the style element and b, so b is child 2. With the
		// style element moved out the texts join to ab, and offset 1 in b becomes offset 2 in
		// child 0.
		expect(mapDomPositionForward({ path: [0, 2], offset: 1 }, document.getDomMutationRecords())).toEqual({
			path: [0, 0],
			offset: 2,
		});
	});

	it("has the language of the publication unless it names one, and no title outside iOS", async () => {
		const isOs = vi.spyOn(BrowserDetector, "isOS").mockReturnValue(false);
		const document = await build({ "a.xhtml": chapter("", "<title>a</title>") });
		expect(document.getRootElement().getAttribute("lang")).toBe("nb");
		expect(document.getRootElement().querySelector("title")?.textContent).toBe("");
		expect(document.getSourceDocument().title).toBe("a");
		document.destroy();
		isOs.mockImplementation((name) => name === "iOS");
		const named = await build({
			"a.xhtml": `<html ${html} xml:lang="se"><head><title> </title></head><body/></html>`,
		});
		expect(named.getRootElement().hasAttribute("lang")).toBe(false);
		// On iOS a title of blanks counts as none, and Page takes its place.
		expect(named.getRootElement().querySelector("title")?.textContent).toBe("Page");
	});

	it("has a head of its own before anything else happens", async () => {
		const document = await build({ "a.xhtml": `<html ${html}><body>a</body></html>` });
		expect(document.getRootElement().firstElementChild?.localName).toBe("head");
	});

	it("keeps nothing of an order to go elsewhere", async () => {
		const document = await build({
			"a.xhtml": chapter("", '<meta http-equiv="refresh" content="9;url=b.xhtml"/>'),
		});
		expect(document.serializeDocument()).not.toContain("b.xhtml");
	});

	// An instruction before the root leaves no trace, while an XML declaration survives as a
	// separate header. Its encoding becomes UTF-8 whatever the source declared.
	it.each([
		['<?xml-stylesheet type="text/xsl" href="a"?>', ""],
		['<?xml version="1.0" encoding="iso-8859-1"?>', '<?xml version="1.0" encoding="UTF-8"?>'],
	])("takes nothing along of what stood before its root: %s", async (prolog, header) => {
		const document = await build({
			"a.xhtml": `${prolog}<!DOCTYPE html><!--a--><html ${html}><body>a</body></html>`,
		});
		expect(document.serializeDocument()).toMatch(/^<!DOCTYPE html>\s*<html/);
		expect(document.getXmlHeader()).toBe(header);
	});

	it("gets its images from the publication, and from the web when that is allowed", async () => {
		// The %2e is an escaped dot, so the first address finds the file b..png. There is no file
		// for c.png, and the third image lies on the web.
		const document = await build({
			"a.xhtml": chapter('<img src="b%2e.png"/><img src="c.png"/><img src="https://web.test/d.png"/>'),
			"b..png": "b",
		});
		vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
		await loadImageSources(document, false, false);
		const images = Array.from(document.getRootElement().querySelectorAll("img"));
		expect(await (await fetch(images[0]?.src ?? "")).text()).toBe("b");
		expect(images.map((image) => image.hasAttribute("src"))).toEqual([true, false, false]);
		// A second pass over the same document works with other flags, although two images had no
		// src left after the first. The file now comes as a data URL, the web address returns, and
		// the missing file still gives nothing.
		await loadImageSources(document, true, true);
		expect(images.map((image) => image.getAttribute("src"))).toEqual([
			"data:image/png;base64,Yg==",
			null,
			"https://web.test/d.png",
		]);
	});

	it("lists its scripts with their texts, as often as it is asked", async () => {
		vi.spyOn(Logger, "logError").mockImplementation(() => {});
		vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
		const document = await build({
			"a.xhtml": chapter(
				'<script src="b.js">x</script><script id="i">c</script><script/><script src="missing.js"/><script src="https://web.test/d.js"/><script type="module" src="e.js"/>',
			),
			"b.js": "b",
			"e.js": 'import "./b.js"',
		});
		expect(document.hasScripts()).toBe(true);
		const provider = document.getPublicationResources().getResourceProvider();
		vi.spyOn(provider, "isUrlSupportedByBrowser").mockReturnValue(true);
		const scripts = await document.fetchScripts();
		// Six elements give four entries. A fetched text replaces the one in the element, so b
		// stands where x was, and the old address moves to a data attribute, from which the
		// browser loads nothing.
		expect(scripts.map(({ attributes, childNodes }) => [attributes?.[0]?.name, childNodes[0]?.data])).toEqual(
			[
				["data-lumestra-org-src", "b"],
				["id", "c"],
				["src", undefined],
				// Before its own text stands what it imports.
				["type", "b"],
			],
		);
	});

	it("opens the documents in its frames, but not itself", async () => {
		const document = await build({
			"a.xhtml": chapter(
				'<iframe src="sub/b.xhtml"/><iframe src="a.xhtml"/><iframe src="https://web.test/"/><iframe src="c.svg"/>',
			),
			"sub/b.xhtml": chapter('<iframe src="../a.xhtml"/>'),
			"c.svg": '<svg xmlns="http://www.w3.org/2000/svg"/>',
		});
		const children = await document.fetchChildIframeDocuments();
		// The numbers count all frames of the chapter, also those that give no document: frame 1
		// is the chapter itself and frame 2 lies on the web, so the picture is 3.
		expect(children.map((child) => [child.getIframeId(), child.getContentUrl().pathname])).toEqual([
			["0", "/text/sub/b.xhtml"],
			["3", "/text/c.svg"],
		]);
		// The inner document points back to the chapter that contains it, and opening that again
		// would nest the two without end.
		expect(await children[0]?.fetchChildIframeDocuments()).toEqual([]);
		expect(publication.holds).toBe(3);
		document.destroy();
		// A second call must change nothing, or the holds would be given back twice.
		document.destroy();
		await vi.waitFor(() => expect(publication.holds).toBe(0));
	});

	it("has its frames finished once, however soon it is loaded again", async () => {
		const document = await build({
			"a.xhtml": chapter('<iframe src="b.xhtml"/>'),
			"b.xhtml": chapter(""),
		});
		const children = await document.fetchChildIframeDocuments();
		const load = () => createChildIframeEntries(children, publication.options);
		// Both calls start before either has ended and share the same children. If each finished
		// the frame for itself, a text would hold two script elements.
		const entries = (await Promise.all([load(), load()])).flat();
		expect(entries.map(({ xml }) => xml.match(/<script/g)?.length)).toEqual([1, 1]);
		document.destroy();
	});

	// The answer is no in two cases: the frame has no address, or it lies on the web and the
	// policy for documents without scripts allows frame-src. Leave for media-src doesn't help.
	// Files of the book, blob addresses and the page's own origin give yes even when frame-src is
	// open to everything.
	it.each<[string, string[] | null, boolean]>([
		["", [], false],
		["https://web.test/", null, true],
		["https://web.test/", ["frame-src"], false],
		["https://web.test/", ["media-src"], true],
		["b.xhtml", ["frame-src"], true],
		["../other/b.xhtml", ["frame-src"], true],
		["blob:x", ["frame-src"], true],
		[location.origin, ["frame-src"], true],
	])("knows whether a frame of %s needs scripts when %j are allowed", async (src, directives, expected) => {
		const whitelistDirectives = (directives ?? []).map((directive) => ({ directive, sources: ["*"] }));
		const policy = { policyType: directives ? "WHITELIST" : "DENY_ALL", whitelistDirectives } as const;
		const options: Partial<IEpubReaderPublicationOptions> = {
			remoteResourcesNonScriptedDocumentsOptions: policy,
		};
		const document = await build({ "a.xhtml": chapter(`<iframe src="${src}"/>`) }, options);
		expect(document.needsScriptingForIframes()).toBe(expected);
	});

	it("gives everything back when it can't be made", async () => {
		publication = createFakePublication({ "a.xhtml": chapter("") });
		const { context, options, resources } = publication;
		const readerDocument = publication.getReaderDocument("a.xhtml");
		const built = buildXhtmlProcessedDocument(readerDocument, options, context, resources, null, false);
		// Nothing has been awaited since the call, so the build stands at its first pause and
		// meets the flag when it goes on.
		context.canceled = true;
		await expect(built).rejects.toMatchObject({ errorType: "ABORTED" });
		expect(publication.holds).toBe(0);
	});

	it.skipIf(isWebKit())("leaves the memory though it has a player", async () => {
		// The document is made and dropped in a function of its own, so that no variable of the
		// test keeps it alive.
		const buildAndDestroy = async () => {
			const built = await build({ "a.xhtml": chapter('<audio controls=""/>') });
			const document = new WeakRef(built.getRootElement().ownerDocument);
			built.destroy();
			return document;
		};
		const document = await buildAndDestroy();
		// Reading a WeakRef keeps its target alive until the current job ends, so collecting and
		// checking are repeated in later turns until the document is gone.
		await expect
			.poll(async () => {
				await cdp().send("HeapProfiler.collectGarbage");
				return document.deref() === undefined;
			})
			.toBe(true);
	});
});

describe("a prepared picture", () => {
	// The children of the svg are the style element, g a, the text x and g b, at indexes 0 to 3.
	// The path [0, 3, 0] used below therefore leads from the body to the text in g b.
	const picture =
		'<svg xmlns="http://www.w3.org/2000/svg" style="width: 1px; fill: red"><style>g{}</style><g id="a"/>x<g id="b">letter</g></svg>';

	it("has the styles that it links before its root", async () => {
		publication = createFakePublication({
			"a.svg": `<?xml-stylesheet href="a.css"?>${picture}`,
			"a.css": "g { fill: blue }",
		});
		const { options, context, resources } = publication;
		const readerDocument = publication.getReaderDocument("a.svg");
		const dimensions = { width: 30, height: 20 };
		const document = await buildSvgProcessedDocument(readerDocument, options, context, resources, dimensions);
		await finish(document, "interactive");
		expect(JSON.stringify(document.getStyleDefs(false))).toMatch(/g ?\{ ?fill: ?blue/);
		document.destroy();
	});

	it("is a page of its size, in which positions stay what they are", async () => {
		publication = createFakePublication({ "a.svg": picture });
		const { options, context, resources } = publication;
		const dimensions = { width: 30, height: 20 };
		const readerDocument = publication.getReaderDocument("a.svg");
		const document = await buildSvgProcessedDocument(readerDocument, options, context, resources, dimensions);
		const root = await finish(document, "interactive");
		// The size has to come after the picture's own declarations, because in CSS the later one
		// wins over the width of 1px.
		expect(root.querySelector("svg")?.getAttribute("style")).toMatch(
			/fill: red;?; width: 30px; height: 20px$/,
		);
		expect(root.querySelector('meta[name="viewport"]')?.getAttribute("content")).toBe("width=30, height=20");

		const records = document.getDomMutationRecords();
		const source = { path: [0, 3, 0], offset: 2 };
		const { node } = resolveDomPosition(source, document.getSourceDocument().body);
		expect(node.textContent).toBe("letter");
		const mapped = mapDomPositionForward(source, records);
		expect(resolveDomPosition(mapped, root.lastElementChild as Element).node.textContent).toBe("letter");
		expect(mapDomPositionBackward(mapped, records)).toEqual(source);
		document.destroy();
		expect(publication.holds).toBe(0);
	});
});
