/*
 * Cuts the same chapter of photographs twice and compares the pages, once while the provider names
 * no divisible sizes and once while it gives the length of each file. The pictures are drawn here,
 * packed into a book by writeBook and opened anew for each run. Each page is rendered and turned
 * into one string, so that two runs compare as plain lists. The second run must also fetch fewer
 * pictures whole before its first page is asked for.
 */
import { expect, it, vi } from "vitest";
import type { IResourceProvider } from "../../../src/core/io/resource.ts";
import type { URL } from "../../../src/core/url/URL.ts";
import type { EpubReflowedRenderableDocument } from "../../../src/epub/publication/pages/EpubReflowedRenderableDocument.ts";
import { createPageContext, openBook, writeBook } from "./openBook.ts";

/** Of noise, so that the file is large. */
async function takePhoto(width: number, height: number, type = "image/jpeg"): Promise<Uint8Array> {
	const canvas = Object.assign(document.createElement("canvas"), { width, height });
	const context = canvas.getContext("2d") as CanvasRenderingContext2D;
	const pixels = context.createImageData(width, height);
	// getRandomValues fills at most 65,536 bytes in a call, so one block is filled and then copied
	// over the rest. The view needs that many bytes, so a picture must have at least 16,384
	// pixels.
	crypto.getRandomValues(new Uint8Array(pixels.data.buffer, 0, 65_536));
	for (let position = 0; position < pixels.data.length; position += 65_536) {
		pixels.data.copyWithin(position, 0, 65_536);
	}
	context.putImageData(pixels, 0, 0);
	const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 1));
	return new Uint8Array((await blob?.arrayBuffer()) ?? []);
}

/** Lies on its side, as its camera tells. */
function turn(photo: Uint8Array): Uint8Array {
	const tags = [0x49, 0x49, 42, 0, 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0, 0, 0, 0, 0];
	// The length has to fit into one byte: 26 bytes of tags and 8 more make 34. A sum above 255
	// would wrap in the Uint8Array.
	const header = [0xff, 0xe1, 0, tags.length + 8, 0x45, 0x78, 0x69, 0x66, 0, 0, ...tags];
	return Uint8Array.from([...photo.subarray(0, 2), ...header, ...photo.subarray(2)]);
}

it("cuts a chapter with photographs before they are loaded, just as afterwards", async () => {
	// One is missing.
	vi.spyOn(console, "warn").mockImplementation(() => {});
	const [wide, high] = [await takePhoto(600, 400), await takePhoto(300, 500)];
	// The broken picture begins with 300 bytes of a real one and goes on with filler.
	const files: Record<string, Uint8Array> = {
		"first.jpg": await takePhoto(900, 900),
		"wide.jpg": wide,
		"turned.jpg": turn(wide),
		"high.jpg": high,
		"broken.jpg": Uint8Array.from([...high.subarray(0, 300), ...new Array(99_000).fill(65)]),
		"drawn.png": await takePhoto(250, 250, "image/png"),
	};
	// Indexes 0, 3 and 6 get a width, which are first.jpg, high.jpg and missing.jpg. The second
	// wide.jpg checks a file that is used twice.
	const images = [...Object.keys(files), "missing.jpg", "wide.jpg"].map(
		(name, index) =>
			`<p>Text ${index}</p><div><img src="${name}" alt="" ${index % 3 ? "" : 'width="50%"'}/></div>`,
	);
	const manifest = Object.keys(files).map(
		(name) =>
			`<item id="${name}" href="${name}" media-type="image/${name.endsWith("png") ? "png" : "jpeg"}"/>`,
	);
	const parts = writeBook(
		{ "one.xhtml": images.join("") },
		{
			manifest: manifest.join(""),
			files: Object.fromEntries(Object.entries(files).map(([name, file]) => [`OEBPS/${name}`, file])),
		},
	);
	const readPages = async (isDivisible: boolean) => {
		const book = await openBook(parts);
		const provider: IResourceProvider = Object.assign(book.backing, {
			isUrlSupportedByBrowser: () => false,
			getDivisibleSize: (url: URL | string) =>
				isDivisible ? (files[String(url).split("/").pop() ?? ""]?.length ?? null) : null,
		});
		const context = await createPageContext(book);
		const [chapter] = book.readerPublication.getSpine();
		const fetchWhole = vi.spyOn(provider, "fetch");
		const iterator = await chapter?.createRenderableDocumentPageIterator(context);
		// Has to stand before the loop: filter copies the calls made so far, so what rendering
		// fetches later isn't counted.
		const loaded = fetchWhole.mock.calls.filter(([, options]) => options?.longestStart === undefined);
		const pages: string[] = [];
		for (let page = iterator?.next(); page; page = iterator?.next()) {
			pages.push(await describePage(page as EpubReflowedRenderableDocument));
		}
		book.engine.destroy();
		return { loaded: loaded.filter(([url]) => /(?:jpg|png)$/.test(String(url))).length, pages };
	};
	const atOnce = await readPages(false);
	const withPages = await readPages(true);
	expect(atOnce.pages.length).toBeGreaterThan(2);
	expect(withPages.pages).toEqual(atOnce.pages);
	expect(withPages.loaded).toBeLessThan(atOnce.loaded);
});

/** Its text, and the boxes and files of its pictures. */
async function describePage(page: EpubReflowedRenderableDocument): Promise<string> {
	const slot = document.body.appendChild(document.createElement("div"));
	page.renderTo(slot);
	// Boxes and natural sizes are read only once rendering has completed.
	await expect.poll(() => page.isRenderingCompleted(), { interval: 5 }).toBe(true);
	const shown = page.getIframeElement()?.contentDocument;
	const pictures = Array.from(shown?.images ?? [], (image) => {
		const { x, y, width, height } = image.getBoundingClientRect();
		// Keeps the word characters at the start, so that blob:abc becomes blob and addresses that
		// differ between runs compare equal.
		const file = image.src.replace(/^(\w*).*/s, "$1");
		return [x, y, width, height, file, image.naturalWidth, image.naturalHeight].join(" ");
	});
	slot.remove();
	return [shown?.body.textContent, ...pictures].join(" | ");
}
