/*
 * Measures elements of several books in a mobile browser page, first plainly and then with
 * enlarged text, to see which of them grow. Each book goes through `measure`, which writes it to
 * the path that the host page fetches, opens it and reads the boxes in the visible frame. The
 * plain sizes have to be taken first, since the init script that enlarges text stays with the page
 * once it is added.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { createEpub } from "../../dev/sampleBook/build.mjs";
import { writeContainer, writePackage } from "../containers/epub/createBook.ts";
import { type HostPage, openHostPage } from "../support/hostPage.ts";
import { createTextPdf } from "./createTextPdf.ts";

const folder = mkdtempSync(join(tmpdir(), "zoom-"));
const book = join(folder, "book");
let host: HostPage;

beforeAll(async () => {
	host = await openHostPage(book, "?empty", { isMobile: true });
}, 60_000);
afterAll(async () => {
	await host?.close();
	rmSync(folder, { force: true, recursive: true });
});

function writeBook(body: string, head = "", layout = "reflowable"): Buffer {
	const files = {
		"META-INF/container.xml": writeContainer("OEBPS/content.opf"),
		"OEBPS/content.opf": writePackage({
			metadata: `<meta property="rendition:layout">${layout}</meta>`,
			manifest: '<item id="c" href="c.xhtml" media-type="application/xhtml+xml"/>',
			spine: '<itemref idref="c"/>',
		}),
		"OEBPS/c.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>T</title>${head}</head><body>${body}</body></html>`,
	};
	return createEpub(Object.entries(files).map(([name, text]) => ({ name, bytes: Buffer.from(text) })));
}

/**
 * One paragraph is set in pixels, the other in lengths that follow the letters, so growth would
 * show in its place as well as in its size. With a root size of 16 pixels its letters are 24
 * pixels high, and it stands 48 from the left and 64 from the top.
 */
const fixedPage = (body: string) =>
	writeBook(
		`<p style="font: 20px/24px serif">In pixels</p><p class="ems">In letters</p>${body}`,
		`<meta name="viewport" content="width=390, height=700"/><style>
			p { position: absolute; margin: 0 } .ems { left: 2em; top: 4rem; font-size: 1.5em; text-indent: 1em }
			text { font-size: 20px }</style>`,
		"pre-paginated",
	);
/**
 * Twelve pairs put 24 signs side by side in the numerator, so it is the width of the formula that
 * enlarged letters put to the test.
 */
const sum = "<mi>x</mi><mo>+</mo>".repeat(12);
const formula = `<math xmlns="http://www.w3.org/1998/Math/MathML"><mfrac><mrow>${sum}</mrow><mn>2</mn></mfrac></math>`;

/** Left and right edge, top and height of each element that is found on the page. */
async function measure(bytes: Buffer, selector: string): Promise<number[][]> {
	writeFileSync(book, bytes);
	await host.page.goto(`${host.origin}?empty`);
	await host.page.waitForFunction(() => window.devHost !== undefined);
	await host.page.evaluate(async () => window.bookHost.open(await (await fetch("book")).blob()));
	const find = () =>
		host.page.evaluate((wanted) => {
			const device = document.getElementById("device") as HTMLIFrameElement;
			const frames = [...(device.contentDocument?.querySelectorAll("iframe") ?? [])];
			// The reader may hold further frames that are hidden. The option makes `visibility:
			// hidden` count as hidden too, not just frames without a box.
			const shown = frames.find((frame) => frame.checkVisibility({ visibilityProperty: true }));
			// Without a visible frame this gives an empty list instead of an error, so the polling
			// below goes on until the page is there.
			return [...(shown?.contentDocument?.querySelectorAll(wanted) ?? [])].map((element) => {
				const { left, right, top, height } = element.getBoundingClientRect();
				// Whole pixels, so that fractions do not upset the exact comparison of two runs.
				return [left, right, top, height].map(Math.round);
			});
		}, selector);
	await expect.poll(async () => (await find()).length).toBeGreaterThan(0);
	return find();
}

/**
 * Chromium has no `textZoom` on other systems. As on a phone, this property enlarges what the styles say, and computed sizes hold
 * it. It is written into each document, since frames forget what a script has told them before they load.
 */
function enlargeText(): void {
	const style = "<style>* { text-size-adjust: 150% !important }</style></head>";
	// Parts that are not strings, such as bytes, pass through unchanged, and so does markup
	// without a closing head tag.
	const enlarge = <Part>(part: Part) => (typeof part === "string" ? part.replace("</head>", style) : part);
	// A document can reach a frame as a blob or as `srcdoc`, so both ways are covered. The test
	// for `html` also matches the type of XHTML, while blobs of other types keep their parts.
	window.Blob = class extends Blob {
		constructor(parts: BlobPart[] = [], options: BlobPropertyBag = {}) {
			super(options.type?.includes("html") ? parts.map(enlarge) : parts, options);
		}
	};
	const { prototype } = HTMLIFrameElement;
	// The browser's own setter is fetched before the property is replaced, and is later called on
	// the frame that is being set.
	const setMarkup = Object.getOwnPropertyDescriptor(prototype, "srcdoc")?.set;
	Object.defineProperty(prototype, "srcdoc", {
		set(markup: string) {
			setMarkup?.call(this, enlarge(markup));
		},
	});
	// An init script runs before the markup is parsed, so the root element is styled once it is
	// complete.
	addEventListener("DOMContentLoaded", () => {
		document.documentElement.style.setProperty("text-size-adjust", "150%");
	});
}

it("only flowing text grows with the text size of the phone", async () => {
	const pages: [string, Buffer, string][] = [
		["a fixed page", fixedPage(""), "p"],
		[
			"a drawing on a fixed page",
			fixedPage('<svg xmlns="http://www.w3.org/2000/svg"><text y="90">Drawn</text></svg>'),
			"text",
		],
		["the text over a PDF", createTextPdf(["The lamp was lit"]), "span"],
	];
	const chapter = writeBook(`<p>Text</p>${formula}`);
	const plain = [];
	for (const [, bytes, selector] of pages) {
		plain.push(await measure(bytes, selector));
	}
	const [plainText] = await measure(chapter, "p");

	// Playwright sends the function to the page as source text, which is why it uses no names from
	// this module.
	await host.page.addInitScript(enlargeText);
	const [text] = await measure(chapter, "p");
	// The style asks for 1.5 times the size, and 1.4 leaves room for rounding: a line of 20 pixels
	// becomes 30 and has to exceed 28.
	expect(text?.[3], "flowing text").toBeGreaterThan((plainText?.[3] ?? 0) * 1.4);
	const [[, right = 0] = []] = await measure(chapter, "math");
	// The paragraph's right edge marks the end of the column, with one pixel allowed for rounding.
	expect(right, "a wide formula").toBeLessThanOrEqual((text?.[1] ?? 0) + 1);
	for (const [index, [name, bytes, selector]] of pages.entries()) {
		expect(await measure(bytes, selector), name).toEqual(plain[index]);
	}
});
