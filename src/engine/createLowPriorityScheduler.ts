import { ReadingSystemAsyncTaskScheduler } from "./ReadingSystemAsyncTaskScheduler.ts";
import type { ReadingSystemEngine } from "./ReadingSystemEngine.ts";

/** For long work that gives way to whatever the reader does or sees. Runs one task at a time. */
export function createLowPriorityScheduler(engine: ReadingSystemEngine): ReadingSystemAsyncTaskScheduler {
	return new ReadingSystemAsyncTaskScheduler(engine, {
		concurrency: 1,
		pauseOnOffscreenContentRendering: true,
		pauseOnReaderViewGesture: true,
		pauseOnReaderViewNavigation: true,
		pauseOnVisibleContentRendering: true,
	});
}
