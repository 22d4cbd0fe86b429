import { binarySearch } from "../../../core/collections/binarySearch.ts";

/** The part of a text that stands on one line. */
export interface TextLine {
	readonly start: number;
	readonly end: number;
	readonly rect: DOMRectReadOnly;
}

/** With no more lines than these a plain search over the rest of the text is quick. */
const fewLines = 4;

/**
 * Cuts a text into its lines. The platform gives the lines' boxes, but not where in the text they break. Browsers go through all
 * lines of a text for each question.
 */
export function* splitIntoLines(text: Text, start: number, end: number): Generator<TextLine, void> {
	const range = new Range();
	const rectsBetween = (from: number, to: number): DOMRectReadOnly[] => {
		range.setStart(text, from);
		range.setEnd(text, to);
		const rects = Array.from(range.getClientRects());
		// WebKit gives the first letter of a line a second, empty box at the end of the line above.
		const hasStray = rects.length > 1 && rects[0]?.width === 0 && text.data[from] !== "\n";
		return hasStray ? rects.slice(1) : rects;
	};
	const allRects = rectsBetween(start, end);
	let remaining = allRects.length;
	if (remaining === 0) {
		return;
	}
	if (start === end) {
		yield { start, end, rect: lowestOf(allRects) };
		return;
	}
	const average = Math.max(1, Math.floor((end - start) / remaining));
	for (let lineStart = start; lineStart < end; ) {
		let bound = end;
		if (remaining > fewLines) {
			bound = Math.min(lineStart + average, end);
			while (bound < end && rectsBetween(lineStart, bound).length < 2) {
				bound = Math.min(bound + average, end);
			}
		}
		const from = lineStart;
		const fitting = binarySearch(
			bound - from,
			(index) => (rectsBetween(from, from + index + 1).length > 1 ? -1 : 1),
			"after",
		);
		const lineEnd = from + Math.max(fitting, 1);
		yield { start: from, end: lineEnd, rect: lowestOf(rectsBetween(from, lineEnd)) };
		lineStart = lineEnd;
		remaining--;
	}
}

function lowestOf(rects: readonly DOMRectReadOnly[]): DOMRectReadOnly {
	return rects.reduce((lowest, rect) => (rect.y > lowest.y ? rect : lowest), rects[0] ?? new DOMRect());
}
