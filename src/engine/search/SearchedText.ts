/*
 * Builds two running texts from a document's text blocks and finds a pattern in both. The shown
 * text leaves out all asides, while the spoken one keeps the readings and leaves out the words
 * that they belong to. Matches in the spoken text are carried over to places in the shown one, so
 * that both series can be merged in order. Reading yields after each block, which lets the caller
 * pause.
 */
import { ContentBlockClass } from "../../core/readingsystem/contentBlockEnumerations.ts";
import { TreeNodeWalker } from "../../core/util/TreeNodeWalker.ts";
import type {
	BlockTextLayout,
	IContentBlock,
	IContentBlockTree,
	ITextLayout,
	TextPoint,
	TextStretch,
} from "../contracts/content.ts";
import type { StepwiseWork } from "../support/BackgroundWork.ts";
import { RunningText } from "./RunningText.ts";

export interface TextMatch {
	readonly text: string;
	readonly startPoint: TextPoint;
	readonly endPoint: TextPoint;
	/** Where it stands in the shown text. */
	readonly place: TextStretch;
}

/** The texts of a document's blocks as they are read on its pages. */
export class SearchedText {
	readonly shown = new RunningText();
	/** Has readings in place of the words below them. Empty in documents without any. */
	readonly #spoken = new RunningText();
	/** Whether words go on in the next line behind a hyphen. */
	#hasLineHyphens = false;

	static *read(tree: IContentBlockTree, layout: ITextLayout): StepwiseWork<SearchedText> {
		const searched = new SearchedText();
		const blocks: IContentBlock[] = [];
		let hasReadings = false;
		const walker = new TreeNodeWalker(tree.getContentBlocks());
		while (walker.hasNext()) {
			const block = walker.next();
			if (block.getBlockClass() === ContentBlockClass.TEXT) {
				const described = layout.describe(block);
				yield* searched.#appendShown(block, described);
				hasReadings ||= described.asides.some(({ kind }) => kind === "READING");
				blocks.push(block);
				yield;
			}
		}
		// A second pass, since the spoken text also needs the blocks that came before the first
		// reading.
		for (const block of hasReadings ? blocks : []) {
			yield* searched.#appendSpoken(block, layout.describe(block));
			yield;
		}
		return searched;
	}

	hasLineHyphens(): boolean {
		return this.#hasLineHyphens;
	}

	/** In the order of the shown text. */
	*findMatches(pattern: RegExp): Generator<TextMatch> {
		const spokenMatches = this.#findSpokenMatches(pattern);
		let spoken = spokenMatches.next();
		for (const match of findIn(this.shown, pattern)) {
			// Spoken matches go first where both begin together: spoken starts 4 and 9 with shown
			// starts 4 and 7 give 4 (spoken), 4, 7, 9.
			while (!spoken.done && spoken.value.place.start <= match.place.start) {
				yield spoken.value;
				spoken = spokenMatches.next();
			}
			yield match;
		}
		while (!spoken.done) {
			yield spoken.value;
			spoken = spokenMatches.next();
		}
	}

	/** Only those that hold a reading: the others are found in the shown text, too. */
	*#findSpokenMatches(pattern: RegExp): Generator<TextMatch, undefined> {
		for (const match of findIn(this.#spoken, pattern)) {
			// With a word at 0 to 2 of the first block and its reading at 2 to 5, a match of the
			// whole reading gets the empty place 2 to 2. The shown text there differs from the
			// match, so it is yielded.
			const start = this.shown.findPlace(match.startPoint);
			const end = Math.max(this.shown.findPlace(match.endPoint), start);
			if (this.shown.text.slice(start, end) !== match.text) {
				yield { ...match, place: { start, end } };
			}
		}
	}

	*#appendShown(block: IContentBlock, { asides, isContinuation }: BlockTextLayout): StepwiseWork<void> {
		const text = block.getTextContent();
		// A continuation gets no gap, so a word that runs over from the block before it can still
		// be found.
		if (!isContinuation) {
			this.shown.appendGap();
		}
		yield* this.shown.append(block, text, asides);
		const last = asides[asides.length - 1];
		// A soft hyphen is simply left out. Another one may belong to the word, so a mark in the
		// folded text lets the pattern take it either way.
		if (last?.kind === "HYPHEN" && text.charAt(last.start) !== "\u00ad") {
			this.shown.appendLineHyphen();
			this.#hasLineHyphens = true;
		}
	}

	*#appendSpoken(
		block: IContentBlock,
		{ asides, isContinuation, wordsWithReadings = [] }: BlockTextLayout,
	): StepwiseWork<void> {
		if (!isContinuation) {
			this.#spoken.appendGap();
		}
		const others = asides.filter(({ kind }) => kind !== "READING");
		// The two lists are merged by start because append cuts the text from front to back.
		const leftOut = [...others, ...wordsWithReadings].sort((a, b) => a.start - b.start);
		yield* this.#spoken.append(block, block.getTextContent(), leftOut);
	}
}

function* findIn(running: RunningText, pattern: RegExp): Generator<TextMatch> {
	const { folded, text } = running;
	// matchAll works on a copy of the pattern, so the two searches that findMatches runs by turns
	// don't disturb each other.
	for (const { 0: found, index } of folded.text.matchAll(pattern)) {
		// Indexes of the folded text are mapped back by first and last character: a match of 3 at
		// index 5 looks up 5 and 7.
		const place = { start: folded.findStart(index), end: folded.findEnd(index + found.length - 1) };
		const points = running.findPoints(place);
		if (points) {
			const [startPoint, endPoint] = points;
			yield { text: text.slice(place.start, place.end), startPoint, endPoint, place };
		}
	}
}
