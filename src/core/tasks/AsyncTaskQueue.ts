import { InternalError } from "../errors/InternalError.ts";

interface QueuedTask {
	run: () => unknown;
	priority: number;
	resolve: (value: unknown) => void;
	reject: (reason: unknown) => void;
}

/**
 * Runs asynchronous tasks a few at a time, the largest priority first and in order of arrival among equals.
 * A task never starts inside the call that scheduled it.
 */
export class AsyncTaskQueue<Argument = never, Result = unknown> {
	readonly #maxConcurrentTasks: number;
	readonly #defaultTask: ((argument: Argument) => Result | PromiseLike<Result>) | null;
	#queued: QueuedTask[] = [];
	#numberOfRunningTasks = 0;
	#paused = false;
	#destroyed = false;
	#destroyError: unknown;
	#onBeforeExecuteNextTask: (() => void) | null = null;

	constructor(
		maxConcurrentTasks: number,
		defaultTask: ((argument: Argument) => Result | PromiseLike<Result>) | null = null,
	) {
		this.#maxConcurrentTasks = maxConcurrentTasks;
		this.#defaultTask = defaultTask;
	}

	scheduleTask<T>(task: () => T | PromiseLike<T>, priority = 0): Promise<T> {
		return this.#schedule(task, priority);
	}

	scheduleDefaultTask(argument: Argument, priority = 0): Promise<Result> {
		const defaultTask = this.#defaultTask;
		if (!this.#destroyed && !defaultTask) {
			return Promise.reject(
				new InternalError("Cannot call scheduleDefaultTask() because no defaultTask was specified."),
			);
		}
		return this.#schedule(() => (defaultTask as (argument: Argument) => Result)(argument), priority);
	}

	pause(): void {
		this.#paused = true;
	}

	/** Starts one task at once; the queue fills up again as tasks end or arrive. */
	resume(): void {
		if (this.#paused) {
			this.#paused = false;
			this.#requestStart();
		}
	}

	isPaused(): boolean {
		return this.#paused;
	}

	/** Fails everything that waits; running tasks still deliver their results. */
	destroy(error: unknown): void {
		this.#destroyed = true;
		this.#destroyError = error;
		const queued = this.#queued;
		this.#queued = [];
		for (const task of queued) {
			task.reject(error);
		}
	}

	isDestroyed(): boolean {
		return this.#destroyed;
	}

	/** For embedders. */
	getNumberOfRunningTasks(): number {
		return this.#numberOfRunningTasks;
	}

	getNumberOfTasksInQueue(): number {
		return this.#queued.length;
	}

	/** The hook runs whenever a slot is free, before the pause test, so it can pause the queue. */
	setOnBeforeExecuteNextTask(hook: (() => void) | null): void {
		this.#onBeforeExecuteNextTask = hook;
	}

	#schedule<T>(run: () => T | PromiseLike<T>, priority: number): Promise<T> {
		if (this.#destroyed) {
			return Promise.reject(this.#destroyError);
		}
		return new Promise<T>((resolve, reject) => {
			let index = this.#queued.length;
			while (index > 0 && (this.#queued[index - 1]?.priority ?? priority) < priority) {
				index--;
			}
			this.#queued.splice(index, 0, { run, priority, resolve: resolve as (value: unknown) => void, reject });
			this.#requestStart();
		});
	}

	#requestStart(): void {
		Promise.resolve()
			.then(() => this.#startNextTask())
			.catch((error) => {
				console.error("Unexpected error in InternalAsyncTaskQueue.maybeExecuteNextTask", error);
			});
	}

	#startNextTask(): void {
		if (this.#numberOfRunningTasks >= this.#maxConcurrentTasks) {
			return;
		}
		this.#onBeforeExecuteNextTask?.();
		if (this.#paused) {
			return;
		}
		const task = this.#queued.shift();
		if (!task) {
			return;
		}
		this.#numberOfRunningTasks++;
		const endWith = (settle: (outcome: unknown) => void) => (outcome: unknown) => {
			settle(outcome);
			this.#numberOfRunningTasks--;
			this.#requestStart();
		};
		Promise.resolve().then(task.run).then(endWith(task.resolve), endWith(task.reject));
	}
}
