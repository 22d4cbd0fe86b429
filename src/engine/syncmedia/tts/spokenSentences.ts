import { SyncMediaObjectRefType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { TextDirection } from "../../../core/util/enumerations.ts";
import type { IContentBlock, TextAside, TextStretch } from "../../contracts/content.ts";
import { TextEditMap } from "../../support/TextEditMap.ts";
import type { TtsContentBlockRef, TtsContentBlockSource } from "./TtsSyncMediaSegment.ts";

/** A block's text, and what of it isn't part of the running text, such as the readings over words. */
export interface SpokenPart {
	readonly block: IContentBlock;
	readonly asides: readonly TextAside[];
}

interface Piece {
	readonly block: IContentBlock;
	readonly start: number;
	readonly end: number;
	readonly text: TextEditMap;
}

/** Takes texts that follow each other without a gap: a word may begin in one and end in the next. */
export function* readSentences(parts: readonly SpokenPart[]): Generator<TtsContentBlockRef> {
	const texts = parts.map(({ block, asides }) => withoutAsides(block.getTextContent(), asides));
	const cutters = parts.map(cutPieces);
	let index = 0;
	let partStart = 0;
	for (const sentenceEnd of findSentenceEnds(texts.join(""))) {
		const pieces: Piece[] = [];
		for (let isWhole = false; !isWhole; ) {
			const partEnd = partStart + (texts[index]?.length ?? 0);
			const piece = cutters[index]?.(Math.min(sentenceEnd, partEnd) - partStart);
			if (piece) {
				pieces.push(piece);
			}
			isWhole = partEnd >= sentenceEnd;
			if (partEnd <= sentenceEnd) {
				partStart = partEnd;
				index++;
			}
		}
		const ref = joinPieces(pieces);
		if (ref) {
			yield ref;
		}
	}
}

export function withoutAsides(text: string, asides: readonly TextAside[]): string {
	const edited = new TextEditMap(text);
	edited.remove(asides);
	return edited.toString();
}

/** Answers a function that gives the next piece, up to a place in the text without asides. */
function cutPieces({ block, asides }: SpokenPart): (readEnd: number) => Piece {
	const content = block.getTextContent();
	let start = 0;
	let removedLength = 0;
	let asideIndex = 0;
	return (readEnd) => {
		const pieceStart = start;
		const removed: TextStretch[] = [];
		let aside = asides[asideIndex];
		while (aside && aside.start <= readEnd + removedLength) {
			removed.push({ start: aside.start - pieceStart, end: aside.end - pieceStart });
			removedLength += aside.end - aside.start;
			aside = asides[++asideIndex];
		}
		start = readEnd + removedLength;
		const text = new TextEditMap(content.slice(pieceStart, start));
		text.remove(removed);
		return { block, start: pieceStart, end: start, text };
	};
}

/** Null when there is nothing to say. */
function joinPieces(pieces: readonly Piece[]): TtsContentBlockRef | null {
	let behindLast = pieces.length;
	while (behindLast > 0 && !isNonBlankText(pieces[behindLast - 1]?.text.toString())) {
		behindLast--;
	}
	const sources: TtsContentBlockSource[] = [];
	let value = "";
	for (const [index, { block, start, end, text }] of pieces.slice(0, behindLast).entries()) {
		if (value === "" || value.endsWith(" ")) {
			text.trimStart();
		}
		if (index === behindLast - 1) {
			text.trimEnd();
		}
		text.collapseWhitespace();
		if (text.length > 0) {
			sources.push(createSource(block, start, end, text, value.length));
			value += text.toString();
		}
	}
	const [first, ...others] = sources;
	const block = pieces[0]?.block;
	return first && block ? createRef(block, value, [first, ...others]) : null;
}

const closingSigns = "」』”’）)》】";
const openingSigns = "「『“‘（(《【";

const sentenceEnd = new RegExp(
	[
		// A mark and one white space. Rows of dots, as in tables of contents, belong to it.
		"[.:?!]\\s(?:\\s*[.:?!]+(?=\\s|$)){0,500}",
		// Arabic, Urdu and Indian languages. A quotation mark may stand between.
		`[؟۔।॥]["'“”‘’«»)]*\\s`,
		// Chinese, Japanese, Burmese and Khmer need no blank. "។ល។" is "and so on".
		"(?:[。！？။៕]|។(?!ល។))(?![。！？…။។៕])" +
			// Behind a quotation the sentence may go on: 「帰ろう。」と言った。
			`(?:["'${closingSigns}]*(?=[\\s${openingSigns}]|$)|(?![${closingSigns}]))\\s?`,
	].join("|"),
	"g",
);

/** A mark that begins a sentence doesn't end it. */
function* findSentenceEnds(text: string): Generator<number> {
	for (let end = 0; end < text.length; ) {
		sentenceEnd.lastIndex = end + 1;
		end = sentenceEnd.test(text) ? sentenceEnd.lastIndex : text.length;
		yield end;
	}
}

export function createSource(
	block: IContentBlock,
	startOffset: number,
	endOffset: number,
	text: TextEditMap,
	ttsOffset = 0,
): TtsContentBlockSource {
	return { contentBlockId: block.getId(), startOffset, endOffset, srcMap: text.toSourceMapText(), ttsOffset };
}

export function createRef(
	block: IContentBlock,
	value: string,
	sources: TtsContentBlockRef["sources"],
): TtsContentBlockRef {
	return {
		sources,
		text: { dir: TextDirection.LTR, lang: block.getLanguage() ?? "", value },
		type: SyncMediaObjectRefType.TTS_CONTENT_BLOCK,
	};
}
