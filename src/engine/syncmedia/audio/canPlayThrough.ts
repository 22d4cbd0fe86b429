/** After these it is worth asking. The first says it all, but not every platform sends it. */
export const loadingEvents = ["canplaythrough", "canplay", "progress", "stalled"];

/** In seconds. */
const enoughAhead = 5;
const endTolerance = 0.5;

/** Whether the element is likely to go on without a stop. */
export function canPlayThrough({ buffered, currentTime, duration, readyState }: HTMLMediaElement): boolean {
	if (readyState < HTMLMediaElement.HAVE_FUTURE_DATA) {
		return false;
	}
	const bufferedEnds = Array.from({ length: buffered.length }, (_, index) =>
		buffered.start(index) <= currentTime ? buffered.end(index) : 0,
	);
	const wantedEnd = Math.min(currentTime + enoughAhead, duration - endTolerance);
	return readyState === HTMLMediaElement.HAVE_ENOUGH_DATA || Math.max(...bufferedEnds) >= wantedEnd;
}
