import { addBlanks } from "./addBlanks.ts";
import { getProgress, isRightToLeft } from "./lineDirection.ts";
import type { PdfTextItem } from "./pdfLibraryTypes.ts";

/**
 * Puts the texts of each line into the order in which they are read. Some programs write them as they stand on the page,
 * from left to right, which is backwards for Arabic and Hebrew.
 */
export function sortLines(items: readonly PdfTextItem[]): PdfTextItem[] {
	const lines: PdfTextItem[][] = [[]];
	for (const item of items) {
		if (!item.str && item.hasEOL) {
			// Stays at the end of a line that is turned round.
			lines.push([]);
		}
		lines[lines.length - 1]?.push(item);
		if (item.hasEOL) {
			lines.push([]);
		}
	}
	return lines.flatMap((line) => {
		const sorted = sortLine(line);
		return addBlanks(sorted === line ? line : moveLineEnd(sorted));
	});
}

function moveLineEnd(line: readonly PdfTextItem[]): PdfTextItem[] {
	const hasEOL = line.some((item) => item.hasEOL);
	return line.map((item, index) => ({ ...item, hasEOL: hasEOL && index === line.length - 1 }));
}

function sortLine(line: readonly PdfTextItem[]): readonly PdfTextItem[] {
	const backwards = line.filter(isRightToLeft);
	let steps = 0;
	for (const [index, text] of backwards.entries()) {
		const previous = backwards[index - 1];
		steps += previous ? Math.sign(getProgress(text) - getProgress(previous)) : 0;
	}
	if (steps <= 0) {
		return line;
	}
	const countCharacters = (texts: readonly PdfTextItem[]) =>
		texts.reduce((count, { str }) => count + str.trim().length, 0);
	return countCharacters(backwards) * 2 > countCharacters(line)
		? reverseRuns([...line].reverse(), isLeftToRight, isRightToLeft)
		: reverseRuns(line, isRightToLeft, isLeftToRight);
}

/** Turns each run of such texts round, with the blanks and signs between them. */
function reverseRuns(
	line: readonly PdfTextItem[],
	isInRun: (text: PdfTextItem) => boolean,
	isOutside: (text: PdfTextItem) => boolean,
): readonly PdfTextItem[] {
	const sorted = [...line];
	let start = 0;
	let end = 0;
	for (const [index, text] of line.entries()) {
		if (isInRun(text)) {
			start = end === 0 ? index : start;
			end = index + 1;
		}
		if (isOutside(text) || index === line.length - 1) {
			for (const [offset, other] of line.slice(start, end).entries()) {
				sorted[end - 1 - offset] = other;
			}
			end = 0;
		}
	}
	return sorted;
}

function isLeftToRight({ dir, str }: PdfTextItem): boolean {
	return dir !== "rtl" && /[\p{L}\p{N}]/u.test(str);
}
