import { ReadingSystemAsyncTaskScheduler } from "./ReadingSystemAsyncTaskScheduler.ts";
import type { ReadingSystemEngine } from "./ReadingSystemEngine.ts";
import { allBusyConditions } from "./support/BackgroundWork.ts";

/** For long work that gives way to whatever the reader does or sees. */
export function createLowPriorityScheduler(
	engine: ReadingSystemEngine,
	concurrency = 1,
): ReadingSystemAsyncTaskScheduler {
	return new ReadingSystemAsyncTaskScheduler(engine, { ...allBusyConditions, concurrency });
}
