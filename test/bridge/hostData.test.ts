/*
 * Checks how a book's bytes come from the host: by requests at intercepted URLs, in pieces asked
 * for over the bridge or at a URL, and as single resources that a manifest may list. A fake
 * request class is put in place before each test; `asked` then holds the text of what was
 * requested and `answer` decides the reply. The callback reads `answer` at each send, so a test
 * can change it between two requests. Bridge requests are answered by hand, by their id.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { BridgeResourceProvider } from "../../src/bridge/BridgeResourceProvider.ts";
import { BridgeUrls } from "../../src/bridge/BridgeUrls.ts";
import { sendGetRequest, sendHeadRequest } from "../../src/bridge/http.ts";
import { RandomAccessDataSourceChannel } from "../../src/bridge/RandomAccessDataSourceChannel.ts";
import { URL } from "../../src/core/url/URL.ts";
import { createFakeXhr, type FakeAnswer } from "./FakeXhr.ts";
import { RecordingBridge } from "./RecordingBridge.ts";

let answer: FakeAnswer;
let asked: string[];

beforeEach(() => {
	answer = {};
	const xhr = createFakeXhr(() => answer);
	asked = xhr.asked;
	vi.stubGlobal("XMLHttpRequest", xhr);
});
afterEach(() => vi.unstubAllGlobals());

describe("requests at intercepted URLs", () => {
	it("describe the range they want", async () => {
		answer = { status: 206 };
		const accept = ["image/png", "image/*"];
		// The end of a range is exclusive here but inclusive in the header, so 0 to 100 becomes
		// "bytes=0-99". Without an end the header stays open, as in "bytes=100-".
		await sendGetRequest("a:b", { requestOptions: { accept, range: { start: 0, end: 100 } } });
		await sendGetRequest("a:b", { requestOptions: { range: { start: 100 } }, useXLumestraRangeHeader: true });
		expect(asked).toEqual([
			"GET a:b Accept: image/png, image/* Range: bytes=0-99",
			"GET a:b X-Lumestra-Range: bytes=100-",
		]);
	});

	// The size is the total after the slash in the content range, if there is such a header, since
	// the content length then counts only the part: "bytes 0-9/50" with a length of 10 gives 50. A
	// total of "*" leaves the size out, even though a length is given. The media type loses its
	// parameters, and font/woff2 is not reported at all.
	it.each([
		[
			{ "Content-Type": "text/html; charset=utf-8", "Content-Length": "12" },
			{ mediaType: "text/html", size: 12 },
		],
		[{ "Content-Type": "font/woff2", "Accept-Ranges": "bytes" }, { acceptsRanges: true }],
		[
			{ "Content-Range": "bytes 0-99/1234", "Accept-Ranges": "none" },
			{ acceptsRanges: false, size: 1234 },
		],
		[{ "Content-Range": "bytes 0-99/*", "Content-Length": "100" }, {}],
		[{ "X-Lumestra-Content-Range": "bytes 0-9/50", "Content-Length": "10" }, { size: 50 }],
	])("read the metadata of %j", async (headers: Record<string, string>, expected) => {
		answer = { headers };
		expect(await sendHeadRequest("a:b")).toEqual({ ...expected, url: "a:b" });
	});

	// A 200 is a failure when a range was asked for, because the body would then be the whole file
	// and not the part. The promise rejects with a plain text, not with an error object.
	it.each([
		[{ status: 404, statusText: "Not Found" }, "404: Not Found"],
		[{ status: 0 }, "0: "],
		[{ status: 200 }, "Expected a 206 response when requesting a Range. Got: 200"],
	])("fail for %j", async (given, text) => {
		answer = given;
		const request = sendGetRequest("a:b", { requestOptions: { range: { start: 1 } } });
		await expect(request).rejects.toBe(text);
	});
});

describe("a book that the host keeps", () => {
	it("is fetched two pieces at a time", async () => {
		const bridge = RecordingBridge.install();
		const source = new RandomAccessDataSourceChannel(false, false).create(3, 1000);
		const chunks = [0, 3, 6].map((start) => source.fetchChunk(start, start + 3));
		const sentRanges = () => bridge.sent.map(({ data }) => (data as { start: number }).start);
		// The third piece waits, as two are already under way.
		await vi.waitFor(() => expect(sentRanges()).toEqual([0, 3]));
		const failure = expect(chunks[1]).rejects.toEqual({ errorType: "GONE" });
		// Id 2 is the second piece. The host's error reaches the caller unchanged, and its end
		// lets the third piece go out although the first is still open.
		bridge.answer(2, { errorType: "GONE" }, "RESPONSE_ERROR");
		await failure;
		await vi.waitFor(() => expect(sentRanges()).toEqual([0, 3, 6]));
		bridge.answer(1, { base64: btoa("abc") });
		expect(new TextDecoder().decode(await chunks[0])).toBe("abc");
		// A piece that is too short would pass for a damaged book.
		bridge.answer(3, { base64: btoa("a") });
		await expect(chunks[2]).rejects.toMatchObject({ errorType: "DATA_SOURCE_FETCH_ERROR" });
	});

	it("makes room for the next one when it is closed, and drops what comes late", async () => {
		const bridge = RecordingBridge.install();
		const channel = new RandomAccessDataSourceChannel(false, false);
		// Both sources come from one channel and share its limit of two requests, so a stalled
		// source can hold up the other.
		const [stalled, next] = [channel.create(3, 1000), channel.create(4, 1000)];
		const chunks = [0, 3, 6].map((start) => stalled.fetchChunk(start, start + 3));
		// Two of these pieces were sent and one is still waiting; closing the source has to reject
		// all three.
		const failures = Promise.all(
			chunks.map((chunk) => expect(chunk).rejects.toMatchObject({ errorType: "ABORTED" })),
		);
		const wanted = next.fetchChunk(0, 3);
		await vi.waitFor(() => expect(bridge.sent).toHaveLength(2));
		stalled.destroy();
		await failures;
		await vi.waitFor(() => expect(bridge.sent).toHaveLength(3));
		// Id 1 belonged to the closed source. Its answer must neither throw nor be handed to the
		// new source, whose request has id 3.
		bridge.answer(1, { base64: btoa("old") });
		bridge.answer(3, { base64: btoa("new") });
		expect(new TextDecoder().decode(await wanted)).toBe("new");
	});

	it("can be fetched at intercepted URLs instead", async () => {
		RecordingBridge.install();
		// With these flags the piece is fetched by its address, which ends in start and end, and
		// no range header is sent.
		const source = new RandomAccessDataSourceChannel(true, true).create(3, 1000);
		answer = { body: "abc" };
		expect(new TextDecoder().decode(await source.fetchChunk(0, 3))).toBe("abc");
		expect(asked).toEqual(["GET com.lumestra://appinternal/datasource/3/0/3"]);
		answer = { status: 404, statusText: "Not Found" };
		// The text that the request rejects with is wrapped, so callers get the same error type as
		// for a bad piece over the bridge.
		await expect(source.fetchChunk(0, 3)).rejects.toMatchObject({
			errorType: "DATA_SOURCE_FETCH_ERROR",
			errorMessage: "404: Not Found",
		});
	});
});

describe("resources that the host serves", () => {
	const baseUrl = new URL(BridgeUrls.getResourceProviderUrl(true, 4));
	// A manifest of null means that there is no list to check paths against; the other checks
	// still hold.
	const create = (resourceManifest: object[] | null, allowRequestsFromHtmlElements = false) =>
		new BridgeResourceProvider(baseUrl, resourceManifest, false, allowRequestsFromHtmlElements);

	it("are found whatever the letter case, under the host's own name", async () => {
		const provider = create([{ path: "OEBPS/Ch 1.xhtml", mediaType: "text/html" }]);
		const response = await provider.fetch("oebps/ch%201.xhtml");
		// The path is taken from the manifest and encoded anew: its capitals are kept and its
		// space becomes %20.
		expect(asked).toEqual([`GET ${baseUrl}OEBPS/Ch%201.xhtml`]);
		expect(response.getMetadata()).toMatchObject({ mediaType: "text/html" });
	});

	// Each row has to fail before a request is made. Decoded, "a/..%2f%2E%2e%5Cb" reads as
	// `a/../..\b`, which ends one step above the base whichever slash is used. A listed resource
	// gives ranges only if it says that it accepts them, and an end of 10 lies beyond a size of 9.
	it.each([
		["what the manifest lacks", [{ path: "a" }], "b", undefined, "RESOURCE_NOT_FOUND"],
		["an address elsewhere", null, "https://example.org/a", undefined, "RESOURCE_NOT_FOUND"],
		["a file above the book", null, "a/..%2f%2E%2e%5Cb", undefined, "RESOURCE_NOT_FOUND"],
		["a part of what is only whole", [{ path: "a" }], "a", { start: 0 }, "BYTE_RANGES_NOT_SUPPORTED"],
		[
			"more than there is",
			[{ path: "a", size: 9, acceptsRanges: true }],
			"a",
			{ start: 0, end: 10 },
			"INVALID_BYTE_RANGE",
		],
		["less than nothing", null, "a", { start: 10, end: 5 }, "INVALID_BYTE_RANGE"],
	])("are not asked for %s", async (_, manifest, url, range, errorType) => {
		await expect(create(manifest).fetch(url, { range })).rejects.toMatchObject({ errorType });
		expect(asked).toEqual([]);
	});

	it("may be loaded by a document's elements only where the host allows it", () => {
		expect(create(null).isUrlSupportedByBrowser("a")).toBe(false);
		const provider = create(null, true);
		expect(provider.isUrlSupportedByBrowser("a")).toBe(true);
		expect(provider.isUrlSupportedByBrowser("https://example.org/a")).toBe(false);
	});

	it("are described to the host by their decoded path", () => {
		const describe = (url: string) =>
			BridgeUrls.transformToNativeResourceMetadata({ url, size: 5 }, create(null)).path;
		// The path is relative to the provider's base address, so an address outside of it can't
		// be described and throws.
		expect(describe(`${baseUrl}OEBPS/a%20b.css`)).toBe("OEBPS/a b.css");
		expect(() => describe("https://example.org/a")).toThrow("INVALID_RESOURCE_METADATA");
	});
});
