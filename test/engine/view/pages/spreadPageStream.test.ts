/*
 * Walks through streams that lay pages out in spreads, and compares the sides and blank pages they
 * give with the layout a reader should meet. Walks are written down as short strings, so that the
 * layout of a small book fits into one line of a table. Later tests look up pages out of order
 * before they walk, because a lookup must not change what is shown afterwards. A seeded random
 * test then checks rules that hold for whatever book comes up, and the last test looks at the
 * wrapper that gives a page its slot.
 */
import { describe, expect, it } from "vitest";
import { CustomContentPage } from "../../../../src/engine/view/pages/CustomContentPage.ts";
import type { PageStream } from "../../../../src/engine/view/pages/PageStream.ts";
import { SpreadSlotPage, unwrapSpreadSlotPage } from "../../../../src/engine/view/pages/SpreadSlotPage.ts";
import type { IRenderableDocumentPage } from "../../../../src/engine/view/renderableTypes.ts";
import { createPageStream, type PageStreamParts } from "../../../support/createPageStream.ts";
import type { FakeReaderDocumentOptions } from "../../../support/FakeReaderDocument.ts";

/** "L 0:1" for a page, "R -" for a blank one. */
function describePage(page: IRenderableDocumentPage): string {
	// The side comes from the page as the stream hands it out, the name from the page inside the
	// slot wrapper. The first page of the second document on the left thus reads "L 1:0".
	const name = page instanceof CustomContentPage ? "-" : String(unwrapSpreadSlotPage(page));
	return `${page.getSpreadSlot().charAt(0)} ${name}`;
}

/**
 * Turns until the stream reports the end in that direction and returns the pages passed, start
 * included. The following page is loaded before the former one is given back, so the stream holds
 * a page at every moment of the walk. The page reached last stays loaded, and a start that is
 * already the end comes back alone.
 */
async function turnAll(stream: PageStream, start: IRenderableDocumentPage, forward: boolean) {
	const pages = [start];
	for (let page = start; !(forward ? stream.isLastPage(page) : stream.isFirstPage(page)); ) {
		const following = await (forward ? stream.loadNextPage(page) : stream.loadPreviousPage(page));
		stream.unloadPage(page);
		pages.push(following);
		page = following;
	}
	return pages;
}

const fixed = (slot?: "LEFT" | "RIGHT" | "CENTER"): FakeReaderDocumentOptions => ({
	reflowable: false,
	...(slot && { slot }),
});

describe("a stream of spreads", () => {
	// A number stands for text of so many pages. Two documents fixed to the left give "L 0:0, R -,
	// L 1:0": the second can't share the left side of the first spread, so a blank page takes the
	// right. Where documents are skipped, the walk begins with the first one kept, so two skipped
	// out of three leave only document 2.
	const cases: [string, (number | FakeReaderDocumentOptions)[], PageStreamParts, string][] = [
		["begins on the right", [fixed(), fixed(), fixed()], {}, "R 0:0, L 1:0, R 2:0"],
		[
			"begins on the left in a book read from the right",
			[fixed(), fixed()],
			{ direction: "RTL" },
			"L 0:0, R 1:0",
		],
		[
			"begins where the host wants",
			[fixed("CENTER"), fixed()],
			{ options: { defaultStartPageSpreadSlot: "LEFT" } },
			"L 0:0, R 1:0",
		],
		[
			"begins opposite to the page left out before",
			[fixed(), fixed("LEFT"), fixed()],
			{ skippedDocuments: 2 },
			"R 2:0",
		],
		[
			"counts pages left out from the first",
			[fixed("LEFT"), fixed(), fixed()],
			{ skippedDocuments: 2 },
			"R 2:0",
		],
		["begins a spread after text left out", [3, fixed()], { skippedDocuments: 1 }, "L 1:0"],
		["goes on where text ends", [2, fixed(), 1], {}, "R 0:0, L 0:1, R 1:0, L 2:0"],
		["fills the spread before a fixed slot", [fixed("LEFT"), fixed("LEFT")], {}, "L 0:0, R -, L 1:0"],
		["fills the spread of a fixed slot", [fixed("RIGHT"), fixed("RIGHT")], {}, "R 0:0, L -, R 1:0"],
		[
			"lets a page stand alone",
			[fixed("LEFT"), fixed("CENTER"), 1],
			{ spreads: "MIXED" },
			"L 0:0, R -, C 1:0, L 2:0",
		],
	];
	it.each(cases)("%s", async (_, documents, parts, expected) => {
		// The parts of a row come last, so that a row can replace the spread mode, as the one with
		// "MIXED" does.
		const { stream } = createPageStream(documents, { spreads: "TWO_PAGES", ...parts });
		const pages = await turnAll(stream, await stream.loadFirstPage(), true);
		expect(pages.map(describePage).join(", ")).toBe(expected);
	});

	it("puts a blank page into the range of the page beside it", async () => {
		const { stream } = createPageStream([fixed("LEFT"), fixed("LEFT"), fixed("RIGHT"), fixed("RIGHT")], {
			spreads: "TWO_PAGES",
		});
		// The walk gives L 0:0, R -, L 1:0, R 2:0, L -, R 3:0. The first blank closes the spread
		// of document 0 and lies behind its only page, at 0:1. The second opens the spread of 3:0
		// and takes that place, so only the first is the last page of its document.
		const pages = await turnAll(stream, await stream.loadFirstPage(), true);
		const blanks = pages.filter((page) => page instanceof CustomContentPage);
		expect(blanks.map((page) => String(page.getRangeContentLocation()))).toEqual(["0:1", "3:0"]);
		expect(blanks.map((page) => stream.isLastPageOfReaderDocument(page))).toEqual([true, false]);
	});

	it("leaves the page at the reading position on its side when the pages are laid out anew", async () => {
		const { createStream, stream } = createPageStream([2, 5], { spreads: "TWO_PAGES" });
		const pages = await turnAll(stream, await stream.loadFirstPage(), true);
		// Each former page gets a stream of its own that starts from it, as after a new layout. In
		// the walk 1:0 follows R 0:0 and L 0:1 and stands on the right, and it has to stay there
		// although the new stream hasn't walked through document 0.
		for (const formerPage of pages) {
			const page = await createStream(formerPage).loadPageByContentLocation(
				formerPage.getStartContentLocation(),
			);
			expect(describePage(page)).toBe(describePage(formerPage));
		}
	});

	it("keeps chapters together, also when somebody has only looked up the page of one", async () => {
		const { documents, stream } = createPageStream([2, 2], { spreads: "TWO_PAGES" });
		const start = await stream.loadFirstPage();
		const lookedUp = await stream.loadPageByReaderDocumentPageIndex(documents[1] as never, 1);
		// Looked up alone, 1:1 is expected on the right. In the walk below it comes on the left,
		// so the side from the lookup must be gone once the page is unloaded. If it stayed, 1:0
		// would need the left side right after L 0:1, with a blank page between the chapters.
		expect(stream.getExpectedSpreadSlot(lookedUp)).toBe("RIGHT");
		stream.unloadPage(lookedUp);
		const pages = await turnAll(stream, start, true);
		expect(pages.map(describePage).join(", ")).toBe("R 0:0, L 0:1, R 1:0, L 1:1");
	});

	it("keeps chapters together, also when somebody has looked up what lies before a page", async () => {
		const { documents, stream } = createPageStream([2, 2, 3, 2], { spreads: "TWO_PAGES" });
		const start = await stream.loadPageByReaderDocumentPageIndex(documents[3] as never, 0);
		expect(describePage(start)).toBe("L 3:0");
		stream.unloadPage(await stream.loadPageByReaderDocumentPageIndex(documents[2] as never, 2));
		const lookedUp = await stream.loadPageByReaderDocumentPageIndex(documents[2] as never, 0);
		stream.unloadPage(await stream.loadPreviousPage(lookedUp));
		stream.unloadPage(lookedUp);
		// Back from L 3:0 the sides run R 2:2, L 2:1, R 2:0, L 1:1. A side left over from the
		// lookups that disagreed with this order could only be reconciled by a blank page.
		const pages = await turnAll(stream, start, false);
		expect(pages.map(describePage).join(", ")).not.toContain("-");
	});

	it("alternates sides, honours fixed slots and shows the same pages on the way back", async () => {
		let seed = 7;
		// The fixed seed makes a failing round come up again on the next run. The product stays
		// below 2 to the power of 53, so the remainder is exact. The first call turns 7 into
		// 337897, and random(7) of that is 0, so round 0 has a single document.
		const random = (limit: number) => {
			seed = (seed * 48271) % 2147483647;
			return seed % limit;
		};
		for (let round = 0; round < 300; round++) {
			const documents = Array.from({ length: 1 + random(7) }, (): FakeReaderDocumentOptions => {
				const slot = (["AUTO", "AUTO", "LEFT", "RIGHT"] as const)[random(4)] ?? "AUTO";
				return random(2) ? { pages: 1 + random(4), slot } : { reflowable: false, slot };
			});
			const direction = random(2) ? "LTR" : "RTL";
			const { documents: opened, stream } = createPageStream(documents, { direction, spreads: "TWO_PAGES" });
			const startDocument = opened[random(opened.length)];
			if (!startDocument) {
				throw new Error("no document");
			}
			// The page index may lie past the end of a short document, and a page is still
			// expected.
			const start = await stream.loadPageByReaderDocumentPageIndex(startDocument, random(4));
			const toEnd = (await turnAll(stream, start, true)).map(describePage);
			// No document has more than 4 pages, so index 9 asks for the last page. The comparison
			// with the forward walk fails if anything else comes back.
			const lastPage = await stream.loadPageByReaderDocumentPageIndex(opened[opened.length - 1] as never, 9);
			const backward = (await turnAll(stream, lastPage, false)).map(describePage);
			const forward = (await turnAll(stream, await stream.loadFirstPage(), true)).map(describePage);

			const context = JSON.stringify({ direction, documents, forward });
			expect([...backward].reverse(), context).toEqual(forward);
			// A walk from the middle must agree with the tail of the whole walk. It holds at least
			// its start, so the slice is never taken from -0, which would return the whole list.
			expect(forward.slice(-toEnd.length), context).toEqual(toEnd);
			// Sides must take turns: "RLRL" and "LR" match, "LL" and "RR" don't.
			expect(forward.map((page) => page.charAt(0)).join(""), context).toMatch(/^R?(LR)*L?$/);
			expect(`${forward[0]} ${forward[forward.length - 1]}`, context).not.toContain("-");
			for (const [index, { slot = "AUTO" }] of documents.entries()) {
				if (slot !== "AUTO") {
					expect(forward, context).toContain(`${slot.charAt(0)} ${index}:0`);
				}
			}
			const blanks = forward.flatMap((page, position) => (page.endsWith("-") ? position : []));
			// Two blank pages in a row would be an empty spread or a needless turn.
			expect(
				blanks.every((position) => !blanks.includes(position + 1)),
				context,
			).toBe(true);
		}
	});
});

it("hands listeners the page with its slot, not the one inside", async () => {
	const { stream } = createPageStream([2], { spreads: "TWO_PAGES" });
	const page = await stream.loadFirstPage();
	expect(page).toBeInstanceOf(SpreadSlotPage);
	expect(await stream.loadFirstPage()).toBe(page);
	const heard: unknown[] = [];
	const listener = (changed: unknown) => heard.push(changed);
	page.addStateChangeListener(listener);
	// A style with setProperty is all this page needs of an element here.
	page.renderTo({ style: { setProperty() {} } } as unknown as HTMLElement);
	// The set folds repeated notices into one, yet fails when none has come.
	expect(new Set(heard)).toEqual(new Set([page]));
	heard.length = 0;
	page.removeStateChangeListener(listener);
	page.setVisible(true);
	expect(heard).toEqual([]);
});
