import { TextSearchQueryWhitespaceMode } from "../../core/readingsystem/searchEnumerations.ts";
import { foldText } from "./FoldedText.ts";
import { lineHyphen } from "./RunningText.ts";
import type { ITextSearchQueryOptions } from "./textSearchOptions.ts";

/** Who searches types those of the keyboard, or copies those of the book. */
const apostrophes = "['\u02bc\u05f3\u2018\u2019\u201a\u201b]";
const quotationMarks = '["\u05f4\u201c\u201d\u201e\u201f]';
/** And the one of Hebrew. */
const hyphens = "[\\-\u2010\u2011\u05be]";
const hyphensAndLineEnds = `${hyphens.slice(0, -1)}${lineHyphen}]`;

/** Lines from right to left show these turned round, and some PDFs hold them as they are shown. */
const turnedSigns = ["[()]", "[«»]"];
const rightToLeftLetter = /[\p{Script=Arabic}\p{Script=Hebrew}]/u;

/**
 * Vowels, lengthened lines and the stress in Russian words: some books write them, but nobody types them. A search for all
 * marks that there are takes twice as long.
 */
const untypedMarks: readonly (readonly [letter: RegExp, marks: string])[] = [
	[/\p{Script=Arabic}/u, "[\u0610-\u061a\u0640\u064b-\u065f\u0670\u06d6-\u06ed\u08d3-\u08ff]*"],
	[/\p{Script=Hebrew}/u, "[\u0591-\u05bd\u05bf\u05c1\u05c2\u05c4\u05c5\u05c7]*"],
	// Breathings of old Slavonic stand between a letter and its stress.
	[/[\p{Script=Cyrillic}\u0485\u0486]/u, "\u0301?"],
];

/** Many leave out the dots of ё and what stands over the alef, and Arabic keyboards lack the Persian letters. */
const sameLetters = ["[её]", "[ЕЁ]", "[اأإآٱ]", "[يی]", "[كک]"];

/** Letters whose other case isn't the one that patterns know: "İstanbul" is written "istanbul", too. */
const furtherCases: Readonly<Record<string, string>> = { i: "[iİ]", I: "[Iı]", İ: "[İi]", ı: "[ıI]" };

/**
 * For folded texts. Null for a text without letters, which would match every gap between words. Where lines end with
 * hyphens, these may or may not belong to the words.
 */
export function createTextSearchPattern(
	text: string,
	{ ignoreCase, whitespaceMode }: ITextSearchQueryOptions,
	hasLineHyphens = false,
): RegExp | null {
	const folded = foldText(text);
	const isRightToLeft = rightToLeftLetter.test(folded);
	let typed = folded;
	for (const [letter, marks] of untypedMarks) {
		// Hindi beside them, and letters of Siberian and old Slavonic books, keep their marks.
		typed = letter.test(folded) ? typed.replace(new RegExp(marks, "gu"), "") : typed;
	}
	if (!/\S/.test(typed)) {
		return null;
	}
	const words = typed.split(/\s+/);
	const sameSigns = [apostrophes, quotationMarks, ...sameLetters, ...(isRightToLeft ? turnedSigns : [])];
	const writeAnyCase = (letter: string, between: string) =>
		/^(?:ss|ß)$/iu.test(letter) ? `(?:s${between}s|ß)` : furtherCases[letter];
	const writeWord = (word: string, between: string) =>
		Array.from(
			word.match(ignoreCase ? /ss|./gisu : /./gsu) ?? [],
			(letter) =>
				(ignoreCase && writeAnyCase(letter, between)) || writeLetter(letter, sameSigns, hasLineHyphens),
		).join(between);
	const pattern =
		whitespaceMode === TextSearchQueryWhitespaceMode.IGNORE
			? writeWord(words.join(""), hasLineHyphens ? `[\\s${lineHyphen}]*` : "\\s*")
			: words
					.map((word) => writeWord(word, hasLineHyphens ? `${lineHyphen}?` : ""))
					.join("\\s+")
					// One blank is enough to begin with: a run of them would be read to its end from each of its blanks.
					.replace(/^\\s\+/, "\\s")
					// Copied text may still have its line's end behind the hyphen.
					.replaceAll(`${hyphensAndLineEnds}\\s+`, `(?:${hyphens}\\s+|${lineHyphen})`);
	return new RegExp(pattern, ignoreCase ? "giu" : "gu");
}

function writeLetter(letter: string, sameSigns: readonly string[], hasLineHyphens: boolean): string {
	if (hyphens.slice(2, -1).includes(letter)) {
		return hasLineHyphens ? hyphensAndLineEnds : hyphens;
	}
	const same = sameSigns.find((signs) => signs.slice(1, -1).includes(letter));
	// Patterns for Unicode allow a backslash before these characters only.
	const written = same ?? letter.replace(/[.*+?^${}()|[\]\\]/, "\\$&");
	const marks = untypedMarks.find(([markedLetter]) => markedLetter.test(letter))?.[1] ?? "";
	return `${written}${marks}`;
}
