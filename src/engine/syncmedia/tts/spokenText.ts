/*
 * Decides what of a document is spoken and in which order. One walk over the block tree collects
 * text blocks into a line, which is cut into sentences as soon as a new line or a media block
 * begins. Media blocks are spoken through their alternative text and the blocks that describe
 * them. Two sets remember what was dealt with ahead of the walk, and live only as long as one run
 * of the generator.
 */
import {
	ContentBlockClass,
	MediaContentBlockType,
} from "../../../core/readingsystem/contentBlockEnumerations.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { TreeNodeWalker } from "../../../core/util/TreeNodeWalker.ts";
import type { IContentBlock, IContentBlockTree, ITextLayout } from "../../contracts/content.ts";
import { TextEditMap } from "../../support/TextEditMap.ts";
import { createRef, createSource, readSentences, type SpokenPart, withoutAsides } from "./spokenSentences.ts";
import type { TtsContentBlockRef } from "./TtsSyncMediaSegment.ts";

/** What is read aloud of a document, in reading order. The prefix is spoken before the text of a picture. */
export function* readSpokenTexts(
	tree: IContentBlockTree,
	layout: ITextLayout,
	imageAltTextPrefix: string,
): Generator<TtsContentBlockRef> {
	// Blocks the walk must skip when it gets to them: hidden ones, and descriptions already spoken
	// with a picture. The second set is separate because a hidden block may still describe a
	// picture.
	const passed = new Set<IContentBlock>();
	const described = new Set<IContentBlock>();
	const findById = createIdSearch(tree);
	/** Of the line that is read. */
	const line: SpokenPart[] = [];
	for (const block of walk(tree.getContentBlocks())) {
		if (passed.has(block)) {
			continue;
		}
		const { asides, isFragment } = layout.describe(block);
		// The line stays open here, so text on both sides of a hidden block can still form one
		// sentence.
		if (isHidden(block)) {
			passAll(block, passed);
		} else if (block.getBlockClass() === ContentBlockClass.MEDIA && asides.length === 0) {
			const descriptionId = getAttribute(block, "aria-describedby");
			const description = descriptionId ? findById(descriptionId) : undefined;
			// Nothing is read twice: thousands of pictures can name one long text.
			const parts = description && !described.has(description) ? Array.from(walk([description])) : [];
			// If an earlier picture named one paragraph of a section, a picture that names the
			// whole section gets only the rest.
			const news = parts.filter((part) => !described.has(part));
			for (const part of news) {
				passed.add(part);
				described.add(part);
			}
			const text = describeMedia(block, news, layout, imageAltTextPrefix);
			// Text before the picture has to come out first. The line ends here even if the
			// picture has nothing to say.
			yield* readSentences(line.splice(0));
			if (text.length > 0) {
				yield createRef(block, text.toString(), [createSource(block, 0, 0, text)]);
			}
		} else if (block.getBlockClass() === ContentBlockClass.TEXT) {
			// A fragment continues the line: "Hel" followed by the fragment "lo" is spoken as
			// "Hello".
			if (!isFragment) {
				yield* readSentences(line.splice(0));
			}
			line.push({ block, asides });
		}
	}
	// No block follows that would end the last line.
	yield* readSentences(line);
}

function describeMedia(
	block: IContentBlock,
	description: readonly IContentBlock[],
	layout: ITextLayout,
	imageAltTextPrefix: string,
): TextEditMap {
	const text = new TextEditMap("");
	const alternative = getAttribute(block, "alt");
	// A blank alternative text drops the prefix as well, so that it is never spoken alone. Media
	// other than images have only their description.
	if (block.getBlockType() === MediaContentBlockType.IMAGE && isNonBlankText(alternative)) {
		text.append(imageAltTextPrefix ? `${imageAltTextPrefix} ${alternative}` : alternative);
	}
	const descriptionText = description
		.map((part) => readDescription(part, layout))
		.filter((part) => part !== "")
		.join(" ")
		.trim();
	if (descriptionText) {
		text.append(text.length > 0 ? ` ${descriptionText}` : descriptionText);
	}
	text.collapseWhitespace();
	return text;
}

/** Descriptions that nobody sees are there for voices. */
function readDescription(block: IContentBlock, layout: ITextLayout): string {
	const text = block.getTextContent();
	// A block that consists of nothing but asides would be left empty, so its full text is taken.
	return withoutAsides(text, layout.describe(block).asides) || text;
}

function isHidden(block: IContentBlock): boolean {
	const role = getAttribute(block, "role");
	return role === "presentation" || role === "none" || getAttribute(block, "aria-hidden") === "true";
}

function getAttribute(block: IContentBlock, name: string): string | undefined {
	return block.getAttributes().find(({ localName }) => localName === name)?.value;
}

function passAll(block: IContentBlock, passed: Set<IContentBlock>): void {
	for (const part of walk([block])) {
		passed.add(part);
	}
}

/** Reads the document's ids at the first question. The first block of an id counts. */
function createIdSearch(tree: IContentBlockTree): (id: string) => IContentBlock | undefined {
	// Kept for the whole run: many pictures cost a single extra walk, and a document without
	// descriptions costs none.
	let blocks: Map<string, IContentBlock> | null = null;
	return (id) => {
		if (!blocks) {
			blocks = new Map();
			for (const block of walk(tree.getContentBlocks())) {
				const blockId = getAttribute(block, "id");
				if (blockId !== undefined && !blocks.has(blockId)) {
					blocks.set(blockId, block);
				}
			}
		}
		return blocks.get(id);
	};
}

function* walk(roots: readonly IContentBlock[]): Generator<IContentBlock> {
	const walker = new TreeNodeWalker(roots);
	while (walker.hasNext()) {
		yield walker.next();
	}
}
