import { beforeAll, describe, expect, it, vi } from "vitest";
import type { IResourceProvider } from "../../../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../../../src/core/io/resourceResponses.ts";
import { Logger } from "../../../../../src/core/logging/Logger.ts";
import { XhtmlParser } from "../../../../../src/core/xml/XhtmlParser.ts";
import { finishWork } from "../../../../../src/engine/support/BackgroundWork.ts";
import { DomMutationRecorder } from "../../../../../src/epub/documents/dom/DomMutationRecorder.ts";
import {
	createHidingStyle,
	hideFarBlocks,
	showFarBlocks,
} from "../../../../../src/epub/documents/layout/farBlocks.ts";
import {
	parkDirections,
	restoreDirections,
} from "../../../../../src/epub/documents/preparation/automaticDirections.ts";
import type { IProcessedDocument } from "../../../../../src/epub/documents/preparation/IProcessedDocument.ts";
import { limitCopies } from "../../../../../src/epub/documents/preparation/limits/drawings/limitCopies.ts";
import {
	limitDrawingMarkup,
	limitDrawingUrl,
} from "../../../../../src/epub/documents/preparation/limits/drawings/limitDrawingMarkup.ts";
import { limitDrawings } from "../../../../../src/epub/documents/preparation/limits/drawings/limitDrawings.ts";
import { limitShapesInText } from "../../../../../src/epub/documents/preparation/limits/drawings/limitShapesInText.ts";
import { putPaintSourcesLast } from "../../../../../src/epub/documents/preparation/limits/drawings/paintSources.ts";
import { dropEmptyRuns } from "../../../../../src/epub/documents/preparation/limits/dropEmptyRuns.ts";
import { dropEndlessMarks } from "../../../../../src/epub/documents/preparation/limits/dropEndlessMarks.ts";
import { ElementPairCounter } from "../../../../../src/epub/documents/preparation/limits/ElementPairCounter.ts";
import { endFloats } from "../../../../../src/epub/documents/preparation/limits/endFloats.ts";
import { limitAttributes } from "../../../../../src/epub/documents/preparation/limits/limitAttributes.ts";
import { limitCostlyTags } from "../../../../../src/epub/documents/preparation/limits/limitCostlyTags.ts";
import { limitDirectionMarks } from "../../../../../src/epub/documents/preparation/limits/limitDirectionMarks.ts";
import { limitFixedPage } from "../../../../../src/epub/documents/preparation/limits/limitFixedPage.ts";
import {
	limitFormulaMarkup,
	limitFormulas,
} from "../../../../../src/epub/documents/preparation/limits/limitFormulas.ts";
import { limitFractions } from "../../../../../src/epub/documents/preparation/limits/limitFractions.ts";
import { limitLists } from "../../../../../src/epub/documents/preparation/limits/limitLists.ts";
import { limitMarkup } from "../../../../../src/epub/documents/preparation/limits/limitMarkup.ts";
import {
	limitPaintOnPage,
	markPainted,
} from "../../../../../src/epub/documents/preparation/limits/limitPaintOnPage.ts";
import {
	limitPicturesDownwards,
	limitPicturesOnPage,
} from "../../../../../src/epub/documents/preparation/limits/limitPicturesOnPage.ts";
import { limitRubies } from "../../../../../src/epub/documents/preparation/limits/limitRubies.ts";
import { limitStyleAttributes } from "../../../../../src/epub/documents/preparation/limits/limitStyleAttributes.ts";
import { limitTabs } from "../../../../../src/epub/documents/preparation/limits/limitTabs.ts";
import { openLongPhrases } from "../../../../../src/epub/documents/preparation/limits/openLongPhrases.ts";
import { TableSpanProcessor } from "../../../../../src/epub/documents/preparation/limits/TableSpanProcessor.ts";
import { DrawingPostponement } from "../../../../../src/epub/documents/preparation/postponedDrawings.ts";
import { restoreFields } from "../../../../../src/epub/documents/preparation/restoreFields.ts";
import { DrawingCheckingResourceProvider } from "../../../../../src/epub/documents/resources/DrawingCheckingResourceProvider.ts";
import { PictureCheckingResourceProvider } from "../../../../../src/epub/documents/resources/PictureCheckingResourceProvider.ts";
import { limitLoadedDrawings } from "../../../../../src/epub/documents/scripted/limitLoadedDrawings.ts";

beforeAll(() => {
	vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
});

const parse = (markup: string, type: DOMParserSupportedType = "text/html") =>
	new DOMParser().parseFromString(markup, type);
const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

/** Each level holds the one before it ten times. */
const levels = (write: (level: number) => string) =>
	Array.from({ length: 5 }, (_, level) => write(level).repeat(10));

describe("a drawing", () => {
	const icons = '<path id="a"/><g id="b"><path/><path/></g><use href="#a"/><use href="#b"/>'.repeat(20);
	const copied = levels((level) => `<use href="#u${level}"/>`).map(
		(uses, i) => `<g id="u${i + 1}">${uses}</g>`,
	);
	const masked = levels((level) => `<rect mask="url('#u${level}')"/>`).map(
		(rects, i) => `<mask id="u${i + 1}">${rects}</mask>`,
	);
	const clipped = levels((level) => `<rect class="c${level}"/>`).map(
		(rects, i) =>
			`<clipPath id="u${i + 1}">${rects}</clipPath><style>.c${i + 1}{clip-path:url(#u${i + 1})}</style>`,
	);
	const hidden = levels((level) => `<rect class="c${level}"/>`).map(
		(rects, i) => `<mask id="u${i + 1}">${rects}</mask><style>.c${i + 1}{mask:url(\\23 u${i + 1})}</style>`,
	);
	const patterned = levels((level) => `<rect fill="url(#u${level})"/>`).map(
		(rects, i) => `<pattern id="u${i + 1}">${rects}</pattern>`,
	);
	const first = '<path id="u0"/>';

	it.each([
		["copies", `${first}${copied.join("")}<use href="#&#9;u%35"/>`],
		["copies of nothing", '<use href="#nothing"/>'.repeat(1500)],
		["copies of itself", '<g id="u0"><use href="#u0"/></g>'],
		["masks", `${first}${masked.join("")}<rect mask="url(#u5)"/>`],
		[
			"copies of a mask",
			`<mask id="m"/><g id="u5" mask="url(#m)"><path/></g>${'<use href="#u5"/>'.repeat(200)}`,
		],
		["clips that a stylesheet sets", `${clipped.join("")}<rect class="c5"/>`],
		["masks that only a browser finds in a stylesheet", `${hidden.join("")}<rect class="c5"/>`],
		[
			"filters",
			`<filter id="u5">${"<feMorphology/>".repeat(9)}</filter>${'<rect filter="url(#u5)"/>'.repeat(10)}`,
		],
		["hatchings", `<pattern id="u5"><path/></pattern><g fill="url(#u5)">${"<path/>".repeat(600)}</g>`],
		[
			"gradients of another drawing",
			`<linearGradient id="u5"/></svg><svg><g fill="url(#u5)">${"<path/>".repeat(6000)}</g>`,
		],
		["patterns", `${first}${patterned.join("")}<rect fill="url(#u5)"/>`],
		[
			"markers",
			`<marker id="u5">${"<path/>".repeat(500)}</marker><path marker-mid="url(#u5)" d="${"1 1 ".repeat(500)}"/>`,
		],
	])("loses %s that would multiply without end, and nothing else", (_, content) => {
		const document = parse(svg(icons + content));
		expect(limitCopies(document)).toBe(true);
		// What is left lies within the limits.
		expect(limitCopies(document)).toBe(false);
		expect(document.querySelectorAll("[href='#a'], [href='#b']").length).toBe(40);
	});

	const circles = '<circle r="40"/>'.repeat(50);
	const winding = "L100 100 0 99 ".repeat(2000);

	it.each([
		["lines", `<path d="M0 0${winding.repeat(30)}"/>`],
		["copied lines", `<path id="a" d="M0 0${winding}"/>${'<use href="#a"/>'.repeat(30)}`],
		["arcs", `<path d="M0 0${"A9 9 0 0 1 9 9".repeat(80_000)}"/>`],
		[
			"gradients that refer to each other",
			Array.from(
				{ length: 30 },
				(_, i) => `<linearGradient id="g${i}" href="#g${i + 1}"/><rect fill="url(#g${i})"/>`,
			).join(""),
		],
		["gradients by the thousand", "<linearGradient/>".repeat(6000)],
		["gradients of many colours", `<radialGradient id="g">${"<stop/>".repeat(2000)}</radialGradient>`],
		["texts", `<text>${"<tspan>a</tspan>".repeat(11_000)}</text>`],
		["a long text without parts", `<text>${"ab ".repeat(1000)}</text>`],
		["letters with places of their own", `<text x="${"1 ".repeat(40_000)}">a</text>`],
		[
			"texts along a line",
			`<path id="a" d="M0 0${winding}"/><text>${'<textPath href="#a">a</textPath>'.repeat(100)}</text>`,
		],
		[
			"texts along a curve",
			`<path id="a" d="M0 0${"Q9 9 7 99 ".repeat(2000)}"/><text>${'<textPath href="#a">a</textPath>'.repeat(20)}</text>`,
		],
		[
			"copies of texts along a line",
			`<path id="a" d="M0 0${winding}"/><text id="t"><textPath href="#a">a</textPath></text>${'<use href="#t"/>'.repeat(100)}`,
		],
	])("loses %s that would take seconds to draw, and nothing else", (_, content) => {
		const honest = `<g>${circles}<path stroke-dasharray="2 1" d="M0 0H100"/><text x="1 2">ab</text></g>`;
		const document = parse(`<svg viewBox="0 0 100 100">${honest}${content}</svg>`);
		expect(finishWork(limitDrawings(document)).isChanged).toBe(true);
		expect(finishWork(limitDrawings(document)).isChanged).toBe(false);
		expect(document.querySelector("g")?.outerHTML).toBe(
			parse(`<svg>${honest}</svg>`).querySelector("g")?.outerHTML,
		);
	});

	it("has its gradients behind its shapes, when there are many", () => {
		const gradients = '<linearGradient id="a"/><mask id="b"><clipPath id="c"/></mask>';
		const document = parse(svg(`<defs>${gradients}</defs><g id="d"/>${"<path/>".repeat(6000)}`));
		expect(putPaintSourcesLast(document)).toBe(true);
		expect(putPaintSourcesLast(document)).toBe(false);
		expect(document.querySelector("svg")?.lastElementChild?.innerHTML).toBe('<clipPath id="c"></clipPath>');
		expect(Array.from(document.querySelectorAll("[id]"), ({ id }) => id)).toEqual(["d", "a", "b", "c"]);
	});

	it("with many masks keeps the clips inside them", () => {
		const clip = '<clipPath id="c"><path/></clipPath><style>.c{clip-path:url(#c)}</style>';
		const masks = '<mask><path class="c"/><path clip-path="url(#c)"/></mask>'.repeat(20);
		const document = parse(svg(clip + masks));
		limitCopies(document);
		const values = Array.from(
			document.querySelectorAll<SVGElement>("mask path"),
			(path) => path.style.clipPath,
		);
		expect(new Set(values)).toEqual(new Set(['url("#c")']));
		expect(document.querySelectorAll("#c").length).toBe(1);
	});

	const letter = `M9 9${"C90 900 900 90 9 9".repeat(20)}`;
	const wind = `M9 9${"C1 9 9 1 9 9".repeat(20)}`;
	const filter =
		'<filter id="f"><feOffset/><feGaussianBlur/><feMerge><feMergeNode/><feMergeNode/></feMerge></filter>';

	it.each([
		["formulas", `${first}${'<use href="#u0"/>'.repeat(15_000)}`],
		["a page", `<symbol id="a"><path/></symbol>${'<use href="#a"/>'.repeat(15_000)}`],
		[
			"a diagram",
			`<path id="a" transform="scale(.01)" d="${letter}"/>${'<use href="#a" transform="scale(.1)"/>'.repeat(15_000)}`,
		],
		[
			"a map of winds",
			`<marker id="a"><path/></marker>${`<path marker-end="url(#a)" d="${wind}"/>`.repeat(1000)}`,
		],
		["a hatched map", `<pattern id="a"><path/></pattern>${'<path fill="url(#a)"/>'.repeat(300)}`],
		["a plot", `${'<g clip-path="url(#a)"/>'.repeat(10_000)}<clipPath id="a"><path/></clipPath>`],
		[
			"plots with the same names in each",
			`<clipPath id="a"><path/></clipPath>${'<g clip-path="url(#a)"/>'.repeat(90)}</svg><svg>`.repeat(99),
		],
		["a plan with shadows", filter + '<g filter="url(#f)"/>'.repeat(150)],
	])("keeps what exporters write for %s", (_, content) => {
		expect(finishWork(limitDrawings(parse(svg(content)))).isChanged).toBe(false);
	});

	it("in a file is written anew only when something was taken out", async () => {
		const styled = `<?xml-stylesheet href="a.css"?>${svg(`${icons}<style>@import "b.css";</style>`)}`;
		expect(limitDrawingMarkup(styled)).toBe(styled);
		expect(limitDrawingMarkup(styled.replace("a.css", "&#100;ata:,"))).not.toContain("<?xml");
		const hostile = svg(`${first}${copied.join("")}<use href="#u5"/>`);
		const limited = limitDrawingMarkup(hostile);
		expect(limited).toContain("<use/>");
		for (const url of [
			`data:image/svg+xml;base64,${btoa(hostile)}`,
			`data:image/svg+xml,${escape(hostile)}`,
		]) {
			expect(decodeURIComponent(limitDrawingUrl(url))).toBe(`data:image/svg+xml,${limited}`);
			for (const nested of [`<p style="fill: url('${url}')"/>`, `<style>p { fill: url(${url}) }</style>`]) {
				expect(limitDrawingMarkup(svg(nested))).toContain(encodeURIComponent(limited));
			}
		}
		const accented = `<?xml version="1.0" encoding="ISO-8859-1"?>${hostile.replace("</svg>", "\xe9</svg>")}`;
		const metadata = { url: "a.svg", mediaType: "image/svg+xml" };
		const bytes = Uint8Array.from(accented, (character) => character.charCodeAt(0));
		const provider = { fetch: async () => new Uint8ArrayResourceResponse(metadata, [bytes]) };
		const checking = new DrawingCheckingResourceProvider(provider as unknown as IResourceProvider);
		const checked = await (await checking.fetch("a.svg")).asText();
		expect(checked).toMatch(/<use\/>.*\xe9/);
		expect(checked).not.toContain("ISO");
		const inUtf16 = Array.from(hostile, (character) => `${escape(character)}%00`).join("");
		expect(limitDrawingUrl(`data:image/svg+xml,%FF%FE${inUtf16}`)).toBe("data:image/svg+xml,");
		const namespaces = Array.from({ length: 200 }, (_, index) => ` xmlns:a${index}="a"`).join("");
		const groups = "<g/>".repeat(20_000);
		expect(limitDrawingMarkup(svg(groups))).toBe(svg(groups));
		expect(limitDrawingMarkup(svg(`<g${namespaces}>${groups}</g>`))).toBe("");
		expect(limitDrawingMarkup(svg(groups.repeat(10)))).toBe("");
	});
});

it("a text full of tabs has blanks in their place, and listings keep theirs", () => {
	const listing = "\t\tcall(a, b);\n".repeat(12_000);
	const markup = `<pre>${listing}</pre><pre>${"\ta".repeat(30_000)}</pre>`;
	const document = parse(markup);
	limitTabs(document, markup);
	const texts = Array.from(document.querySelectorAll("pre"), ({ textContent }) => textContent);
	expect(texts).toEqual([listing, " a".repeat(30_000)]);
});

it("a picture that no browser has the memory for is left out, wherever it stands", async () => {
	const createHead = (side: number) => {
		// Browsers can have the memory for an animation when they have it for each of its frames.
		const frames = "\0\0\0\0fcTL    ".repeat(2);
		const bytes = Uint8Array.from(`\x89PNG\r\n\x1a\n\0\0\0\rIHDR${" ".repeat(17)}${frames}`, (character) =>
			character.charCodeAt(0),
		);
		const view = new DataView(bytes.buffer);
		view.setUint32(16, side);
		view.setUint32(20, side);
		return bytes;
	};
	const isKept = async (side: number) => {
		const head = createHead(side);
		const metadata = { url: "a.mp3", mediaType: "audio/mpeg" };
		const provider = { fetch: async () => new Uint8ArrayResourceResponse(metadata, [head]) };
		const checking = new PictureCheckingResourceProvider(provider as unknown as IResourceProvider);
		const response = await checking.fetch("a.mp3", { accept: ["image/*"] });
		const base64 = btoa(String.fromCharCode(...head)).replace(/.{9}/g, "$& ");
		const urls = [
			`data:image/png;base64,${base64}`,
			`data:image/x,${Array.from(head, (byte) => `%${byte.toString(16).padStart(2, "0")}`).join("")}`,
		];
		const drawings = urls.flatMap((url) => [
			svg(`<image href="${url}"/>`),
			svg(`<image href="${url.replace("data", "&#100;ata")}"/>`),
		]);
		return [
			await response.asUint8Array().then(
				() => true,
				() => false,
			),
			...urls.map((url) => limitDrawingUrl(url) === url),
			...drawings.map((drawing) => limitDrawingMarkup(drawing) === drawing),
		];
	};
	expect(new Set(await isKept(8000))).toEqual(new Set([true]));
	expect(new Set(await isKept(9000))).toEqual(new Set([false]));
});

it("an animation that the archive holds in a few bytes isn't looked through", async () => {
	const isKept = async (packedSize: number) => {
		const bytes = new Uint8Array(11_000_000);
		bytes.set(new TextEncoder().encode("GIF89a"));
		const metadata = { url: "a.gif", mediaType: "image/gif", packedSize };
		const provider = { fetch: async () => new Uint8ArrayResourceResponse(metadata, [bytes]) };
		const checking = new PictureCheckingResourceProvider(provider as unknown as IResourceProvider);
		const response = await checking.fetch("a.gif", { accept: ["image/*"] });
		return response.asUint8Array().then(
			() => true,
			() => false,
		);
	};
	expect([await isKept(9_000_000), await isKept(900_000)]).toEqual([true, false]);
});

it("a page shows a drawing as often as it can be drawn in a moment", async () => {
	const markup = [0, 1, 2, 3, 4]
		.map((index) => `<img alt="${index}" src="data:," data-lumestra-drawing-size="1500000">`)
		.join("");
	const findShown = (page: Document, attribute: string) =>
		Array.from(page.querySelectorAll(`img[${attribute}]`), (image) => image.getAttribute("alt"));
	const page = parse(markup);
	limitPicturesOnPage(page.body);
	expect(findShown(page, "src")).toEqual(["0", "1", "2"]);

	const posters = parse(
		[0, 1, 2, 3, 4]
			.map((index) => `<video poster="data:,${index}" data-lumestra-drawing-size="1500000"></video>`)
			.join(""),
	);
	limitPicturesOnPage(posters.body);
	expect(posters.querySelectorAll("[poster]").length).toBe(5);

	const scripted = parse(markup.replace(/src=/g, "data-lumestra-image-src="));
	const media = Array.from(scripted.images, (element) => {
		const src = "x".repeat(Number(element.getAttribute("data-lumestra-drawing-size")));
		return { element, imgSource: { isDataUrl: true, src, type: "image/svg+xml" } };
	});
	const processedDocument = { getMediaElements: () => media } as unknown as IProcessedDocument;
	await limitLoadedDrawings(processedDocument, true);
	expect(findShown(scripted, "data-lumestra-image-src").length).toBe(5);
	await limitLoadedDrawings(processedDocument, false);
	expect(findShown(scripted, "data-lumestra-image-src")).toEqual(["0", "1", "2"]);
});

it("costly drawings wait for their page, and leave room for others as large", async () => {
	const namespace = "http://www.w3.org/2000/svg";
	const head = `<!-- <svg width="9"> --><!DOCTYPE svg [<!ENTITY n "${namespace}">]><svg xmlns="&n;" id="${"x".repeat(5000)}" width="40">`;
	const files = [head, `<svg xmlns="${namespace}" viewBox="0 0 40 9">`, head].map(
		(start) => new Blob([`${start}<path/></svg>`], { type: "image/svg+xml" }),
	);
	const urls = files.map((file) => URL.createObjectURL(file));
	const forged = "https://web.test/a.png";
	document.body.innerHTML = `${urls.map((url) => `<img src="${url}" data-lumestra-drawing-size="9" data-lumestra-drawing-tags="40000">`).join("")}<img data-lumestra-drawing-size="9" data-lumestra-postponed-url="${forged}">`;
	const images = Array.from(document.images);
	const postponement = new DrawingPostponement();
	for (const [index, file] of files.entries()) {
		await postponement.postpone(images[index] as Element, 20_000, async () => file);
	}
	expect(images.map((image) => image.src.slice(0, 5))).toEqual(["blob:", "data:", "data:", ""]);
	expect(images[2]?.src.length).toBeLessThan(500);
	const standIns = images.slice(1, 3).map((image) => {
		const drawing = decodeURIComponent(image.src.replace(/^.*?,/, ""));
		const root = new DOMParser().parseFromString(drawing, "image/svg+xml").documentElement;
		return [root.namespaceURI, root.getAttribute("width"), root.getAttribute("viewBox"), root.innerHTML];
	});
	expect(standIns).toEqual([
		[namespace, null, "0 0 40 9", ""],
		[namespace, "40", null, ""],
	]);
	limitPicturesOnPage(document.body);
	expect(images.map((image) => image.src)).toEqual([urls[0], urls[1], "", ""]);
});

it("a page has the pictures that can be decoded in a moment, and a long document has them again further down", () => {
	const pictures = [20, 20, 10, 20].map(
		(millions) =>
			`<img style="display:block;height:2000px" src="data:," data-lumestra-cheap-pixels="${millions}000000">`,
	);
	document.body.innerHTML = pictures.join("");
	const findShown = () => Array.from(document.images, (image) => image.hasAttribute("src"));
	limitPicturesDownwards(document.body);
	expect(findShown()).toEqual([true, false, true, true]);
	document.body.innerHTML = `${pictures.join("")}<i data-lumestra-cheap-pixels="-99999999"></i>`;
	document.body.prepend(document.body.lastChild as Node);
	limitPicturesOnPage(document.body);
	expect(findShown()).toEqual([true, false, true, false]);
	document.body.innerHTML = "";
});

it.each([
	["dotted boxes", "border: 1px dotted; border-radius: 9px", "border-radius", "0px"],
	["filters", "filter: blur(1px)", "filter", "none"],
	["filters of what lies behind", "backdrop-filter: blur(1px)", "backdrop-filter", "none"],
	["masks", "height: 300px; mask: linear-gradient(red, red)", "mask", "none"],
])("a page has %s, but no endless ones", (_name, css, property, plainValue) => {
	const showPage = (boxes: number) => {
		document.body.innerHTML = "<iframe></iframe>";
		const page = window[0]?.document as Document;
		page.body.innerHTML = `<style>p { height: 1px; margin: 0 } p::before { content: ""; position: absolute; width: 900px; ${css} }</style>${"<p></p>".repeat(boxes)}`;
		markPainted(page, ["p"]);
		finishWork(limitPaintOnPage(page.documentElement));
		return window[0]
			?.getComputedStyle(page.querySelector("p") as Element, "::before")
			.getPropertyValue(property);
	};
	expect(showPage(50)).not.toBe(plainValue);
	expect(showPage(400)).toBe(plainValue);
	document.body.innerHTML = "";
});

it("cells reach no further than their table", async () => {
	const row = (cells: string) => `<tr>${cells}</tr>`;
	const spansIn = async (rows: string) => {
		const document = parse(`<table>${rows}</table>`);
		const processor = new TableSpanProcessor();
		const cells = Array.from(document.querySelectorAll("td"));
		for (const cell of cells) {
			processor.enterElement(cell, "td");
		}
		await processor.finish();
		return cells.map(({ colSpan, rowSpan }) => `${colSpan}x${rowSpan}`);
	};
	const honest = '<td rowspan="2" colspan="3"></td><td rowspan="0"></td><td></td>';
	expect(await spansIn(row(honest) + row("<td></td>"))).toEqual(["3x2", "1x0", "1x1", "1x1"]);
	expect(await spansIn(row('<td colspan="100" rowspan="9"></td>') + row(""))).toEqual(["100x2"]);
	expect(await spansIn(row('<td colspan="1000"></td>'.repeat(3)))).toEqual(["998x1", "1x1", "1x1"]);
	const covering = await spansIn(row('<td rowspan="999"></td>'.repeat(1000)) + row("").repeat(998));
	expect(covering.filter((spans) => spans === "1x999").length).toBe(20);

	const processor = new TableSpanProcessor();
	const groups = parse(`<table>${'<colgroup span="1000"></colgroup>'.repeat(30)}</table>`);
	for (const group of groups.querySelectorAll("colgroup")) {
		processor.enterElement(group, "colgroup");
	}
	expect(groups.querySelectorAll("[span]").length).toBe(20);
	const formula = parse(
		'<math><mtable><mtr><mtd rowspan="2" columnspan="3"></mtd><mtd rowspan="999a" columnspan="99"></mtd></mtr></mtable></math>',
	);
	for (const cell of formula.querySelectorAll("mtd")) {
		processor.enterElement(cell, "mtd");
	}
	expect(formula.querySelectorAll("[rowspan]").length).toBe(1);
});

it("a chapter longer than any book ends somewhere", () => {
	const honest = '<p id="a" class="b">a</p>'.repeat(250_000);
	expect(limitMarkup(honest)).toBe(honest);
	expect(limitMarkup(honest.repeat(2)).length).toBe(honest.length / 2);
	expect(limitMarkup(`<p ${"a=b ".repeat(1_000_000)}`).length).toBe(1_000_002);
	expect(limitMarkup("<p/>".repeat(500_000)).length).toBe(500_001);
	const lines = "a<br/>".repeat(150_000);
	expect(limitMarkup(lines, 300_000)).toBe(lines);
	expect(limitMarkup(lines, 3000).length).toBeLessThan(400_000);
	const withPicture = `<img src="data:image/jpeg;base64,${"A".repeat(12_000_000)}"/>`;
	expect(limitMarkup(withPicture, 9_000_000)).toBe(withPicture);
	expect(limitMarkup(withPicture, 12_000).length).toBe(5_000_000);
});

it("a long run is parted behind line breaks, where nobody sees it", () => {
	const { documentElement: root } = parse(`<p>${"<ruby>a<rt>b</rt></ruby>。<br>".repeat(3000)}</p>`);
	hideFarBlocks(root, new DomMutationRecorder());
	const ends = Array.from(
		root.querySelectorAll("p > :not(ruby, br)"),
		({ lastChild }) => lastChild?.nodeName,
	);
	expect(ends.length).toBeGreaterThan(5);
	expect(new Set(ends)).toEqual(new Set(["BR"]));
});

it("a long chapter that isn't cut into pages is laid out in steps", () => {
	const countHidden = (content: string) => {
		const { documentElement: root } = parse(content);
		hideFarBlocks(root, new DomMutationRecorder());
		const count = () => root.querySelectorAll("[data-lumestra-far]").length;
		const numberOfHidden = count();
		const rests = Array.from(showFarBlocks(root), count);
		expect(rests.length).toBeGreaterThan(1);
		expect(rests.pop()).toBe(0);
		return numberOfHidden;
	};
	expect(countHidden(`<div>${"<p>a</p>".repeat(30_000)}</div>`)).toBe(29_091);
	expect(countHidden(`<pre>${"a line.\n".repeat(40_000)}</pre>`)).toBeGreaterThan(5);
	expect(countHidden(`<p>${"אב a 12 ".repeat(30_000)}</p>`)).toBeGreaterThan(40);
	expect(countHidden(`<p>${"<b>a long line of verse</b>".repeat(15_000)}</p>`)).toBe(14_667);
	expect(countHidden(`<p>${"<b>a</b>".repeat(30_000)}</p>`)).toBe(9);
	expect(countHidden(`<p>${"<ruby>a<rt>b</rt></ruby>".repeat(8000)}</p>`)).toBeGreaterThan(15);
	expect(countHidden(`<p>${"<img> ".repeat(12_000)}</p>`)).toBeGreaterThan(15);
	expect(countHidden(`<p>a<i>${"a<br>".repeat(30_000)}</i></p>`)).toBe(17);
});

it("what lies far is hidden, however the book insists on its display", () => {
	const { body, head } = document;
	body.innerHTML = `<style>#a#a#a p.b { display: block !important }</style><div id="a"><p class="b" data-far>c</p></div>`;
	const style = createHidingStyle(document, "data-far");
	head.append(style);
	expect(getComputedStyle(body.querySelector("p") as Element).display).toBe("none");
	style.remove();
	body.innerHTML = "";
});

it("an endless table that isn't cut into pages is parted by some of its rows", () => {
	const countParting = (rows: number) => {
		const { documentElement: root } = parse(`<table>${"<tr><td>a".repeat(rows)}</table>`);
		hideFarBlocks(root, new DomMutationRecorder());
		finishWork(showFarBlocks(root));
		return root.querySelectorAll("tr[style*=block]").length;
	};
	expect(countParting(5000)).toBe(0);
	expect(countParting(20_000)).toBe(6);
});

it("thousands of empty elements in a row are cut short", () => {
	const countAfter = (content: string) => {
		const document = parse(content);
		dropEmptyRuns(document);
		return document.body.querySelectorAll("*").length;
	};
	expect(countAfter("<p></p>\n".repeat(11_000))).toBe(1100);
	expect(countAfter("<p></p>\n".repeat(3000))).toBe(1100);
	expect(countAfter("<p><i> </i></p>".repeat(11_000))).toBe(1100);
	expect(countAfter(`<p>${"<wbr><math></math>".repeat(1500)}</p>`)).toBe(1100);
	for (const useful of ["a<br>", "<a id=x></a>text", "<p>&nbsp;</p>", "<p><img></p>"]) {
		expect(countAfter(useful.repeat(11_000))).toBe(
			parse(useful.repeat(11_000)).body.querySelectorAll("*").length,
		);
	}
});

it("formulas too long to be parsed are emptied, and the text around them stays", () => {
	const write = (length: number) => `<m:math a="b">${"<m:mi>x</m:mi>".repeat(length)}</m:math>`;
	const others = `${write(900)}<math/><p>a</p>`.repeat(200);
	expect(limitFormulaMarkup(`${others}${write(9000)}${others}`)).toBe(`${others}${write(9000)}${others}`);
	expect(limitFormulaMarkup(`${others}${write(20_000)}${others}`)).toBe(`${others}${write(0)}${others}`);
});

it.each([
	[3000, "p", []],
	[3001, "p", ["p999", "p1999", "p2999"]],
	[3001, "h2", ["h21500", "p1999", "p2999"]],
] as const)(
	"floats of a chapter with %i blocks end in time, before a heading if there is one (%s)",
	(count, name, expected) => {
		const blocks = Array.from({ length: count }, (_, index) => `<p id="p${index}">a<br/><i>b</i></p>`);
		blocks[1500] = `<${name} id="${name}1500">a</${name}>`;
		const document = parse(blocks.join(""));
		endFloats(document);
		expect(Array.from(document.querySelectorAll("[style]"), ({ id }) => id)).toEqual(expected);
	},
);

it("letters of formulas keep their size where few have their own", () => {
	for (const [count, write, kept] of [
		[20, (size: string) => `mathsize="${size}"`, 20],
		[200, (size: string) => `mathsize="${size}"`, 0],
		[200, (size: string) => `style="font-size: ${size}"`, 0],
	] as const) {
		const letters = Array.from({ length: count }, (_, index) => `<mi ${write(`${index}px`)}>x</mi>`);
		const document = parse(`<math>${letters.join("")}</math>`);
		limitFormulas(document);
		expect(document.querySelectorAll("[mathsize], [style]").length).toBe(kept);
	}
});

it("formulas have long gaps and brackets, up to more than any chapter has", () => {
	const formula = '<math><mo minsize="2000px">{</mo><mspace width="1em" height="200em"/></math>';
	const document = parse(formula.repeat(200));
	limitFormulas(document);
	const count = (name: string) => document.querySelectorAll(`[${name}]`).length;
	expect([count("minsize"), count("height"), count("width")]).toEqual([58, 57, 200]);
});

it("rows of formulas end somewhere", () => {
	const document = parse(
		`<math>${"<msqrt></msqrt>".repeat(6000)}</math><math>${"<mi>x</mi>".repeat(900)}</math>`.repeat(2),
	);
	limitFormulas(document);
	const lengths = Array.from(document.querySelectorAll("math"), (row) => row.childElementCount);
	expect(lengths).toEqual([1000, 900, 1000, 900]);
	const table = parse(`<math>${`<mrow>${"<mi>x</mi>".repeat(900)}</mrow>`.repeat(20)}</math>`);
	limitFormulas(table);
	expect(table.querySelector("math")?.childElementCount).toBe(0);
});

it("fractions stand on a few others, and below as many as their author likes", () => {
	const nest = (start: string, end: string) => `${start.repeat(12)}<mn>1</mn>${end.repeat(12)}`;
	const upwards = nest("<mfrac><mrow>", "<mo>+</mo></mrow><mn>2</mn></mfrac>");
	const downwards = nest("<mfrac><mn>2</mn>", "</mfrac>");
	const both = nest("<mfrac><mfrac><mn>2</mn>", "</mfrac><mn>2</mn></mfrac>");
	const document = parse([upwards, downwards, both].map((formula) => `<math>${formula}</math>`).join(""));
	limitFractions(document);
	const formulas = Array.from(document.querySelectorAll("math"));
	expect(formulas.map((formula) => formula.querySelectorAll("mfrac").length)).toEqual([8, 12, 15]);
	expect(document.querySelectorAll("mn").length).toBe(51);
});

it("elements keep the first of their attributes, and their place", () => {
	const names = Array.from({ length: 1000 }, (_, index) => `a${index}="1"`).join(" ");
	for (const isHtml of [true, false]) {
		const text = `<html xmlns="http://www.w3.org/1999/xhtml" ${names}><body><p ${names}>a<b/></p></body></html>`;
		const document = parse(text, isHtml ? "text/html" : "application/xhtml+xml");
		limitAttributes(document, text, isHtml);
		const counts = Array.from(
			document.querySelectorAll("html, body > p"),
			({ attributes }) => attributes.length,
		);
		expect(counts).toEqual([200, 200]);
		expect(document.querySelector("p")?.childNodes.length).toBe(2);
	}
});

it("a fixed page ends somewhere, but not its drawings", () => {
	const drawing = `<svg>${"<path/>".repeat(30_000)}</svg>`;
	const document = parse(`${drawing}<p>${"<b>a</b>".repeat(25_000)}</p><p>b</p>`);
	limitFixedPage(document);
	expect(document.querySelectorAll("path").length).toBe(30_000);
	expect(document.body.textContent).toMatch(/^a{9900,10000}$/);
	expect(document.querySelector("style")?.textContent).toContain("attr(");

	const long = parse(`<p>${"a".repeat(90_000)}</p><style>b{}</style><p>${"b".repeat(90_000)}</p>`);
	limitFixedPage(long);
	expect(long.body.textContent).toMatch(/^a{90000}b{}b{10000}$/);

	const deep = parse(`${"<span>".repeat(100)}${"<b>a</b>".repeat(3000)}`);
	limitFixedPage(deep);
	expect(deep.querySelectorAll("b").length).toBeLessThan(1000);
});

it.each([
	["short texts keep all", 40, "</p><p>", 1000],
	["long ones keep few", 1000, "", 100],
	["so do those that grow together", 100, "<script></script>", 100],
])("marks that turn the direction of a text: %s", (_, times, separator, kept) => {
	const sentence = `${"\u05d0".repeat(98)}.&#x200F;`;
	const markup = `<p>${Array(1000 / times)
		.fill(sentence.repeat(times))
		.join(separator)}</p>`;
	const document = parse(markup);
	limitDirectionMarks(document, markup);
	expect(document.body.textContent?.match(/\u200f/g)).toHaveLength(kept);
});

it("a letter has no endless row of marks", () => {
	for (const mark of ["\u0301", "&#x301;"]) {
		const markup = `<p>e\u0301 ${"\u0e34".repeat(30)} a${mark.repeat(1100)}b</p>`;
		const document = parse(markup);
		dropEndlessMarks(document, markup);
		expect(document.body.textContent).toBe(`e\u0301 ${"\u0e34".repeat(30)} a${"\u0301".repeat(40)}b`);
	}
});

it("a ruby of hundreds of readings becomes plain text, with all rubies in it", () => {
	const short = "<ruby>a<rt>b</rt></ruby>";
	const document = parse(`<p>${short.repeat(600)}<ruby>${short.repeat(300)}<rt>c</rt></ruby>${short}</p>`);
	limitRubies(document);
	expect(document.querySelectorAll("p > ruby").length).toBe(601);
	expect(document.querySelector("p > span")?.innerHTML).toBe(
		`${"<span>a<rt>b</rt></span>".repeat(300)}<rt>c</rt>`,
	);
	const nested = parse(`<ruby>${short}<rt>c</rt></ruby><p>${"<ruby>a".repeat(12)}</p>`);
	limitRubies(nested);
	expect(nested.querySelectorAll("ruby").length).toBe(2);
});

it("phrases around hundreds of blocks are blocks themselves", () => {
	const blocks = (count: number) => `a<i>${"<p>b</p>".repeat(count)}</i>`;
	const document = parse(`<b style="color: red">${blocks(200)}${blocks(200)}</b><b>${blocks(300)}</b>`);
	openLongPhrases(document);
	const opened = document.querySelectorAll<HTMLElement>("[style*=block]");
	expect(Array.from(opened, ({ localName, style }) => [localName, style.color, style.display])).toEqual([
		["b", "red", "block"],
	]);
});

it("lists go no deeper than any book's, and have a thousand numbers that don't follow from others", () => {
	const honest = `${"<ol><li value='3'>a".repeat(20)}${"</li></ol>".repeat(20)}`;
	const countdowns = [99, 6000].map((length) => `<ol reversed>${"<li>c".repeat(length)}</ol>`).join("");
	const document = parse(
		`${honest}<ol>${"<li value='7'/>".repeat(2000)}</ol>${countdowns}${"<ul><li>b".repeat(30)}`,
	);
	limitLists(document);
	expect(document.querySelectorAll("ol[reversed]").length).toBe(1);
	expect(document.querySelectorAll("ol li[value]").length).toBe(1000);
	expect(document.querySelectorAll("ol > li > ol").length).toBe(19);
	expect(document.querySelectorAll("ul > li").length).toBe(20);
	expect(document.querySelector("ul > li > div > div")?.textContent).toBe("b".repeat(10));
});

it("a chapter with too many players, frames or sources has none", () => {
	const honest = `${'<audio src="a.mp3"></audio>'.repeat(400)}<iframe></iframe>`;
	expect(limitCostlyTags(honest)).toBe(honest);
	expect(limitCostlyTags("<h:video a=''>x</h:video><IFRAME/>".repeat(60))).toBe(
		"<h:video a=''>x</h:video><span/>".repeat(60),
	);
	expect(limitCostlyTags("<h:video a=''>x</h:video>".repeat(600))).toBe(
		"<h:span a=''>x</h:span>".repeat(600),
	);
	expect(limitCostlyTags(`<picture>${"<source/>".repeat(6000)}<img/></picture>`)).not.toContain("source");
});

it("elements have no styles that a browser would read for seconds, and keep all others", () => {
	const copied = `<p style="color:red;${"--tw-a: ;".repeat(50)}">a</p>`.repeat(400);
	expect(limitStyleAttributes(copied)).toBe(copied);
	const honest = "<p style='font:1em &quot;A&quot;'>a</p>".repeat(9000);
	const hostile = '<p style="all:unset"/><p style=a&#108;l:unset />'.repeat(9000);
	expect(limitStyleAttributes(honest + hostile + honest).split('style=""').length).toBeGreaterThan(15_000);
	expect(limitStyleAttributes(hostile + honest).endsWith(honest)).toBe(true);
});

it("a chapter has groups of fields and the like, but no endless ones", () => {
	const text = "<i>a</i>".repeat(3000);
	const questions = `<fieldset><legend/>${"<label><input/></label>".repeat(20)}</fieldset>`.repeat(99);
	const honest = `<title/>${text}${questions}<textarea/>${text}`;
	expect(limitCostlyTags(honest)).toBe(honest);
	for (const [markup, isHtml] of [
		[`<option>${text}</option>`],
		[`<fieldset><!--</fieldset>--><i title="</fieldset>"></i>${text}</fieldset>`],
		[`<title/>${text}`, true],
		[`<textarea>${"\n&#10;".repeat(60_000)}</textarea>`],
	] as const) {
		expect(limitCostlyTags(markup, isHtml)).toMatch(/^<span/);
	}
});

it("drawings in the text have their shapes, up to more than any chapter has", () => {
	const draw = (count: number) => `<s:svg>${'<s:g a="b"><path/></s:g>'.repeat(count)}</s:svg><p>a</p>`;
	expect(limitShapesInText(draw(35_000))).toBe(draw(35_000));
	expect(limitShapesInText(draw(40_000))).toBe(draw(0));
});

it("large elements get the direction of their first letter, and small ones find it themselves", () => {
	const numbers = "<b>1</b>".repeat(4000);
	const markup = `<div class="a" DIR="a&#117;to">${numbers}<i>\u05d0b</i></div><p title="a dir=auto" dir=auto>a dir=auto</p><bdi>a</bdi>`;
	const script = `<script>write('<i dir="auto">')</script>`;
	const document = parse(
		parkDirections(`${markup}<bdi dir="rtl">a</bdi><bdi dir=auto>${numbers}</bdi>${script}`),
	);
	restoreDirections(document);
	const directions = Array.from(document.querySelectorAll("[dir]"), (element) => element.getAttribute("dir"));
	expect(directions).toEqual(["rtl", "auto", "auto", "rtl", "ltr"]);
	expect(document.querySelector("p")?.outerHTML).toBe('<p title="a dir=auto" dir="auto">a dir=auto</p>');
	expect(document.querySelector("script")?.outerHTML).toBe(script);
});

it.each(["html", "xhtml"] as const)(
	"fields in %s hold no text that a pattern could take years for",
	(type) => {
		const script = "<script>/*<![CDATA[*/'<input>'/*]]>*/</script>";
		const fields = `<input pattern="(a*)*b" value="${"a".repeat(40)}"/><h:input pattern="[0-9]*"></h:input>`;
		const names = 'xmlns="http://www.w3.org/1999/xhtml" xmlns:h="http://www.w3.org/1999/xhtml"';
		// The root must stay one, whatever the book calls it.
		const template = type === "html" ? "<input type='text'>" : "";
		const text = `<p title="${template}">text</p>`;
		const markup = `<html ${names} data-lumestra-field=""><body>${fields}${text}${script}</body></html>`;
		const document = new XhtmlParser(markup, "", type === "html").getDocument() as Document;
		restoreFields(document, markup, type === "html");
		const restored = Array.from(document.querySelectorAll("input"), ({ value, pattern }) => [value, pattern]);
		expect(restored).toEqual([
			["a".repeat(40), ""],
			["", "[0-9]*"],
		]);
		expect(document.querySelector("script")?.textContent).toContain("<input>");
		const paragraph = document.querySelector("p");
		expect([paragraph?.title, paragraph?.textContent]).toEqual([template, "text"]);
	},
);

it("selectors have as much to search as there are elements around and before others", () => {
	const counter = new ElementPairCounter();
	const visit = (element: Element) => {
		counter.enterElement(element);
		Array.from(element.children).forEach(visit);
		counter.leaveElement();
	};
	visit(parse(`<p class="${"a ".repeat(20)}"><i></i></p>`.repeat(100)).body);
	expect(counter.getPairs()).toEqual({
		siblings: 5050,
		ancestors: expect.closeTo(30),
		depth: 1,
		elements: 1701,
	});
});
