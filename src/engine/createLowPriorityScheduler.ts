import { ReadingSystemAsyncTaskScheduler } from "./ReadingSystemAsyncTaskScheduler.ts";
import type { ReadingSystemEngine } from "./ReadingSystemEngine.ts";

/** For long work that gives way to whatever the reader does or sees. */
export function createLowPriorityScheduler(
	engine: ReadingSystemEngine,
	concurrency = 1,
): ReadingSystemAsyncTaskScheduler {
	return new ReadingSystemAsyncTaskScheduler(engine, {
		concurrency,
		pauseOnOffscreenContentRendering: true,
		pauseOnReaderViewGesture: true,
		pauseOnReaderViewNavigation: true,
		pauseOnVisibleContentRendering: true,
	});
}
