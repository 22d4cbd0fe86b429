import { measuringRange } from "../dom/measuringRange.ts";

/** White space at which a line may end. */
const space = /[^\S\u00A0\u202F\uFEFF]/;
/** Scripts whose lines end between characters, mostly written without spaces. The surrogates are those of rare Han. */
const unspaced =
	/[\p{Script=Han}\p{Script=Hangul}\p{Script=Tibetan}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}\u3000-\u303F\uFF00-\uFFEF\uD840-\uD8BF]/u;
const dash = /[\p{Pd}\u200B]/u;
/** Combining marks, joiners and the second halves of surrogate pairs. */
const joinedToPrevious = /\p{M}|\u200D|[\uDC00-\uDFFF]/u;
/** What is longer is no word but an address or the like, and may be split anywhere. */
const longestWord = 100;

/**
 * The offset where the last line of the text ends that does not reach past the limit; 0 when there is none.
 * It costs a few measurements for the whole text, not one per word.
 */
export function findLastFittingOffset(text: Text, bottomLimit: number): number {
	const { data } = text;
	// A first letter may be set as large as three lines, so measuring starts behind it.
	const start = data.length - data.trimStart().length + 1;
	const range = measuringRange(text.ownerDocument);
	let fitting = start;
	let tooFar = data.length + 1;
	range.selectNodeContents(text);
	range.setStart(text, Math.min(start, data.length));
	while (tooFar - fitting > 1) {
		const middle = (fitting + tooFar) >> 1;
		range.setEnd(text, middle);
		if (range.getBoundingClientRect().bottom > bottomLimit) {
			tooFar = middle;
		} else {
			fitting = middle;
			range.setStart(text, fitting);
		}
	}
	if (fitting === start) {
		// At most the first letter fits, as in a line that ends behind it.
		range.setStart(text, start - 1);
		range.setEnd(text, start);
		if (range.getBoundingClientRect().bottom > bottomLimit) {
			return 0;
		}
	}
	return findLineEnd(data, fitting);
}

/**
 * From the last character that fits back to where the line can end. Inside a word the browser may have added
 * a hyphen, which would be missing at the end of a page.
 */
function findLineEnd(data: string, fitting: number): number {
	let offset = fitting;
	if (!dash.test(data.charAt(fitting - 1))) {
		while (offset > 0 && !isBetweenWords(data, offset)) {
			offset--;
		}
		if (fitting - offset > longestWord) {
			offset = fitting;
		}
	}
	while (offset < data.length && offset > 0 && space.test(data.charAt(offset))) {
		offset++;
	}
	return offset;
}

function isBetweenWords(data: string, offset: number): boolean {
	const before = data.charAt(offset - 1);
	const after = data.charAt(offset);
	return (
		space.test(before) ||
		space.test(after) ||
		((unspaced.test(before) || unspaced.test(after)) && !joinedToPrevious.test(after))
	);
}
