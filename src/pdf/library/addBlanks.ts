import { getProgress, isRightToLeft } from "./lineDirection.ts";
import type { PdfTextItem } from "./pdfLibraryTypes.ts";

/** In heights of the letters. The library takes wider gaps for blanks, too. */
const narrowestBlank = 0.1;

/** Texts that are read one after the other, and where they begin and end in their line. */
interface Stretch {
	readonly texts: PdfTextItem[];
	readonly isRightToLeft: boolean;
	start: number;
	end: number;
}

/** The library sees gaps only where the next text stands further right: none between Arabic words and a number. */
export function addBlanks(line: readonly PdfTextItem[]): readonly PdfTextItem[] {
	if (!line.some(isRightToLeft)) {
		return line;
	}
	const stretches = findStretches(line);
	return stretches.flatMap((stretch, index) => {
		const previous = stretches[index - 1];
		const blank = previous && createBlank(previous, stretch);
		return blank ? [blank, ...stretch.texts] : stretch.texts;
	});
}

/** Words and numbers from left to right stand together, or the gap behind "Queen Mary" would be sought at "Mary". */
function findStretches(line: readonly PdfTextItem[]): Stretch[] {
	const stretches: Stretch[] = [];
	for (const text of line) {
		const start = getProgress(text);
		const end = start + text.width;
		const last = stretches[stretches.length - 1];
		if (last && !last.isRightToLeft && !isRightToLeft(text)) {
			last.texts.push(text);
			last.start = Math.min(last.start, start);
			last.end = Math.max(last.end, end);
		} else {
			stretches.push({ texts: [text], isRightToLeft: isRightToLeft(text), start, end });
		}
	}
	return stretches;
}

function createBlank(before: Stretch, behind: Stretch): PdfTextItem | null {
	const width = Math.max(before.start - behind.end, behind.start - before.end);
	const [text] = (before.isRightToLeft ? before : behind).texts;
	const [a = 1, b = 0, c = 0, d = 1, x = 0, y = 0] = text?.transform ?? [];
	const size = Math.hypot(a, b) || 1;
	const hasBlank = /\s$/.test(getText(before)) || /^\s/.test(getText(behind));
	if (!text || hasBlank || width < size * narrowestBlank) {
		return null;
	}
	const shift = (Math.min(before.end, behind.end) - getProgress(text)) / size;
	const transform = [a, b, c, d, x + a * shift, y + b * shift];
	return { str: " ", dir: "ltr", fontName: text.fontName, hasEOL: false, height: 0, transform, width };
}

function getText({ texts }: Stretch): string {
	return texts.map(({ str }) => str).join("");
}
