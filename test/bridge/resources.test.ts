/*
 * Checks two ways in which a book's resources pass between the reader and its host: as a stream of
 * base64 pieces that are pulled by number, and as a request to which the host answers with
 * decrypted bytes. The first test keeps one `ResourceStreams` through all its steps, so the
 * numbers it expects depend on the order of the calls.
 */
import { expect, it } from "vitest";
import { createHostDecryption } from "../../src/bridge/hostDecryption.ts";
import { ResourceStreams } from "../../src/bridge/ResourceStreams.ts";
import type { IEncryptedDataEntry } from "../../src/core/drm/XmlEncryptionInfo.ts";
import { Uint8ArrayResourceResponse } from "../../src/core/io/resourceResponses.ts";
import { URL } from "../../src/core/url/URL.ts";

const encode = (text: string) => new TextEncoder().encode(text);

function createProvider(pieces: readonly string[], size?: number) {
	return {
		fetch: async (url: unknown) =>
			new Uint8ArrayResourceResponse({ size, url: String(url) }, pieces.map(encode)),
	};
}

it("hands a resource to the host piece by piece, each stream under its own number until it or the book ends", async () => {
	const streams = new ResourceStreams();
	// The rejected start uses up number 1, which is why the first stream that opens gets 2.
	const failing = { fetch: () => Promise.reject("gone") };
	await expect(streams.start(5, failing, "a", null)).rejects.toBe("gone");
	const first = await streams.start(5, createProvider(["ab", "c"], 3), "a", -1);
	// A size of 3 and a last argument of -1 give 2. The size is null where the provider names
	// none, as for stream 3, or where the argument is null, as for stream 4.
	expect(first).toEqual({ base64: btoa("ab"), done: false, size: 2, streamId: 2 });
	const unsized = await streams.start(6, createProvider(["x", "y"]), "b", 5);
	expect(unsized).toMatchObject({ size: null, streamId: 3 });
	expect(await streams.next(2)).toEqual({ base64: btoa("c"), done: false });
	const end = { base64: null, done: true };
	expect(await streams.next(2)).toEqual(end);
	expect(await streams.start(5, createProvider([], 0), "c", null)).toEqual({
		...end,
		size: null,
		streamId: 4,
	});
	expect(await streams.next(4)).toEqual(end);
	streams.handlePublicationUnloaded(6);
	// Streams 2 and 4 were read to their end, and stream 3 went with publication 6 while a piece
	// was left.
	for (const streamId of [2, 3, 4]) {
		await expect(streams.next(streamId)).rejects.toMatchObject({
			errorType: "INVALID_RESOURCE_STREAM_ID",
			errorMessage: String(streamId),
		});
	}
});

it("has the host decrypt a resource, which it names by its path", async () => {
	const asked: unknown[] = [];
	const channel = {
		async sendRequest(payload: object) {
			asked.push(payload);
			return { base64: btoa("plain") };
		},
	};
	const container = { getBaseUrl: () => new URL("zip://book/") };
	const method = createHostDecryption("shop:1", 4, container, channel);
	const entry = { algorithmName: "shop:1" } as IEncryptedDataEntry;
	// The path is taken relative to the base URL and decoded, so `a%20b.css` is asked for as `a
	// b.css`.
	const bytes = await method.decrypt(encode("secret"), { url: "zip://book/a%20b.css" }, entry);
	expect(new TextDecoder().decode(bytes)).toBe("plain");
	expect(asked).toEqual([
		{
			type: "IReaderPublicationDecryptResourceRequest",
			base64: btoa("secret"),
			encryptionMethodName: "shop:1",
			publicationId: 4,
			resourceMetadata: { path: "a b.css" },
			xmlEncryptionInfo: entry,
		},
	]);
});
