import { binarySearch } from "../../core/collections/binarySearch.ts";
import { finishWork, type StepwiseWork } from "../support/BackgroundWork.ts";

/**
 * Signs that nobody sees, and letters that can be written in several ways: with accents of their own, as ligatures, in
 * the shape they have within a word, from parts, or twice in the tables of characters.
 */
const foldedSigns =
	/\p{DI}+|[^\p{M}\p{DI}]\p{M}+|[\u1100-\u115f][\u1160-\u11a7][\u11a8-\u11ff]?|[\u2126\u212a\u212b\uf900-\ufdff\ufe70-\ufefc]/gu;

/** Most texts hold none of these ranges, which is soon seen. */
const perhapsFolded = /[\u0300-\u200f\u202a-\u202e\u2060-\u2fff\u3095-\u309a\u3164\ua000-\uffff\u00ad]/;

/** A text in which the same words are always written with the same characters, and the way back. */
export class FoldedText {
	text = "";
	/** Where a stretch begins that is as long in both texts or, if it is an exchange, stands for all of the other. */
	readonly #starts: number[] = [0];
	readonly #sourceStarts: number[] = [0];
	readonly #exchanges = new Set<number>();
	#sourceLength = 0;

	*append(source: string): StepwiseWork<void> {
		let copied = 0;
		for (const { 0: run, index } of isFolded(source) ? [] : source.matchAll(foldedSigns)) {
			const folded = run.replace(/\p{DI}+/gu, "").normalize("NFKC");
			if (folded !== run) {
				this.appendPlain(source.slice(copied, index));
				this.exchange(run.length, folded);
				copied = index + run.length;
			}
			yield;
		}
		this.appendPlain(copied === 0 ? source : source.slice(copied));
	}

	/** Has a text in place of so many characters of the source. */
	exchange(sourceLength: number, text: string): void {
		if (text) {
			this.#exchanges.add(this.#starts.length);
			this.#startStretch();
		}
		this.text += text;
		this.#sourceLength += sourceLength;
		this.#startStretch();
	}

	/** The place in the source at which a character begins. */
	findStart(index: number): number {
		const stretch = this.#findStretch(index);
		const start = this.#sourceStarts[stretch] ?? 0;
		return this.#exchanges.has(stretch) ? start : start + index - (this.#starts[stretch] ?? 0);
	}

	/** The place behind it. */
	findEnd(index: number): number {
		const stretch = this.#findStretch(index);
		return this.#exchanges.has(stretch)
			? (this.#sourceStarts[stretch + 1] ?? this.#sourceLength)
			: this.findStart(index) + 1;
	}

	/** Appends what is the same in both texts. */
	appendPlain(text: string): void {
		this.text += text;
		this.#sourceLength += text.length;
	}

	#startStretch(): void {
		this.#starts.push(this.text.length);
		this.#sourceStarts.push(this.#sourceLength);
	}

	#findStretch(index: number): number {
		const isBehind = (stretch: number) => (this.#starts[stretch] ?? 0) > index;
		return binarySearch(this.#starts.length, (stretch) => (isBehind(stretch) ? -1 : 1), "before");
	}
}

/** In many scripts most letters have marks, but are written in one way only. To ask for all at once is quick. */
function isFolded(source: string): boolean {
	return !perhapsFolded.test(source) || (source.normalize("NFKC") === source && !/\p{DI}/u.test(source));
}

export function foldText(text: string): string {
	const folded = new FoldedText();
	finishWork(folded.append(text));
	return folded.text;
}
