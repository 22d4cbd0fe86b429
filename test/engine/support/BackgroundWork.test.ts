/*
 * Tests when stepwise work runs on and when it gives way. Only performance.now is under the tests'
 * control, and each step of the generator moves it by one millisecond; timers stay real. That lets
 * the tests tell time spent working from time spent waiting.
 */
import { expect, it, vi } from "vitest";
import { BackgroundWork, type StepwiseWork } from "../../../src/engine/support/BackgroundWork.ts";
import type { ReaderView } from "../../../src/engine/view/ReaderView.ts";

const pause = (ms = 0) => new Promise((resolve) => setTimeout(resolve, ms));

/** Only work takes time, however busy the machine is. Each step takes a millisecond. */
let now = performance.now();
vi.spyOn(performance, "now").mockImplementation(() => now);

function* work(steps: number): StepwiseWork<number> {
	for (let step = 0; step < steps; step++) {
		now++;
		yield;
	}
	return steps;
}

it("does short work at once, and lets the page do other things during long work", async () => {
	let turns = 0;
	// Each tick proves that the work let go of the thread, since timers can't fire in between
	// otherwise.
	const timer = setInterval(() => turns++);
	expect(await new BackgroundWork().run(work(1))).toBe(1);
	expect(turns).toBe(0);
	// Several at once share the time.
	await Promise.all([new BackgroundWork().run(work(40)), new BackgroundWork().run(work(40))]);
	clearInterval(timer);
	expect(turns).toBeGreaterThan(3);
});

it("stands still while the reader waits, turns or drags", async () => {
	const activity = {
		getActiveGestureType: null as string | null,
		isNavigating: false,
		isOffscreenContentRendering: false,
		isRendererTransitioning: false,
		isScrolling: false,
		isVisibleContentRendering: false,
	};
	// Each method looks up the value when it is called, so changes to activity show at once.
	const view = Object.fromEntries(
		Object.keys(activity).map((name) => [name, () => Reflect.get(activity, name)]),
	) as unknown as ReaderView;
	const background = new BackgroundWork({ getReaderViews: () => [view] });
	for (const name of Object.keys(activity) as (keyof typeof activity)[]) {
		const idle = activity[name];
		// One truthy string serves both the flags and the gesture type.
		Reflect.set(activity, name, "busy");
		let done = false;
		const finished = background.run(work(2)).then(() => {
			done = true;
		});
		// Fifty real milliseconds would be ample for two steps if nothing held them back.
		await pause(50);
		expect(done, name).toBe(false);
		Reflect.set(activity, name, idle);
		await finished;
	}
	// A hidden page may never finish what it is busy with.
	activity.isVisibleContentRendering = true;
	// The view stays busy, but with the document hidden the work must finish all the same.
	vi.stubGlobal("document", { hidden: true });
	await background.run(work(2));
	vi.unstubAllGlobals();
});

it("hands on what the work throws", async () => {
	const broken = (function* (): StepwiseWork<void> {
		yield;
		throw new Error("broken");
	})();
	await expect(new BackgroundWork().run(broken)).rejects.toThrow("broken");
});
