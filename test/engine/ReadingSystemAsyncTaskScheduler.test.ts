/*
 * Checks when the scheduler holds back its tasks. A fake engine offers a list of views and a
 * listener registry, and its single view reads its state from flags that the tests switch. The
 * scheduler learns of changes in two ways: it asks the views, and it listens to engine events and
 * to the visibility of the page.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import type { EngineEvent, EngineEventType } from "../../src/engine/events/EngineEvent.ts";
import {
	deliverToListeners,
	EngineEventListenerRegistry,
} from "../../src/engine/events/EngineEventListenerRegistry.ts";
import { ReadingSystemAsyncTaskScheduler } from "../../src/engine/ReadingSystemAsyncTaskScheduler.ts";
import type { ReaderView } from "../../src/engine/view/ReaderView.ts";

/**
 * A timer fires after all pending promise callbacks, so tasks that may run have run by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

const allPauses = {
	concurrency: 1,
	pauseOnOffscreenContentRendering: true,
	pauseOnReaderViewGesture: true,
	pauseOnReaderViewNavigation: true,
	pauseOnVisibleContentRendering: true,
};

function createEngine() {
	const busy = { gesture: false, navigating: false, offscreen: false, visible: false };
	// Each method reads its flag at the time of the call, so a changed flag takes effect at once
	// and without an event.
	const view = {
		getActiveGestureType: () => (busy.gesture ? "PAN_ZOOM" : null),
		isNavigating: () => busy.navigating,
		isOffscreenContentRendering: () => busy.offscreen,
		isVisibleContentRendering: () => busy.visible,
	} as unknown as ReaderView;
	// The engine hands out this same array, so a view added later is seen by schedulers that
	// already exist.
	const views: ReaderView[] = [];
	const listeners = new EngineEventListenerRegistry();
	return {
		busy,
		emit: (type: EngineEventType) => deliverToListeners({ type } as EngineEvent, listeners.get(type)),
		engine: { getInternalEngineEventListeners: () => listeners, getReaderViews: () => views },
		openView: () => views.push(view),
	};
}

it("stands still while a view is busy, and goes on when the view tells that it is not", async () => {
	for (const [activity, option, type] of [
		["offscreen", "pauseOnOffscreenContentRendering", "offscreenContentRendered"],
		["gesture", "pauseOnReaderViewGesture", "activeGestureTypeChanged"],
		["navigating", "pauseOnReaderViewNavigation", "navigationEnded"],
		// A navigation that fails before it was announced.
		["navigating", "pauseOnReaderViewNavigation", "readerViewStateDataChanged"],
		["visible", "pauseOnVisibleContentRendering", "visibleContentRendered"],
	] as const) {
		const { busy, emit, engine, openView } = createEngine();
		const done: string[] = [];
		const scheduler = new ReadingSystemAsyncTaskScheduler(engine, allPauses);
		// Differs only in ignoring the activity under test, which shows that the matching option
		// causes the pause and no other does.
		const careless = new ReadingSystemAsyncTaskScheduler(engine, { ...allPauses, [option]: false });
		// The view comes later, and becomes busy without an event.
		openView();
		// No event is sent, so the scheduler can only notice this by asking the view.
		busy[activity] = true;
		scheduler.scheduleTask(() => done.push("waits"));
		careless.scheduleTask(() => done.push("careless"));
		await settle();
		expect([done, scheduler.isPaused()]).toEqual([["careless"], true]);
		busy[activity] = false;
		// Clearing the flag alone does not start the waiting task. The event makes the scheduler
		// look again.
		emit(type);
		await settle();
		expect([done, scheduler.isPaused()]).toEqual([["careless", "waits"], false]);
	}
});

it("goes on when the page is hidden, where a view may stay busy and tells nothing", async () => {
	const page = Object.assign(new EventTarget(), { hidden: false });
	// In place before the scheduler is created, so that it finds this page when it subscribes.
	vi.stubGlobal("document", page);
	onTestFinished(() => {
		vi.unstubAllGlobals();
	});
	const { busy, engine, openView } = createEngine();
	openView();
	busy.visible = true;
	const scheduler = new ReadingSystemAsyncTaskScheduler(engine, allPauses);
	expect(scheduler.isPaused()).toBe(true);
	page.hidden = true;
	page.dispatchEvent(new Event("visibilitychange"));
	// The view is still busy, so only the hidden page can have ended the pause.
	expect(scheduler.isPaused()).toBe(false);
});

it("fails what waits when it is destroyed", async () => {
	const { busy, emit, engine, openView } = createEngine();
	openView();
	busy.visible = true;
	const scheduler = new ReadingSystemAsyncTaskScheduler(engine, allPauses);
	// Held back by the busy view, so it is still waiting when the scheduler is destroyed.
	const waiting = scheduler.scheduleTask(() => {});
	scheduler.destroy();
	await expect(waiting).rejects.toThrow("ABORTED");
	// Tasks handed over after that are rejected in the same way.
	await expect(scheduler.scheduleTask(() => {})).rejects.toThrow("ABORTED");
	busy.visible = false;
	emit("visibleContentRendered");
	// The view is idle and has said so, yet a destroyed scheduler stays paused.
	expect([scheduler.isDestroyed(), scheduler.isPaused()]).toEqual([true, true]);
});
