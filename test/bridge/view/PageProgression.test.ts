/*
 * Checks how long an announced page timeline stays valid. The fake view never has a timeline of
 * its own, so what getTimeline returns can only come from the event told before, and it must throw
 * again once the view reports another book.
 */
import { expect, it } from "vitest";
import { PageProgression } from "../../../src/bridge/view/PageProgression.ts";
import type { ReaderView } from "../../../src/engine/view/ReaderView.ts";

it("keeps the page numbers of a book while they are counted anew, but not for the next book", () => {
	let tell: (event: object) => void = () => {};
	let books = ["one"];
	const view = {
		addEngineEventListener: (_type: string, listener: typeof tell) => {
			tell = listener;
		},
		getPageProgressionTimeline: () => null,
		getReaderPublications: () => books,
	};
	const pageProgression = new PageProgression(view as unknown as ReaderView);
	expect(() => pageProgression.getTimeline()).toThrow("PAGE_PROGRESSION_TIMELINE_NOT_AVAILABLE");
	tell({ pageProgressionTimeline: "pages of one" });
	expect(pageProgression.getTimeline()).toBe("pages of one");
	books = ["two"];
	expect(() => pageProgression.getTimeline()).toThrow("PAGE_PROGRESSION_TIMELINE_NOT_AVAILABLE");
});
