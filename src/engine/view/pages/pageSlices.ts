/** Cutting pages blocks the page thread: after this time it must get to breathe. */
export const maxSliceMs = 50;

/** Long enough for one frame and the events that wait. */
const gapMs = 16;

export function waitBetweenSlices(): Promise<void> {
	return new Promise((resolve) => setTimeout(resolve, gapMs));
}
