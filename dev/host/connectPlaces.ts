import type { BookHost, ContentsEntry } from "./BookHost.ts";
import type { DevHost } from "./DevHost.ts";
import { attempt, createPlaceButton, element } from "./page.ts";

type PageCount = { pageProgressionTimeline: { totalNumberOfPages: number } };
type PageChange = { visibleRange: { start: { pageIndex: number } } };

/** Tells the chapter and the page on show, and leads to others by the contents and by a slider. */
export function connectPlaces({ view }: DevHost, book: BookHost) {
	const slider = element<HTMLInputElement>("page");
	const showPage = () => {
		// Where text is scrolled, a page is a whole chapter.
		const isPage = !book.viewData.scrollState;
		element("pageNumber").textContent = isPage ? `${slider.value} of ${slider.max}` : "";
	};
	// The pages are counted anew whenever the text changes its look.
	view.on("PageProgressionTimelineRecalculated", ({ pageProgressionTimeline }: PageCount) => {
		slider.max = String(pageProgressionTimeline.totalNumberOfPages);
	});
	view.on("PageProgressionTimelineVisibleRangeChanged", ({ visibleRange }: PageChange) => {
		slider.value = String(visibleRange.start.pageIndex + 1);
		showPage();
	});
	slider.oninput = showPage;
	slider.onchange = () =>
		attempt(async () => {
			const page = { pageIndex: Number(slider.value) - 1 };
			const { locator } = await view.request("FetchLocatorFromPageIndex", page);
			await book.goTo(locator);
		});

	let contents: ContentsEntry[] = [];
	let lastQuestion = 0;
	const showChapter = async () => {
		const question = ++lastQuestion;
		const chapter = await book.fetchChapter(book.viewData.readingPosition);
		if (question === lastQuestion) {
			element("chapter").textContent = chapter?.label ?? "";
			for (const [index, button] of [...element("contents").children].entries()) {
				button.ariaCurrent = String(contents[index] === chapter);
			}
		}
	};
	view.on("ModelStateDataChanged", (news: { readingPositionChanged: boolean }) => {
		if (news.readingPositionChanged && book.viewData.readingPosition) {
			showChapter();
		}
	});
	element("contents").ontoggle = () =>
		element("contents").querySelector("[aria-current=true]")?.scrollIntoView({ block: "center" });

	/** For the book that was just opened. */
	return async () => {
		// A book may have none.
		contents = await book.fetchContents().catch(() => []);
		const buttons = contents.map(({ depth, label, locator }) => {
			const button = createPlaceButton(book, locator, label);
			button.style.paddingInlineStart = `${12 + depth * 18}px`;
			return button;
		});
		element("contents").replaceChildren(...buttons);
		await showChapter();
	};
}
