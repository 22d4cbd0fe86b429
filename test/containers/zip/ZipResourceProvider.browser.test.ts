/*
 * Runs the provider with its real worker in a browser, from opening an archive to reading,
 * aborting and destroying. The tests of bodies run twice, once with streams that can be
 * transferred to the worker and once with such transfers refused. The other tests cover URLs,
 * ranges, buffer ownership, errors and the chunks told in advance. Providers opened through the
 * keep helper are destroyed after each test, so no worker outlives it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { ZipResourceProvider } from "../../../src/containers/zip/ZipResourceProvider.ts";
import type { IResourceResponse } from "../../../src/core/io/resource.ts";
import { URL } from "../../../src/core/url/URL.ts";
import { Base64 } from "../../../src/core/util/Base64.ts";
import { buildZip } from "./buildZip.ts";
import { RecordingSource, streamInPieces } from "./RecordingSource.ts";

const providers: ZipResourceProvider[] = [];

async function keep(provider: Promise<ZipResourceProvider>): Promise<ZipResourceProvider> {
	// When opening fails, this throws before anything is noted, and the caller gets the error.
	providers.push(await provider);
	return provider;
}

afterEach(() => {
	// Emptying the list while walking through it keeps a provider from being destroyed again after
	// the next test.
	for (const provider of providers.splice(0)) {
		provider.destroy();
	}
	vi.restoreAllMocks();
});

/**
 * Turns a rejection into a value. It also handles the rejection at once, so a promise may fail
 * long before the test looks at it.
 */
const caught = (promise: Promise<unknown>) =>
	promise.then(
		() => "no failure",
		(error) => error,
	);
const readText = async (response: Promise<IResourceResponse>) => (await response).asText();

/**
 * Mixing in the second byte of the index keeps the pattern from repeating every 256 bytes: byte 44
 * is 44, but byte 300 is 45. Pieces that are swapped or shifted by 256 would be noticed.
 */
const long = Uint8Array.from({ length: 3_000_000 }, (_, index) => index ^ (index >> 8));
/**
 * Shared by all tests, so its buffer must never be handed over. The names hold characters with a
 * meaning in URLs, a leading slash and a folder step. The two bytes of the deflated entry are a
 * complete deflate stream of nothing.
 */
const archive = buildZip([
	{ path: "long.bin", data: long },
	{ path: "far.bin", data: long.subarray(0, 500_000) },
	{ path: "a b.xhtml", data: "space" },
	{ path: "é.xhtml", data: "accent" },
	{ path: "100%.xhtml", data: "percent" },
	{ path: "a#b?c.xhtml", data: "signs" },
	{ path: "Ch~1.xhtml", data: "tilde" },
	{ path: "/slash.xhtml", data: "slash" },
	{ path: "OEBPS/../up.xhtml", data: "up" },
	{ path: "digits", data: "0123456789" },
	{ path: "deflated", data: new Uint8Array([3, 0]), method: 8, size: 0 },
]);

function refuseToMoveStreams(): void {
	// Taken before the spy replaces it; otherwise the call below would run into the spy again.
	const { postMessage } = Worker.prototype;
	vi.spyOn(Worker.prototype, "postMessage").mockImplementation(function (
		this: Worker,
		message: unknown,
		transfer: unknown,
	) {
		// Acts like a browser that can't transfer streams. Other messages, buffers included, still
		// reach the worker.
		if (Array.isArray(transfer) && transfer.some((object) => object instanceof ReadableStream)) {
			throw new DOMException("no such thing", "DataCloneError");
		}
		postMessage.call(this, message, { transfer: transfer as Transferable[] });
	});
}

describe.each(["moved", "read by number"])("bodies that are %s", (way) => {
	beforeEach(() => {
		vi.spyOn(console, "info").mockImplementation(() => {});
		if (way === "read by number") {
			refuseToMoveStreams();
		}
	});

	const open = (source = new RecordingSource(archive)) =>
		keep(ZipResourceProvider.createFromRandomAccessDataSource(source));

	it("arrive whole, from buffers and from streams", async () => {
		for (const source of [
			new RecordingSource(archive),
			new RecordingSource(archive, (bytes) => streamInPieces(bytes, 70_000)),
		]) {
			const provider = await open(source);
			const bytes = await (await provider.fetch("long.bin")).asUint8Array();
			expect(bytes.length).toBe(long.length);
			expect(bytes.every((byte, index) => byte === long[index])).toBe(true);
			const descriptors = provider.getDataChunkDescriptors().map(({ start, end }) => `${start}-${end}`);
			// The provider may ask only for chunks that it also lists, whole and with the same
			// limits.
			expect(source.ranges.every((range) => descriptors.includes(range))).toBe(true);
		}
	});

	it("fail when they are aborted half-way, and never pass for whole", async () => {
		const provider = await open();
		const response = await provider.fetch("long.bin");
		const whole = caught(response.asUint8Array());
		// Follows without an await, so the body is still on its way.
		response.abort();
		expect(await whole).toMatchObject({ errorType: "ABORTED" });

		const streamed = await provider.fetch("long.bin");
		const reader = streamed.getReadableStream().getReader();
		// One piece has arrived by now. The next read has to reject, because a plain end would
		// make the part look like the whole.
		expect((await reader.read()).done).toBe(false);
		streamed.abort();
		expect(await caught(reader.read())).toMatchObject({ errorType: "ABORTED" });
		// Aborting two bodies must leave the provider usable.
		expect(await readText(provider.fetch("digits"))).toBe("0123456789");
	});

	it("come from a directory that was asked for while the worker started, and only once", async () => {
		const source = new RecordingSource(archive);
		const opening = open(source);
		// The same array that the source goes on filling, so the check after opening sees later
		// requests too.
		const { ranges } = source;
		// No await comes before this, so the request must have gone out within the call itself,
		// ahead of the worker's start.
		expect(ranges).toHaveLength(1);
		await opening;
		// Equal numbers mean that no range was asked for twice, so the worker got the answer to
		// the early request.
		expect(ranges).toHaveLength(new Set(ranges).size);
	});

	it("settle when the provider is destroyed", async () => {
		const source = new RecordingSource(archive);
		const provider = await open(source);
		const reader = (await provider.fetch("long.bin")).getReadableStream().getReader();
		await reader.read();
		// From now on the source never answers.
		source.fetchChunk = () => new Promise(() => {});
		// Early reads may still be served from data that is already loaded. Sixty of them go
		// beyond that, so the last one is surely waiting, and it is the one checked below.
		const reads = Promise.all(Array.from({ length: 60 }, () => caught(reader.read())));
		const fetches = Promise.all(Array.from({ length: 6 }, () => caught(provider.fetch("far.bin"))));
		// Gives the requests time to reach the worker and get stuck there.
		await new Promise((resolve) => setTimeout(resolve, 50));
		// What is pending now must settle, or the awaits below would hang. The clean-up after the
		// test calls destroy a second time, which has to do no harm.
		provider.destroy();
		expect((await reads).pop()).toMatchObject({ errorType: "ABORTED" });
		expect((await fetches).pop()).toMatchObject({ errorType: "ABORTED" });
		expect(await caught(provider.fetch("digits"))).toMatchObject({
			errorType: "ZIP_RESOURCE_PROVIDER_DESTROYED",
		});
	});
});

describe("ZipResourceProvider", () => {
	it("finds entries by their URLs, however these are encoded", async () => {
		// The false leaves the shared archive's buffer with the caller.
		const provider = await keep(ZipResourceProvider.createFromArrayBuffer(archive.buffer, false));
		// Escapes may be upper or lower case or missing, letters may differ in case, and a
		// fragment is ignored. A leading slash in the archive is dropped, and "OEBPS/../up.xhtml"
		// is found at the top.
		const cases: [url: string, text: string][] = [
			["a%20b.xhtml", "space"],
			["A B.XHTML", "space"],
			["%C3%A9.xhtml", "accent"],
			["é.xhtml#top", "accent"],
			["100%25.xhtml", "percent"],
			["a%23b%3fc.xhtml", "signs"],
			["Ch%7E1.xhtml", "tilde"],
			["ch~1.xhtml", "tilde"],
			["slash.xhtml", "slash"],
			["up.xhtml", "up"],
		];
		for (const [url, text] of cases) {
			expect(await readText(provider.fetch(url)), url).toBe(text);
		}
		const base = `com.lumestra.zipstream://${provider.getCentralDirectorySha1Signature()}/`;
		expect(provider.getBaseUrl().href).toBe(base);
		// The manifest keeps the order of the archive, so index 3 is the entry with the accent,
		// and its six bytes are the word "accent".
		expect(provider.getResourceManifest()[3]).toEqual({
			acceptsRanges: true,
			pathRelativeToBaseUrl: "%C3%A9.xhtml",
			size: 6,
			url: `${base}%C3%A9.xhtml`,
		});
		// A URL under another archive's signature is refused, and one that can't be parsed gives
		// false instead of throwing.
		expect(
			[`${base}x`, "com.lumestra.zipstream://other/digits", "http://["].map((url) =>
				provider.acceptsUrl(url),
			),
		).toEqual([true, false, false]);
		const missing = new URL("com.lumestra.zipstream://other/digits");
		expect(await caught(provider.fetchMetadata(missing))).toMatchObject({
			errorType: "RESOURCE_NOT_FOUND",
			errorMessage: missing.href,
		});
	});

	it("reads ranges of stored entries", async () => {
		const provider = await keep(ZipResourceProvider.createFromBlob(new Blob([archive])));
		const fetchRange = (start: number, end?: number, path = "digits") =>
			provider.fetch(path, { range: { start, end } });
		// Without an end, the range goes up to the end of the entry.
		expect(await readText(fetchRange(4))).toBe("456789");
		expect(await readText(fetchRange(2, 5))).toBe("234");
		expect(await readText(fetchRange(5, 5))).toBe("");
		expect(await caught(fetchRange(0, 11))).toMatchObject({
			errorType: "INVALID_BYTE_RANGE",
			errorMessage: "Range: 0-11",
		});
		// The range is checked first: 1-0 is invalid for any entry. 0-0 is valid even for an empty
		// one, so only then does it matter that the entry is deflated.
		expect(await caught(fetchRange(1, 0, "deflated"))).toMatchObject({ errorType: "INVALID_BYTE_RANGE" });
		expect(await caught(fetchRange(0, 0, "deflated"))).toMatchObject({
			errorType: "BYTE_RANGES_NOT_SUPPORTED",
			errorMessage: "deflated: Byte range requests not supported for deflated resources.",
		});
	});

	it("takes the caller's buffer only when it may", async () => {
		// A copy, because the second call below takes the buffer away.
		const { buffer } = archive.slice();
		await keep(ZipResourceProvider.createFromArrayBuffer(buffer, false));
		expect(buffer.byteLength).toBe(archive.length);
		await keep(ZipResourceProvider.createFromArrayBuffer(buffer, true));
		// A transferred buffer is detached and has length 0 on this side.
		expect(buffer.byteLength).toBe(0);
		const small = buildZip([{ path: "a", data: "1" }]);
		const provider = await keep(ZipResourceProvider.createFromBase64(Base64.encode(small)));
		expect(await readText(provider.fetch("a"))).toBe("1");
	});

	it("reports what is wrong with an archive, and ends its worker", async () => {
		const terminate = vi.spyOn(Worker.prototype, "terminate");
		// The first 5000 bytes hold only the beginning of the first entry, and no end record.
		const broken = archive.buffer.slice(0, 5000);
		const error = await caught(ZipResourceProvider.createFromArrayBuffer(broken, false));
		// The error comes from the worker and is wrapped, with the original type in its text.
		// Below, the same failure without a provider keeps its own type.
		expect(error).toMatchObject({ errorType: "REMOTE_ERROR" });
		expect(String(error)).toContain("END_OF_CENTRAL_DIRECTORY_SIGNATURE_NOT_FOUND");
		expect(terminate).toHaveBeenCalledTimes(1);
		const source = new RecordingSource(new Uint8Array(broken));
		expect(await caught(ZipResourceProvider.fetchZipArchiveInformation(source))).toMatchObject({
			errorType: "END_OF_CENTRAL_DIRECTORY_SIGNATURE_NOT_FOUND",
		});
	});

	it.each([null, 0])(
		"tells beforehand which chunks a provider will read (largest: %s)",
		async (maxChunkSize) => {
			// The same options go to both calls, with null and 0 as largest size. Each call has
			// its own source, so equal results come from equal planning and not from shared data.
			const options = { preferredChunkSize: 50_000, maxChunkSize };
			const information = await ZipResourceProvider.fetchZipArchiveInformation(
				new RecordingSource(archive),
				options,
			);
			const provider = await keep(
				ZipResourceProvider.createFromRandomAccessDataSource(new RecordingSource(archive), options),
			);
			expect(information.dataChunkDescriptors).toEqual(provider.getDataChunkDescriptors());
			expect(information.zipEntries).toEqual(provider.getZipEntries());
			expect(information.sha1Signature).toBe(provider.getCentralDirectorySha1Signature());
		},
	);
});
