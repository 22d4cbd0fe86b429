/*
 * Exercises the bridge and its channels in both directions: requests to the host and their
 * answers, requests and notifications from the host, and envelopes that come before their channel
 * does. Each test gets a new bridge, whose request ids start at 1, and fake timers, so that timed
 * work waits until the test advances the clock. The test channel notes each type it receives and
 * then picks its answer or its failure by that type.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { BridgeChannel } from "../../src/bridge/BridgeChannel.ts";
import { NativeSdkError } from "../../src/bridge/bridgeErrors.ts";
import type { BridgePayload, ChannelId } from "../../src/bridge/envelopes.ts";
import { Logger } from "../../src/core/logging/Logger.ts";
import { RecordingBridge } from "./RecordingBridge.ts";

class TestChannel extends BridgeChannel {
	readonly received: string[] = [];

	getChannelId(): ChannelId {
		return "VIEW";
	}

	override handleIncomingNotification({ type }: BridgePayload): void {
		this.received.push(type);
		if (type === "broken") {
			throw new Error("broken");
		}
	}

	override handleIncomingRequest({ type }: BridgePayload): Promise<BridgePayload> {
		this.received.push(type);
		switch (type) {
			case "throws":
				// Thrown before there is a promise, unlike the rejection below, so the bridge has
				// to deal with both kinds of failure.
				throw new NativeSdkError("SOME_CODE");
			case "rejects":
				return Promise.reject("only a text");
			case "has no text":
				// JSON can't hold a bigint: the handler succeeds, and the failure comes only when
				// the answer is turned into text.
				return Promise.resolve({ type: "answer", size: 1n });
			case "is long":
				return Promise.resolve({ type: "answer", "a list": longList, end: 0 });
			case "is long inside":
				return Promise.resolve({ type: "answer", timeline: { segments: longList }, end: 0 });
			default:
				// JSON drops `size`, which is undefined, but keeps the null of `locator`.
				return Promise.resolve({ type: "answer", end: 0, locator: null, size: undefined });
		}
	}
}

/**
 * The text has quotes, something that looks like a part of an envelope, and `$&`, which
 * `String.replace` would expand in a replacement. An answer pieced together as text must still
 * bring all of it through unchanged.
 */
const longList = Array.from({ length: 12_345 }, (_, index) => ({ index, text: '"data":{$&' }));

let bridge: RecordingBridge;

beforeEach(() => {
	vi.useFakeTimers();
	bridge = RecordingBridge.install();
});
afterEach(() => {
	vi.useRealTimers();
	vi.restoreAllMocks();
});

/**
 * Advancing by 0 ms runs the timers that are already due and lets pending promises settle, without
 * coming nearer to a timeout.
 */
const flush = () => vi.advanceTimersByTimeAsync(0);

describe("a request to the host", () => {
	it("takes an answer that comes inside the sending call, or later", async () => {
		const channel = new TestChannel();
		// The answer comes before `sendRequest` has returned, so the bridge must have noted the
		// request before sending it.
		bridge.onSend = ({ id }) => bridge.answer(id, { at: "once" });
		expect(await channel.sendRequest({ type: "ask" })).toEqual({ at: "once" });

		bridge.onSend = () => {};
		const late = channel.sendRequest({ type: "ask" });
		const refused = channel.sendRequest({ type: "ask" });
		// The first request took id 1, so these two are 2 and 3. They are answered in reverse
		// order, which shows that answers are matched by id and not by turn.
		bridge.answer(3, { errorType: "ABORTED", namespace: "host" }, "RESPONSE_ERROR");
		bridge.answer(2, { at: "last" });
		expect(await late).toEqual({ at: "last" });
		await expect(refused).rejects.toEqual({ errorType: "ABORTED", namespace: "host" });

		const refusedBlankly = channel.sendRequest({ type: "ask" });
		// An error answer without data still has to reject the request, and does so with a general
		// error type.
		bridge.handleIncomingEnvelope({ id: 4, type: "RESPONSE_ERROR" });
		await expect(refusedBlankly).rejects.toMatchObject({ errorType: "INTERNAL" });
	});

	it("fails after 20 seconds, and a second or late answer is refused", async () => {
		vi.spyOn(Logger, "logError").mockImplementation(() => {});
		const channel = new TestChannel();
		// Caught at once, because the rejection comes while the clock is being advanced, before
		// the outcome is awaited.
		const outcome = channel.sendRequest({ type: "ask" }, 0).catch((error) => error.errorType);
		// One millisecond short of the 20,000 that the recording bridge is made with; the next
		// step completes them.
		await vi.advanceTimersByTimeAsync(19_999);
		expect(bridge.sent).toHaveLength(1);
		await vi.advanceTimersByTimeAsync(1);
		expect(await outcome).toBe("TIMEOUT");
		// The id is forgotten once the request has timed out, so the late answer throws instead of
		// settling anything.
		expect(() => bridge.answer(1, {})).toThrow("INVALID_RESPONSE_ID");
	});
});

it("answers each request of the host once, whichever way its handler fails", async () => {
	// Nothing needs to hold the channel: making it is enough for the bridge to find it by its
	// channel id.
	new TestChannel();
	for (const [id, type] of [
		"throws",
		"rejects",
		"works",
		"has no text",
		"is long",
		"is long inside",
	].entries()) {
		bridge.handleIncomingEnvelope({ channel: "VIEW", data: { type }, id, type: "REQUEST" });
	}
	await flush();
	// Sorted by id, since a failing or long answer may take more turns to go out than a plain one.
	expect(bridge.sent.sort((a, b) => a.id - b.id)).toEqual([
		{
			data: {
				type: "INativeBridgeErrorResponse",
				errorType: "SOME_CODE",
				message: "",
				namespace: "lumestra.nativesdk",
				stack: expect.any(String),
			},
			id: 0,
			type: "RESPONSE_ERROR",
		},
		{
			data: { type: "INativeBridgeErrorResponse", errorType: "INTERNAL", message: "only a text" },
			id: 1,
			type: "RESPONSE_ERROR",
		},
		{ data: { type: "answer", end: 0, locator: null }, id: 2, type: "RESPONSE_SUCCESS" },
		{
			data: expect.objectContaining({ type: "INativeBridgeErrorResponse", errorType: "TypeError" }),
			id: 3,
			type: "RESPONSE_ERROR",
		},
		{ data: { type: "answer", "a list": longList, end: 0 }, id: 4, type: "RESPONSE_SUCCESS" },
		{
			data: { type: "answer", timeline: { segments: longList }, end: 0 },
			id: 5,
			type: "RESPONSE_SUCCESS",
		},
	]);
});

it("keeps envelopes for a channel that is yet to come, and replays all of them in order", async () => {
	const logged = vi.spyOn(console, "error").mockImplementation(() => {});
	// The handler of the second envelope throws, which must not keep the third from being
	// replayed.
	for (const [id, type] of ["renderer", "broken", "documents"].entries()) {
		bridge.handleIncomingEnvelope({ channel: "VIEW", data: { type }, id, type: "NOTIFICATION" });
	}
	bridge.handleIncomingEnvelope({ channel: "VIEW", data: { type: "go to" }, id: 3, type: "REQUEST" });
	const channel = new TestChannel();
	// Nothing may be replayed inside the constructor: `received` is a field of the subclass, and
	// is set only after the base constructor has returned.
	expect(channel.received).toEqual([]);
	await flush();
	expect(channel.received).toEqual(["renderer", "broken", "documents", "go to"]);
	// The one error logged is that of "broken"; the kept request is still answered, under its own
	// id 3.
	expect(logged).toHaveBeenCalledOnce();
	expect(bridge.sent).toMatchObject([{ id: 3, type: "RESPONSE_SUCCESS" }]);
});

it("tells of channels that don't exist, once all were made", () => {
	const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	const send = (channel: string) =>
		bridge.handleIncomingEnvelope({ channel, data: {}, id: 1, type: "NOTIFICATION" });
	send("EARLY");
	// At this point the channel might still be made, so its envelope is held silently. After the
	// call below, what is held is reported, and an unknown channel is reported as soon as an
	// envelope names it.
	expect(warn).not.toHaveBeenCalled();
	bridge.warnOfMissingChannels();
	send("LATE");
	expect(warn.mock.calls.flat()).toEqual(["Unexpected channel: EARLY", "Unexpected channel: LATE"]);
});

it.each([
	["a text as id", { channel: "VIEW", data: {}, id: "1", type: "REQUEST" }],
	["a type that only the page sends", { data: {}, id: 1, type: "BRIDGE_READY" }],
	["no record", null],
])("refuses an envelope with %s", (_, envelope) => {
	expect(() => bridge.handleIncomingEnvelope(envelope)).toThrow("INVALID_ENVELOPE");
});
