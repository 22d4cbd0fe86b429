import type { BookHost } from "./BookHost.ts";
import type { DevHost } from "./DevHost.ts";
import { attempt, create, createPlaceButton, element } from "./page.ts";

type Hit = Record<"matchingText" | "textAfter" | "textBefore", string> & { locator: unknown };

const layerId = 2;
/** So many hits come at a time. */
const batchSize = 20;
const mostListed = 500;

/** Looks for a text in the whole book, lists the hits as they are found, and marks them on the pages. */
export function connectSearch({ markLayer, search, view }: DevHost, book: BookHost) {
	const field = element<HTMLInputElement>("search");
	const defaultViewAnnotationOptions = { rangeStyle: { background: "rgba(255, 140, 0, 0.4)" } };
	let lastId = 0;
	let lastMark = 0;
	view.notify("CreateAnnotationLayer", { layerId });
	markLayer.notify("SetDefaultViewAnnotationOptions", { layerId, defaultViewAnnotationOptions });

	const find = async (queryString: string) => {
		search.notify("DestroyTextQuery", { queryId: lastId });
		search.notify("DestroyIterator", { searchResultIteratorId: lastId });
		markLayer.notify("DestroyAllViewAnnotations", { layerId });
		element("hits").replaceChildren();
		element("hitCount").textContent = "";
		const id = ++lastId;
		const ids = { queryId: id, searchResultIteratorId: id };
		search.notify("CreateTextQuery", { queryId: id, queryString });
		search.notify("ExecuteQuery", { ...ids, readerPublicationDocumentIndexes: book.documents });
		for (let count = 0, isAtEnd = queryString === ""; !isAtEnd; ) {
			const batch = { amount: batchSize, searchResultIteratorId: id };
			const { items } = await search.request<{ items: Hit[] }>("IteratorTake", batch);
			if (id !== lastId) {
				return;
			}
			count += items.length;
			isAtEnd = items.length < batchSize;
			element("hitCount").textContent = `${count || "Nothing"} found${isAtEnd ? "" : " so far"}`;
			const viewAnnotationDefs = items.map(({ locator }) => ({ locator, viewAnnotationId: ++lastMark }));
			markLayer.notify("CreateViewAnnotations", { layerId, viewAnnotationDefs });
			if (count <= mostListed) {
				element("hits").append(...items.map(createEntry));
			}
		}
	};
	const createEntry = ({ locator, matchingText, textAfter, textBefore }: Hit) => {
		const chapter = create("small", {});
		book.fetchChapter(locator).then((entry) => chapter.append(entry?.label ?? ""));
		return createPlaceButton(book, locator, textBefore, create("b", {}, matchingText), textAfter, chapter);
	};
	// Comes with the Enter key, for the same text again too, and when the browser's button empties the field.
	field.addEventListener("search", () => {
		element<HTMLInputElement>("showSide").checked = true;
		field.blur();
		attempt(() => find(field.value.trim()));
	});
	/** To be called before the book is closed: its hits would mark words of the next one. */
	return () => {
		field.value = "";
		find("");
	};
}
