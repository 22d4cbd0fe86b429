import type { ReadingSystemAsyncTaskScheduler } from "../../../engine/ReadingSystemAsyncTaskScheduler.ts";
import type { StepwiseWork } from "./unitWalk.ts";

/** Short enough to fit into a frame beside its drawing. */
const maxSliceMs = 8;

/**
 * Does long work bit by bit, so that the page can answer the reader in between. Without a scheduler it begins at
 * once, and short work ends there; with one, each bit waits its turn.
 */
export async function runInSlices<Result>(
	work: StepwiseWork<Result>,
	scheduler?: ReadingSystemAsyncTaskScheduler,
): Promise<Result> {
	let last = scheduler ? null : runSlice(work);
	while (!last?.done) {
		await new Promise((resolve) => setTimeout(resolve));
		last = scheduler ? await scheduler.scheduleTask(() => runSlice(work)) : runSlice(work);
	}
	return last.value;
}

function runSlice<Result>(work: StepwiseWork<Result>): IteratorResult<void, Result> {
	const end = performance.now() + maxSliceMs;
	let last = work.next();
	while (!last.done && performance.now() < end) {
		last = work.next();
	}
	return last;
}
