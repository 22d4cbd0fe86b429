/*
 * Connects two channels over the ports of a real MessageChannel and checks the order of messages,
 * the outcome of requests, and how connections begin and end. Some tests use a channel on both
 * ends, others write raw frames to one port to control numbers and order. Messages travel in real
 * time while the time-outs run on a fake clock, so a result that arrives without advancing that
 * clock cannot have waited for a timer.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { ChannelError } from "../../../src/containers/messaging/ChannelError.ts";
import type { IPostMessageHandler } from "../../../src/containers/messaging/PostMessageChannel.ts";
import {
	type WorkerEndpoint,
	WorkerPostMessageChannel,
} from "../../../src/containers/messaging/WorkerPostMessageChannel.ts";

const ports: MessagePort[] = [];

function createPorts(): [MessagePort, MessagePort] {
	const { port1, port2 } = new MessageChannel();
	for (const port of [port1, port2]) {
		// Listeners added with addEventListener do not start a port by themselves, and an
		// unstarted port holds its messages back.
		port.start();
		ports.push(port);
	}
	return [port1, port2];
}

function createChannel(port: MessagePort, handler: Partial<IPostMessageHandler> = {}, timeout = 5000) {
	return new WorkerPostMessageChannel(port as unknown as WorkerEndpoint, "test", timeout, {
		// The given handler is spread last, so it replaces these defaults one by one.
		handleRequest: () => null,
		handleNotification: () => {},
		...handler,
	});
}

async function connectPair(handler: Partial<IPostMessageHandler> = {}) {
	const [ownPort, peerPort] = createPorts();
	const own = createChannel(ownPort);
	const peer = createChannel(peerPort, handler);
	// The accepting side is called first, so that it already listens when the connect frame is
	// sent.
	await Promise.all([peer.acceptConnection(), own.connect()]);
	return { own, peer };
}

/** Posted messages arrive in real time, while the channel's own timers stand still. */
const arrival = () => new Promise((resolve) => setImmediate(() => setImmediate(resolve)));

/**
 * Turns a rejection into a value. It also handles the promise from the start, so a failure during
 * a jump of the clock is not reported as unhandled. Success gives a text that matches no expected
 * error.
 */
const caught = async (promise: Promise<unknown>) =>
	promise.then(
		() => "no failure",
		(error) => error,
	);

beforeEach(() => {
	// Only these two are faked. setImmediate has to stay real, because arrival depends on it.
	vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
	vi.spyOn(console, "log").mockImplementation(() => {});
	vi.spyOn(console, "error").mockImplementation(() => {});
});

afterEach(() => {
	vi.useRealTimers();
	vi.restoreAllMocks();
	// splice empties the shared list while handing out its ports, so the next test begins with
	// none.
	for (const port of ports.splice(0)) {
		port.close();
	}
});

describe("order of incoming messages", () => {
	// The connect frame takes number 1. "|" is a wait of two seconds.
	const cases: [arrivals: string, handled: string][] = [
		["2 3 4", "2 3 4"],
		["3 2 4", "2 3 4"],
		["3 4 |", "| 3 4"],
		["7 5 | 8", "| 5 7 8"],
		["4 throws 2 5", "2 throws 4 5"],
		["3 2 | 6 | 7", "2 3 | | 6 7"],
	];
	// With 1 taken by the connection, 2 is due next. A message with a later number waits for the
	// gap to close, at most two seconds, and then those waiting are handled in ascending order.
	// The message "throws" has number 3, and its exception must not hold up 4 and 5.
	it.each(cases)("%s is handled as %s", async (arrivals, handled) => {
		const [port, peerPort] = createPorts();
		const log: string[] = [];
		const channel = createChannel(port, {
			handleNotification(message) {
				log.push(String(message));
				if (message === "throws") {
					throw new Error("broken handler");
				}
			},
		});
		const accepted = channel.acceptConnection();
		peerPort.postMessage({ type: 1, msgId: 1, msg: {} });
		await accepted;
		for (const step of arrivals.split(" ")) {
			if (step === "|") {
				// The mark is logged one millisecond before the two seconds are over. A message
				// that is released too early would therefore stand before it.
				vi.advanceTimersByTime(1999);
				log.push("|");
				vi.advanceTimersByTime(1);
			} else {
				peerPort.postMessage({ type: 4, msgId: step === "throws" ? 3 : Number(step), msg: step });
				// Each message has to be delivered before the next step, or the clock could move
				// before the channel knows of it.
				await arrival();
			}
		}
		expect(log.join(" ")).toBe(handled);
		channel.destroy();
	});
});

describe("requests", () => {
	it("move the answer's transfer list and leave other answers alone", async () => {
		const bytes = new Uint8Array([1, 2, 3]).buffer;
		const { own } = await connectPair({
			handleRequest: (message) =>
				message === "move" ? { message: bytes, transfer: [bytes] } : { transfer: "kept" },
		});
		expect(new Uint8Array((await own.sendRequest("move")) as ArrayBuffer)).toEqual(new Uint8Array([1, 2, 3]));
		// A moved buffer is detached on the sending side and has length 0, whereas a copied one
		// would still have 3 bytes. An answer that merely has a transfer property arrives as it
		// is.
		expect(bytes.byteLength).toBe(0);
		expect(await own.sendRequest("other")).toEqual({ transfer: "kept" });
	});

	const failures: [name: string, failure: () => unknown, message: string][] = [
		["an error of ours", () => new ChannelError("remote", "TIMEOUT", "late"), "TIMEOUT :: late :: "],
		["a platform error", () => new RangeError("too far"), "RangeError :: too far :: "],
		["a text", () => "no such thing", "no such thing"],
		["nothing", () => undefined, ""],
	];
	it.each(failures)("fail with what the handler failed with: %s", async (_name, failure, message) => {
		const { own } = await connectPair({ handleRequest: () => Promise.reject(failure()) });
		const error = await caught(own.sendRequest(null));
		expect(error).toMatchObject({ namespace: "test", errorType: "REMOTE_ERROR" });
		// Only the beginning is compared, as more text may follow the last separator.
		expect((error as ChannelError).errorMessage.startsWith(message)).toBe(true);
	});

	it("fail at once when the answer cannot be cloned", async () => {
		// A function cannot be cloned. The clock stands still, so this request could not end by a
		// time-out and ends only if the peer reports the failure.
		const { own } = await connectPair({ handleRequest: () => ({ callback: () => {} }) });
		expect(await caught(own.sendRequest(null))).toMatchObject({ errorType: "REMOTE_ERROR" });
	});

	it("that cannot be posted leave no gap in the numbers", async () => {
		const { own } = await connectPair({ handleRequest: (message) => message });
		expect(await caught(own.sendRequest(() => {}))).toMatchObject({ errorType: "REMOTE_ERROR" });
		expect(() => own.sendNotification(() => {})).toThrow();
		// If a failed message had used up a number, the peer would wait two seconds for it, and
		// these never pass here.
		expect(await own.sendRequest("next")).toBe("next");
	});

	it("do not report cancelled work to the console", async () => {
		const { own } = await connectPair({
			handleRequest: () => Promise.reject(new ChannelError("remote", "ABORTED")),
		});
		expect(await caught(own.sendRequest(null))).toMatchObject({ errorType: "REMOTE_ERROR" });
		expect(console.error).not.toHaveBeenCalled();
	});

	it("time out, with the request's own time-out where one is given", async () => {
		const { own } = await connectPair({ handleRequest: () => new Promise(() => {}) });
		// The request with 100 ms must not shorten the other, which keeps the channel's 5000 ms:
		// 100 + 4900.
		const short = caught(own.sendRequest(null, [], 100));
		const long = caught(own.sendRequest(null));
		vi.advanceTimersByTime(100);
		expect(await short).toMatchObject({ errorType: "TIMEOUT" });
		vi.advanceTimersByTime(4900);
		expect(await long).toMatchObject({ errorType: "TIMEOUT" });
	});

	it("outlast a stop of the app, after which all timers run first", async () => {
		const { own } = await connectPair({ handleRequest: () => "late" });
		const request = own.sendRequest(null);
		// Fires the request's time-out before the answer has been delivered. The request must
		// still accept an answer that is already on its way.
		vi.advanceTimersToNextTimer();
		expect(await request).toBe("late");
	});
});

describe("connecting and ending", () => {
	it("refuses requests, by an exception, before the connection and after destroy", async () => {
		const { own } = await connectPair({ handleRequest: () => new Promise(() => {}) });
		const pending = [caught(own.sendRequest(1)), caught(own.sendRequest(2))];
		own.destroy();
		// A second destroy must do no harm.
		own.destroy();
		expect(await Promise.all(pending)).toMatchObject([{ errorType: "ABORTED" }, { errorType: "ABORTED" }]);
		// After the end, sendRequest throws at once and returns no rejected promise, hence the
		// function around the call.
		expect(() => own.sendRequest(3)).toThrow("[test] NOT_CONNECTED :: ");
		expect(() => createChannel(createPorts()[0]).sendRequest(1)).toThrow("NOT_CONNECTED");
	});

	it("times out on either side when the other stays silent", async () => {
		// No channel sits on the other port, so nobody answers.
		const waiting = [caught(createChannel(createPorts()[0]).connect())];
		waiting.push(caught(createChannel(createPorts()[0]).acceptConnection()));
		vi.advanceTimersByTime(5000);
		expect(await Promise.all(waiting)).toMatchObject([{ errorType: "TIMEOUT" }, { errorType: "TIMEOUT" }]);
	});

	it("refuses a first message that is no connect frame", async () => {
		const [port, peerPort] = createPorts();
		const accepted = caught(createChannel(port).acceptConnection());
		peerPort.postMessage("not a frame");
		peerPort.postMessage({ type: 3, msgId: 1, msg: {} });
		// The rejection is a plain text here and no ChannelError.
		expect(await accepted).toBe("Received invalid connect message");
	});

	it("stops waiting for a connection when it is destroyed", async () => {
		const [port, peerPort] = createPorts();
		const channel = createChannel(port);
		const accepted = caught(channel.acceptConnection());
		channel.destroy();
		expect(await accepted).toMatchObject({ errorType: "ABORTED" });
		// No time-out may be left behind, and a connect frame that comes late must not bring the
		// channel back to life.
		expect(vi.getTimerCount()).toBe(0);
		peerPort.postMessage({ type: 1, msgId: 1, msg: {} });
		await arrival();
		expect(() => channel.sendRequest(1)).toThrow("NOT_CONNECTED");
	});
});
