/** What scripts/bench.mjs gives to the pages that benchmarks run in. */
declare global {
	interface Window {
		/** Makes the page's thread so many times slower, as on an old phone. */
		slowDown(rate: number): Promise<void>;
		/**
		 * The browser's own counts after a garbage collection, such as "JSHeapUsedSize", "LayoutCount", and
		 * "backingStorage" for the bytes of array buffers.
		 */
		readMetrics(): Promise<Record<string, number>>;
	}
}

/** The address of a public book, which is not part of the repository. */
export async function findSample(path: string): Promise<string> {
	const url = `samples/${path}`;
	const { ok } = await fetch(url, { method: "HEAD" });
	if (!ok) {
		const error = new Error(url);
		error.name = "MissingSample";
		throw error;
	}
	return url;
}

/** Runs the work and answers the longest time that the page's thread was kept busy in one go. */
export async function findLongestTask(work: () => Promise<unknown>): Promise<number> {
	let longest = 0;
	const observer = new PerformanceObserver((list) => {
		longest = Math.max(longest, ...list.getEntries().map(({ duration }) => duration));
	});
	observer.observe({ type: "longtask" });
	await work();
	await new Promise((resolve) => setTimeout(resolve, 100));
	observer.disconnect();
	return longest;
}
