/*
 * Drives the paged renderers, and for destruction the scroll renderer too, against a fake host and
 * checks which pages lie in which slots afterwards. Helpers turn page numbers into locations and
 * read the slots back from the DOM by their data-distance attribute. A host made with
 * loadsOnCommand keeps its page loads in pendingLoads until a test settles or fails them, so the
 * tests decide in which order pages arrive. Such a test has to answer a load before it awaits a
 * navigation that needs it, or it hangs.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { NavigationAction } from "../../src/core/readingsystem/viewEnumerations.ts";
import type { INavigationRangeResult, RendererRuntime } from "../../src/engine/view/rendererTypes.ts";
import { SingleDocumentScrollRenderer } from "../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import { FakeContentLocation } from "../support/FakeContentLocation.ts";
import { FakeRuntimeHost, type FakeRuntimeHostOptions } from "./FakeRuntimeHost.ts";
import { pagedRenderers } from "./renderers.ts";

let hosts: FakeRuntimeHost[] = [];
/**
 * Registers the host so that afterEach takes its element out of the page even when the test fails
 * half-way.
 */
const createHost = (options: FakeRuntimeHostOptions) => {
	const host = new FakeRuntimeHost(options);
	hosts.push(host);
	return host;
};
afterEach(() => {
	for (const host of hosts) {
		host.element.remove();
	}
	hosts = [];
	vi.restoreAllMocks();
});

const noResult: INavigationRangeResult = {
	notifyContentRangesChanged: () => {},
	notifyVisibleRangeChanged: () => {},
};

/** The same numbers on every run. */
function createRandom(seed: number) {
	let state = seed;
	return (limit: number) => {
		// The seed must not be 0, or every number is 0. The largest product, about 1.04e14, is
		// still an exact integer in a double. Seed 1 gives the state 48271, so random(8) first
		// answers 7.
		state = (state * 48271) % 2147483647;
		return state % limit;
	};
}

/**
 * The page number isn't checked against the book, which lets a test ask for page 99.
 */
const locate = (host: FakeRuntimeHost, page: number) => {
	const [readerDocument] = host.getReaderDocuments();
	if (!readerDocument) {
		throw new Error("The book has no document.");
	}
	return FakeContentLocation.create(readerDocument, page);
};

/**
 * Slots without a paragraph hold no page and are left out. A paragraph "0:3" in the slot at
 * distance 1 reads as distance 1, page 3. Sorting makes the result independent of the order in the
 * DOM.
 */
const readSlots = (host: FakeRuntimeHost) =>
	[...host.element.querySelectorAll<HTMLElement>("[data-distance]")]
		.filter((slot) => slot.querySelector("p"))
		.map((slot) => ({
			distance: Number(slot.dataset.distance),
			page: Number(slot.querySelector("p")?.textContent?.split(":")[1]),
		}))
		.sort((first, second) => first.distance - second.distance);

/**
 * From left to right, pages 2, 3, 4 may lie at distances -1, 0, 1; from right to left the same
 * distances hold 4, 3, 2. With no filled slot this passes if no page is loaded, so a caller that
 * expects pages must check their number itself.
 */
function expectConsecutivePages(host: FakeRuntimeHost, direction: "LTR" | "RTL"): void {
	const slots = readSlots(host);
	const [first] = slots;
	const sign = direction === "LTR" ? 1 : -1;
	expect(slots).toEqual(
		slots.map((_, index) => ({
			distance: (first?.distance ?? 0) + index,
			page: (first?.page ?? 0) + index * sign,
		})),
	);
	// Catches pages that are still loaded though no slot holds them.
	expect(host.countLoadedPages()).toBe(slots.length);
}

async function settleAllLoads(host: FakeRuntimeHost): Promise<void> {
	// An answered load can lead to new requests a little later, so one empty queue proves nothing.
	// A round with loads starts the count again, and two quiet rounds must follow it.
	for (let idleRounds = 0; idleRounds < 3; idleRounds++) {
		while (host.pendingLoads.length > 0) {
			host.pendingLoads.shift()?.settle();
			idleRounds = 0;
		}
		await new Promise((resolve) => setTimeout(resolve, 1));
	}
}

/** Turns, jumps and page loads in any order, some of which fail. Answers the promises of all navigations. */
async function navigateAtRandom(runtime: RendererRuntime, host: FakeRuntimeHost, seed: number) {
	const random = createRandom(seed);
	const navigations: Promise<unknown>[] = [];
	// Aborted and failed navigations are expected here. Turning the rejection into a string keeps
	// it from being unhandled and lets the caller await them all.
	const start = (navigation: Promise<void>) => navigations.push(navigation.catch((error) => String(error)));
	start(runtime.navigateToStart(noResult));
	for (let step = 0; step < 60; step++) {
		// The load is picked before the step may start a navigation and answered after it. With an
		// empty queue the limit is 1, since a remainder by 0 would be NaN, and load is undefined.
		const [load] = host.pendingLoads.splice(random(host.pendingLoads.length || 1), 1);
		switch (random(8)) {
			case 0:
				start(runtime.navigate(NavigationAction.NEXT_CONTENT_RANGE, noResult));
				break;
			case 1:
				start(runtime.navigate(NavigationAction.PREVIOUS_CONTENT_RANGE, noResult));
				break;
			case 2:
				start(runtime.navigateTo(locate(host, random(host.pages.length)), noResult));
				break;
			case 3:
				// The continue skips the settle below, so a load gets one answer.
				load?.fail();
				continue;
			default:
		}
		load?.settle();
		// Yields just briefly, so that navigations overlap instead of finishing one by one.
		await Promise.resolve();
	}
	return navigations;
}

describe.each(pagedRenderers)("slots of the $name", ({ create }) => {
	it.each(["LTR", "RTL"] as const)(
		"hold consecutive pages whatever happened before (%s)",
		async (direction) => {
			vi.spyOn(console, "warn").mockImplementation(() => {});
			for (let seed = 1; seed <= 8; seed++) {
				const host = createHost({ direction, loadsOnCommand: true });
				const renderer = create({ disableAnimations: true });
				const runtime = renderer.createRuntime(host);
				const navigations = await navigateAtRandom(runtime, host, seed);
				await settleAllLoads(host);
				await Promise.all(navigations);
				expectConsecutivePages(host, direction);
				// Failed loads may have left the slots empty. One more jump with loads that
				// succeed must fill them again, whatever state the random steps left behind.
				const last = runtime.navigateTo(locate(host, 4), noResult);
				await settleAllLoads(host);
				await last;
				expect(readSlots(host).length).toBeGreaterThan(2);
				expectConsecutivePages(host, direction);
				renderer.destroyRuntime(runtime);
				expect(host.countLoadedPages()).toBe(0);
			}
		},
	);
});

it("a turn back and forth reloads only the pages at the far end", async () => {
	const host = createHost({});
	const runtime = pagedRenderers[0]?.create({ disableAnimations: true }).createRuntime(host);
	await runtime?.navigateTo(locate(host, 3), noResult);
	await expect.poll(() => readSlots(host).map((slot) => slot.page)).toEqual([2, 3, 4]);
	// Remembered by identity: a page that was loaded again would have another element, though its
	// text were the same.
	const frame = host.pages[3]?.getTargetElement()?.firstElementChild;
	await runtime?.navigate(NavigationAction.NEXT_CONTENT_RANGE, noResult);
	await expect.poll(() => readSlots(host).map((slot) => slot.page)).toEqual([3, 4, 5]);
	expect(host.pages[3]?.getTargetElement()?.firstElementChild).toBe(frame);
});

it("a jump that fails shows the old page again and tells where the reader is", async () => {
	const host = createHost({});
	const runtime = pagedRenderers[0]?.create().createRuntime(host);
	await runtime?.navigateTo(locate(host, 3), noResult);
	const visible: string[] = [];
	const result = { ...noResult, notifyVisibleRangeChanged: (range: unknown) => visible.push(String(range)) };
	// The failed jump must report the old range once, and the turn below must start from page 3,
	// not from the failed target.
	await expect(runtime?.navigateTo(locate(host, 99), result)).rejects.toThrow("There is no page 99.");
	expect(runtime?.getRendererElement().style.opacity).toBe("1");
	expect(visible).toEqual(["0:3-0:4"]);
	await runtime?.navigate(NavigationAction.NEXT_CONTENT_RANGE, noResult);
	expect(host.pages[4]?.getState()).toBe("VISIBLE");
});

it("the latest jump wins, however late the pages of the others come", async () => {
	const host = createHost({ loadsOnCommand: true });
	const runtime = pagedRenderers[0]?.create().createRuntime(host);
	const first = runtime?.navigateTo(locate(host, 1), noResult);
	const second = runtime?.navigateTo(locate(host, 5), noResult);
	const step = runtime?.navigate(NavigationAction.NEXT_CONTENT_RANGE, noResult);
	await expect(step).rejects.toThrow("ABORTED");
	// Answers the load requested second before the first, so the page of the older jump comes
	// late. It must be given back, which the count of 3 below proves.
	host.pendingLoads.splice(1, 1)[0]?.settle();
	await Promise.all([second, expect(first).rejects.toThrow("ABORTED"), settleAllLoads(host)]);
	expect(readSlots(host).map((slot) => slot.page)).toEqual([4, 5, 6]);
	expect(host.countLoadedPages()).toBe(3);
});

it("the first page of a view renders before its neighbours are asked for, and doesn't wait for them", async () => {
	const host = createHost({ loadsOnCommand: true });
	const runtime = pagedRenderers[0]?.create().createRuntime(host);
	const page = host.pages[3];
	// Holds the page between loaded and rendered, the moment in which the neighbours must not be
	// requested yet.
	page?.setRenderingPaused(true);
	const jump = runtime?.navigateTo(locate(host, 3), noResult);
	await expect.poll(() => host.pendingLoads.length).toBe(1);
	host.pendingLoads.shift()?.settle();
	await expect.poll(() => page?.getTargetElement()).toBeTruthy();
	expect(host.pendingLoads).toHaveLength(0);
	page?.setRenderingPaused(false);
	await jump;
	// Pages 2 and 4 are now requested but unanswered, and the jump has resolved all the same.
	expect(host.pendingLoads).toHaveLength(2);
});

it("a jump doesn't wait for ever for the pages around its target", async () => {
	const host = createHost({ loadsOnCommand: true });
	const runtime = pagedRenderers[0]?.create().createRuntime(host);
	const jump = runtime?.navigateTo(locate(host, 3), noResult);
	await expect.poll(() => host.pendingLoads.length).toBe(1);
	host.pendingLoads.shift()?.settle();
	await jump;
	expect(host.pendingLoads).toHaveLength(2);
	expect(host.pages[3]?.getState()).toBe("VISIBLE");
});

describe.each([
	...pagedRenderers,
	{ name: "scrolled document", create: () => new SingleDocumentScrollRenderer() },
])("destroying the $name", ({ create }) => {
	it("settles every navigation and gives every page back", async () => {
		// The waits hit different moments: 0 destroys almost at once, 5 leaves loads unanswered,
		// and 40 gives pages time to come by themselves. Animations of five seconds can't end
		// within any of them.
		for (const waitMs of [0, 5, 40]) {
			const host = createHost({ loadsOnCommand: waitMs === 5 });
			const renderer = create({ animationDurationMs: 5000, goToAnimationDurationMs: 5000 });
			const runtime = renderer.createRuntime(host);
			const navigations = [runtime.navigateToStart(noResult)];
			await new Promise((resolve) => setTimeout(resolve, waitMs));
			navigations.push(runtime.navigate(NavigationAction.NEXT_CONTENT_RANGE, noResult));
			navigations.push(runtime.navigateTo(locate(host, 5), noResult));
			// Attached before the runtime is destroyed, so that rejections caused by it are
			// handled.
			const settled = Promise.allSettled(navigations);
			await new Promise((resolve) => setTimeout(resolve, waitMs));
			renderer.destroyRuntime(runtime);
			// Destroying a second time must neither throw nor upset the counts below.
			runtime.destroy();
			// Pages that arrive after the end must be given back too.
			await settleAllLoads(host);
			await settled;
			expect(host.countLoadedPages()).toBe(0);
			expect(host.element.childElementCount).toBe(0);
		}
	});
});
