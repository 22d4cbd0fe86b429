/// <reference types="vite/client" />
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { openArchive } from "../openBook.ts";

const books = import.meta.glob<string>(
	"../../../../samples/books/{childrens-literature,georgia-cfi,kusamakura-preview,moby-dick-mo,regime-anticancer-arabic,svg-in-spine,wasteland-otf-obf}.epub",
	{ query: "?url", import: "default", eager: true },
);

let close = () => {};
beforeEach(() => {
	for (const level of ["info", "warn", "error"] as const) {
		vi.spyOn(console, level).mockImplementation(() => {});
	}
});
afterEach(() => {
	vi.restoreAllMocks();
	close();
	close = () => {};
});

describe.skipIf(Object.keys(books).length === 0)("positions in a book", () => {
	it.each(Object.entries(books))(
		"lead to places that lead back: %s",
		async (_, url) => {
			const { readerPublication, close: closeBook } = await openArchive(url);
			// Kept before the timelines are built, so that a failing check still closes the book.
			close = closeBook;
			const spine = readerPublication.getSpine();
			for (const unit of ["CHARACTERS", "WORDS"] as const) {
				const timeline = await readerPublication.createContentPositionTimeline(spine, { unit });
				const length = timeline.getLength();
				// Takes about 50 samples of a long book but never steps by less than one unit. A
				// length of 120 gives steps of 2.4, and so the positions 0, 2, 4, 7 and so on.
				const distance = Math.max(length / 50, 1);
				for (let place = 0; place <= length; place += distance) {
					const position = Math.floor(place);
					const location = await timeline.fetchContentLocation(position);
					// The locator goes through its text form, so that writing and parsing it are
					// tested too.
					const found = await timeline.fetchTimelinePosition(String(location.getLocator()));
					if (found !== position) {
						// All units of a picture lie at its start.
						expect(found).toBeLessThan(position);
						// The way back may end earlier only when both positions share one locator.
						const same = await timeline.fetchContentLocation(found);
						expect(String(same.getLocator()), `${unit} ${position}`).toBe(String(location.getLocator()));
					}
				}
			}
		},
		120_000,
	);
});
