/*
 * Runs real renderers in a view with fake books and judges them by what the browser lays out:
 * positions, visibility and running animations. Most tests open a view, wait until a turn is
 * possible, then turn, swipe or lay the pages out anew and poll for the pages on show. Page names
 * such as "1:2" consist of the document's index and the page's index in it. The fixed pixel
 * numbers rely on a view 600 wide and 400 high at the window's corner. Waiting before a turn
 * matters, since neighbouring pages load after the page on show.
 */
import { afterEach, describe, expect, it } from "vitest";
import type { IRenderer } from "../../src/engine/view/rendererTypes.ts";
import { FlipBookRenderer } from "../../src/renderers/flipbook/FlipBookRenderer.ts";
import { SinglePageSwipeRenderer } from "../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { openRendererView, type RendererViewParts } from "./openRendererView.ts";
import { pagedRenderers } from "./renderers.ts";

let opened: ReturnType<typeof openRendererView> | null = null;
const open = async (renderer: IRenderer, parts?: RendererViewParts) => {
	// Stored before the first await, so that the view is closed even if going to the start fails.
	// A test that calls openRendererView itself has to set this variable too.
	opened = openRendererView(renderer, parts);
	await opened.view.goToStart();
	return opened;
};
afterEach(() => opened?.close());

const quick = { animationDurationMs: 40, goToAnimationDurationMs: 10 };

/** Where each page on show lies: "left", "right", or "whole" for one in the middle of the view. */
const readSides = ({ element, shown }: ReturnType<typeof openRendererView>) =>
	shown().map((name) => {
		const page = [...element.querySelectorAll("p")].find((text) => text.textContent === name);
		const container = page?.parentElement;
		const box = container?.getBoundingClientRect();
		if (!container || !box || getComputedStyle(container).visibility !== "visible") {
			return "hidden";
		}
		// One pixel of tolerance on each edge. A page from 0 to 300 is "left", one from 300 to 600
		// "right", and one from 150 to 450 "whole".
		if (box.left < -1 || box.right > 601 || box.top < -1 || box.bottom > 401) {
			return "outside";
		}
		return box.right <= 301 ? "left" : box.left >= 299 ? "right" : "whole";
	});

/** On a busy machine the pages come after the turn. False at the book's end. */
async function turn({ view }: ReturnType<typeof openRendererView>): Promise<boolean> {
	// At the end no next turn ever becomes possible, so without the second condition the poll
	// would run into its timeout on the last page.
	const isReady = () => view.canPerformNext() || view.isAtEnd();
	await expect.poll(isReady).toBe(true);
	if (view.isAtEnd()) {
		return false;
	}
	await view.next();
	// Waits again, so that the caller reads the pages after the turn has settled.
	await expect.poll(isReady).toBe(true);
	return true;
}

describe.each(pagedRenderers)("the $name", ({ create, pagesInView }) => {
	it.each(["LTR", "RTL"] as const)("shows every page on its side of the view (%s)", async (direction) => {
		const book = await open(create(quick), { direction });
		// Pages are listed in reading order, so from right to left the first of two lies on the
		// right.
		const sides = direction === "LTR" ? ["left", "right"] : ["right", "left"];
		const seen: string[] = [];
		do {
			await expect.poll(() => readSides(book)).not.toContain("hidden");
			seen.push(...book.shown());
			// A spread may hold a single page, for example where a chapter ends. Either side is
			// accepted for it here.
			expect(readSides(book)).toEqual(
				pagesInView === 1
					? ["whole"]
					: book.shown().length === 2
						? sides
						: [expect.stringMatching(/left|right/)],
			);
		} while (await turn(book));
		// Drops repeated names but keeps the order, so a page that was skipped or came too early
		// fails.
		expect(seen.filter((name, index) => seen.indexOf(name) === index)).toEqual([
			...["0:0", "0:1", "0:2", "0:3", "0:4"],
			...["1:0", "1:1", "1:2", "1:3"],
		]);
		await expect.poll(() => book.view.canPerformPrevious()).toBe(true);
		await book.view.previous();
		// Counts back two full views from the end. With one page in view and nine names seen that
		// is index 7, page "1:2".
		expect(book.shown()[0]).toBe(seen[seen.length - 2 * pagesInView]);
	});

	it.each([
		["touch", "LTR"],
		["mouse", "RTL"],
	] as const)("follows a swipe by %s and turns the page (%s)", async (pointerType, direction) => {
		const book = await open(create(quick), { direction, documents: [9] });
		await book.view.next();
		// On a busy machine the pages come after the turn.
		await expect.poll(() => book.shown()[0]).not.toBe("0:0");
		const before = book.shown();
		await expect.poll(() => book.view.canPerformNext()).toBe(true);
		// Forward means a finger moving left in a book read from left to right, and moving right
		// otherwise.
		const sign = direction === "LTR" ? -1 : 1;
		// It turns back on the way and goes on: only the last movement counts.
		const points = [0, 40, 180, 60, 100, 180, 240].map((way) => [300 + way * sign, 200] as const);
		book.press(pointerType, ...points);
		book.lift(pointerType, 300 + 240 * sign, 200);
		// With one page in view the turn above leads to "0:1", so the swipe must end on "0:2".
		await expect.poll(() => book.shown()[0]).toBe(`0:${Number(before[0]?.slice(2)) + pagesInView}`);
		await expect.poll(() => book.view.isNavigating()).toBe(false);
		const slots = [...book.element.querySelectorAll("[data-distance]")];
		// An animation left on a slot would go on overriding its style after the turn.
		expect(slots.flatMap((slot) => slot.getAnimations())).toEqual([]);
	});

	it("keeps a turn during which the pages are laid out anew, though a neighbour is still to come", async () => {
		const book = openRendererView(create(quick), { documents: [5, 9] });
		opened = book;
		const [previous, chapter] = book.publication.documents;
		// The document before the chapter never delivers a page. This has to be set before the
		// first navigation, which is why the test doesn't use open.
		Object.assign(previous ?? {}, { createRenderableDocumentPageIterator: () => new Promise(() => {}) });
		await book.view.goTo(String(chapter?.getLocator()));
		await expect.poll(() => book.shown().length).toBe(pagesInView);
		// The page after the last on show: "1:1" with one page in view, "1:2" if "1:0" and "1:1"
		// are shown.
		const next = `1:${Number(book.shown().pop()?.slice(2)) + 1}`;
		await expect.poll(() => book.element.textContent).toContain(next);
		const turn = book.view.next();
		// Called while the turn is under way. The turn must still resolve and lead to the next
		// page, not back to the old one.
		book.view.refresh(true);
		await turn;
		await expect.poll(() => book.shown()).toContain(next);
	});

	it.each([
		["chapter", "1:0"],
		["page of the chapter", "0:1"],
	])("stays with the next %s that is still loading when the pages are laid out anew", async (_, next) => {
		let isLoading = true;
		// While loading, the first case has no page of the chapter ready, and the second has its
		// page 0 alone.
		const isPageReady = (index: number) => !isLoading || (next === "0:1" && index === 0);
		const chapter = { isPageReady, pages: 9 };
		const book = openRendererView(create(quick), { documents: next === "1:0" ? [1, chapter] : [chapter] });
		opened = book;
		await book.view.goToStart();
		// The turn must be allowed although its target isn't loaded; otherwise the reader would be
		// stuck at a slow chapter.
		await expect.poll(() => [book.shown(), book.view.canPerformNext()]).toEqual([["0:0"], true]);
		// Resolves without the page. The view must remember the target, because the new layout
		// below has to lead there.
		await book.view.next();
		isLoading = false;
		book.view.refresh(true);
		await expect.poll(() => book.shown()).toContain(next);
	});

	it.each(["during", "after"])(
		"turns back into a chapter that is still loading when the pages are laid out anew %s the turn",
		async (moment) => {
			let isLoading = true;
			const documents = [{ isPageReady: () => !isLoading, pages: 3 }, 9];
			const book = openRendererView(create(quick), { documents });
			opened = book;
			await book.view.goTo(String(book.publication.documents[1]?.getLocator()));
			await expect.poll(() => [book.shown()[0], book.view.canPerformPrevious()]).toEqual(["1:0", true]);
			const turn = book.view.previous();
			if (moment === "after") {
				await turn;
			}
			book.view.refresh(true);
			// Set after the refresh, so the new layout begins while the chapter is still loading.
			isLoading = false;
			await turn;
			// Going back leads to the last of the chapter's three pages, which is known once they
			// have loaded.
			await expect.poll(() => book.shown()).toContain("0:2");
			expect(String(book.view.getReadingPosition())).toBe(book.shown()[0]);
		},
	);

	it("puts pages at whole pixels, where text is sharp", async () => {
		const book = await open(create(quick), { documents: [{ reflowable: false }, { reflowable: false }] });
		// An odd height makes it likely that centring gives half pixels.
		book.element.style.height = "397px";
		book.view.refresh(true);
		await expect.poll(() => book.element.querySelector("p")?.parentElement?.offsetHeight).toBe(397);
		const { left, top } = book.element.querySelector("p")?.parentElement?.getBoundingClientRect() ?? {};
		// A missing page fails as well, since undefined is then compared with 0.
		expect([left, top]).toEqual([Math.round(left ?? 0), Math.round(top ?? 0)]);
	});

	it("hears a tap itself while pages move, until the mouse is up again", async () => {
		// The animation lasts so long that it ends when the test finishes it, not by itself.
		const book = await open(create({ animationDurationMs: 1e6 }), { documents: [9] });
		const papers = [...book.element.querySelectorAll("[data-distance]")];
		// Shadows, too, take their time.
		const getAnimations = () =>
			[...(papers[0]?.parentElement?.children ?? [])].flatMap((element) => element.getAnimations());
		// A frame receives the pointer events over it, and the page around it doesn't hear them.
		// The test covers each slot with one to see whether it can be hit.
		for (const paper of papers) {
			const frame = document.createElement("iframe");
			frame.style.cssText = "position: absolute; inset: 0; width: 100%; height: 100%";
			paper.append(frame);
		}
		const isFrameHit = () => document.elementFromPoint(310, 200)?.localName === "iframe";
		expect(isFrameHit()).toBe(true);
		const turn = book.view.next();
		await expect.poll(() => getAnimations().length).toBeGreaterThan(0);
		expect(isFrameHit()).toBe(false);
		window.dispatchEvent(new MouseEvent("mousedown", { buttons: 1 }));
		for (const animation of getAnimations()) {
			animation.finish();
		}
		await turn;
		// The animations are over, but the button is still down. If the frame could be hit now, it
		// would swallow the release.
		expect(isFrameHit()).toBe(false);
		window.dispatchEvent(new MouseEvent("mouseup"));
		expect(isFrameHit()).toBe(true);
	});

	it("lets a page set off without a jump", async () => {
		const book = await open(create(quick), { documents: [9] });
		await expect.poll(() => book.view.canPerformNext()).toBe(true);
		const page = book.element.querySelector(`[data-distance="${pagesInView - 1}"]`) as Element;
		const { right } = page.getBoundingClientRect();
		book.press("touch", [500, 200], [466, 200]);
		// The finger has moved 34 pixels, but the page may have moved by less than 5: the way
		// before the swipe was recognised must not be made up for at once.
		const way = Math.abs(page.getBoundingClientRect().right - right);
		expect([way > 0, way < 5]).toEqual([true, true]);
	});

	it("stays on the first page when a swipe pulls towards nothing", async () => {
		const book = await open(create(quick));
		const container = book.element.querySelector("p")?.parentElement;
		book.press("touch", [100, 200], [140, 200], [200, 200], [300, 200], [500, 200]);
		// The finger travels 400 pixels, and the page has to lag behind it.
		expect(container?.getBoundingClientRect().left).toBeLessThan(400);
		book.lift("touch", 500, 200);
		await expect.poll(() => book.view.isNavigating()).toBe(false);
		expect([book.shown(), book.view.getActiveGestureType()]).toEqual([["0:0"], null]);
	});
});

it("pages go back into place when the app forbids the swipe that moves them", async () => {
	const { element, press, view } = await open(new SinglePageSwipeRenderer(quick));
	const readLeft = () => element.querySelector("p")?.getBoundingClientRect().left ?? 0;
	const atRest = readLeft();
	press("touch", [300, 200], [250, 200], [200, 200]);
	expect(readLeft()).toBeLessThan(atRest);
	// The finger is never lifted, so forbidding the gesture must itself end the swipe and bring
	// the page back.
	view.setAllowedGestureTypes([]);
	await expect.poll(readLeft).toBe(atRest);
});

it("pages that lie one above the other follow a finger that moves up, until they are laid out anew", async () => {
	const renderer = new SinglePageSwipeRenderer({ ...quick, direction: "Y" });
	const book = await open(renderer);
	// The open view keeps direction Y until the next layout. If X took effect at once, the
	// vertical swipe below would turn nothing.
	renderer.setOptions({ direction: "X" });
	await expect.poll(() => book.view.canPerformNext()).toBe(true);
	book.press("touch", [300, 350], [300, 300], [300, 200], [300, 100]);
	book.lift("touch", 300, 100);
	await expect.poll(book.shown).toEqual(["0:1"]);
});

it("a leaf of the flip book keeps its edge under the finger", async () => {
	const book = await open(new FlipBookRenderer(quick), { documents: [9] });
	await book.view.next();
	await expect.poll(() => book.view.canPerformNext()).toBe(true);
	const leaf = book.element.querySelector('[data-distance="1"]') as Element;
	const edges: number[] = [];
	const path = [480, 440, 400, 350, 250, 180, 100] as const;
	for (const [index, x] of path.entries()) {
		// Each round presses the path again from its beginning, one point longer than before.
		book.press("touch", ...path.slice(0, index + 1).map((way) => [way, 200] as const));
		const { left, right } = leaf.getBoundingClientRect();
		// Past the middle at 300 the leaf has turned over, and its free edge is the left one.
		edges.push(Math.round(x > 300 ? right : left));
	}
	// At the first three points the leaf may still be catching up; from 350 on its edge must match
	// the finger to the pixel.
	expect(edges.slice(3)).toEqual([350, 250, 180, 100]);
});

describe.each(pagedRenderers.filter(({ pagesInView }) => pagesInView === 2))("the $name", ({ create }) => {
	it.each(["LTR", "RTL"] as const)("puts pages on the side that they ask for (%s)", async (direction) => {
		// Sides are physical, the same for both reading directions. Two equal sides in a row can't
		// share a view, so a place must stay empty between them.
		const slots = ["RIGHT", "LEFT", "RIGHT", "RIGHT", "LEFT", "LEFT", "RIGHT"] as const;
		const documents = slots.map((slot) => ({ reflowable: false, slot }));
		const book = await open(create(quick), { direction, documents });
		const seen = new Set<string>();
		do {
			for (const text of book.element.querySelectorAll("p")) {
				const name = text.textContent ?? "";
				const { left } = text.parentElement?.getBoundingClientRect() ?? new DOMRect();
				if (getComputedStyle(text).visibility === "visible") {
					// The number before the colon is the document's index, as parseInt stops
					// there. The name stands on both sides so that a failure tells which page is
					// wrong.
					expect([name, left >= 299 ? "RIGHT" : "LEFT"]).toEqual([name, slots[Number.parseInt(name, 10)]]);
					seen.add(name);
				}
			}
		} while (await turn(book));
		expect(seen.size).toBe(slots.length);
	});

	it("shows no paper where the book has no page", async () => {
		const book = await open(create(quick), { documents: [{ reflowable: false, slot: "RIGHT" }, 2] });
		// Counts slots, not paragraphs, because an empty slot that is visible would be the
		// mistake.
		const countPapers = () =>
			[...book.element.querySelectorAll("[data-distance]")].filter((slot) => {
				const { left } = slot.getBoundingClientRect();
				return getComputedStyle(slot).visibility === "visible" && left > -1 && left < 600;
			}).length;
		await expect.poll(countPapers).toBe(1);
		await book.view.next();
		await expect.poll(countPapers).toBe(2);
	});
});
