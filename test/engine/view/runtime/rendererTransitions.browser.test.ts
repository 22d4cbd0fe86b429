/*
 * Checks how one renderer runtime takes over from another: the fade of a container, and the order
 * in which RendererTransitionManager shows and destroys entries. createView ties a manager to a
 * fake model and renderer; each add makes an entry and hands it to the manager, and living tells
 * which runtimes are left. The first test fades in real time, while the others drive fake timers
 * on a host that is not displayed.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { BrowserDetector } from "../../../../src/core/platform/BrowserDetector.ts";
import { createDefaultLoader } from "../../../../src/engine/view/CustomReaderViewContent.ts";
import { RendererRuntimeContainer } from "../../../../src/engine/view/runtime/RendererRuntimeContainer.ts";
import { RendererTransitionManager } from "../../../../src/engine/view/runtime/RendererTransitionManager.ts";
import { createRendererRuntimeEntry } from "../../../../src/engine/view/runtime/rendererRuntimeFactory.ts";
import { FakeReaderPublication } from "../../../support/FakeReaderPublication.ts";
import { FakeRenderer } from "../../../support/FakeRenderer.ts";
import { createFakeReaderViewModel } from "../../../support/fakeReaderViewModel.ts";

const result = { notifyContentRangesChanged: () => {}, notifyVisibleRangeChanged: () => {} };
let hostElement: HTMLElement;

beforeEach(() => {
	hostElement = document.createElement("div");
	document.body.append(hostElement);
});

afterEach(() => {
	// Fake timers left on would stall a later test that waits for a real transition.
	vi.useRealTimers();
	hostElement.remove();
});

function createView(rendererTransitionTimeoutMs: number) {
	const readerDocuments = new FakeReaderPublication([{ pages: 2, renderingTimeMs: 100 }]).documents;
	const { model } = createFakeReaderViewModel({ options: { rendererTransitionTimeoutMs }, readerDocuments });
	const renderer = new FakeRenderer();
	const manager = new RendererTransitionManager(model);
	const add = (width = 600) => {
		const entry = createRendererRuntimeEntry(model, renderer, {
			contentOnEmptyPage: null,
			contentOnLoadError: null,
			contentOnLoading: createDefaultLoader(),
			hostElement,
			pageAspectRatio: 0.7,
			pageProgressionDirection: "LTR",
			readerViewDimensions: { width, height: 800 },
		});
		manager.setCurrentEntry(entry);
		return entry;
	};
	// Indices follow the order of creation, so [0, 2] means that the runtime added second is
	// destroyed while the first and third live.
	const living = () => renderer.runtimes.flatMap((runtime, index) => (runtime.destroyed ? [] : index));
	return { add, living, manager, model };
}

it("fades a container in by a transition that really runs", async () => {
	const container = new RendererRuntimeContainer(hostElement);
	const started = vi.fn();
	container.element.addEventListener("transitionstart", started);
	const fade = container.fadeIn();
	expect(container.isVisible()).toBe(true);
	// Visible is the state asked for, not the end of the fade: the opacity is still below 1 here.
	expect(Number(getComputedStyle(container.element).opacity)).toBeLessThan(1);
	await fade;
	expect(started).toHaveBeenCalledTimes(1);
	expect(getComputedStyle(container.element).opacity).toBe("1");
});

it("ends a fade whose events never come", async () => {
	vi.useFakeTimers();
	// Phones take their time.
	vi.spyOn(BrowserDetector, "isPlatform").mockReturnValue(false);
	// An element that is not displayed runs no CSS transition, so no transition event can end the
	// fade and a timer has to do it, here after 700 ms.
	hostElement.style.display = "none";
	const done = vi.fn();
	new RendererRuntimeContainer(hostElement).fadeIn().then(done);
	await vi.advanceTimersByTimeAsync(699);
	expect(done).not.toHaveBeenCalled();
	await vi.advanceTimersByTimeAsync(1);
	expect(done).toHaveBeenCalled();
});

it("keeps the pages the reader sees until newer ones have rendered", async () => {
	vi.useFakeTimers();
	// Phones take their time.
	vi.spyOn(BrowserDetector, "isPlatform").mockReturnValue(false);
	hostElement.style.display = "none";
	const { add, living, manager, model } = createView(5000);
	const first = add();
	await first.runtime.navigateToStart(result);
	await vi.advanceTimersByTimeAsync(1000);
	expect(first.container.isVisible()).toBe(true);

	// Two changes in a row: the second ends the rendering of a runtime that has shown nothing.
	const second = add();
	// The third entry cuts this navigation short, so a rejection is swallowed here and cannot fail
	// the test as unhandled.
	second.runtime.navigateToStart(result).catch(() => {});
	model.setVisibleContentRendering(true);
	model.setVisibleContentRendering(false);
	const third = add();
	await vi.advanceTimersByTimeAsync(1000);
	expect(living()).toEqual([0, 2]);
	expect(second.container.isVisible()).toBe(false);

	await third.runtime.navigateToStart(result);
	// Rendering takes 100 ms, so after 101 the third is visible, yet the first lives on while the
	// fade runs.
	await vi.advanceTimersByTimeAsync(101);
	expect([third.container.isVisible(), third.host.isRendererRuntimeVisible()]).toEqual([true, true]);
	expect(living()).toEqual([0, 2]);
	await vi.advanceTimersByTimeAsync(1000);
	expect(living()).toEqual([2]);

	// A change of width from 600 to 500 keeps nothing of the old size: the third runtime is gone
	// at once, though the fourth has shown nothing.
	add(500);
	expect(living()).toEqual([3]);
	manager.destroyAllEntries();
	expect([living(), hostElement.childElementCount]).toEqual([[], 0]);
});

it("shows a runtime that renders nothing when its time is up, and no other", async () => {
	vi.useFakeTimers();
	// Phones take their time.
	vi.spyOn(BrowserDetector, "isPlatform").mockReturnValue(false);
	hostElement.style.display = "none";
	const { add, living } = createView(500);
	// Neither runtime navigates, so only the timeout of 500 ms can show one. The first is
	// destroyed at 400 ms, and its time would be up at 500; the second must still wait until 900,
	// counted from its own start.
	add();
	await vi.advanceTimersByTimeAsync(400);
	const second = add();
	expect(living()).toEqual([1]);
	await vi.advanceTimersByTimeAsync(499);
	expect(second.container.isVisible()).toBe(false);
	await vi.advanceTimersByTimeAsync(1);
	expect(second.container.isVisible()).toBe(true);
});
