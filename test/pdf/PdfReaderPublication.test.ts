/*
 * Exercises a PDF publication without a browser page: its options, its position counts, the
 * outline as navigation, the sharing of library pages and the text blocks of a page. Most tests
 * build their own publication with createReader, so nothing carries over between them. The logger
 * is the exception, because it is global and has to be put back by the test that replaces it.
 */
import { describe, expect, it } from "vitest";
import { Logger } from "../../src/core/logging/Logger.ts";
import { SearchedText } from "../../src/engine/search/SearchedText.ts";
import { finishWork } from "../../src/engine/support/BackgroundWork.ts";
import { PdfPageProxyManager } from "../../src/pdf/PdfPageProxyManager.ts";
import { createReader } from "./createReader.ts";

describe("The options of a PDF publication", () => {
	it("keep what is not given, and go back to the default when unset", () => {
		const { reader } = createReader({}, { clipboardOptions: { allowCopy: false } });
		const url = "com.lumestra.pdf.signature:abc";
		expect(reader.getOptions()).toMatchObject({ defaultLocatorUrl: url, highResScaleThreshold: 1.1 });
		reader.setOptions({ highResScaleThreshold: 2, defaultLocatorUrl: "book:1" });
		// The call above doesn't name clipboardOptions, so they survive it, with a null filled in
		// for the part that was not given.
		expect(reader.getOptions()).toMatchObject({
			clipboardOptions: { allowCopy: false, textToAppendOnCopy: null },
			highResScaleThreshold: 2,
		});
		// The locator URL can't be set from outside: "book:1" was passed above and has no effect.
		expect(reader.getDefaultLocatorUrl()).toBe(url);
		// A key that is present but undefined resets the option, unlike a key that is left out.
		reader.setOptions({ highResScaleThreshold: undefined });
		expect(reader.getOptions().highResScaleThreshold).toBe(1.1);
	});
});

it("A PDF is counted only in what it lists", async () => {
	const { reader } = createReader({ pageCount: 3 });
	const count = async (options: object) =>
		(await reader.createContentPositionTimeline(reader.getSpine(), options)).getLength();
	expect([await count({}), await count({ unit: "DOCUMENTS" })]).toEqual([3, 3]);
	// A unit that exists but that a PDF can't count fails in the same way as an unknown one.
	for (const unit of ["CHARACTERS", "FOO"]) {
		await expect(count({ unit })).rejects.toMatchObject({
			errorType: "INCOMPATIBLE_CONTENT_POSITION_TIMELINE_UNIT",
		});
	}
});

describe("The outline of a PDF", () => {
	it("becomes a table of contents that keeps entries leading nowhere", async () => {
		const warnings: unknown[] = [];
		const logger = Logger.getInstance();
		Logger.setLogger({ logError() {}, logInfo() {}, logWarning: (warning) => warnings.push(warning) });
		const { reader } = createReader({
			destinations: { last: [6] },
			outline: [
				{
					title: "A",
					dest: [6],
					items: [
						{ title: "A1", dest: "unknown" },
						{ title: "A2", dest: [2] },
					],
				},
				{ title: "B", dest: "last" },
			],
		});
		const navigation = await reader.fetchPublicationNavigation();
		// Put back before the assertions, so that a failing one doesn't leave the collecting
		// logger to later tests.
		Logger.setLogger(logger);
		expect(warnings).toHaveLength(1);
		const [collection] = navigation.getNavigationCollections();
		const [a, b] = collection?.getChildren() ?? [];
		const [a1, a2] = a?.getChildren() ?? [];
		const describeItem = (item = a) => [
			item?.getId(),
			item?.getParent()?.getId() ?? null,
			item?.getPageIndex(),
			String(item?.getLocator()?.getSelectors() ?? null),
		];
		// Ids follow the outline from top to bottom, children before the next sibling. A1 leads
		// nowhere, which gives the one warning: it has no locator but still reports page index 6,
		// like A. B keeps its name in the locator, although "last" resolves to the same page.
		expect([a, a1, a2, b].map(describeItem)).toEqual([
			[1, null, 6, "page=7"],
			[2, 1, 6, "null"],
			[3, 1, 2, "page=3"],
			[4, null, 6, "nameddest=last"],
		]);
		// Sorted by page index, and in outline order where the index is equal: A2 is on 2, the
		// others on 6.
		expect(collection?.getItemsByPage().map((item) => item.getTextContent())).toEqual(["A2", "A", "A1", "B"]);
	});

	it("may be missing", async () => {
		const navigation = await createReader().reader.fetchPublicationNavigation();
		expect(navigation.toJSON()).toEqual({ navigationCollections: [] });
	});
});

describe("The library's pages", () => {
	it("are shared, and freed when the last user lets go", async () => {
		const { calls, document } = createReader();
		const pages = new PdfPageProxyManager(document);
		// Two users at once cause a single "get 3", and the first release cleans nothing yet.
		const [page] = await Promise.all([pages.acquire(3), pages.acquire(3)]);
		pages.release(page);
		expect(calls).toEqual(["get 3"]);
		pages.release(page);
		// A failing callback must still give the page back, hence the second "clean 3". Its reason
		// is passed on unchanged.
		await expect(pages.usePage(3, () => Promise.reject("no"))).rejects.toBe("no");
		expect(calls).toEqual(["get 3", "clean 3", "get 3", "clean 3"]);
	});

	it("keep nobody waiting when the publication is closed", async () => {
		const { document, reader } = createReader();
		// This promise never settles, so the text below can end only through destroy().
		document.getPage = () => new Promise(() => {});
		const text = reader.getSpine()[0]?.fetchContentBlockTree();
		reader.destroy();
		await expect(text).rejects.toMatchObject({ errorType: "ABORTED" });
	});
});

describe("The texts of a page", () => {
	it("know their place and their neighbours", async () => {
		const item = { dir: "ltr", fontName: "f", width: 100.2, height: 12 };
		const texts = [
			{ ...item, str: "first", transform: [12, 0, 0, 12, 72.4, 700] },
			{ ...item, str: "last", transform: [12, 0, 0, 12, 72.4, 680] },
		];
		const [document] = createReader({ texts }).reader.getSpine();
		const tree = await document?.fetchContentBlockTree();
		const [first, last] = tree?.getContentBlocks() ?? [];
		// The order is left, right, top, bottom, in whole numbers and measured from the top of a
		// page 800 high. 72.4 + 100.2 = 172.6 becomes 172, the bottom is 800 - 700 = 100 and the
		// top 100 - 12 = 88.
		expect(String(first?.getLocator().getSelectors())).toBe("page=1&highlight=72,172,88,100");
		expect(first?.getNextSibling()).toBe(last);
		expect(last?.getNextSibling()).toBeNull();
		expect(first?.getLanguage()).toBe("fr");
		expect(await document?.fetchContentBlocks()).toMatchObject([
			{ id: 0, locator: null, textContent: "first" },
			{ id: 1, locator: null, textContent: "last" },
		]);
		const missing = document?.fetchLocatorForContentBlockData({ id: 2 });
		await expect(missing).rejects.toMatchObject({ errorType: "CONTENT_BLOCK_NOT_FOUND" });
	});

	// The Chinese input contains radical characters that look like ordinary ones, and the expected
	// text has the ordinary ones. Its lines join without a space, whereas the Korean ones need
	// one.
	it.each([
		["Chinese as browsers print it", ["⼀个⼈和⼀匹⻢说着", "话。"], "一个人和一匹马说着话。"],
		["Korean", ["바닷가 작은", "마을"], "바닷가 작은 마을"],
	])("read on in the next line in %s", async (_, lines, expected) => {
		const texts = lines.map((str, index) => ({
			...{ dir: "ltr", fontName: "f", hasEOL: true, height: 12, width: 100 },
			str,
			transform: [12, 0, 0, 12, 72, 700 - index * 20],
		}));
		const tree = await createReader({ texts }).reader.getSpine()[0]?.fetchContentBlockTree();
		const searched = tree && finishWork(SearchedText.read(tree, await tree.fetchTextLayout()));
		expect(searched?.shown.text).toBe(expected);
	});
});
