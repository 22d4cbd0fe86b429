/*
 * Tests the bridge without a browser: a stubbed window carries the send function of an Android or
 * iOS app, and what the page sends is parsed into sent. A test sets onSend to let the app react at
 * once, and answers go back through the handler that the bridge puts on window. The console must
 * be stubbed before openPage, since the page's modules wrap its functions. The ready message is
 * the first in sent, so later tests skip it with slice(1).
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { INativeBridgeEnvelope } from "../../src/bridge/envelopes.ts";

const sent: INativeBridgeEnvelope[] = [];
let onSend: (envelope: INativeBridgeEnvelope) => void;
/** What the console shows, whoever wraps its functions later. */
const shown = { error: vi.fn(), warn: vi.fn() };

/**
 * Runs inside the page's own send call, so what onSend throws is thrown at the bridge. Both
 * platforms must hand over JSON text, as an object would fail to parse.
 */
const receive = (text: string) => {
	const envelope: INativeBridgeEnvelope = JSON.parse(text);
	sent.push(envelope);
	onSend(envelope);
};
const hosts = {
	Android: { __lumestraAndroid: { handleMessage: receive } },
	iOS: { webkit: { messageHandlers: { lumestra: { postMessage: receive } } } },
};

/** The bridge is kept for the page's life, so each page needs the modules anew. */
async function openPage(host: object) {
	// A copy, so that handlers set on window don't stay behind in the shared hosts.
	vi.stubGlobal("window", { ...host });
	vi.resetModules();
	const { ConsoleChannel } = await import("../../src/bridge/ConsoleChannel.ts");
	return new ConsoleChannel();
}

const answer = (id: number, data: object) =>
	window.__lumestraHandleIncomingMessage?.({ data, id, type: "RESPONSE_SUCCESS" });

beforeEach(() => {
	sent.length = 0;
	onSend = () => {};
	vi.stubGlobal("console", { ...console, ...shown });
});
afterEach(() => {
	vi.useRealTimers();
	vi.unstubAllGlobals();
	vi.clearAllMocks();
});

describe.each(["Android", "iOS"] as const)("the bridge to an %s app", (platform) => {
	it("says that it is ready, and takes each answer once", async () => {
		const channel = await openPage(hosts[platform]);
		expect(sent).toEqual([{ data: { type: "IChannelReadyNotification" }, id: 1, type: "BRIDGE_READY" }]);

		// Answers while the request is still being sent, so the bridge must know the id by then.
		// Ids count on from the ready message's 1: this request is 2, the late one 3, the
		// forgotten one 4.
		onSend = ({ id, type }) => type === "REQUEST" && answer(id, { at: "once" });
		expect(await channel.sendRequest({ type: "ask" })).toEqual({ at: "once" });
		onSend = () => {};
		const late = channel.sendRequest({ type: "ask" });
		await Promise.resolve();
		answer(3, { at: "last" });
		expect(await late).toEqual({ at: "last" });

		vi.useFakeTimers();
		const forgotten = channel.sendRequest({ type: "ask" }, 100).catch((error) => error.errorType);
		await vi.advanceTimersByTimeAsync(100);
		expect(await forgotten).toBe("TIMEOUT");
		// Id 3 has its answer already, 4 has timed out and 99 was not given out. Only Android's
		// caller sees an exception, but the refusal reaches the console on both.
		for (const id of [3, 4, 99]) {
			shown.error.mockClear();
			const refuse = () => answer(id, {});
			if (platform === "Android") {
				expect(refuse).toThrow("INVALID_RESPONSE_ID");
			} else {
				refuse();
				expect(shown.error).not.toHaveBeenCalled();
			}
			await vi.advanceTimersByTimeAsync(0);
			expect(String(shown.error.mock.lastCall)).toContain("INVALID_RESPONSE_ID");
		}
	});

	it("lets the page log on when the app fails", async () => {
		await openPage(hosts[platform]);
		onSend = () => {
			throw new Error("no memory");
		};
		console.warn("low", 7);
		expect(shown.warn.mock.calls).toEqual([["low", 7]]);
		expect(shown.error.mock.calls.map(String)).toEqual(["Error: no memory"]);
	});
});

it("there is no bridge without an app", async () => {
	await expect(openPage({})).rejects.toMatchObject({ errorType: "NATIVE_BRIDGE_NOT_AVAILABLE" });
});

it("long messages are cut, but never inside a character", async () => {
	await openPage(hosts.Android);
	const full = "a".repeat(10_000);
	// The limit is 10,000 UTF-16 units: the first text just fits and the second loses its "b". The
	// third has 9,999 letters and a character of two units, which a cut at 10,000 would split, so
	// it goes as a whole.
	for (const text of [full, `${full}b`, `${full.slice(1)}\u{1f40b}`]) {
		console.warn(text);
	}
	expect(sent.slice(1).map(({ data }) => (data as { message: string }).message)).toEqual([
		full,
		`${full}...`,
		`${full.slice(1)}...`,
	]);
});

it("of a flood of lines the first are told, and how many more there were", async () => {
	vi.useFakeTimers();
	await openPage(hosts.Android);
	for (let line = 0; line < 1000; line++) {
		console.warn("missing", line);
	}
	console.error("a new failure");
	window.onerror?.("broken", "", 1, 2);
	const messages = () => sent.slice(1).map(({ data }) => (data as unknown as { message: string }).message);
	// Of the warnings 0 to 999, number 49 is the last one told, yet the error and the page error
	// after it still pass. Once a second is over, the 1000 - 50 = 950 held lines are reported as a
	// count, and warnings pass again.
	expect(messages().slice(49)).toEqual(["missing 49", "a new failure", "broken - Line: 1 - Column: 2"]);
	await vi.advanceTimersByTimeAsync(1000);
	console.warn("missing", "no longer");
	expect(messages().slice(52)).toEqual(["and 950 more", "missing no longer"]);
	expect(shown.warn).toHaveBeenCalledTimes(52);
});

it("page errors are told, and go on to the handler that was there before", async () => {
	const previous = vi.fn(() => true);
	await openPage({ ...hosts.Android, onerror: previous });
	const failure = new Error("broken");
	expect(window.onerror?.("broken", "a.js", 1, 2, failure)).toBe(true);
	expect(previous).toHaveBeenCalledWith("broken", "a.js", 1, 2, failure);
	window.onerror?.("Script error.", "", 0, 0);
	expect(sent.slice(1).map(({ data }) => data)).toEqual([
		{
			type: "IConsoleNotification",
			logType: "onerror",
			message: "broken - Line: 1 - Column: 2",
			stack: failure.stack,
			url: "a.js",
		},
		{
			type: "IConsoleNotification",
			logType: "onerror",
			message: "Script Error: See Browser Console for Detail",
			stack: "",
		},
	]);
});
