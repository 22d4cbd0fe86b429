/*
 * Runs preparation processors, one or a few at a time, over small documents and compares the
 * markup that results. Most documents come from parse, and transform passes them through a
 * ContentDocumentTransformer with the processors in the given order, then returns the contents of
 * head and body as text. The first group is about the transformer itself, the others about what
 * the processors change, collect or cut. ScriptExtractor and MediaSourceProcessor keep lists,
 * which are read only after the transform has finished.
 */
import { describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../../src/core/logging/Logger.ts";
import { URL } from "../../../../../src/core/url/URL.ts";
import {
	ContentDocumentTransformer,
	type IDocumentProcessor,
} from "../../../../../src/epub/documents/preparation/ContentDocumentTransformer.ts";
import {
	AutoplayProcessor,
	ControlsListProcessor,
	DataAttributeStripper,
	ForeignShapeProcessor,
	RefreshStripper,
	UnloadableObjectProcessor,
} from "../../../../../src/epub/documents/preparation/processors/attributeProcessors.ts";
import {
	HeadFilterProcessor,
	ViewportProcessor,
} from "../../../../../src/epub/documents/preparation/processors/headProcessors.ts";
import { IframeProcessor } from "../../../../../src/epub/documents/preparation/processors/IframeProcessor.ts";
import { MathFenceProcessor } from "../../../../../src/epub/documents/preparation/processors/MathFenceProcessor.ts";
import { MediaSourceProcessor } from "../../../../../src/epub/documents/preparation/processors/MediaSourceProcessor.ts";
import {
	InlineScriptProcessor,
	ScriptExtractor,
} from "../../../../../src/epub/documents/preparation/processors/scriptProcessors.ts";
import {
	pieceLengthsOf,
	TextSplitProcessor,
} from "../../../../../src/epub/documents/preparation/processors/TextSplitProcessor.ts";

const namespaces =
	'xmlns="http://www.w3.org/1999/xhtml" xmlns:xlink="http://www.w3.org/1999/xlink" xmlns:s="http://www.w3.org/2000/svg"';

function parse(head: string, body: string): Document {
	const markup = `<html ${namespaces}><head>${head}</head><body>${body}</body></html>`;
	return new DOMParser().parseFromString(markup, "application/xhtml+xml");
}

/**
 * The document is changed in place and then written out. XML serialization repeats namespace
 * declarations on the outermost elements, so they are removed to keep the expected texts short;
 * prefixes stay.
 */
async function transform(document: Document, ...processors: IDocumentProcessor[]): Promise<string> {
	const transformer = new ContentDocumentTransformer();
	transformer.addProcessors(processors);
	await transformer.transform(document);
	const markup = document.head.innerHTML + document.body.innerHTML;
	return markup.replace(/ xmlns(?::\w+)?="[^"]*"/g, "");
}

describe("a transformer", () => {
	// The witness comes after the remover and still sees div entered and left, so a processor
	// can't assume that an element it is shown will stay. The p inside is never shown.
	it("shows a removed element to every processor once more, but not its children", async () => {
		const calls: string[] = [];
		const remover: IDocumentProcessor = {
			enterElement: (element, name, recorder) => name === "div" && recorder.remove(element),
		};
		const witness: IDocumentProcessor = {
			enterElement: (_, name) => calls.push(name),
			leaveElement: (_, name) => calls.push(`/${name}`),
		};
		await transform(parse("", "<div><p/></div><i/>"), remover, witness);
		expect(calls.join(" ")).toBe("html head /head body div /div i /i /body /html");
	});

	it("goes on after a processor that fails", async () => {
		const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
		const failing: IDocumentProcessor = {
			enterElement: () => {
				throw new Error("broken");
			},
		};
		expect(await transform(parse("", '<p data-lumestra-x=""/>'), failing, new DataAttributeStripper())).toBe(
			"<p></p>",
		);
		// The processor fails once for each element: html, head, body and p. The stripper behind
		// it still cleans the p.
		expect(warn).toHaveBeenCalledTimes(4);
		warn.mockRestore();
	});
});

describe("preparation", () => {
	// Four items in a formula have three gaps but two separators, so the last one is repeated, and
	// an empty close writes no bracket. Only the third frame is numbered, with 0: the first has no
	// address and the second lies on the web. A text as long as the limit stays whole. Browsers
	// ignore a blank before an address and tabs within it, so these still make a script address,
	// while in x?javascript: the word belongs to a query. The declaration xmlns:onx is no handler.
	it.each<[string, IDocumentProcessor, string, string]>([
		[
			"writes out the brackets of formulas",
			new MathFenceProcessor(),
			'<mfenced><mi/><mi/></mfenced><mfenced open="[" close="" separators="; |"><mi/><mi/><mi/><mi/></mfenced>',
			'<mrow><mo fence="true">(</mo><mi></mi>' +
				'<mo separator="true">,</mo><mi></mi><mo fence="true">)</mo></mrow>' +
				'<mrow><mo fence="true">[</mo><mi></mi>' +
				'<mo separator="true">;</mo><mi></mi><mo separator="true">|</mo><mi></mi>' +
				'<mo separator="true">|</mo><mi></mi></mrow>',
		],
		[
			"takes out foreign marks",
			new DataAttributeStripper(),
			'<p data-lumestra-a="1" data-b="2"/>',
			'<p data-b="2"></p>',
		],
		[
			"stops media from playing at once",
			new AutoplayProcessor(),
			'<audio autoplay=""/><p autoplay=""/>',
			'<audio data-lumestra-autoplay="true"></audio><p autoplay=""></p>',
		],
		[
			"leaves out shapes of other origins, for which a document would wait for ever",
			new ForeignShapeProcessor(),
			'<use href="http://a.test/b.svg#c"/><use href="#c"/><use href="b.svg#c"/>',
			'<use></use><use href="#c"></use><use href="b.svg#c"></use>',
		],
		[
			"makes text of what stands in objects whose file can't come",
			new UnloadableObjectProcessor(),
			'<object data="a.svg" type="image/svg+xml">x</object><object data="a.xml" type="a/quiz">x</object>',
			'<span data="a.svg" type="image/svg+xml">x</span><span data="a.xml" type="a/quiz">x</span>',
		],
		[
			"forbids downloads",
			new ControlsListProcessor(),
			'<video controlslist="nofullscreen"/><audio/>',
			'<video controlslist="nofullscreen nodownload"></video><audio controlslist=" nodownload"></audio>',
		],
		[
			"numbers the frames that show something",
			new IframeProcessor(),
			'<iframe srcdoc="x"/><frame src="https://a.test/"/><iframe src="a" srcdoc="x"/>',
			'<iframe></iframe><frame /><iframe data-lumestra-iframe-id="0" data-lumestra-iframe-src="a" allow="autoplay *; fullscreen *"></iframe>',
		],
		[
			"splits long texts",
			new TextSplitProcessor({ enableTextSplit: true, maxTextNodeLength: 3 }),
			"<p>ab.cd</p><p>abc</p>",
			"<p><x-lumestra-text-split>ab.</x-lumestra-text-split><x-lumestra-text-split>cd</x-lumestra-text-split></p><p>abc</p>",
		],
		[
			"takes away orders to leave the document",
			new RefreshStripper(),
			'<meta http-equiv=" Refresh" content="0;url=x"/><meta name="a"/>',
			'<meta content="0;url=x" /><meta name="a" />',
		],
		[
			"moves handlers and script addresses, however they are written",
			new InlineScriptProcessor(),
			'<a onClick="a" href=" JavaScript:b"/><a xlink:href="java&#9;script:c" xmlns:onx="u"/><a href="x?javascript:"/>',
			'<a data-lumestra-inline-script-onClick="a" data-lumestra-inline-script-href=" JavaScript:b"></a>' +
				'<a xlink:data-lumestra-inline-script-href="java&#9;script:c"></a><a href="x?javascript:"></a>',
		],
	])("%s", async (_, processor, body, expected) => {
		// The renamed attribute stays in the xlink namespace, but the serializer may choose
		// another prefix for it, so the prefix is made the same before comparing.
		const withoutPrefixes = (await transform(parse("", body), processor)).replace(
			/ \w+:data-/g,
			" xlink:data-",
		);
		expect(withoutPrefixes).toBe(expected);
	});

	it("keeps of the head what describes the document, and one viewport", async () => {
		const kept =
			'<title>t</title><meta charset="utf-8"><meta name="Author"><meta http-equiv="x" name="robots">' +
			'<link rel="alternate StyleSheet"><meta name="viewport" content="1">';
		const dropped = '<meta http-equiv="refresh"/><base href="x"/><link rel="icon"/><meta name="viewport"/>';
		// The list is written with open tags, closed here so that it parses as XML, and closed
		// again below with the blank that the serializer puts before the slash.
		const source = kept.replace(/(<(?:meta|link)[^>]*)>/g, "$1/>") + dropped;
		const markup = await transform(parse(source, ""), new HeadFilterProcessor(), new ViewportProcessor());
		expect(markup).toBe(kept.replace(/(<(?:meta|link)[^>]*)>/g, "$1 />"));
		// Without a viewport in the source a default one is added, in front of everything else in
		// the head.
		expect(await transform(parse("<title/>", ""), new ViewportProcessor())).toMatch(
			/^<meta name="viewport" content="width=device-width, initial-scale=1.0, .*<title/,
		);
	});

	it("takes scripts out, also when HTML gives attributes names that can't be written", async () => {
		// Only the HTML parser lets a name like on{x} through; XML would reject the whole
		// document. Such an attribute must not stop the processor before it reaches onclick.
		const document = new DOMParser().parseFromString(
			'<p on{x}="" onclick="a">b</p><script>c</script>',
			"text/html",
		);
		const scripts = new ScriptExtractor();
		const inlineScripts = new InlineScriptProcessor();
		const markup = await transform(document, scripts, inlineScripts);
		expect(markup).toMatch(/ data-lumestra-inline-script-onclick="a">b<\/p>$/);
		expect(scripts.getScripts().map(({ textContent }) => textContent)).toEqual(["c"]);
	});
});

describe("long texts", () => {
	// Lengths count UTF-16 units. In a.bcde the first four units are a.bc, so the cut falls back
	// to the dot, giving a. and bcde. A cut at 3 in the fifth row would halve the emoji, so it
	// moves to 2, and with a limit of 1 a whole emoji is kept although it is 2 long. In the last
	// row the only separator lies 600 units before the limit; it is passed over, and the text is
	// cut at 601.
	it.each([
		["abcdef", 3, ["abc", "def"]],
		["a.b&cd", 4, ["a.b&", "cd"]],
		["a.bcde", 4, ["a.", "bcde"]],
		["abc", 1, ["a", "b", "c"]],
		["ab\u{1F600}c", 3, ["ab", "\u{1F600}c"]],
		["\u{1F600}\u{1F600}", 1, ["\u{1F600}", "\u{1F600}"]],
		[`.${"a".repeat(600)}b`, 601, [`.${"a".repeat(600)}`, "b"]],
	])("are cut after separators and between characters (%#)", (text, maxLength, pieces) => {
		expect(pieceLengthsOf(text, maxLength)).toEqual(pieces.map(({ length }) => length));
		expect(pieces.join("")).toBe(text);
	});
});

describe("media sources", () => {
	const entriesOf = async (body: string) => {
		const processor = new MediaSourceProcessor(new URL("https://book.test/text/a.xhtml"));
		const markup = await transform(parse("", body), processor);
		return { markup, entries: processor.getMediaElements() };
	};
	const png = "data:image/png;base64,AA==";

	it("of a player are listed with their types, its own first", async () => {
		const { markup, entries } = await entriesOf(
			'<video src="a.mp4" poster="p.png"><source src="b.mp4" type="video/mp4"/>x<source src="https://w.test/c"/><source src="data:video/x-mpegURL,x"/></video>',
		);
		// Arrays have to match in length here, so three sources also prove that the fourth, a
		// playlist by its type, was left out.
		expect(entries[0]).toMatchObject({
			category: "video/*",
			tagName: "video",
			imgSource: { src: "p.png", type: null },
			sources: [
				{ isDataUrl: false, src: "a.mp4", type: null },
				{ src: "b.mp4", type: "video/mp4" },
				{ src: "https://w.test/c", remote: true },
			],
		});
		expect(markup).toMatch(
			/^<video data-lumestra-media-sources="[^"]+" data-lumestra-image-src="[^"]+">x<\/video>$/,
		);
	});

	it("are no playlists, whatever they are called", async () => {
		// Both sounds claim to be audio/mpeg but decode to a text that begins with #EXTM3U. The
		// escapes, the blank before the base64 data and the empty first line must not hide that.
		const base64 = `data:audio/mpeg;base64,%20${btoa("\n#EXTM3U\nhttps://w.test/a.ts")}`;
		const body = `<audio src="data:audio/mpeg,%23EXTM3U"><source src="${base64}"/><source src="${png}"/></audio>`;
		expect((await entriesOf(body)).entries[0]?.sources).toMatchObject([{ src: png }]);
	});

	it("hold no poster for a sound, which would never show it", async () => {
		expect((await entriesOf('<audio poster="p.png">x</audio>')).markup).toBe("<audio>x</audio>");
	});

	// A data address tells its type and is used only if that is an image. Here remote is true even
	// for b.png, a neighbour of the chapter. A reference such as #a points into the document
	// itself, so it stays on the element and the source is null.
	it.each([
		[`<img src="${png}"/>`, { isDataUrl: true, remote: false, src: png, type: "image/png" }, ""],
		['<img src="data:text/plain,x"/>', undefined, ""],
		[
			'<img src="b.png" srcset="c.png 2x"/>',
			{ isDataUrl: false, remote: true, src: "b.png", type: null },
			"",
		],
		['<s:image xlink:href="#a"/>', null, "#a"],
		['<s:image xlink:href="b.png"/>', { isDataUrl: false, remote: true, src: "b.png", type: null }, ""],
		['<s:image href="b.png"/>', { isDataUrl: false, remote: true, src: "b.png", type: null }, ""],
	])("of images are taken out: %s", async (body, imgSource, keptReference) => {
		const { markup, entries } = await entriesOf(body);
		expect(entries[0]?.imgSource).toEqual(imgSource);
		// The attribute that the processor added has a name ending in src as well, so it is taken
		// away before looking for an address that was left behind.
		expect(/(?:src|srcset|href)="([^"]*)"/.exec(markup.replace(/data-lumestra-\S+/, ""))?.[1] ?? "").toBe(
			keptReference,
		);
	});
});
