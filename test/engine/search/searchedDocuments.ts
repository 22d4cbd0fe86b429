import type {
	IContentBlock,
	IContentBlockTree,
	IContentLocation,
} from "../../../src/engine/contracts/content.ts";
import type { IReaderDocument } from "../../../src/engine/contracts/publication.ts";

/** A place is written "block:offset", a stretch "block:offset+length", and a range between two of them "a-b". */
function createLocation(text: string): IContentLocation {
	return {
		createRangeTo: (end: IContentLocation) => createLocation(`${text}-${end}`),
		getLocator: () => text,
		toJSON: () => text,
		toString: () => text,
	} as unknown as IContentLocation;
}

/** A document with these texts as its blocks, the second half inside a container. */
export function createSearchedDocument(texts: readonly string[], indexInSpine = 0) {
	const blocks = texts.map(
		(text, id) =>
			({
				getBlockClass: () => "TEXT",
				getChildren: () => [],
				getContentLocation: (offset: number, length: number) =>
					createLocation(`${id}:${offset}${length > 0 ? `+${length}` : ""}`),
				getId: () => id,
				getTextContent: () => text,
			}) as unknown as IContentBlock,
	);
	const half = Math.ceil(blocks.length / 2);
	const container = { getBlockClass: () => "CONTAINER", getChildren: () => blocks.slice(half) };
	const tree = { getContentBlocks: () => [...blocks.slice(0, half), container] };
	const readerDocument = {
		fetches: 0,
		fetchContentBlockTree: async () => {
			readerDocument.fetches++;
			return tree as unknown as IContentBlockTree;
		},
		getIndexInSpine: () => indexInSpine,
		getSourceContentDocument: () => ({ getContentUrl: () => "book:/a.xhtml" }),
	};
	return readerDocument as typeof readerDocument & IReaderDocument;
}
