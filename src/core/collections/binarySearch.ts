/** What to answer when no item matches. */
export type BinarySearchFallback = "none" | "before" | "after";

/**
 * Finds an item among `count` sorted ones. `compare` answers a negative number when the target lies before the
 * item of that index, a positive one when it lies after it, and 0 for a match.
 * Without a match: -1, or the index of the last item before the target (-1 when there is none), or that of the
 * first item after it (`count` when there is none). Without items: -1.
 */
export function binarySearch(
	count: number,
	compare: (index: number) => number,
	fallback: BinarySearchFallback = "none",
): number {
	if (count <= 0) {
		return -1;
	}
	let low = 0;
	let high = count;
	while (low < high) {
		const middle = (low + high) >>> 1;
		const order = compare(middle);
		if (order === 0) {
			return middle;
		}
		if (order < 0) {
			high = middle;
		} else {
			low = middle + 1;
		}
	}
	return fallback === "none" ? -1 : fallback === "before" ? low - 1 : low;
}
