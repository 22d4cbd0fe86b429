/** The value itself between the two limits, else the nearer limit; the lower one when they are reversed. */
export function clamp(value: number, low: number, high: number): number {
	return Math.max(low, Math.min(value, high));
}
