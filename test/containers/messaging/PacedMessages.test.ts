/*
 * Drives PacedMessages with a clock that moves only when a message is handled, 20 ms each time.
 */
import { afterEach, expect, it, vi } from "vitest";
import { PacedMessages } from "../../../src/containers/messaging/PacedMessages.ts";

afterEach(() => {
	vi.useRealTimers();
	vi.restoreAllMocks();
});

it("lets the page work between messages that take long, keeps few of them, and keeps their order", () => {
	vi.useFakeTimers();
	let now = 0;
	vi.spyOn(performance, "now").mockImplementation(() => now);
	const handled: number[] = [];
	const messages = new PacedMessages(({ data }) => {
		handled.push(data);
		now += 20;
	});
	const sent = Array.from({ length: 300 }, (_, index) => index);
	for (const data of sent) {
		messages.add({ data } as MessageEvent);
		if (data === 50) {
			expect(handled).toEqual([0]);
		}
	}
	// The first message is handled at once. Later ones wait, but no more than 100 of them, so 300
	// - 100 = 200 are done.
	expect(handled).toHaveLength(200);
	vi.runAllTimers();
	expect(handled).toEqual(sent);
});
