/*
 * Runs two animations of one element as a group and checks that they can be dragged, played,
 * reversed and cut short together. The promise of a play tells whether the end was reached.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { AnimationGroup } from "../../src/renderers/animation/AnimationGroup.ts";

let element: HTMLElement;
let group: AnimationGroup;
const timing = { duration: 80, fill: "both" } as const;
const move = [{ transform: "translateX(0px)" }, { transform: "translateX(100px)" }];
/**
 * The horizontal shift in pixels, as the browser currently computes it.
 */
const getX = () => new DOMMatrix(getComputedStyle(element).transform).e;

beforeEach(() => {
	element = document.createElement("div");
	document.body.append(element);
	group = new AnimationGroup();
	group.add(element, move, timing);
	group.add(element, [{ opacity: "0.5" }, { opacity: "1" }], timing);
});
afterEach(() => {
	group.destroy();
	element.remove();
	vi.restoreAllMocks();
});

it("waits at its beginning, follows a drag and goes on from there", async () => {
	expect(getX()).toBe(0);
	group.seek(20);
	// 20 of 80 milliseconds is a quarter of the way, and so 25 of 100 pixels.
	expect(getX()).toBeCloseTo(25);
	const play = group.play();
	expect(group.play()).toBe(play);
	expect(await play).toBe(true);
	expect(getX()).toBe(100);
	expect(await group.play()).toBe(true);
});

it("plays back to its beginning, and not the whole way round when it is there already", async () => {
	group.seek(40);
	expect(await group.playBack()).toBe(true);
	expect(getX()).toBe(0);
	group.seek(0);
	expect(await group.playBack()).toBe(true);
	expect(element.getAnimations()).toEqual([]);
});

it("tells that it was cut short, also when it was paused", async () => {
	const play = group.play();
	group.pause();
	group.destroy();
	expect(await play).toBe(false);
});

it("ends at once when the page is hidden, where the browser runs no animations", async () => {
	// A minute is far longer than a test should wait, so the play can end in time just by being
	// cut to its end.
	group.add(element, move, { duration: 60_000 });
	const play = group.play();
	vi.spyOn(document, "hidden", "get").mockReturnValue(true);
	document.dispatchEvent(new Event("visibilitychange"));
	expect(await play).toBe(true);
	expect(await group.play()).toBe(true);
});
