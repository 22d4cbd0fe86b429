/*
 * Loads pages from streams over fake documents and checks which page comes back, how long it lives
 * and how failures show. A load cuts a document as far as its target needs, and loads of the same
 * page share one object that must be unloaded as often as it was loaded. Counting is a separate
 * job that opens documents for itself, gives way to rendering and can be stopped. Destroying a
 * stream has to settle whatever is still pending.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { EngineError } from "../../../../src/engine/EngineError.ts";
import { CustomContentPage } from "../../../../src/engine/view/pages/CustomContentPage.ts";
import type { PageStream } from "../../../../src/engine/view/pages/PageStream.ts";
import type { IRenderableDocumentPage } from "../../../../src/engine/view/renderableTypes.ts";
import { createPageStream } from "../../../support/createPageStream.ts";
import { FakeContentLocation } from "../../../support/FakeContentLocation.ts";

const aborted = { errorType: "ABORTED" };

afterEach(() => {
	vi.restoreAllMocks();
});

/** Turns all pages from the given one, holding one page at a time, and names them. */
async function walk(stream: PageStream, page: IRenderableDocumentPage, direction: "next" | "previous") {
	const names = [String(page)];
	for (let current = page; ; ) {
		const isEnd = direction === "next" ? stream.isLastPage(current) : stream.isFirstPage(current);
		if (isEnd) {
			return { names: names.join(" "), page: current };
		}
		// The next page is loaded before the current one is given up, so the stream is not without
		// a page in use between the two. The last page is returned still loaded, and a walk back
		// can start from it.
		const following = await (direction === "next"
			? stream.loadNextPage(current)
			: stream.loadPreviousPage(current));
		stream.unloadPage(current);
		names.push(String(following));
		current = following;
	}
}

describe("a stream of single pages", () => {
	it("runs through all documents and back", async () => {
		// Document 2 can't be rendered and is passed over in both directions, so 1:0 is followed
		// by 3:0.
		const { stream } = createPageStream([2, { reflowable: false }, { pages: 4, renderable: false }, 3]);
		const { names, page } = await walk(stream, await stream.loadFirstPage(), "next");
		expect(names).toBe("0:0 0:1 1:0 3:0 3:1 3:2");
		expect((await walk(stream, page, "previous")).names).toBe("3:2 3:1 3:0 1:0 0:1 0:0");
		await expect(stream.loadPreviousPage(await stream.loadFirstPage())).rejects.toMatchObject({
			errorType: "RENDERABLE_DOCUMENT_PAGE_NOT_FOUND",
		});
	});

	it("finds pages by index and by location, and shares them", async () => {
		const { documents, stream } = createPageStream([2, 5]);
		const [, second] = documents;
		if (!second) {
			throw new Error("no document");
		}
		// The location runs from 2.5 to 4.5, and its start decides: page 2. Cutting stops there,
		// after pages 0, 1 and 2.
		const page = await stream.loadPageByContentLocation(FakeContentLocation.create(second, 2.5, 4.5));
		expect(String(page)).toBe("1:2");
		// The end of the range is of no interest.
		expect(second.pagesMade).toHaveLength(3);
		// The same object comes back, and this counts as a second use of it.
		expect(await stream.loadPageByReaderDocumentPageIndex(second, 2)).toBe(page);
		// An index past the end stands for the last page, here 4.
		expect(String(await stream.loadPageByReaderDocumentPageIndex(second, 99))).toBe("1:4");
		expect(stream.getLoadedPages().map(String)).toEqual(["1:2", "1:4"]);

		page.renderTo({} as HTMLElement);
		// The page was loaded twice, so the first unload leaves it attached and the second
		// detaches it. It is not destroyed yet, because its document stays open for a while
		// without use.
		stream.unloadPage(page);
		expect(page.getState()).toBe("ATTACHED_TO_DOM");
		stream.unloadPage(page);
		expect(page.getState()).toBe("CREATED");
		await expect(stream.loadPageByReaderDocumentPageIndex({} as never, 0)).rejects.toThrow(
			"Reader document not part of renderable stream",
		);
	});

	it("keeps two documents open without use", async () => {
		const { documents, stream } = createPageStream([1, 1, 1]);
		const pages = await Promise.all(
			documents.map((document) => stream.loadPageByReaderDocumentPageIndex(document, 0)),
		);
		expect(documents.map((document) => stream.isReaderDocumentLoaded(document))).toEqual([true, true, true]);
		// Released in order 0, 1, 2. With the third release one document too many is idle, and the
		// one idle for longest is closed along with its page, iterator and context.
		for (const page of pages) {
			stream.unloadPage(page);
		}
		expect(documents.map((document) => stream.isReaderDocumentLoaded(document))).toEqual([false, true, true]);
		expect(pages[0]?.getState()).toBe("DESTROYED");
		expect(documents[0]?.openIterators).toBe(0);
		expect(documents[0]?.contexts[0]?.isCanceled()).toBe(true);
		expect(await stream.loadFirstPage()).not.toBe(pages[0]);
	});

	it("shows a page in place of a document that fails or is empty", async () => {
		const logError = vi.spyOn(console, "error").mockImplementation(() => {});
		const failure = new Error("broken chapter");
		// Three documents get a page in their place. The fourth fails with ABORTED, which is no
		// fault of the book, so the load is rejected instead.
		const { documents, stream } = createPageStream([
			{ error: failure },
			{ pages: 0 },
			{ error: failure, reflowable: false },
			{ error: new EngineError("ABORTED") },
		]);
		let page = await stream.loadFirstPage();
		for (const expected of [0, 1, 2]) {
			expect(page).toBeInstanceOf(CustomContentPage);
			expect(page.getReaderDocument().getIndexInSpine()).toBe(expected);
			expect(stream.isLastPageOfReaderDocument(page)).toBe(true);
			if (expected < 2) {
				page = await stream.loadNextPage(page);
			}
		}
		const emptyPage = await stream.loadPageByContentLocation(
			FakeContentLocation.create(documents[1] as never, 0),
		);
		expect(emptyPage.getReaderDocument()).toBe(documents[1]);
		// The empty document and the abortion are not logged, which leaves the two broken ones.
		expect(logError.mock.calls).toEqual([[failure], [failure]]);
		await expect(stream.loadNextPage(page)).rejects.toMatchObject(aborted);
	});

	it("shows a page in place of what can't be cut", async () => {
		vi.spyOn(console, "error").mockImplementation(() => {});
		// Pages 0 and 1 can be cut and stay usable. The page shown for the failure takes index 2
		// and ends the document, so positions 5 and 7 both lead to it.
		const { documents, stream } = createPageStream([{ pages: 9, brokenPage: 2 }]);
		const load = (position: number) =>
			stream.loadPageByContentLocation(FakeContentLocation.create(documents[0] as never, position));
		const errorPage = await load(5);
		expect(errorPage).toBeInstanceOf(CustomContentPage);
		expect(errorPage.getPageIndex()).toBe(2);
		expect(stream.isLastPage(errorPage)).toBe(true);
		expect(await load(7)).toBe(errorPage);
		expect(String(await load(1.5))).toBe("0:1");
	});

	it("cuts a long chapter without blocking the page, each page once", async () => {
		const { documents, stream } = createPageStream([{ pages: 100, cuttingTimeMs: 5 }]);
		const [chapter] = documents;
		let numberOfTicks = 0;
		const timer = setInterval(() => numberOfTicks++, 5);
		const location = chapter && FakeContentLocation.create(chapter, 99);
		// Both loads run at the same time over one document. They must share the cutting, or pages
		// up to 60 would be made twice.
		const pages = await Promise.all([
			location && stream.loadPageByContentLocation(location),
			chapter && stream.loadPageByReaderDocumentPageIndex(chapter, 60),
		]);
		clearInterval(timer);
		expect(pages.map(String)).toEqual(["0:99", "0:60"]);
		expect(chapter?.pagesMade.map((page) => page.getPageIndex())).toEqual([...Array(100).keys()]);
		// Half a second of cutting in slices of 50 ms; in one go it would leave no room for a single tick.
		expect(numberOfTicks).toBeGreaterThan(4);
	});

	it("settles everything when it is destroyed", async () => {
		const never = () => new Promise<void>(() => {});
		const { documents, stream } = createPageStream([{ wait: never }, { pages: 50, cuttingTimeMs: 5 }]);
		const [, chapter] = documents;
		// Three kinds of pending work: a document that doesn't open, a chapter in the middle of
		// being cut, and a count.
		const loads = [
			stream.loadFirstPage(),
			stream.loadPageByReaderDocumentPageIndex(chapter as never, 49),
			stream.fetchNumberOfPagesPerReaderDocument(true, () => {}),
		];
		// Attached before the stream is destroyed, so that no rejection goes unhandled.
		const results = Promise.allSettled(loads);
		// Cutting 50 pages at 5 ms each takes 250 ms, so after 20 ms it is still under way.
		await new Promise((resolve) => setTimeout(resolve, 20));
		stream.destroy();
		for (const result of await results) {
			expect(result).toMatchObject({ status: "rejected", reason: aborted });
		}
		await expect(stream.loadFirstPage()).rejects.toMatchObject(aborted);
		expect(chapter?.openIterators).toBe(0);
	});
});

describe("counting the pages of a stream", () => {
	it("cuts or estimates reflowable documents only", async () => {
		vi.spyOn(console, "warn").mockImplementation(() => {});
		// The fixed document counts as one page although it has 7, and so does the broken one.
		const documents = [3, { reflowable: false, pages: 7 }, { error: new Error("broken") }, 70];
		for (const estimate of [true, false]) {
			const { documents: opened, stream } = createPageStream(documents);
			const progress: number[] = [];
			expect(
				await stream.fetchNumberOfPagesPerReaderDocument(estimate, (part) => progress.push(part)),
			).toEqual([3, 1, 1, 70]);
			expect(progress).toEqual([0.25, 0.5, 0.75]);
			// Three contexts for four documents: the fixed one is counted without being opened,
			// and those that were opened are given up again.
			expect(opened.flatMap((document) => document.contexts.map((context) => context.isCanceled()))).toEqual([
				true,
				true,
				true,
			]);
			// Neither number can be negative, so a sum of 0 means that no iterator is left open
			// and no page was made, even when counting by cutting.
			expect(opened.every((document) => document.openIterators + document.pagesMade.length === 0)).toBe(true);
		}
		// A scrolled document is a single page, whatever its length.
		const scrolled = createPageStream(documents, { renderer: { flowModes: ["SCROLLED_DOC"] } });
		expect(await scrolled.stream.fetchNumberOfPagesPerReaderDocument(false, () => {})).toEqual([1, 1, 1, 1]);
	});

	it("waits while the view renders, and ends when it is stopped", async () => {
		const { documents, model, stream } = createPageStream([3]);
		model.setVisibleContentRendering(true);
		const counts = stream.fetchNumberOfPagesPerReaderDocument(false, () => {});
		// Time enough for a count to begin if nothing held it back. No document may have been
		// opened by then.
		await new Promise((resolve) => setTimeout(resolve, 60));
		expect(documents[0]?.contexts).toEqual([]);
		model.setVisibleContentRendering(false);
		expect(await counts).toEqual([3]);

		// A change of renderers holds back the counting too, so the stop reaches it while it is
		// still waiting.
		model.setRendererTransitioning(true);
		const stopped = stream.fetchNumberOfPagesPerReaderDocument(false, () => {});
		stream.stopPageCounting();
		await expect(stopped).rejects.toMatchObject(aborted);
	});

	it("closes a document that opens after the counting was stopped", async () => {
		let open = () => {};
		const opened = new Promise<void>((resolve) => {
			open = resolve;
		});
		const { documents, model, stream } = createPageStream([{ pages: 3, wait: () => opened }]);
		const counts = stream.fetchNumberOfPagesPerReaderDocument(false, () => {});
		// The document has been asked to open but is stuck at its wait, which is the moment the
		// test needs.
		await vi.waitFor(() => expect(documents[0]?.contexts).toHaveLength(1));
		model.setVisibleContentRendering(true);
		stream.destroy();
		await expect(counts).rejects.toMatchObject(aborted);
		// The count has long been rejected when the document opens at last. Nobody is left to use
		// its iterator, so it must be closed all the same.
		open();
		await new Promise((resolve) => setTimeout(resolve, 40));
		expect(documents[0]?.openIterators).toBe(0);
	});
});

it("gives documents the size of a page", async () => {
	for (const [flowMode, width, height] of [
		["PAGINATED", 601, 802],
		["SCROLLED_DOC", 600, 801],
	] as const) {
		const { documents, stream } = createPageStream([1], { renderer: { flowModes: [flowMode] } });
		await stream.loadFirstPage();
		const context = documents[0]?.contexts[0];
		expect(context?.getConstrainedPageDimensions()).toEqual({ width, height });
		// An item of 1200.8 by 100 is scaled down to a width of 600, which makes it about 49.97
		// high, given as 50. Paginated pages are one pixel larger each way, hence 601 by 51;
		// scrolled ones stay at 600 by 50.
		expect(context?.getConstrainedPageDimensions({ width: 1200.8, height: 100 })).toEqual({
			width,
			height: 50 + width - 600,
		});
	}
});
