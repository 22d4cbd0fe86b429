/** Without an end, the interval is open. */
export interface TimeInterval {
	startMs: number;
	endMs?: number | undefined;
}

/** For embedders of the engine: the reader page doesn't use it. */
export class TimeIntervalUtils {
	/** The start belongs to an interval, the end doesn't; an interval without length is a single point. */
	static isIntersecting(a: TimeInterval, b: TimeInterval): boolean {
		if (a.startMs === a.endMs) {
			return contains(b, a.startMs);
		}
		if (b.startMs === b.endMs) {
			return contains(a, b.startMs);
		}
		return a.startMs < endOf(b) && b.startMs < endOf(a);
	}
}

function contains(interval: TimeInterval, timeMs: number): boolean {
	return timeMs === interval.startMs || (timeMs > interval.startMs && timeMs < endOf(interval));
}

function endOf(interval: TimeInterval): number {
	return interval.endMs ?? Number.POSITIVE_INFINITY;
}
