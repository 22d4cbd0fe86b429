/*
 * Checks the pool with real audio elements: ten are made either by the constructor or by the first
 * touch, and after two touch events each has had exactly one load() call. One element then goes
 * through acquire, change, release and reuse, and is last given back to a destroyed pool, which
 * must not hand it out again.
 */
import { expect, it, vi } from "vitest";
import { AudioElementPool } from "../../../../src/engine/syncmedia/audio/AudioElementPool.ts";

it.each([
	[false, 10],
	[true, 0],
])(
	"loads its elements once, during the first touch (made then: %s)",
	(prepareOnFirstInteraction, madeAtOnce) => {
		const create = vi.spyOn(document, "createElement");
		const load = vi.spyOn(HTMLMediaElement.prototype, "load");
		const pool = new AudioElementPool(prepareOnFirstInteraction);
		expect(create).toHaveBeenCalledTimes(madeAtOnce);
		window.dispatchEvent(new Event("touchstart"));
		window.dispatchEvent(new Event("pointerdown"));
		expect([create.mock.calls.length, load.mock.contexts.length, new Set(load.mock.contexts).size]).toEqual([
			10, 10, 10,
		]);
		const element = pool.acquire();
		Object.assign(element, { src: "data:,", playbackRate: 2, volume: 0.5, muted: true });
		pool.release(element);
		// Releasing twice must not store the element twice, or both of the next acquire calls
		// would return it.
		pool.release(element);
		expect(pool.acquire()).toBe(element);
		expect(pool.acquire()).not.toBe(element);
		const { playbackRate, volume, muted } = element;
		expect([element.getAttribute("src"), playbackRate, volume, muted]).toEqual(["", 1, 1, false]);
		pool.destroy();
		pool.release(element);
		expect(pool.acquire()).not.toBe(element);
		vi.restoreAllMocks();
	},
);
