import { binarySearch } from "../../../core/collections/binarySearch.ts";

/** In letters. Browsers measure each line of a range. */
const longestMeasured = 5000;

/**
 * The first offset of a text whose line starts at or below `y`; the text's length when there is none. The first
 * visible letter is left out of the measure: as a drop cap it stands higher or lower than its line.
 */
export function findTextOffsetAtHeight(text: Text, y: number): number {
	const { data } = text;
	const firstMeasured = Math.min(data.search(/\S|$/) + 1, Math.max(data.length - 1, 0));
	const range = new Range();
	const measure = (start: number, end: number) => {
		range.setStart(text, start);
		range.setEnd(text, end);
		return range.getBoundingClientRect();
	};
	const startsBelow = (offset: number, longest: number): boolean => {
		const start = Math.max(offset, firstMeasured);
		const box = measure(start, Math.min(start + longest, data.length));
		// Blanks may have no height.
		return (box.height > 0 ? box : measure(start, data.length)).top >= y;
	};
	const search = (longest: number) =>
		binarySearch(data.length, (offset) => (startsBelow(offset, longest) ? -1 : 1), "after");
	let found = search(longestMeasured);
	// In columns, text further on may stand higher.
	if (found + longestMeasured < data.length && !startsBelow(found, data.length)) {
		found = search(data.length);
	}
	return found > firstMeasured + 1 && isLetterBelow(text, found - 1, y) ? found - 1 : found;
}

/** WebKit gives the first letter of a line a second, empty box at the end of the line above. */
function isLetterBelow(text: Text, offset: number, y: number): boolean {
	const range = new Range();
	range.setStart(text, offset);
	range.setEnd(text, offset + 1);
	const [first, second] = range.getClientRects();
	return first?.width === 0 && second !== undefined && second.top >= y;
}
