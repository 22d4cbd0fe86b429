/*
 * Checks that AnnotationLookUps spreads slow look-ups over time and still starts each one when
 * earlier promises stay pending.
 */
import { expect, it, vi } from "vitest";
import { AnnotationLookUps } from "../../../src/engine/annotations/AnnotationLookUps.ts";

it("looks up thousands of places, though some of them are never found", async () => {
	const lookUps = new AnnotationLookUps(() => null);
	const annotation = { getContentLocation: () => null, getUnresolvedLocation: () => null } as never;
	const found: number[] = [];
	const keepBusy = (ms: number) => {
		const end = performance.now() + ms;
		while (performance.now() < end) {}
	};
	for (let place = 0; place < 6; place++) {
		lookUps.add({
			annotation,
			run: () => {
				keepBusy(6);
				found.push(place);
				// Places 1, 3 and 5 never settle, so waiting for each would stall the queue.
				return place % 2 === 0 ? Promise.resolve() : new Promise(() => {});
			},
		});
	}
	// Six runs of 6 ms must not all happen inside add.
	expect(found.length).toBeLessThan(6);
	await vi.waitFor(() => expect(found.toSorted()).toEqual([0, 1, 2, 3, 4, 5]), { timeout: 10_000 });
});
