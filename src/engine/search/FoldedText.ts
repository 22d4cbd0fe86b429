import { binarySearch } from "../../core/collections/binarySearch.ts";
import { getOrCreate } from "../../core/collections/getOrCreate.ts";
import { finishWork, type StepwiseWork } from "../support/BackgroundWork.ts";

const lettersWithTwoCodes = [
	// Indic letters with a dot, Greek ones with an accent.
	"\\u0958-\\u095f\\u09dc-\\u09df\\u0a33-\\u0a36\\u0a59-\\u0a5e\\u0b5c\\u0b5d",
	"\\u1f71-\\u1f7d\\u1fbb\\u1fc9\\u1fcb\\u1fd3\\u1fdb\\u1fe3\\u1feb\\u1ff9\\u1ffb",
	// Signs for units, radicals that look like characters, shapes within words.
	"\\u2126\\u212a\\u212b\\u2f00-\\u2fd5\\uf900-\\ufdff\\ufe70-\\ufefc",
	// Letters and digits of full width, Japanese letters of half width.
	"\\uff10-\\uff19\\uff21-\\uff3a\\uff41-\\uff5a\\uff66-\\uff9d",
].join("");

/**
 * Signs that nobody sees, and letters that can be written in several ways: with accents of their own, as ligatures, in
 * the shape they have within a word, from parts, or twice in the tables of characters.
 */
const foldedSigns = new RegExp(
	[
		"\\p{DI}+",
		"[^\\p{M}\\p{DI}]\\p{M}+",
		"[\\u1100-\\u115f][\\u1160-\\u11a7][\\u11a8-\\u11ff]?",
		// Those of half width have their accents behind them.
		`[${lettersWithTwoCodes}][\\uff9e\\uff9f]?`,
	].join("|"),
	"gu",
);

/** Most texts hold none of these ranges, which is soon seen. The commas of Chinese lie in between. */
const perhapsFolded =
	/[\u0300-\u036f\u0483-\u200f\u202a-\u202e\u2060-\u2fff\u3099\u309a\u3164\ua000-\uff00\uff10-\uff19\uff21-\uffff\xad]/;

/** A text in which the same words are always written with the same characters, and the way back. */
export class FoldedText {
	text = "";
	/** Where a stretch begins that is as long in both texts or, if it is an exchange, stands for all of the other. */
	readonly #starts: number[] = [0];
	readonly #sourceStarts: number[] = [0];
	readonly #exchanges = new Set<number>();
	#sourceLength = 0;
	/** The same syllables come again and again: to fold each anew takes twice as long. */
	readonly #foldedRuns = new Map<string, string>();

	*append(source: string): StepwiseWork<void> {
		let copied = 0;
		for (const { 0: run, index } of isFolded(source) ? [] : source.matchAll(foldedSigns)) {
			const folded = getOrCreate(this.#foldedRuns, run, () => foldRun(run));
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

function foldRun(run: string): string {
	return run.replace(/\p{DI}+/gu, "").normalize("NFKC");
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
