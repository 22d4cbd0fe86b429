/*
 * Checks the limits that keep oversized chapters, drawings and pictures from overwhelming a
 * browser. Most tests build markup just under and just over a limit, parse it into a detached
 * document, run one function on it and count what is left. Long chapters go through two stages:
 * hideFarBlocks marks what lies far away, and showFarBlocks brings it back step by step. Providers
 * are tested with a small object that has nothing but a fetch method. Two tests use the live
 * document, as they need computed styles or images.
 */
import { beforeAll, expect, it, vi } from "vitest";
import type { IResourceProvider } from "../../../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../../../src/core/io/resourceResponses.ts";
import { Logger } from "../../../../../src/core/logging/Logger.ts";
import { finishWork } from "../../../../../src/engine/support/BackgroundWork.ts";
import { DomMutationRecorder } from "../../../../../src/epub/documents/dom/DomMutationRecorder.ts";
import {
	createHidingStyle,
	hideFarBlocks,
	showFarBlocks,
} from "../../../../../src/epub/documents/longChapters/farBlocks.ts";
import {
	DrawingPostponement,
	showPostponedDrawings,
} from "../../../../../src/epub/documents/longChapters/postponedDrawings.ts";
import { limitCopies } from "../../../../../src/epub/documents/preparation/limits/limitCopies.ts";
import { limitMarkup, limitSpans } from "../../../../../src/epub/documents/preparation/limits/limitMarkup.ts";
import { DrawingCheckingResourceProvider } from "../../../../../src/epub/documents/resources/DrawingCheckingResourceProvider.ts";
import { PictureCheckingResourceProvider } from "../../../../../src/epub/documents/resources/PictureCheckingResourceProvider.ts";

beforeAll(() => {
	vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
});

const parse = (markup: string, type: DOMParserSupportedType = "text/html") =>
	new DOMParser().parseFromString(markup, type);

it.each([
	["formulas", '<symbol id="u0"><path/></symbol>', 0],
	["copies of copies", '<path id="u0"/>', 51],
	["copies of itself", '<g id="u0"><use href="#u0"/></g>', 0],
])("a drawing has %s, but none that multiply without end", (_, content, lost) => {
	/** Each level holds the one before it ten times. */
	const levels = [1, 2, 3, 4, 5].map(
		(level) => `<g id="u${level}">${`<use xlink:href="#u${level - 1}"/>`.repeat(10)}</g>`,
	);
	// The five levels hold 50 use elements and the one added here makes 51. Together they would
	// draw 10 * 10 * 10 * 10 * 10 = 100,000 copies, so all 51 are cut off. The 9000 direct copies
	// in the other rows stay.
	const copies = lost > 0 ? `${levels.join("")}<use href="#u5"/>` : '<use href="#u0"/>'.repeat(9000);
	const names = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"';
	for (const type of ["text/html", "image/svg+xml"] as const) {
		const document = parse(`<svg ${names}><svg>${content}${copies}</svg></svg>`, type);
		limitCopies(document);
		// The selector finds href in any namespace, so it counts both spellings. A copy that was
		// cut off points to a bare "#".
		expect(document.querySelectorAll("[*|href='#']").length).toBe(lost);
	}
});

it("a drawing in an old encoding is written as UTF-8, and others stay as they are", async () => {
	const fetchDrawing = async (markup: string) => {
		const metadata = { url: "a.svg", mediaType: "image/svg+xml" };
		// Writes one byte per character, so \xe9 becomes the single byte that it is in ISO-8859-1.
		// Read as UTF-8, that byte would be broken.
		const bytes = Uint8Array.from(markup, (character) => character.charCodeAt(0));
		const provider = { fetch: async () => new Uint8ArrayResourceResponse(metadata, [bytes]) };
		const checking = new DrawingCheckingResourceProvider(provider as unknown as IResourceProvider);
		return (await checking.fetch("a.svg")).asText();
	};
	const plain = '<?xml version="1.0"?><!-- a --><svg/>';
	// The XML declaration stays when there is nothing to convert. In the converted drawing below
	// it is gone, since it would name the wrong encoding.
	expect(await fetchDrawing(plain)).toBe(plain);
	expect(await fetchDrawing('<?xml version="1.0" encoding="ISO-8859-1"?><svg>\xe9</svg>')).toBe(
		"<svg>\xe9</svg>",
	);
});

it("a picture that no browser has the memory for is left out, whatever the book calls it", async () => {
	const isKept = async (side: number) => {
		// The start of a PNG: 8 bytes of signature, 4 of length and 4 of chunk name, so width and
		// height follow at 16 and 20. DataView writes big-endian by default, as PNG wants it. The
		// spaces only fill up the chunk.
		const bytes = Uint8Array.from(`\x89PNG\r\n\x1a\n\0\0\0\rIHDR${" ".repeat(17)}`, (character) =>
			character.charCodeAt(0),
		);
		const view = new DataView(bytes.buffer);
		view.setUint32(16, side);
		view.setUint32(20, side);
		const metadata = { url: "a.mp3", mediaType: "audio/mpeg" };
		const provider = { fetch: async () => new Uint8ArrayResourceResponse(metadata, [bytes]) };
		const checking = new PictureCheckingResourceProvider(provider as unknown as IResourceProvider);
		const response = await checking.fetch("a.mp3", { accept: ["image/*"] });
		// The fetch itself succeeds for both sizes, and the refusal comes when the bytes are read.
		// 8000 * 8000 is 64 million pixels and passes, 81 million do not.
		return response.asUint8Array().then(
			() => true,
			() => false,
		);
	};
	expect([await isKept(8000), await isKept(9000)]).toEqual([true, false]);
});

it("costly drawings wait for their page", async () => {
	const namespace = "http://www.w3.org/2000/svg";
	// Makes the root hard to find: a comment holds another svg tag with a width of 9, the
	// namespace is an entity, and the id makes the tag 5000 characters long.
	const head = `<!-- <svg width="9"> --><!DOCTYPE svg [<!ENTITY n "${namespace}">]><svg xmlns="&n;" id="${"x".repeat(5000)}" width="40">`;
	const files = [head, `<svg xmlns="${namespace}" viewBox="0 0 40 9">`, head].map(
		(start) => new Blob([`${start}<path/></svg>`], { type: "image/svg+xml" }),
	);
	const urls = files.map((file) => URL.createObjectURL(file));
	// A book could carry the attribute for postponed drawings itself. The fourth image does, and
	// it must not get a src from it, not even when the others are shown.
	const forged = "https://web.test/a.png";
	document.body.innerHTML = `${urls.map((url) => `<img src="${url}">`).join("")}<img data-lumestra-postponed-url="${forged}">`;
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
	showPostponedDrawings(document.body);
	expect(images.map((image) => image.src)).toEqual([...urls, ""]);
});

it("a chapter longer than any book ends somewhere", () => {
	// 25 characters * 250,000 make 6,250,000, which pass unchanged. Twice as much isn't cut back
	// to that length but to 3,125,000.
	const honest = '<p id="a" class="b">a</p>'.repeat(250_000);
	expect(limitMarkup(honest)).toBe(honest);
	expect(limitMarkup(honest.repeat(2)).length).toBe(honest.length / 2);
	// 12,000,000 characters of base64 stand for 9,000,000 bytes, the number passed next. With
	// 12,000 instead, the same markup is cut at 5,000,000 characters.
	const withPicture = `<img src="data:image/jpeg;base64,${"A".repeat(12_000_000)}"/>`;
	expect(limitMarkup(withPicture, 9_000_000)).toBe(withPicture);
	expect(limitMarkup(withPicture, 12_000).length).toBe(5_000_000);
	const countSpans = (cells: number) => {
		const document = parse(`<table><tr>${'<td colspan="1000">a'.repeat(cells)}</table>`);
		limitSpans(document);
		return document.querySelectorAll("[colspan]").length;
	};
	// 500 cells of 1000 columns are 500,000 and stay. One cell more, and every colspan in the
	// document goes, not just the last.
	expect([countSpans(500), countSpans(501)]).toEqual([500, 0]);
});

it("a long run is parted behind line breaks, where nobody sees it", () => {
	const { documentElement: root } = parse(`<p>${"<ruby>a<rt>b</rt></ruby>。<br>".repeat(3000)}</p>`);
	hideFarBlocks(root, new DomMutationRecorder());
	// What is neither ruby nor br in the paragraph are the parts that were put around the run.
	// Each has to end with a line break, or a reader would see the seam.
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
		// Array.from calls count after each step, so rests holds how many blocks were still hidden
		// then. There must be several steps, and the last one must leave none.
		const rests = Array.from(showFarBlocks(root), count);
		expect(rests.length).toBeGreaterThan(1);
		expect(rests.pop()).toBe(0);
		return numberOfHidden;
	};
	// 30,000 - 29,091 = 909 paragraphs stay visible from the start.
	expect(countHidden(`<div>${"<p>a</p>".repeat(30_000)}</div>`)).toBe(29_091);
	expect(countHidden(`<pre>${"a line.\n".repeat(40_000)}</pre>`)).toBeGreaterThan(5);
	expect(countHidden(`<p>${"אב a 12 ".repeat(30_000)}</p>`)).toBeGreaterThan(40);
	expect(countHidden(`<p>${"<b>a long line of verse</b>".repeat(15_000)}</p>`)).toBe(14_667);
	// The verses above are hidden nearly one by one. These 30,000 short elements give 9 marks, so
	// many of them share one.
	expect(countHidden(`<p>${"<b>a</b>".repeat(30_000)}</p>`)).toBe(9);
	expect(countHidden(`<p>${"<ruby>a<rt>b</rt></ruby>".repeat(8000)}</p>`)).toBeGreaterThan(15);
	expect(countHidden(`<p>${"<img> ".repeat(12_000)}</p>`)).toBeGreaterThan(15);
	expect(countHidden(`<p>a<i>${"a<br>".repeat(30_000)}</i></p>`)).toBe(17);
});

it("what lies far is hidden, however the book insists on its display", () => {
	const { body, head } = document;
	// Three ids and !important make a strong rule. The style also stands in the body, after the
	// hiding style in the head, so it would win a tie.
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
		// Runs the steps to their end, so that the rows are counted when nothing is hidden any
		// more.
		finishWork(showFarBlocks(root));
		return root.querySelectorAll("tr[style*=block]").length;
	};
	expect(countParting(5000)).toBe(0);
	// A table of 5000 rows stays as it is. Of 20,000 rows, 6 get a block display in their style
	// and part the table.
	expect(countParting(20_000)).toBe(6);
});
