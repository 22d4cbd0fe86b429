/*
 * Drives a runtime host by the calls a renderer runtime makes, without a browser, and checks when
 * pages may render and what the model tells about it. The host stands between the runtime and the
 * page stream: loads pass through it, and its knowledge of visible pages, transitions and pending
 * loads decides which pages are paused. Fake timers make the moments exact to the millisecond. A
 * random test adds that no order of calls it tries leaves rendering stuck, and the last tests
 * cover load counts and detaching.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createDefaultLoader } from "../../../../src/engine/view/CustomReaderViewContent.ts";
import type { IRenderableDocumentPage } from "../../../../src/engine/view/renderableTypes.ts";
import { RendererRuntimeHost } from "../../../../src/engine/view/runtime/RendererRuntimeHost.ts";
import { createPageStream } from "../../../support/createPageStream.ts";
import type { FakeReaderDocumentOptions } from "../../../support/FakeReaderDocument.ts";

/** As much of an element as pages ask for without a browser. */
const element = {
	append: () => {},
	appendChild: () => {},
	ownerDocument: { createElement: () => ({ ...element, style: {} }) },
	remove: () => {},
} as unknown as HTMLElement;

function createHost(documents: (number | FakeReaderDocumentOptions)[]) {
	const { events, model, documents: opened, stream } = createPageStream(documents);
	const host = new RendererRuntimeHost(model, stream, {
		contentOnLoading: createDefaultLoader(),
		pageProgressionDirection: "LTR",
		preferredPageAspectRatio: 0.7,
		readerViewDimensions: { width: 600, height: 800 },
		readerViewElement: element,
	});
	return { documents: opened, events, host, model, stream };
}

/**
 * Pages need an element before they can be seen, so the order of these calls matters.
 */
function show(page: IRenderableDocumentPage) {
	page.renderTo(element);
	page.setVisible(true);
}

beforeEach(() => {
	vi.useFakeTimers();
	// Frames become timers of 16 ms, so advancing the clock also paints. The fake timers must be
	// installed before this: the next line hands over clearTimeout as it is at that moment, and
	// the real one couldn't cancel a fake timer.
	vi.stubGlobal("requestAnimationFrame", (work: () => void) => setTimeout(work, 16));
	vi.stubGlobal("cancelAnimationFrame", clearTimeout);
});

afterEach(() => {
	vi.useRealTimers();
	vi.unstubAllGlobals();
	vi.restoreAllMocks();
});

describe("the order of rendering", () => {
	it("lets the pages the reader waits for render first", async () => {
		const { documents, events, host } = createHost([{ pages: 4, renderingTimeMs: 100 }]);
		const [visible, neighbour] = [await host.loadFirstPage(true), await host.loadFirstPage(true)];
		// False marks a page that is loaded for later. Such a page has to wait while one that the
		// reader wants is rendering.
		const next = await host.loadNextPage(visible, false);
		expect(neighbour).toBe(visible);
		next.renderTo(element);
		show(visible);
		host.notifyVisiblePagesUpdated();
		host.notifyPageLoadingComplete();
		expect(next.isRenderingPaused()).toBe(true);

		// The page that the reader sees goes on rendering when it is loaded for later, too.
		await host.loadPageByReaderDocumentPageIndex(documents[0] as never, 0, false);
		expect(visible.isRenderingPaused()).toBe(false);
		host.notifyPageLoadingComplete();
		// The visible page takes 100 ms and is done by now. Its neighbour was released at that
		// point and not before, so it has rendered for about 10 ms and needs the next 110 to
		// finish.
		await vi.advanceTimersByTimeAsync(110);
		expect(next.isRenderingPaused()).toBe(false);
		expect(next.isRenderingCompleted()).toBe(false);
		await vi.advanceTimersByTimeAsync(110);
		expect(events.filter((type) => type.includes("Content"))).toEqual([
			"visibleContentRendering",
			"offscreenContentRendering",
			"visibleContentRendered",
			"offscreenContentRendered",
		]);
	});

	it("is awaited again when the reader turns to a page that isn't ready", async () => {
		const { host, model } = createHost([{ pages: 4, renderingTimeMs: 100 }]);
		const page = await host.loadFirstPage(true);
		const next = await host.loadNextPage(page, false);
		show(page);
		host.notifyVisiblePagesUpdated();
		await vi.advanceTimersByTimeAsync(110);
		expect(model.isVisibleContentRendering()).toBe(false);
		page.setVisible(false);
		// The page was loaded long ago but has no element until now. Its rendering starts here,
		// and the state that had already come to rest must change back.
		show(next);
		host.notifyVisiblePagesUpdated();
		expect(model.isVisibleContentRendering()).toBe(true);
		await vi.advanceTimersByTimeAsync(110);
		expect(model.isVisibleContentRendering()).toBe(false);
	});

	it("follows a load whose page the reader now waits for", async () => {
		const { host } = createHost([{ pages: 4, renderingTimeMs: 100 }]);
		const load = host.loadFirstPage(false);
		// The load is identified by its promise, as there is no page to name yet. The change comes
		// before the promise settles and must apply to the page when it arrives.
		host.notifyVisibilityIntentionForLoadingPage(load, true);
		expect((await load).isRenderingPaused()).toBe(false);
	});

	it("waits for the end of a transition", async () => {
		const { events, host } = createHost([2]);
		host.notifyTransitionStarted();
		show(await host.loadFirstPage(true));
		host.notifyVisiblePagesUpdated();
		// Much longer than the two seconds after which a silent runtime is taken to be done, so
		// the open transition alone holds the event back.
		await vi.advanceTimersByTimeAsync(5000);
		expect(events).not.toContain("visibleContentRendered");
		expect(host.hasRenderedVisibleContent()).toBe(false);
		host.notifyTransitionFinished();
		await vi.advanceTimersByTimeAsync(1);
		expect(events).toContain("visibleContentRendered");
		expect(host.hasRenderedVisibleContent()).toBe(true);
	});

	it("loads what lies beside the reader's page after that page was painted, or when he turns on", async () => {
		const { host } = createHost([4]);
		const page = await host.loadFirstPage(true);
		show(page);
		host.notifyVisiblePagesUpdated();
		// Starts and ends a transition to make the host wait for a paint, then asks for the
		// neighbour. At 10 ms no frame has come, so the load is still held. Without a turn the
		// frame at 16 ms releases it, within the further 20. With a turn the new transition must
		// release it at once, as 11 ms is still before the frame.
		const settle = async (turns: boolean) => {
			let isLoaded = false;
			host.notifyTransitionStarted();
			host.notifyTransitionFinished();
			host.loadNextPage(page, false).then(() => {
				isLoaded = true;
			});
			await vi.advanceTimersByTimeAsync(10);
			expect(isLoaded).toBe(false);
			if (turns) {
				host.notifyTransitionStarted();
			}
			await vi.advanceTimersByTimeAsync(turns ? 1 : 20);
			expect(isLoaded).toBe(true);
		};
		await settle(false);
		await settle(true);
	});

	it("ends two seconds after the last load for a runtime that tells nothing", async () => {
		const { host, model } = createHost([2]);
		// The runtime never reports its visible pages or the end of loading, so only the time
		// limit can end the state. It must still hold at 1999 ms and be over at 2001.
		show(await host.loadFirstPage(true));
		await vi.advanceTimersByTimeAsync(1999);
		expect(model.isVisibleContentRendering()).toBe(true);
		await vi.advanceTimersByTimeAsync(2);
		expect(model.isVisibleContentRendering()).toBe(false);
	});

	it("ends whatever a runtime does", async () => {
		vi.spyOn(console, "error").mockImplementation(() => {});
		let seed = 3;
		const random = (limit: number) => {
			seed = (seed * 48271) % 2147483647;
			return seed % limit;
		};
		for (let round = 0; round < 150; round++) {
			const { documents, host, model, stream } = createHost([
				{ pages: 3, renderingTimeMs: 40 },
				{ error: new Error("broken") },
				{ reflowable: false, renderingTimeMs: 300, wait: () => new Promise((done) => setTimeout(done, 90)) },
				{ pages: 2 },
			]);
			const pages: IRenderableDocumentPage[] = [];
			const steps: string[] = [];
			for (let step = 0; step < 40; step++) {
				// With no pages the limit is 1, since a remainder by 0 would give NaN. Index 0 of
				// the empty list is undefined, and the actions that need a page are passed over.
				const page = pages[random(pages.length || 1)];
				const action = random(9);
				steps.push(`${action}${page ?? ""}`);
				if (action <= 2) {
					const document = documents[random(documents.length)] as never;
					const load = host.loadPageByReaderDocumentPageIndex(document, random(3), random(2) === 0);
					// A page enters the list once per load, so the same one may be in it several
					// times. There is no handler for a rejection: even the document with an error
					// has to deliver a page.
					load.then((loaded) => pages.push(loaded));
					if (random(3) === 0) {
						host.notifyVisibilityIntentionForLoadingPage(load, random(2) === 0);
					}
				} else if (action === 3 && page) {
					// Takes out one entry for one unload, which keeps loads and unloads in
					// balance.
					pages.splice(pages.indexOf(page), 1);
					host.unloadPage(page);
				} else if (action === 4 && page && !page.getTargetElement()) {
					page.renderTo(element);
				} else if (action === 5 && page?.getTargetElement()) {
					page.setVisible(random(2) === 0);
				} else if (action === 6) {
					host.notifyVisiblePagesUpdated();
				} else if (action === 7) {
					host.notifyPageLoadingComplete();
				} else if (action === 8) {
					host.notifyTransitionStarted();
					// Each start gets its own end within 200 ms, and transitions may overlap.
					setTimeout(() => host.notifyTransitionFinished(), random(200));
				}
				await vi.advanceTimersByTimeAsync(random(60));
			}
			// Long enough for the last transition, the slowest page with its 300 ms and the limit
			// of two seconds to pass.
			await vi.advanceTimersByTimeAsync(3000);
			const state = [
				model.isVisibleContentRendering(),
				model.isOffscreenContentRendering(),
				...stream.getLoadedPages().map((page) => page.isRenderingPaused()),
			];
			// Neither kind of rendering may go on, and no loaded page may be left paused. The list
			// of steps in the message tells which calls led to a failure.
			expect(state, steps.join(" ")).not.toContain(true);
		}
	});
});

describe("the pages that a view has loaded", () => {
	it("are told with their documents, once each", async () => {
		const { events, host, model } = createHost([2, 1]);
		const page = await host.loadFirstPage(false);
		await host.loadFirstPage(false);
		const loaded = () => events.filter((type) => /oaded$/.test(type));
		expect(loaded()).toEqual(["readerDocumentLoaded", "renderablePageLoaded"]);
		// The page was loaded twice, so the first unload only lowers the count. The second one
		// lets go of it, and the document follows its last page.
		host.unloadPage(page);
		expect(model.getLoadedPageTracker().getPages()).toEqual([page]);
		events.length = 0;
		host.unloadPage(page);
		expect(loaded()).toEqual(["renderablePageUnloaded", "readerDocumentUnloaded"]);
		expect(model.getLoadedPageTracker().getReaderDocuments()).toEqual([]);
	});

	it("stay in the stream when the host is detached, which loads no more", async () => {
		const { events, host, model, stream } = createHost([{ pages: 3, renderingTimeMs: 50 }]);
		const page = await host.loadFirstPage(true);
		show(page);
		// Still under way when the host is detached. It delivers its page all the same, but
		// paused, and the tracker of the view doesn't take it in.
		const late = host.loadNextPage(page, true);
		host.detach();
		expect(page.isRenderingPaused()).toBe(true);
		expect((await late).isRenderingPaused()).toBe(true);
		expect(model.getLoadedPageTracker().getPages()).toEqual([]);
		await expect(host.loadNextPage(page, true)).rejects.toMatchObject({ errorType: "ABORTED" });

		events.length = 0;
		host.notifyVisiblePagesUpdated();
		await vi.advanceTimersByTimeAsync(5000);
		expect(events).toEqual([]);
		// Unloading still works after detaching, so a runtime can give back what it holds. Only
		// the page of the late load remains, as nobody has unloaded it.
		host.unloadPage(page);
		expect(stream.getLoadedPages()).toEqual([await late]);
	});
});
