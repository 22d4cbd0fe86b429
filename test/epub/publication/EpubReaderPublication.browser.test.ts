/*
 * Opens small books through the engine and checks what a host gets from the resulting publication:
 * its description, options, locators, page shape and parsed documents. `open` registers the
 * engine's destruction with `closeBook`, which runs after each test. That cleanup matters because
 * publications share one stylesheet worker that ends with the last of them, so a book left open
 * would change what later tests see. The worker tests therefore manage some lifetimes by hand.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { acquireCssWorker } from "../../../src/epub/documents/stylesheets/cssWorker.ts";
import { loadPublication, openBook, writeBook } from "./openBook.ts";

/**
 * Does nothing until a book is open, so the cleanup can call it after any test. It holds one book
 * at a time: a test that opens several in turn calls it in between.
 */
let closeBook = () => {};
beforeEach(() => {
	// Mutes the console for each test; `restoreAllMocks` below gives it back.
	for (const level of ["info", "warn", "error"] as const) {
		vi.spyOn(console, level).mockImplementation(() => {});
	}
});
afterEach(() => {
	vi.restoreAllMocks();
	closeBook();
	closeBook = () => {};
});

async function open(...parts: Parameters<typeof openBook>) {
	const book = await openBook(...parts);
	closeBook = () => book.engine.destroy();
	return book;
}

/**
 * One reflowable document without narration, then a fixed one with a media overlay, so that the
 * two differ in both respects.
 */
const narrated = {
	manifest: `<item id="one" href="one.xhtml" media-type="application/xhtml+xml"/>
		<item id="two" href="two.xhtml" media-type="application/xhtml+xml" media-overlay="read"/>
		<item id="read" href="two.smil" media-type="application/smil+xml"/>`,
	spine: `<itemref idref="one"/><itemref idref="two" properties="rendition:layout-pre-paginated"/>`,
};

describe("an EPUB in the engine", () => {
	it("tells hosts what it offers", async () => {
		const { readerPublication } = await open(narrated, { defaultLocatorUrl: null });
		// Uses `url` before its declaration, which works because the function is first called
		// after `url` is set. In the paths, elements have even numbers: `/6/2` and `/6/4` are the
		// first and second entries of the spine.
		const locator = (path: string) => ({ sourceUrl: url, selectors: [`epubcfi(${path}!/0)`] });
		const url = readerPublication.getDefaultLocatorUrl();
		expect(url).toMatch(/^com\.lumestra\.epub\.signature:[\da-f]{40}$/);
		// The round trip through JSON compares the plain data a host would serialize, not the
		// class instances.
		expect(JSON.parse(JSON.stringify(readerPublication))).toEqual({
			availableContentPositionTimelineUnits: ["CHARACTERS", "DOCUMENTS", "WORDS"],
			availableSyncMediaFormats: ["EPUB_MEDIA_OVERLAY", "CONTENT_BLOCK_TTS"],
			defaultLocatorUrl: url,
			sourcePublicationHashSignature: url.split(":")[1],
			spine: [
				{
					availableSyncMediaFormats: ["CONTENT_BLOCK_TTS"],
					indexInSpine: 0,
					locator: locator("/6/2"),
					reflowable: true,
					sourceContentDocumentIndexInSpine: 0,
				},
				{
					availableSyncMediaFormats: ["EPUB_MEDIA_OVERLAY", "CONTENT_BLOCK_TTS"],
					indexInSpine: 1,
					locator: locator("/6/4"),
					reflowable: false,
					sourceContentDocumentIndexInSpine: 1,
				},
			],
		});
		// Changing the returned array must not change the publication's own spine.
		readerPublication.getSpine().pop();
		expect(readerPublication.getSpine()).toHaveLength(2);
		const [, fixed] = readerPublication.getSpine();
		// The error is thrown at the call itself, not when pages are asked for.
		expect(() => fixed?.createRenderableDocumentPageIterator({} as never)).toThrow(
			"CONTENT_DOCUMENT_NOT_FRAGMENTABLE",
		);
	});

	it("counts positions in pages only when it has nothing but fixed ones", async () => {
		const { readerPublication } = await open({
			...narrated,
			spine: `<itemref idref="two" properties="rendition:layout-pre-paginated"/>`,
		});
		expect(readerPublication.getAvailableContentPositionTimelineUnits()).toContain("PAGES");
		const spine = readerPublication.getSpine();
		const timeline = await readerPublication.createContentPositionTimeline(spine, { unit: "PAGES" });
		expect(timeline.getLength()).toBe(1);
		// An unknown unit throws synchronously, unlike a rejected promise, so the call is wrapped
		// in a function and not awaited.
		expect(() => readerPublication.createContentPositionTimeline(spine, { unit: "MILES" as never })).toThrow(
			"UNSUPPORTED_CONTENT_POSITION_TIMELINE_UNIT :: MILES",
		);
	});

	it("completes its options, but keeps the locator URL that it was loaded with", async () => {
		const { readerPublication } = await open(narrated, {
			defaultLocatorUrl: "https://shop.test/book",
			clipboardOptions: { allowCopy: false },
		});
		// A partial group of options is filled up with nulls for what was left out.
		expect(readerPublication.getOptions().clipboardOptions).toEqual({
			allowCopy: false,
			textToAppendOnCopy: null,
			textToPrependOnCopy: null,
		});
		readerPublication.setOptions({
			additionalLocatorUrls: ["https://old.test"],
			defaultLocatorUrl: "https://new.test",
		});
		// `setOptions` named no clipboard options, so the earlier `false` has to survive it.
		expect(readerPublication.getOptions().clipboardOptions.allowCopy).toBe(false);
		expect(readerPublication.getDefaultLocatorUrl()).toBe("https://shop.test/book");
		const isKnown = (url: string) => {
			const { locator } = readerPublication.getLocatorFactory().parse(url);
			return locator && readerPublication.isLocatorSourceUrlInPublication(locator);
		};
		// The additional URL is accepted, while the new default is ignored altogether: it doesn't
		// even count as another known URL.
		expect(["https://shop.test/book", "https://old.test", "https://new.test"].map(isKnown)).toEqual([
			true,
			true,
			false,
		]);
	});

	// In order: a fragment without a CFI, an entry the spine doesn't have, a path outside the
	// spine, a range that runs from the second document back to the first, a range whose end
	// doesn't step into a document with `!`, and an object that isn't a locator. The messages are
	// matched as substrings, so some give only the beginning.
	it.each([
		["#section", "UNSUPPORTED_EPUB_ANNOTATION_TARGET_SELECTOR :: []"],
		["#epubcfi(/6/9!/4)", "EPUBCFI_TARGET_DOCUMENT_NOT_FOUND"],
		["#epubcfi(/4/2!/4)", "EPUBCFI_TARGET_DOCUMENT_NOT_FOUND :: Target documents not found: "],
		["#epubcfi(/6,/4!/4,/2!/4)", "EPUBCFI_TARGET_INVALID_RANGE :: Invalid range in epubcfi: "],
		["#epubcfi(/6,/2!/4,/2)", "EPUBCFI_TARGET_INVALID_RANGE"],
		[{ id: 5 }, "INVALID_LOCATOR_DATA"],
	])("refuses the locator %j", async (locator, message) => {
		const { readerPublication } = await open(narrated);
		await expect(readerPublication.fetchUnresolvedContentLocation(locator)).rejects.toThrow(message);
	});

	it("takes the shape of its pages from the first fixed ones, or else from the cover", async () => {
		const page = (width: number) => `<html xmlns="http://www.w3.org/1999/xhtml"><head>
			<meta name="viewport" content="width=${width}, height=100"/></head><body/></html>`;
		const metadata = `<meta property="rendition:layout">pre-paginated</meta>`;
		const fixed = writeBook(
			{ "a.xhtml": page(100), "b.xhtml": page(200), "c.xhtml": page(300) },
			{ metadata },
		);
		// The pages are 100, 200 and 300 wide and 100 high, so their ratios are 1, 2 and 3. The
		// answer 2 is their middle, not the ratio of the very first page.
		expect(await (await open(fixed)).readerPublication.fetchPreferredPageAspectRatio()).toBe(2);
		closeBook();
		const covered = writeBook(
			{ "a.xhtml": "<p>a</p>" },
			{
				manifest: `<item id="cover" href="cover.svg" media-type="image/svg+xml" properties="cover-image"/>`,
				files: { "OEBPS/cover.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="60" height="80"/>` },
			},
		);
		// The book has no fixed pages, so the cover decides: 60 / 80 = 0.75.
		expect(await (await open(covered)).readerPublication.fetchPreferredPageAspectRatio()).toBe(0.75);
		closeBook();
		const plain = await open(writeBook({ "a.xhtml": "<p>a</p>" }));
		expect(await plain.readerPublication.fetchPreferredPageAspectRatio()).toBeNull();
	});

	it("shares the stylesheet worker, which ends with the last publication", async () => {
		const first = await open(narrated);
		const worker = await acquireCssWorker();
		// Opened without `open`, so that `closeBook` still belongs to the first book; this one is
		// destroyed below.
		const second = await openBook(narrated);
		first.readerPublication.destroy();
		// Destroying twice must give the worker back once. If the second call counted too, the
		// worker would end while the other book still needs it.
		first.readerPublication.destroy();
		expect(first.engine.getReaderPublications()).toEqual([]);
		expect(await acquireCssWorker()).toBe(worker);
		const [readerDocument] = first.readerPublication.getSpine();
		await expect(readerDocument?.fetchDomDocument()).rejects.toThrow("ABORTED");
		// Ends the last publication. The test's own calls to `acquireCssWorker` were not given
		// back, yet they don't keep the worker alive.
		second.engine.destroy();
		await expect(acquireCssWorker()).rejects.toThrow("ABORTED");
	});

	it("gives the worker back when a document of the spine is none", async () => {
		const { readerPublication } = await open(narrated);
		const publication = readerPublication.getSourcePublication();
		// Lets go of the worker first, so that the failing load below is the only thing that could
		// still hold it. The source publication remains usable.
		readerPublication.destroy();
		const [contentDocument] = publication.getSpine();
		vi.spyOn(contentDocument as NonNullable<typeof contentDocument>, "getMediaType").mockReturnValue(
			"image/png",
		);
		await expect(loadPublication(publication)).rejects.toThrow(
			"UNSUPPORTED_EPUB_CONTENT_DOCUMENT_TYPE :: /OEBPS/one.xhtml: image/png",
		);
		// A rejection here shows that the failed load kept no hold on the worker.
		await expect(acquireCssWorker()).rejects.toThrow("ABORTED");
	});
});

describe("the parsed documents", () => {
	it("are fetched once for all who ask together, and again after a failure", async () => {
		// `b.xhtml` is in the manifest and the spine, but no such file is supplied, so fetching it
		// fails.
		const parts = writeBook(
			{ "a.xhtml": "<p>a</p>" },
			{
				manifest: `<item id="b" href="b.xhtml" media-type="application/xhtml+xml"/>`,
				spine: `<itemref idref="a.xhtml"/><itemref idref="b"/>`,
			},
		);
		const { backing, readerPublication } = await open(parts);
		const [first, missing] = readerPublication.getSpine();
		const documents = await Promise.all([first?.fetchDomDocument(), first?.fetchDomDocument()]);
		// The same object, not an equal one: both callers share one request and one parsed
		// document.
		expect(documents[0]).toBe(documents[1]);
		await expect(missing?.fetchDomDocument()).rejects.toThrow("RESOURCE_NOT_FOUND");
		await expect(missing?.fetchDomDocument()).rejects.toThrow("RESOURCE_NOT_FOUND");
		const requests = backing.requests.filter((path) => path.endsWith(".xhtml"));
		// One request for `a.xhtml` despite two callers, and two for `b.xhtml`, because a failure
		// isn't remembered.
		expect(requests).toEqual(["OEBPS/a.xhtml", "OEBPS/b.xhtml", "OEBPS/b.xhtml"]);
	});
});
