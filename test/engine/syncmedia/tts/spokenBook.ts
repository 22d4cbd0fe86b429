/*
 * Builds small books for the read-aloud tests from strings and `BlockParts`. `createSpokenBook`
 * makes an engine and a publication, and has each document answer `fetchContentBlockTree` with a
 * tree from `createTree`. The blocks of a tree share one array in which a block's id is its index,
 * and locations find their block through that same array. `textLayout` tells what in a block is
 * hidden or a reading, judged from its attributes and the braces in its text.
 */
import { Locator } from "../../../../src/core/locators/Locator.ts";
import type {
	IContentBlock,
	IContentBlockTarget,
	IContentBlockTree,
	IContentLocation,
	ITextLayout,
} from "../../../../src/engine/contracts/content.ts";
import type { IReaderDocument } from "../../../../src/engine/contracts/publication.ts";
import { ReadingSystemEngine } from "../../../../src/engine/ReadingSystemEngine.ts";
import { FakeReaderPublication } from "../../../support/FakeReaderPublication.ts";

export interface BlockParts {
	attributes?: Record<string, string>;
	children?: readonly (string | BlockParts)[];
	/** Whether its text is a piece of the one before it. */
	isFragment?: boolean;
	/** A picture without text. */
	isImage?: boolean;
	language?: string;
	text?: string;
}

/** A place in the text of one block. Its text reads "document/block:start-end". */
export interface TextLocation extends IContentLocation {
	toString(): string;
}

/** A book whose documents hold these blocks. A text stands for a block of text; null for an unreadable document. */
export function createSpokenBook(documents: readonly (readonly (string | BlockParts)[] | null)[]) {
	const engine = new ReadingSystemEngine();
	const publication = new FakeReaderPublication(
		documents.map(() => 1),
		{ engine },
	);
	publication.documents.forEach((readerDocument, index) => {
		// Builds a new tree on each call, so blocks fetched twice are different objects with equal
		// ids. An empty list is a readable document without blocks; null makes the promise reject.
		readerDocument.fetchContentBlockTree = async () => {
			const blocks = documents[index];
			if (!blocks) {
				throw new Error("unreadable");
			}
			return createTree(readerDocument, blocks) as never;
		};
	});
	return { engine, publication };
}

export function createTree(
	readerDocument: IReaderDocument,
	parts: readonly (string | BlockParts)[],
): IContentBlockTree {
	const blocks: IContentBlock[] = [];
	// Takes its id and enters the array before its children are made, so ids follow reading order:
	// `[{ children: ["a", "b"] }, "c"]` gives the container 0, "a" 1, "b" 2 and "c" 3.
	const create = (given: string | BlockParts): IContentBlock => {
		const {
			attributes = {},
			children = [],
			isImage,
			language,
			text = "",
		} = typeof given === "string" ? { text: given } : given;
		const id = blocks.length;
		const block = {
			getAttributes: () =>
				Object.entries(attributes).map(([localName, value]) => ({
					localName,
					namespaceURI: null,
					prefix: null,
					value,
				})),
			// A picture comes first, whatever its text. A block without text counts as a
			// container, even if it has no children.
			getBlockClass: () => (isImage ? "MEDIA" : text ? "TEXT" : "CONTAINER"),
			getBlockType: () => (isImage ? "IMAGE" : text ? "PARAGRAPH" : "GENERIC"),
			// `childBlocks` and `tree` are declared further down, so these methods can't be called
			// until the tree is complete.
			getChildren: () => childBlocks,
			getContentBlockTree: () => tree,
			// Without a length the range runs to the end of the text: on 18 characters the default
			// is 0 to 18, while `(14, 5)` gives 14 to 19.
			getContentLocation: (start = 0, length = text.length - start) =>
				createLocation(readerDocument, blocks, id, start, start + length),
			getId: () => id,
			getLanguage: () => language ?? null,
			isFragment: typeof given !== "string" && given.isFragment,
			getTextContent: () => text,
		} as unknown as IContentBlock;
		blocks.push(block);
		const childBlocks = children.map(create);
		return block;
	};
	const topBlocks = parts.map(create);
	const tree = {
		fetchTextLayout: async () => textLayout,
		getContentBlockById: (id: number) => blocks[id] ?? null,
		getContentBlocks: () => topBlocks,
		getReaderDocument: () => readerDocument,
	} as unknown as IContentBlockTree;
	return tree;
}

/** What stands in braces is the reading of the word before it. */
const textLayout: ITextLayout = {
	describe(block) {
		const text = block.getTextContent();
		const isHidden = block.getAttributes().some(({ localName }) => localName === "hidden");
		// A hidden block is one aside over its whole text, and its braces are no longer looked at.
		// Otherwise each pair of braces is an aside, the braces included: in "山{やま. }路" it runs
		// from 1 to 7.
		const asides = isHidden
			? [{ kind: "HIDDEN" as const, start: 0, end: text.length }]
			: Array.from(text.matchAll(/\{.*?\}/g), ({ 0: { length }, index: start = 0 }) => ({
					kind: "READING" as const,
					start,
					end: start + length,
				}));
		// The flag isn't part of `IContentBlock`; `createTree` adds it to its blocks, hence the
		// cast.
		const { isFragment = false } = block as { isFragment?: boolean };
		return { asides, isContinuation: isFragment, isFragment };
	},
};

function createLocation(
	readerDocument: IReaderDocument,
	blocks: readonly IContentBlock[],
	blockId: number,
	start: number,
	end: number,
): TextLocation {
	// Another place in the same block, used to collapse the range to one of its ends.
	const at = (from: number, to: number) => createLocation(readerDocument, blocks, blockId, from, to);
	const text = `${readerDocument.getIndexInSpine()}/${blockId}:${start}-${end}`;
	return {
		collapseToEnd: () => at(end, end),
		collapseToStart: () => at(start, start),
		// Gives one target, at the start, for a range as well. An id without a block gives an
		// empty list.
		fetchContentBlockTargets: async () => {
			const block = blocks[blockId];
			return block
				? [{ getCharOffset: () => start, getContentBlock: () => block } as IContentBlockTarget]
				: [];
		},
		fetchNavigationItemReferences: () => Promise.reject(new Error("no navigation")),
		getLocator: () => new Locator(text, []),
		getReaderDocuments: () => [readerDocument],
		isRange: () => end > start,
		toString: () => text,
	} as unknown as TextLocation;
}
