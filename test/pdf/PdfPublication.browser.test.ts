import { afterEach, describe, expect, it, vi } from "vitest";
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
const file = createPdf({
	pages: [{ texts: [text] }, {}],
	title: "The Lamp",
	catalog: "/Lang (en-GB) /ViewerPreferences << /Direction /R2L >>",
});

/** Of objects without their numbers, the catalog first. The library finds their places by itself. */
function writePdf(objects: readonly string[]): Uint8Array {
	const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj`).join("\n");
	return new TextEncoder().encode(`%PDF-1.7\n${body}\ntrailer\n<</Root 1 0 R>>\n%%EOF`);
}

const stream = (content: string, entries = "") =>
	`<<${entries}/Length ${content.length}>>stream\n${content}\nendstream`;
const catalog = "<</Type/Catalog/Pages 2 0 R>>";

/** Each list of pages holds the next one ten times. */
const writeEndlessPages = (count: number) =>
	writePdf([
		catalog,
		`<</Type/Pages/Count ${count}/Kids 3 0 R>>`,
		...Array.from(
			{ length: 5 },
			(_, level) => `[${`<</Type/Pages/Count ${10 ** (5 - level)}/Kids ${level + 4} 0 R>>`.repeat(10)}]`,
		),
		`[${"<</Type/Page/MediaBox[0 0 9 9]>>".repeat(10)}]`,
	]);

/** Each letter is written with twenty of the next font. */
const endlessLetters = writePdf([
	catalog,
	"<</Type/Pages/Count 1/Kids[3 0 R]>>",
	"<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Resources<</Font<</F 5 0 R>>>>/Contents 4 0 R>>",
	stream("BT /F 9 Tf (a) Tj ET"),
	...Array.from({ length: 6 }, (_, level) => [
		`<</Type/Font/Subtype/Type3/FontBBox[0 0 9 9]/FontMatrix[.1 0 0 .1 0 0]/CharProcs<</a ${level * 2 + 6} 0 R>>/Encoding<</Differences[97/a]>>/FirstChar 97/LastChar 97/Widths[9]/Resources<</Font<</F ${level * 2 + 7} 0 R>>>>>>`,
		stream(level < 5 ? `9 0 d0 BT /F 9 Tf (${"a".repeat(20)}) Tj ET` : "9 0 d0 0 0 1 1 re f"),
	]).flat(),
]);

/** Each condition of a layer has twenty others. */
const endlessLayers = writePdf([
	"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[6 0 R]/D<<>>>>>>",
	"<</Type/Pages/Count 1/Kids[3 0 R]>>",
	"<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Resources<</Properties<</O 5 0 R>>>>/Contents 4 0 R>>",
	stream("/OC /O BDC 0 0 99 99 re f EMC"),
	"<</Type/OCMD/VE 7 0 R>>",
	"<</Type/OCG/Name(a)>>",
	...Array.from({ length: 9 }, (_, level) => `[/And ${`${level < 8 ? level + 8 : 6} 0 R `.repeat(20)}]`),
]);

/** Each function of a gradient holds the next one twice. */
const endlessFunctions = writePdf([
	catalog,
	"<</Type/Pages/Count 1/Kids[3 0 R]>>",
	"<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Resources<</Shading<</S 5 0 R>>>>/Contents 4 0 R>>",
	stream("/S sh"),
	"<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 99 0]/Function 6 0 R>>",
	...Array.from(
		{ length: 40 },
		(_, level) =>
			`<</FunctionType 3/Domain[0 1]/Bounds[.5]/Encode[0 1 0 1]/Functions[${`${level + 7} 0 R `.repeat(2)}]>>`,
	),
	"<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[1 0 0]/N 1>>",
]);

/** Each pattern is filled twice with the next one. */
const endlessPatterns = writePdf([
	catalog,
	"<</Type/Pages/Count 1/Kids[3 0 R]>>",
	"<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Resources<</Pattern<</P 5 0 R>>>>/Contents 4 0 R>>",
	stream("/Pattern cs /P scn 0 0 99 99 re f"),
	...Array.from({ length: 30 }, (_, level) =>
		stream(
			level < 29 ? "/Pattern cs /P scn 0 0 99 99 re f 0 0 99 99 re f" : "0 1 0 rg 0 0 99 99 re f",
			`/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 99 99]/XStep 99/YStep 99/Resources<</Pattern<</P ${level + 6} 0 R>>>>`,
		),
	),
]);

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

	it.each([
		["that is none", new Uint8Array(2000), {}, { errorType: "InvalidPDFException" }],
		["of no bytes", new Uint8Array(0), {}, { errorType: "InvalidPDFException" }],
		[
			"of a million pages in a few bytes",
			writeEndlessPages(1_000_000),
			{},
			{ errorType: "InvalidPDFException", errorMessage: "The file says that it has more than 100000 pages." },
		],
		[
			"of a million pages and a wrong count",
			writeEndlessPages(1_000_001),
			{},
			{ errorType: "InvalidPDFException", errorMessage: "The file says that it has more than 100000 pages." },
		],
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

	it("is drawn as far as a browser can draw it", async () => {
		const canvasContext = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;
		const save = vi.spyOn(canvasContext, "save");
		const draw = async (bytes: Uint8Array) => {
			publication = await openPdf(bytes);
			const page = await publication._getPdfDocumentProxy().getPage(1);
			const viewport = page.getViewport({ scale: 1 });
			await page.render({ canvas: null, canvasContext, viewport, transform: [1, 0, 0, 1, 0, 0] }).promise;
		};
		await draw(endlessLetters);
		expect(save.mock.calls.length).toBeGreaterThan(1000);
		expect(save.mock.calls.length).toBeLessThan(1_000_000);
		publication?.destroy();
		await draw(endlessLayers);
		expect([...canvasContext.getImageData(50, 50, 1, 1).data]).toEqual([0, 0, 0, 255]);
		publication?.destroy();
		await draw(endlessFunctions);
		expect([...canvasContext.getImageData(50, 50, 1, 1).data]).toEqual([255, 0, 0, 255]);
		publication?.destroy();
		await draw(endlessPatterns);
		expect([...canvasContext.getImageData(50, 50, 1, 1).data]).toEqual([0, 255, 0, 255]);
	});

	it("goes on when a chunk fails while it is read", async () => {
		// Large enough that opening it leaves the first page's text aside.
		const filler = Array.from({ length: 3000 }, () => ({ text: "x".repeat(100), x: 0, y: 0 }));
		const large = createPdf({ pages: [{ texts: [text] }, { texts: filler }, {}] });
		let failures = 0;
		let isOpen = false;
		publication = await openPdf(large, null, {
			intercept: () => {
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
		const readText = async (index: number) => {
			const page = await document.getPage(index + 1);
			return (await page.getTextContent()).items[0]?.str;
		};
		expect(await readText(0)).toBe("Page 0");
		const [entry] = (await document.getOutline()) ?? [];
		expect(await fetchDestinationPageIndex(document, entry?.dest ?? null)).toBe(2000);
		expect(await readText(2000)).toBe("Page 2000");
		expect(bytesRead).toBeLessThan(large.length / 2);
	});

	it("keeps the order of its pages when a branch of them is empty", async () => {
		const texts = ["First", "Second", "Third"].map((content) => ({ texts: [{ ...text, text: content }] }));
		const flat = new TextDecoder().decode(createPdf({ pages: [{}, ...texts, {}] }));
		// Its objects keep their places in the file.
		const replace = (source: string, start: string, content: string) =>
			source.replace(new RegExp(`(?<=\\n${start} 0 obj\\n).*`), (old) => content.padEnd(old.length));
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
		expect(await document.getPageIndex({ num: 7, gen: 0 })).toBe(2);
	});

	it("asks for its password", async () => {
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
