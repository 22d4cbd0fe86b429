/*
 * Exercises a queue that runs a limited number of asynchronous tasks at once, the highest priority
 * first. The tests schedule tasks that stay open until they are ended by name, then look at which
 * ones have started. Starting and finishing take effect in later microtasks, so a test has to
 * settle before it looks. Pausing, a hook before each start, destruction and a default task are
 * covered as well.
 */
import { expect, it, vi } from "vitest";
import { AsyncTaskQueue } from "../../../src/core/tasks/AsyncTaskQueue.ts";

/** Schedules tasks that note their start and wait to be ended. */
function controlledTasks(queue: AsyncTaskQueue) {
	const started: string[] = [];
	const ends = new Map<string, (value: string) => void>();
	return {
		started,
		schedule: (name: string, priority = 0) =>
			queue.scheduleTask(() => {
				started.push(name);
				return new Promise<string>((resolve) => ends.set(name, resolve));
			}, priority),
		end: async (name: string) => {
			// A task that has not started has no entry yet, so ending it does nothing.
			ends.get(name)?.(name);
			await settle();
		},
	};
}

/** Lets all pending microtasks run. */
const settle = () => new Promise<void>((resolve) => setTimeout(resolve));

it("starts waiting tasks by priority, and in order of arrival among equals", async () => {
	const { started, schedule, end } = controlledTasks(new AsyncTaskQueue(1));
	schedule("running");
	expect(started).toEqual([]);
	// The first task must hold the only place before the others arrive; otherwise they would
	// compete with it by priority.
	await settle();
	schedule("0", 0);
	schedule("5 first", 5);
	schedule("5 second", 5);
	schedule("1", 1);
	for (const name of ["running", "5 first", "5 second", "1"]) {
		await end(name);
	}
	expect(started).toEqual(["running", "5 first", "5 second", "1", "0"]);
});

it("runs as many tasks at once as it may, and goes on after a failed one", async () => {
	const queue = new AsyncTaskQueue(3);
	const { started, schedule, end } = controlledTasks(queue);
	const failure = new Error("no");
	// Priority 9 puts this task ahead of the five others. It throws before returning a promise,
	// which must still reject the caller's promise and free its place: a, b and c then fill all
	// three.
	const failing = queue.scheduleTask(() => {
		throw failure;
	}, 9);
	for (const name of ["a", "b", "c", "d", "e"]) {
		schedule(name);
	}
	await expect(failing).rejects.toBe(failure);
	await settle();
	expect(started).toEqual(["a", "b", "c"]);
	expect([queue.getNumberOfRunningTasks(), queue.getNumberOfTasksInQueue()]).toEqual([3, 2]);
	await end("b");
	expect(started).toEqual(["a", "b", "c", "d"]);
});

it("can be paused by the hook just before a task would start", async () => {
	const queue = new AsyncTaskQueue(1);
	const { started, schedule } = controlledTasks(queue);
	queue.setOnBeforeExecuteNextTask(() => queue.pause());
	schedule("a");
	await settle();
	expect([started, queue.isPaused()]).toEqual([[], true]);
	// The hook has to go before the queue resumes, or it would pause the queue again ahead of the
	// same task.
	queue.setOnBeforeExecuteNextTask(null);
	queue.resume();
	await settle();
	expect(started).toEqual(["a"]);
});

it("survives a failing hook", async () => {
	const log = vi.spyOn(console, "error").mockImplementation(() => {});
	const queue = new AsyncTaskQueue(1);
	const { started, schedule } = controlledTasks(queue);
	const failure = new Error("hook");
	queue.setOnBeforeExecuteNextTask(() => {
		throw failure;
	});
	schedule("a");
	await settle();
	expect(log.mock.calls).toEqual([
		["Unexpected error in InternalAsyncTaskQueue.maybeExecuteNextTask", failure],
	]);
	log.mockRestore();
	queue.setOnBeforeExecuteNextTask(null);
	schedule("b");
	await settle();
	// The queue has gone on working: "a" holds the single place, as nothing ends it here, and "b"
	// waits behind it.
	expect(started).toEqual(["a"]);
});

it("fails waiting and later tasks with the error it was destroyed with, but not the running one", async () => {
	const queue = new AsyncTaskQueue(1);
	const { schedule, end } = controlledTasks(queue);
	const running = schedule("running");
	const waiting = schedule("waiting");
	await settle();
	const error = new Error("destroyed");
	queue.destroy(error);
	await expect(waiting).rejects.toBe(error);
	await expect(schedule("late")).rejects.toBe(error);
	// Destruction does not cut off a task already under way; its result still reaches the caller.
	await end("running");
	await expect(running).resolves.toBe("running");
});

it("runs the default task with each argument, and reports a missing one", async () => {
	const doubling = new AsyncTaskQueue(1, async (n: number) => n * 2);
	await expect(doubling.scheduleDefaultTask(21)).resolves.toBe(42);
	const without = new AsyncTaskQueue<number>(1, null);
	// The missing default task shows up as a rejected promise, not as a throw at the call, and
	// tasks passed in directly still run.
	await expect(without.scheduleDefaultTask(1)).rejects.toThrow(
		"Cannot call scheduleDefaultTask() because no defaultTask was specified.",
	);
	await expect(without.scheduleTask(() => "fine")).resolves.toBe("fine");
});
