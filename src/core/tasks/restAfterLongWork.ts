/** Rests are felt where the reader waits for the work, so there are none before it takes so long. */
export const longWorkMs = 100;

/** After work that can't be cut up, the page gets to do something else. Nothing waits for it where there was little to do. */
export async function restAfterLongWork(start: number): Promise<void> {
	if (performance.now() - start > longWorkMs) {
		await new Promise((resolve) => setTimeout(resolve));
	}
}
