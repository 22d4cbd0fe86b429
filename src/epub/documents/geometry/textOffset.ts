import { binarySearch } from "../../../core/collections/binarySearch.ts";

/**
 * The first offset of a text whose line starts at or below `y`; the text's length when there is none. The first
 * visible letter is left out of the measure: as a drop cap it stands higher or lower than its line.
 */
export function findTextOffsetAtHeight(text: Text, y: number): number {
	const { data } = text;
	const firstMeasured = Math.min(data.search(/\S|$/) + 1, Math.max(data.length - 1, 0));
	const range = new Range();
	range.selectNodeContents(text);
	const startsBelow = (offset: number): boolean => {
		range.setStart(text, Math.max(offset, firstMeasured));
		return range.getBoundingClientRect().top >= y;
	};
	return binarySearch(data.length, (offset) => (startsBelow(offset) ? -1 : 1), "after");
}
