import { chapterLimits } from "./chapterLimits.ts";

/** Shorter texts hold too few elements, and needn't be searched. */
const shortText = 5000;
/** With the prefixes that XML allows. */
const formulaStart = /<(?:[\w.-]+:)?math(?:\s[^>]*[^/>])?>/;
const beforeFormulaEnd = /(?=<\/(?:[\w.-]+:)?math\b)/;

/**
 * Empties long formulas behind others. WebKit looks at all parts of a row whenever one is added, even to documents that are
 * only parsed. Works on the markup.
 */
export function limitFormulas(markup: string): string {
	if (markup.length < shortText) {
		return markup;
	}
	let pairs = 0;
	const limit = (part: string) => {
		const start = part.length < shortText ? null : formulaStart.exec(part);
		if (!start) {
			return part;
		}
		const contentStart = start.index + start[0].length;
		const elements = part.slice(contentStart).split(/<(?!\/)/).length;
		const isLong = elements > chapterLimits.siblingsInFormulas;
		pairs += isLong ? elements ** 2 : 0;
		return isLong && pairs > chapterLimits.pairsInFormulas ? part.slice(0, contentStart) : part;
	};
	return markup.split(beforeFormulaEnd).map(limit).join("");
}
