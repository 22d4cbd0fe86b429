/*
 * Checks with fake timers that waiting for bytes isn't limited, while the silence after their
 * arrival is.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { PdfRangeReader } from "../../src/pdf/library/PdfRangeReader.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("ends the opening of a file that the library never finishes, but waits for its bytes", async () => {
	let answer = (_: Uint8Array) => {};
	const reader = new PdfRangeReader({
		fetchChunk: () => new Promise((resolve) => (answer = resolve)),
		getSize: () => 1000,
	});
	const fail = vi.fn();
	reader.failure.catch(fail);
	const request = reader.request(0, 1000, () => {});
	await vi.advanceTimersByTimeAsync(300_000);
	answer(new Uint8Array(1000));
	await request;
	// 55 seconds after the bytes nothing has failed, 65 seconds after them it has. The 300 seconds
	// spent waiting for the answer don't count.
	await vi.advanceTimersByTimeAsync(55_000);
	expect(fail).not.toHaveBeenCalled();
	await vi.advanceTimersByTimeAsync(10_000);
	expect(fail).toHaveBeenCalledWith(expect.objectContaining({ errorType: "InvalidPDFException" }));
	reader.destroy();
	expect(vi.getTimerCount()).toBe(0);
});
