import { LumestraErrorType } from "../core/errors/LumestraError.ts";
import { AsyncTaskQueue } from "../core/tasks/AsyncTaskQueue.ts";
import { EngineError } from "./EngineError.ts";
import type { EngineEventType } from "./events/EngineEvent.ts";
import type { ReadingSystemEngine } from "./ReadingSystemEngine.ts";
import { type BusyConditions, isViewBusy } from "./support/BackgroundWork.ts";

export interface ReadingSystemAsyncTaskSchedulerOptions extends BusyConditions {
	readonly concurrency: number;
}

/** Background work that stands still while a reader view is busy with what the user sees. */
export class ReadingSystemAsyncTaskScheduler {
	readonly #engine: Pick<ReadingSystemEngine, "getInternalEngineEventListeners" | "getReaderViews">;
	readonly #options: ReadingSystemAsyncTaskSchedulerOptions;
	readonly #queue: AsyncTaskQueue;
	readonly #eventTypes: readonly EngineEventType[];
	readonly #pauseOrResume = (): void => {
		if (this.#engine.getReaderViews().some((view) => isViewBusy(view, this.#options))) {
			this.#queue.pause();
		} else {
			this.#queue.resume();
		}
	};

	constructor(
		engine: Pick<ReadingSystemEngine, "getInternalEngineEventListeners" | "getReaderViews">,
		options: ReadingSystemAsyncTaskSchedulerOptions,
	) {
		this.#engine = engine;
		this.#options = { ...options };
		this.#queue = new AsyncTaskQueue(options.concurrency);
		// The queue asks before it starts a task: a view may have become busy without having told so yet.
		this.#queue.setOnBeforeExecuteNextTask(this.#pauseOrResume);
		this.#eventTypes = getEventTypes(options);
		const listeners = engine.getInternalEngineEventListeners();
		for (const type of this.#eventTypes) {
			listeners.add(type, this.#pauseOrResume);
		}
		// In a hidden page the view may stay as busy as it was, without an event.
		globalThis.document?.addEventListener("visibilitychange", this.#pauseOrResume);
		this.#pauseOrResume();
	}

	/** Waiting tasks fail with "ABORTED"; running ones end as usual. */
	destroy(): void {
		const listeners = this.#engine.getInternalEngineEventListeners();
		for (const type of this.#eventTypes) {
			listeners.remove(type, this.#pauseOrResume);
		}
		globalThis.document?.removeEventListener("visibilitychange", this.#pauseOrResume);
		this.#queue.destroy(new EngineError(LumestraErrorType.ABORTED));
	}

	/** For embedders. */
	isDestroyed(): boolean {
		return this.#queue.isDestroyed();
	}

	/** For embedders. */
	isPaused(): boolean {
		return this.#queue.isPaused();
	}

	/** The largest priority first. */
	scheduleTask<T>(task: () => T | PromiseLike<T>, priority?: number): Promise<T> {
		return this.#queue.scheduleTask(task, priority);
	}
}

function getEventTypes(options: ReadingSystemAsyncTaskSchedulerOptions): EngineEventType[] {
	const types: EngineEventType[] = [];
	if (options.pauseOnOffscreenContentRendering) {
		types.push("offscreenContentRendering", "offscreenContentRendered");
	}
	if (options.pauseOnReaderViewGesture) {
		types.push("activeGestureTypeChanged");
	}
	if (options.pauseOnReaderViewNavigation) {
		// A navigation that fails before it was announced ends without an event of its own, but changes the state.
		types.push("navigationStarted", "navigationEnded", "readerViewStateDataChanged");
	}
	if (options.pauseOnVisibleContentRendering) {
		types.push("visibleContentRendering", "visibleContentRendered");
	}
	return types;
}
