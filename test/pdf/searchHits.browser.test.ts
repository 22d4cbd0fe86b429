import { afterAll, beforeAll, expect, it } from "vitest";
import { ReaderDocumentSearch } from "../../src/engine/search/ReaderDocumentSearch.ts";
import { createPageContext } from "./createPageContext.ts";
import { openPdfView } from "./openPdfView.ts";

const left = ["Loops run in the interpreter at first.", "Later they are compiled, and the"];
/** The last of them holds a space that its font has no name for. */
const right = ["interpreter only looks on. A hyphen-", "ated word is a well-", "known\x02thing."];
const column = (texts: readonly string[], x: number) =>
	texts.map((text, index) => ({ text, x, y: 700 - index * 20, size: 12 }));

let opened: Awaited<ReturnType<typeof openPdfView>>;
beforeAll(async () => {
	const rightFirst = [
		{ text: "Page twelve", x: 320, y: 640, size: 12 },
		{ text: "Chapter", x: 40, y: 640, size: 12 },
	];
	opened = await openPdfView({
		pages: [{ texts: [...column(left, 40), ...column(right, 320), ...rightFirst] }],
	});
});
afterAll(() => opened.close());

/** Each line of a hit as the column and row that it stands in. */
it.each([
	["the interpreter", ["left 0", "left 1, right 0"]],
	["hyphenated", ["right 0, right 1"]],
	["a well-known thing", ["right 1, right 2"]],
	["compiled, and", ["left 1"]],
	["twelve chapter", ["right 3, left 3"]],
])("finds %j and marks each of its lines", async (text, expected) => {
	const [readerDocument] = opened.reader.getSpine();
	const page = await readerDocument?.createRenderableDocument(createPageContext(opened.view).context);
	const hits = await new ReaderDocumentSearch()
		.createTextQuery(text)
		.execute(opened.reader.getSpine())
		.takeRemaining();
	const places = hits.map(async ({ contentLocation }) => {
		// As hosts give it back.
		const location = await opened.reader.fetchContentLocation(contentLocation.toJSON() as object);
		const { rects } = (await page?.fetchOverlayRectsForContentLocation(location)) ?? { rects: [] };
		// The page is shown at half its size.
		return rects
			.map(({ bottom, x }) => `${x < 150 ? "left" : "right"} ${Math.round((bottom - 50) / 10)}`)
			.join(", ");
	});
	expect(await Promise.all(places)).toEqual(expected);
	page?.destroy();
});
