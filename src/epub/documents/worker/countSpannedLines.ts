const line = /^\s*(span\s+)?(-?\d+)\s*$/i;

/**
 * How many rows or columns of a grid an element covers that such a value places. Null where names or variables say it, or
 * another declaration says where it begins.
 */
export function countSpannedLines(property: string, value: string): number | null {
	const parts = value.split("/").map((part) => line.exec(part));
	if (property.endsWith("-end") || parts.includes(null)) {
		return null;
	}
	const places = parts.map((part) => Number(part?.[2]));
	const spans = parts.map((part, index) => (part?.[1] ? places[index] : 0));
	// An area tells where rows and columns begin before it tells where they end.
	const distance = property === "grid-area" ? 2 : 1;
	const covered = places.map((end, index) => {
		const start = places[index - distance] ?? end - 1;
		return spans[index] || spans[index - distance] || Math.abs(end - start);
	});
	return Math.max(...covered);
}
