import { getSelectedText } from "../../../engine/input/copiedText.ts";

/**
 * The selected text of a fixed page. Words are often placed one by one there, and browsers leave out the blanks
 * between them.
 */
export function getPlacedText(selection: Selection): string {
	const text = getSelectedText(selection);
	return selection.rangeCount === 0 ? text : restoreBlanks(text, selection.getRangeAt(0).toString());
}

/** Puts in the blanks that only the source has. If its letters are others, the text stays as it is. */
export function restoreBlanks(text: string, source: string): string {
	const letters = text.replace(/\s+/g, "");
	if (letters !== source.replace(/\s+/g, "")) {
		return text;
	}
	const sourceBlanks = findBlanks(source.trim());
	if (sourceBlanks.size > letters.length / 2) {
		// Letters were placed one by one, each in a line of the source.
		return text;
	}
	const blanks = findBlanks(text);
	let result = blanks.get(0) ?? "";
	for (let end = 1; end <= letters.length; end++) {
		const isMissing = end < letters.length && sourceBlanks.has(end);
		result += letters.charAt(end - 1) + (blanks.get(end) ?? (isMissing ? " " : ""));
	}
	return result;
}

/** By the number of letters before them. */
function findBlanks(text: string): Map<number, string> {
	const blanks = new Map<number, string>();
	let letters = 0;
	for (const part of text.split(/(\s+)/)) {
		if (/^\s/.test(part)) {
			blanks.set(letters, part);
		} else {
			letters += part.length;
		}
	}
	return blanks;
}
