/*
 * Cuts the context before and after a hit out of the running text. The wanted number of characters
 * gives a first cut, which the expand mode moves away from the hit to a block's or a word's
 * boundary, or by one place to keep a surrogate pair whole.
 */
import { TextSearchResultExpandMode } from "../../core/readingsystem/searchEnumerations.ts";
import { isWhitespace } from "../../core/text/whitespace.ts";
import type { RunningText } from "./RunningText.ts";
import type { ITextSearchResultOptions } from "./textSearchOptions.ts";

/** Many languages write without blanks: there, words are cut where the context is long enough. */
const longestWord = 100;

export function getTextBefore(
	running: RunningText,
	start: number,
	options: ITextSearchResultOptions,
): string {
	// For a hit at 30 and 20 characters, the cut is at 10; for one at 15 it would be negative, so
	// the context begins at 0.
	const from = start - options.numberOfCharactersBefore;
	return running.text.slice(from > 0 ? expandBackwards(running, from, options.expandMode) : 0, start);
}

export function getTextAfter(running: RunningText, end: number, options: ITextSearchResultOptions): string {
	const to = end + options.numberOfCharactersAfter;
	const { length } = running.text;
	return running.text.slice(end, to < length ? expandForwards(running, to, options.expandMode) : length);
}

function expandBackwards(running: RunningText, from: number, mode: TextSearchResultExpandMode): number {
	const { text } = running;
	if (mode === TextSearchResultExpandMode.EXPAND_TO_CONTENT_BLOCK_BOUNDARY) {
		return running.getBlockStretch(from).start;
	}
	if (mode === TextSearchResultExpandMode.EXPAND_TO_WORD_BOUNDARY) {
		// In "one two three" a cut at 5 goes back to the blank at 3 and returns 4, which keeps
		// "two" whole. Bound -1 counts as a blank and gives 0.
		for (let bound = from; bound >= from - longestWord; bound--) {
			if (bound < 0 || isWhitespace(text.charCodeAt(bound))) {
				return bound + 1;
			}
		}
	}
	return isInsidePair(text, from) ? from - 1 : from;
}

function expandForwards(running: RunningText, to: number, mode: TextSearchResultExpandMode): number {
	const { text } = running;
	if (mode === TextSearchResultExpandMode.EXPAND_TO_CONTENT_BLOCK_BOUNDARY) {
		return running.getBlockStretch(to).end;
	}
	if (mode === TextSearchResultExpandMode.EXPAND_TO_WORD_BOUNDARY) {
		// The blank's own index is returned, as slice leaves out the character at its end.
		for (let bound = to; bound <= to + longestWord; bound++) {
			if (bound === text.length || isWhitespace(text.charCodeAt(bound))) {
				return bound;
			}
		}
	}
	return isInsidePair(text, to) ? to + 1 : to;
}

/** Whether a cut there would leave half a character. */
function isInsidePair(text: string, offset: number): boolean {
	return /[\ud800-\udbff]/.test(text.charAt(offset - 1)) && /[\udc00-\udfff]/.test(text.charAt(offset));
}
