/*
 * Checks how the length of a book in pages is guessed without laying out all of it. One document
 * is chosen by its size and measured, and the others are derived from it in proportion to their
 * file size or characters. The first tests cover the choice and the counting on their own, and the
 * last ones estimate a whole book and count how often a layout was made.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { countVisibleCharacters } from "../../../src/epub/publication/estimation/countVisibleCharacters.ts";
import { chooseCalibrationDocument } from "../../../src/epub/publication/estimation/pageCountEstimation.ts";
import { createPageContext, openBook, writeBook } from "./openBook.ts";

let closeBook = () => {};
afterEach(() => {
	closeBook();
	closeBook = () => {};
});

describe("the document to measure by", () => {
	// The nearest size doesn't always win: 15,000 is closer to 20,000 than 26,000 is, and yet the
	// larger one is expected. If all are small, it is the largest.
	it.each([
		[[8000, 30_000], 30_000],
		[[15_000, 26_000], 26_000],
		[[12_000, 28_000], 28_000],
		[[3, 600, 40], 600],
		[[0, 1], 1],
	])("of %j is the one of %i", (sizes, expected) => {
		// Documents are named after their sizes, so the answer shows which size was chosen.
		const documents = new Map(sizes.map((size) => [String(size), size]));
		expect(chooseCalibrationDocument(documents, 20_000, 10_000)).toBe(String(expected));
	});

	it("is none when no size is known", () => {
		expect(() => chooseCalibrationDocument(new Map([["a", 0]]), 20_000, 10_000)).toThrow(
			"PAGE_ESTIMATION_ERROR",
		);
	});
});

it("counts letters and pictures, not blanks", () => {
	const weights = {
		imageElementWeight: 50,
		videoElementWeight: 7,
		audioElementWeight: 3,
		iframeElementWeight: 5,
	};
	const count = (body: string) =>
		countVisibleCharacters(new DOMParser().parseFromString(`<body>${body}</body>`, "text/html"), weights);
	expect(count("\n\t <p>a b\u00a0\u{1f40b}</p><style>p</style><script>p</script>")).toBe(4);
	// The picture, the img inside it and the svg count 50 each and the video 7, which makes 157.
	// Letters inside the svg add nothing.
	expect(count(`<picture><img></picture><svg><text>abc</text></svg><video></video>`)).toBe(157);
	// The count is never expected to be zero, even for a blank body.
	expect(count(" ")).toBe(1);
});

describe.each(["FILE_SIZE", "CHARACTERS"])("pages estimated by %s", (type) => {
	it("grow with the document, and are measured once for each rendering session", async () => {
		const paragraphs = (count: number) => `<p>${"Some words of a long story. ".repeat(9)}</p>`.repeat(count);
		const chapters = { "a.xhtml": paragraphs(100), "b.xhtml": paragraphs(50), "c.xhtml": paragraphs(200) };
		const book = await openBook(writeBook(chapters), { pageCountEstimationAlgorithm: { type } });
		closeBook = () => book.engine.destroy();
		const context = await createPageContext(book);
		const spine = book.readerPublication.getSpine();
		// The spies let the calls through and only count them.
		const layouts = spine.map((document) => vi.spyOn(document, "createRenderableDocumentPageIterator"));
		const estimate = () =>
			Promise.all(spine.map((document) => document.fetchEstimatedNumberOfPages(context)));
		const [a = 0, b = 0, c = 0] = await estimate();
		const iterator = await spine[0]?.createRenderableDocumentPageIterator(context);
		// A precision of -0.5 allows a difference of about 1.6 pages.
		expect(a).toBeCloseTo(iterator?.getEstimatedNumberOfPages() ?? 0, -0.5);
		expect([b / a, c / a].map((ratio) => ratio.toFixed(1))).toEqual(["0.5", "2.0"]);
		await estimate();
		// One layout was made for the estimates and one by this test itself. The second round of
		// estimates must add none.
		expect(layouts.flatMap((layout) => layout.mock.calls)).toHaveLength(2);
		// Another session id makes the earlier measurement invalid, so a third layout is due.
		const nextSession = { ...context, getRenderingSessionId: () => -5 };
		await spine[1]?.fetchEstimatedNumberOfPages(nextSession);
		expect(layouts.flatMap((layout) => layout.mock.calls)).toHaveLength(3);
		const { height } = context.getConstrainedPageDimensions();
		// The height is the number of pages times the height of a page, give or take 50 pixels.
		expect(await spine[1]?.fetchEstimatedHeight(nextSession)).toBeCloseTo(b * height, -2);
		book.readerPublication.destroy();
		await expect(spine[1]?.fetchEstimatedNumberOfPages(context)).rejects.toThrow("ABORTED");
	});
});
