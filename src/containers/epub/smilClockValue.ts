/**
 * Converts SMIL time texts to milliseconds, trying the form with colons first and then a number
 * with an optional unit.
 */
const clock = /^(?:(\d+):)?(\d{2}):(\d{2}(?:\.\d+)?)$/;
const timecount = /^(\d+(?:\.\d+)?)(h|min|ms|s)?$/;
const millisecondsOf: Readonly<Record<string, number>> = { h: 3_600_000, min: 60_000, s: 1000, ms: 1 };

/** Reads times such as "0:23:10.5", "75.5s" and "2min". Gives milliseconds, or null for anything else. */
export function parseSmilClockValue(text: string): number | null {
	const trimmed = text.trim();
	const parts = clock.exec(trimmed);
	if (parts) {
		const [, hours = "0", minutes, seconds] = parts;
		// Hours may be left out. "0:23:10.5" gives 1000 * (0 + 1380 + 10.5) = 1,390,500.
		return 1000 * (3600 * Number(hours) + 60 * Number(minutes) + Number(seconds));
	}
	const [, count, metric = "s"] = timecount.exec(trimmed) ?? [];
	// Without a match the count is undefined, which turns into NaN and then null. "2min" gives 2 *
	// 60,000 = 120,000, and a bare number counts as seconds.
	const milliseconds = Number(count) * (millisecondsOf[metric] ?? 1000);
	return Number.isFinite(milliseconds) ? milliseconds : null;
}
