/*
 * Builds reader documents in memory from short strings, so that a test can write readings, hidden
 * text and line-end hyphens inline. Each string is parsed into its plain text and the offsets of
 * its asides, and from that come the blocks, a tree and a document that counts how often its tree
 * is fetched. Locations are mere strings, which tests compare directly.
 */
import type {
	IContentBlock,
	IContentBlockTree,
	IContentLocation,
	TextAside,
	TextPoint,
	TextStretch,
} from "../../../src/engine/contracts/content.ts";
import type { IReaderDocument } from "../../../src/engine/contracts/publication.ts";

/** A place is written "block:offset-offset" or, over several blocks, "block:offset-block:offset". */
function createLocation(text: string): IContentLocation {
	return { getLocator: () => text, toJSON: () => text, toString: () => text } as unknown as IContentLocation;
}

const kinds = { "{": "READING", "<": "HIDDEN", "~": "HYPHEN" } as const;

/** Readings stand over one character. Reads "山{やま}", "a<hidden>" and "inter~-~": signs around an aside are no part of the text. */
function readText(written: string) {
	const asides: TextAside[] = [];
	const wordsWithReadings: TextStretch[] = [];
	let text = "";
	// The capturing group makes split keep the signed parts: "山{やま}路" becomes "山", "{やま}" and "路".
	// Empty parts match no kind and add nothing.
	for (const part of written.split(/(\{[^}]*\}|<[^>]*>|~[^~]*~)/)) {
		const kind = kinds[part.charAt(0) as keyof typeof kinds];
		const own = kind ? part.slice(1, -1) : part;
		if (kind) {
			// Offsets count the text without signs but with the asides. For "山{やま}" the text is
			// "山やま", the aside 1 to 3 and its word 0 to 1.
			const start = text.length;
			asides.push({ kind, start, end: start + own.length });
			if (kind === "READING") {
				wordsWithReadings.push({ start: start - 1, end: start });
			}
		}
		text += own;
	}
	return { text, asides, wordsWithReadings };
}

/** A document with these texts as its blocks, the second half inside a container. A text may go on behind "+". */
export function createSearchedDocument(texts: readonly string[], indexInSpine = 0) {
	const layouts = texts.map((text) => ({
		...readText(text.replace(/^\+/, "")),
		isContinuation: text.startsWith("+"),
	}));
	// A block's id is its index in the given texts; describe relies on that to find the layout.
	const blocks = layouts.map(
		({ text }, id) =>
			({
				getBlockClass: () => "TEXT",
				getChildren: () => [],
				getContentLocation: (offset: number, length: number) =>
					createLocation(`${id}:${offset}-${offset + length}`),
				getId: () => id,
				getTextContent: () => text,
				isAfter: (other: IContentBlock) => id > other.getId(),
			}) as unknown as IContentBlock,
	);
	// Three texts give two blocks at the top and one in the container; a single text leaves the
	// container empty.
	const half = Math.ceil(blocks.length / 2);
	const container = { getBlockClass: () => "CONTAINER", getChildren: () => blocks.slice(half) };
	const tree = {
		createTextLocation: (start: TextPoint, end: TextPoint) => {
			// The second block id is written only when it differs: "0:4-7", but "0:4-1:2".
			const [first, last] = [start.block.getId(), end.block.getId()];
			return createLocation(`${first}:${start.offset}-${first === last ? "" : `${last}:`}${end.offset}`);
		},
		fetchTextLayout: async () => ({ describe: (block: IContentBlock) => layouts[block.getId()] }),
		getContentBlocks: () => [...blocks.slice(0, half), container],
	};
	const readerDocument = {
		fetches: 0,
		tree,
		// The same tree object is returned each time, so a test may replace its methods
		// beforehand.
		fetchContentBlockTree: async () => {
			readerDocument.fetches++;
			return tree as unknown as IContentBlockTree;
		},
		getIndexInSpine: () => indexInSpine,
		getReaderPublication: () => ({ getReadingSystemEngine: () => ({ getReaderViews: () => [] }) }),
		getSourceContentDocument: () => ({ getContentUrl: () => "book:/a.xhtml" }),
	};
	return readerDocument as unknown as typeof readerDocument & IReaderDocument;
}
