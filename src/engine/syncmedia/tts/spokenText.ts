import {
	ContentBlockClass,
	MediaContentBlockType,
} from "../../../core/readingsystem/contentBlockEnumerations.ts";
import { SyncMediaObjectRefType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { TextDirection } from "../../../core/util/enumerations.ts";
import { TreeNodeWalker } from "../../../core/util/TreeNodeWalker.ts";
import type {
	IContentBlock,
	IContentBlockTree,
	ITextLayout,
	TextAside,
	TextStretch,
} from "../../contracts/content.ts";
import { TextEditMap } from "../../support/TextEditMap.ts";
import type { TtsContentBlockRef } from "./TtsSyncMediaSegment.ts";

/** In one block. The longest novels have as many in all. Apps get a list of them, which no phone could take at any length. */
const mostSentences = 50_000;
/** In letters. What follows is read in pieces at least as long. */
const longPiece = 1000;

/** What is read aloud of a document, in reading order. The prefix is spoken before the text of a picture. */
export function* readSpokenTexts(
	tree: IContentBlockTree,
	layout: ITextLayout,
	imageAltTextPrefix: string,
): Generator<TtsContentBlockRef> {
	const passed = new Set<IContentBlock>();
	const described = new Set<IContentBlock>();
	const findById = createIdSearch(tree);
	for (const block of walk(tree.readingOrder ?? tree.getContentBlocks())) {
		if (passed.has(block)) {
			continue;
		}
		const { asides } = layout.describe(block);
		if (isHidden(block)) {
			passAll(block, passed);
		} else if (block.getBlockClass() === ContentBlockClass.MEDIA && asides.length === 0) {
			const descriptionId = getAttribute(block, "aria-describedby");
			const description = descriptionId ? findById(descriptionId) : undefined;
			// Nothing is read twice: thousands of pictures can name one long text.
			const parts = description && !described.has(description) ? Array.from(walk([description])) : [];
			const news = parts.filter((part) => !described.has(part));
			for (const part of news) {
				passed.add(part);
				described.add(part);
			}
			const text = describeMedia(block, news, layout, imageAltTextPrefix);
			if (text.length > 0) {
				yield createRef(block, 0, 0, text);
			}
		} else if (block.getBlockClass() === ContentBlockClass.TEXT) {
			yield* readSentences(block, asides);
		}
	}
}

/** Leaves out what isn't part of the running text, such as the readings over words. */
function* readSentences(block: IContentBlock, asides: readonly TextAside[]): Generator<TtsContentBlockRef> {
	const content = block.getTextContent();
	let start = 0;
	let removedLength = 0;
	let asideIndex = 0;
	for (const readEnd of findSentenceEnds(withoutAsides(content, asides))) {
		const removed: TextStretch[] = [];
		let aside = asides[asideIndex];
		while (aside && aside.start <= readEnd + removedLength) {
			removed.push({ start: aside.start - start, end: aside.end - start });
			removedLength += aside.end - aside.start;
			aside = asides[++asideIndex];
		}
		const end = readEnd + removedLength;
		const text = new TextEditMap(content.slice(start, end));
		text.remove(removed);
		text.trimStart();
		text.trimEnd();
		text.collapseWhitespace();
		if (text.length > 0) {
			yield createRef(block, start, end, text);
		}
		start = end;
	}
}

function withoutAsides(text: string, asides: readonly TextAside[]): string {
	const edited = new TextEditMap(text);
	edited.remove(asides);
	return edited.toString();
}

/** A sentence ends behind a mark and one white space. A mark that begins it doesn't end it. */
function* findSentenceEnds(text: string): Generator<number> {
	const mark = /[.:?!]\s/g;
	let count = 0;
	for (let end = 0; end < text.length; count++) {
		mark.lastIndex = end + (count < mostSentences ? 1 : longPiece);
		end = mark.test(text) ? mark.lastIndex : text.length;
		yield end;
	}
}

function describeMedia(
	block: IContentBlock,
	description: readonly IContentBlock[],
	layout: ITextLayout,
	imageAltTextPrefix: string,
): TextEditMap {
	const text = new TextEditMap("");
	const alternative = getAttribute(block, "alt");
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
	return withoutAsides(text, layout.describe(block).asides) || text;
}

function createRef(
	block: IContentBlock,
	startOffset: number,
	endOffset: number,
	text: TextEditMap,
): TtsContentBlockRef {
	return {
		sources: [
			{
				contentBlockId: block.getId(),
				startOffset,
				endOffset,
				srcMap: text.toSourceMapText(),
				ttsOffset: 0,
			},
		],
		text: { dir: TextDirection.LTR, lang: block.getLanguage() ?? "", value: text.toString() },
		type: SyncMediaObjectRefType.TTS_CONTENT_BLOCK,
	};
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
