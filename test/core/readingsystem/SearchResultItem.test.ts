/*
 * Checks the JSON form of a search result, where the content location appears as "locator" and
 * content blocks through their serialisable data.
 */
import { expect, it } from "vitest";
import { SearchResultItem } from "../../../src/core/readingsystem/SearchResultItem.ts";

it("serialises its content blocks only when it has them", () => {
	const fields = {
		contentLocation: { toJSON: () => "x:y" },
		matchingText: "b",
		textBefore: "a",
		textAfter: "c",
		readerDocumentIndexInSpine: 2,
	};
	const contentBlocks = [{ toSerializableData: () => 7 }];
	const rest = '"matchingText":"b","textBefore":"a","textAfter":"c","readerDocumentIndexInSpine":2}';
	// Compares texts, so the order of keys counts and an absent "contentBlocks" must leave no key
	// behind.
	expect(JSON.stringify(new SearchResultItem(fields))).toBe(`{"locator":"x:y",${rest}`);
	expect(JSON.stringify(new SearchResultItem({ ...fields, contentBlocks }))).toBe(
		`{"locator":"x:y","contentBlocks":[7],${rest}`,
	);
});
