import type { CssComponentValue } from "../../css/componentValues.ts";
import { parseWords } from "../cssValues.ts";

const sizeWords = /^(?:(?:xx?|xxx)-(?:small|large)|small|medium|large|smaller|larger)$/i;

export interface FontShorthand {
	size: CssComponentValue;
	/** Null when the shorthand resets it to normal. */
	lineHeight: CssComponentValue | null;
}

/** The parts of a `font` value that set sizes. Null for words such as "inherit" and "caption". */
export function parseFontShorthand(value: string): FontShorthand | null {
	const words = parseWords(value);
	const index = words.findIndex(isSize);
	const size = words[index];
	if (!size) {
		return null;
	}
	const slash = words[index + 1];
	const hasLineHeight = slash?.kind === "delim" && slash.value === "/";
	return { size, lineHeight: (hasLineHeight && words[index + 2]) || null };
}

/** What comes before the size are words and the number of a weight. */
function isSize(word: CssComponentValue): boolean {
	return (
		word.kind === "percentage" ||
		(word.kind === "dimension" && word.unit.toLowerCase() !== "deg") ||
		(word.kind === "number" && word.value === 0) ||
		word.kind === "function-block" ||
		(word.kind === "ident" && sizeWords.test(word.value))
	);
}
