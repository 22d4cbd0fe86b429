/** Leaves a frame's time beside one more step of work. */
const maxRunMs = 12;

let runEnd = 0;

/** Awaited between the steps of long work: lets the page paint and answer the reader now and then. */
export function pauseForPage(): Promise<void> | undefined {
	if (performance.now() < runEnd) {
		return undefined;
	}
	return new Promise((resolve) => {
		setTimeout(() => {
			runEnd = performance.now() + maxRunMs;
			resolve();
		}, 0);
	});
}
