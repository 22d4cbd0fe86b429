/** One line of the table. */
export interface Figure {
	value: number;
	unit: string;
	/** What is measured, where a benchmark gives several figures. */
	of?: string;
	/** The value may not be larger, or, where `unit` is a speed, not smaller. */
	limit?: number;
	/** The same work done by something that is known to be fast, in the same unit. */
	yardstick?: { name: string; value: number };
}

export interface Benchmark {
	name: string;
	run(): Figure[] | Promise<Figure[]>;
}

/** Milliseconds of the fastest run: whatever else the machine does only ever makes a run slower. */
export async function fastest(run: () => unknown, runs = 5): Promise<number> {
	let best = Number.POSITIVE_INFINITY;
	for (let i = 0; i < runs; i++) {
		const start = performance.now();
		await run();
		best = Math.min(best, performance.now() - start);
	}
	return best;
}

/** Megabytes a second. */
export function speed(bytes: number, milliseconds: number): number {
	return bytes / 1000 / milliseconds;
}

export function median(values: readonly number[]): number {
	return [...values].sort((a, b) => a - b)[values.length >> 1] ?? Number.NaN;
}

/** Keeps results alive, so that no engine leaves out the work that made them. */
export const results: unknown[] = [];
