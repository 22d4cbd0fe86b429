import type { RandomAccessDataSource } from "./RandomAccessDataSource.ts";

/** Asks the source for a range at once, and hands it to the first who wants just that range. */
export function readAhead(
	source: RandomAccessDataSource,
	start: number,
	end: number,
): RandomAccessDataSource {
	let first: ReturnType<RandomAccessDataSource["fetchChunk"]> | null = source.fetchChunk(start, end);
	first.catch(() => {
		// Whoever asks for the range is told.
	});
	return {
		getSize: () => source.getSize(),
		fetchChunk: (from, to) => {
			if (first && from === start && to === end) {
				const chunk = first;
				first = null;
				return chunk;
			}
			return source.fetchChunk(from, to);
		},
	};
}
