/*
 * Exercises resource bodies held as chunks in memory, bodies that arrive as a stream, and bodies
 * that stand for an error. They share one interface of text, bytes and stream, plus an abort for
 * the first two kinds. The rule behind most cases is that a body which is used up, aborted or
 * partly read rejects instead of passing off what is left as the whole.
 */
import { expect, it, vi } from "vitest";
import {
	ErrorResourceResponse,
	ReadableStreamResourceResponse,
	Uint8ArrayResourceResponse,
} from "../../../src/core/io/resourceResponses.ts";

const metadata = { url: "https://host/a" };
const aborted = { errorType: "ABORTED", errorMessage: "" };

const createBody = () =>
	new Uint8ArrayResourceResponse(metadata, [Uint8Array.of(0x41, 0x42), Uint8Array.of(0x43)]);

async function readAll(stream: ReadableStream<Uint8Array>): Promise<number[][]> {
	const chunks: number[][] = [];
	const reader = stream.getReader();
	for (let result = await reader.read(); !result.done; result = await reader.read()) {
		chunks.push([...result.value]);
	}
	return chunks;
}

it("reads a body in memory again and again, until its stream has ended", async () => {
	const body = createBody();
	const stream = body.getReadableStream();
	// Gives the stream time to fetch chunks ahead of a reader. That alone must not use up the
	// body, so the two reads below still see all three bytes.
	await new Promise((resolve) => setTimeout(resolve));
	expect(await body.asText()).toBe("ABC");
	expect(await body.asUint8Array()).toEqual(Uint8Array.of(0x41, 0x42, 0x43));
	expect(await readAll(stream)).toEqual([[0x41, 0x42], [0x43]]);
	expect(body.getReadableStream()).toBe(stream);
	await expect(body.asText()).rejects.toMatchObject(aborted);
});

it("keeps a one-chunk body while its stream is not read", async () => {
	const body = new Uint8ArrayResourceResponse(metadata, [Uint8Array.of(0x41)]);
	// With a single chunk, fetching ahead can already take everything the body has. The body may
	// therefore be released when a reader reaches the end, but not when the last chunk is queued.
	body.getReadableStream();
	await new Promise((resolve) => setTimeout(resolve));
	expect(await body.asText()).toBe("A");
	expect(await readAll(new Uint8ArrayResourceResponse(metadata, []).getReadableStream())).toEqual([]);
});

it("releases a body in memory when it is aborted or its stream is cancelled", async () => {
	const abortedBody = createBody();
	abortedBody.abort();
	await expect(abortedBody.asUint8Array()).rejects.toMatchObject(aborted);
	// A stream requested after the abort fails too; ending normally would look like an empty
	// resource.
	await expect(readAll(abortedBody.getReadableStream())).rejects.toMatchObject(aborted);
	const cancelledBody = createBody();
	await cancelledBody.getReadableStream().cancel();
	await expect(cancelledBody.asUint8Array()).rejects.toMatchObject(aborted);
});

it("reads a streamed body once, and never a part as the whole", async () => {
	const stream = () => createBody().getReadableStream();
	const body = new ReadableStreamResourceResponse(metadata, stream());
	expect(await body.asText()).toBe("ABC");
	await expect(body.asText()).rejects.toThrow(/LOCKED/);

	const taken = new ReadableStreamResourceResponse(metadata, stream());
	const reader = taken.getReadableStream().getReader();
	await expect(taken.asText()).rejects.toMatchObject({ errorType: "READABLE_STREAM_ALREADY_LOCKED" });
	// Takes "AB" and then gives up the lock. The stream is unlocked again but holds just "C", so
	// asText() has to reject, now with another error type than while the reader was attached.
	await reader.read();
	reader.releaseLock();
	await expect(taken.asText()).rejects.toMatchObject({ errorType: "RESOURCE_BODY_LOCKED" });
});

it("stops a transfer once, however it ends the stream", async () => {
	let controller: ReadableStreamDefaultController<Uint8Array> | undefined;
	const stream = new ReadableStream<Uint8Array>({
		start: (given) => {
			controller = given;
			controller.enqueue(Uint8Array.of(1));
		},
	});
	// Closing the stream makes the pending read see a normal end after one byte. The read must
	// still reject as aborted, or that byte would pass for the complete body.
	const abortAction = vi.fn(() => controller?.close());
	const body = new ReadableStreamResourceResponse(metadata, stream, abortAction);
	const reading = body.asUint8Array();
	body.abort();
	body.abort();
	expect(abortAction).toHaveBeenCalledTimes(1);
	await expect(reading).rejects.toMatchObject(aborted);
});

it("fails every read of a resource that cannot be read", async () => {
	const error = new Error("encrypted");
	const body = new ErrorResourceResponse(metadata, error);
	await expect(body.asText()).rejects.toBe(error);
	await expect(body.asUint8Array()).rejects.toBe(error);
	const stream = body.getReadableStream();
	expect(body.getReadableStream()).toBe(stream);
	await expect(readAll(stream)).rejects.toBe(error);
});
