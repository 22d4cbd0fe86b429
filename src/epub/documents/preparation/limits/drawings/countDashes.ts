const number = /\d*\.?\d+(?:e[-+]?\d+)?/gi;

/** Of lines with that length, for a value of `stroke-dasharray`. Dashes without any length make a plain line. */
export function countDashes(value: string, lengthOfLines: number): number {
	const lengths = Array.from(value.matchAll(number), ([text]) => Number(text)).filter((length) => length > 0);
	const longest = Math.max(...lengths);
	// A calculation may divide one by the other.
	const average = value.includes("(")
		? Math.min(...lengths) ** 2 / longest
		: lengths.reduce((sum, length) => sum + length, 0) / lengths.length;
	return lengths.length > 0 ? lengthOfLines / average : 0;
}
