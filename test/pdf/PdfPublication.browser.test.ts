/*
 * Opens PDF files that are made in memory and checks what the publication tells, draws and reads.
 * Some tests pass an intercept function that sees the chunks as they are read, to fail, shorten or
 * count them. Others draw a page on a canvas and look at its pixels. A test keeps its open file in
 * one shared variable, through which it is destroyed afterwards, so only one may be open at a
 * time.
 */
import { afterEach, describe, expect, it } from "vitest";
import { fetchDestinationPageIndex } from "../../src/pdf/location/PdfPagePosition.ts";
import type { PdfPublication } from "../../src/pdf/PdfPublication.ts";
import { createPdf } from "../support/createPdf.ts";
import { openPdf } from "../support/openPdf.ts";

let publication: PdfPublication | null = null;

afterEach(() => {
	publication?.destroy();
	publication = null;
});

const text = { text: "Lamp", x: 100, y: 700 };
/**
 * The page direction comes from the viewer preferences, where R2L turns into RTL.
 */
const file = createPdf({
	pages: [{ texts: [text] }, {}],
	title: "The Lamp",
	catalog: "/Lang (en-GB) /ViewerPreferences << /Direction /R2L >>",
});

/** At one pixel for each point. */
async function drawPage(source: PdfPublication, number: number): Promise<CanvasRenderingContext2D> {
	const canvas = Object.assign(document.createElement("canvas"), { width: 600, height: 800 });
	const canvasContext = canvas.getContext("2d") as CanvasRenderingContext2D;
	const page = await source._getPdfDocumentProxy().getPage(number);
	const viewport = page.getViewport({ scale: 1 });
	// The pixels are complete only once this promise is fulfilled.
	await page.render({ canvas: null, canvasContext, viewport, transform: [1, 0, 0, 1, 0, 0] }).promise;
	return canvasContext;
}

describe("A PDF file", () => {
	it("tells about itself what hosts know of other publications", async () => {
		publication = await openPdf(file);
		expect(publication.toJSON()).toMatchObject({
			defaultLayout: "PRE_PAGINATED",
			metadata: { title: "The Lamp", author: null, languages: [{ content: { value: "en-GB" } }] },
			pageProgressionDirection: "RTL",
			spine: [{ pageNumber: 1 }, { pageNumber: 2 }],
			type: "PDF",
		});
	});

	// Bytes that an intercept function returns take the place of the chunk. The last row leaves
	// out the final byte.
	it.each([
		["that is none", new Uint8Array(2000), {}, { errorType: "InvalidPDFException" }],
		["of no bytes", new Uint8Array(0), {}, { errorType: "InvalidPDFException" }],
		[
			"with a chunk that fails",
			file,
			{
				intercept: () => {
					throw new Error("Connection lost");
				},
			},
			{ message: "Connection lost" },
		],
		[
			"with a chunk that is cut off",
			file,
			{ intercept: (start: number, end: number) => file.slice(start, end - 1) },
			{ errorType: "DATA_SOURCE_ERROR" },
		],
	])("%s is refused with its reason", async (_, bytes, source, reason) => {
		await expect(openPdf(bytes, null, source)).rejects.toMatchObject(reason);
	});

	it("shows each page's own text on a picture that pages share", async () => {
		const heights = [700, 400];
		const pages = heights.map((y) => ({ texts: [{ ...text, y }] }));
		publication = await openPdf(createPdf({ pages, hasSharedPicture: true }));
		const contexts: CanvasRenderingContext2D[] = [];
		for (const number of [1, 2]) {
			contexts.push(await drawPage(publication, number));
		}
		// Reading pixels before the second page is drawn would hide the fault.
		const isDark = (context: CanvasRenderingContext2D, y: number) =>
			context.getImageData(100, 780 - y, 50, 20).data.some((value) => value < 100);
		// PDF heights count from the bottom and canvas rows from the top of 800, so text at 700 is
		// looked for in the 20 rows from 80 on. Each page must be dark at its own height only.
		const found = contexts.map((context) => heights.filter((y) => isDark(context, y)));
		expect(found).toEqual([[700], [400]]);
	});

	// Maps x to 1 - x, so that a mask value of 0 lets everything through and 1 nothing.
	const inverse = "/TR << /FunctionType 2 /Domain [0 1] /N 1 /C0 [1] /C1 [0] >>";
	// The numbers are the shades at three points of the page, from 0 for black to 255 for white.
	// The white ground changes only the third, from 255 to 0, since the mask paints nothing there
	// and its ground decides.
	it.each([
		["light", "/S /Luminosity", [128, 0, 255]],
		["light on a white ground", "/S /Luminosity /BC [1]", [128, 0, 0]],
		["darkness", `/S /Luminosity ${inverse}`, [128, 255, 0]],
		["opacity", "/S /Alpha", [0, 0, 255]],
		["what is left free", `/S /Alpha ${inverse}`, [255, 255, 0]],
	])("draws through the %s of a mask", async (_, mask, expected) => {
		publication = await openPdf(createPdf({ pages: [{}], mask }));
		const context = await drawPage(publication, 1);
		const shades = [50, 150, 250].map((x) => context.getImageData(x, 700, 1, 1).data[0] ?? 0);
		// Each browser rounds in its own way.
		expect(shades.map((shade, index) => Math.abs(shade - (expected[index] ?? 0)) < 3)).toEqual([
			true,
			true,
			true,
		]);
	});

	it("goes on when a chunk fails while it is read", async () => {
		// Large enough that opening it leaves the first page's text aside.
		const filler = Array.from({ length: 3000 }, () => ({ text: "x".repeat(100), x: 0, y: 0 }));
		const large = createPdf({ pages: [{ texts: [text] }, { texts: filler }, {}] });
		let failures = 0;
		let isOpen = false;
		publication = await openPdf(large, null, {
			intercept: () => {
				// Fails once, and only after opening, so that the error hits a later read and a
				// second try can succeed.
				if (isOpen && failures === 0) {
					failures++;
					throw new Error("Connection lost");
				}
				return undefined;
			},
		});
		isOpen = true;
		const page = await publication._getPdfDocumentProxy().getPage(2);
		const { items } = await page.getTextContent();
		expect(items.length).toBeGreaterThan(2999);
		expect(failures).toBe(1);
	});

	it("of thousands of pages is read where it is opened, not as a whole", async () => {
		const pages = Array.from({ length: 4000 }, (_, index) => ({
			texts: [{ ...text, text: `Page ${index}` }],
		}));
		const large = createPdf({ pages, outline: [{ title: "Middle", target: 2000 }] });
		let bytesRead = 0;
		publication = await openPdf(large, null, {
			intercept: (start, end) => {
				bytesRead += end - start;
				return undefined;
			},
		});
		const document = publication._getPdfDocumentProxy();
		// The library numbers pages from 1, but the labels and destinations here count from 0, so
		// index 2000 is page 2001.
		const readText = async (index: number) => {
			const page = await document.getPage(index + 1);
			return (await page.getTextContent()).items[0]?.str;
		};
		expect(await readText(0)).toBe("Page 0");
		const [entry] = (await document.getOutline()) ?? [];
		expect(await fetchDestinationPageIndex(document, entry?.dest ?? null)).toBe(2000);
		expect(await readText(2000)).toBe("Page 2000");
		// The count includes the opening, since the intercept function is in place from the start.
		expect(bytesRead).toBeLessThan(large.length / 2);
	});

	it("keeps the order of its pages when a branch of them is empty", async () => {
		const texts = ["First", "Second", "Third"].map((content) => ({ texts: [{ ...text, text: content }] }));
		// The blank pages at both ends are objects 4 and 8, which become branches below. Those
		// with text are objects 5 to 7.
		const flat = new TextDecoder().decode(createPdf({ pages: [{}, ...texts, {}] }));
		// Its objects keep their places in the file.
		const replace = (source: string, start: string, content: string) =>
			source.replace(new RegExp(`(?<=\\n${start} 0 obj\\n).*`), (old) => content.padEnd(old.length));
		// The new lines are padded to the old length, because the file's table of objects holds
		// byte offsets. They must not be longer, as padding doesn't shorten. Object 4 takes First
		// and Second, and 8 is a branch without pages.
		const branches = [
			["2", "<< /Type /Pages /Count 3 /Kids [4 0 R 7 0 R 8 0 R] >>"],
			["4", "<< /Type /Pages /Parent 2 0 R /Count 2 /Kids [5 0 R 6 0 R] >>"],
			["8", "<< /Type /Pages /Parent 2 0 R /Count 0 /Kids [] >>"],
		].reduce((source, [start = "", content = ""]) => replace(source, start, content), flat);
		publication = await openPdf(new TextEncoder().encode(branches));
		const document = publication._getPdfDocumentProxy();
		const read = async (number: number) => {
			const page = await document.getPage(number);
			return (await page.getTextContent()).items[0]?.str;
		};
		expect([await read(1), await read(2), await read(3)]).toEqual(["First", "Second", "Third"]);
		// Object 7 is Third, whose index follows from the two pages in the branch before it.
		expect(await document.getPageIndex({ num: 7, gen: 0 })).toBe(2);
	});

	it("asks for its password", async () => {
		// Both failures have the same type, and only the message tells a missing password from a
		// wrong one.
		const locked = createPdf({ pages: [{}], isLocked: true });
		await expect(openPdf(locked)).rejects.toMatchObject({
			errorType: "PasswordException",
			errorMessage: "No password given",
		});
		await expect(openPdf(locked, { password: "x" })).rejects.toMatchObject({
			errorType: "PasswordException",
			errorMessage: "Incorrect Password",
		});
	});
});
