/*
 * Tests clients that share one host, which fetches a resource, turns it into forms such as blob,
 * bytes or object URL, and drops a form when no client holds it. A mocked provider counts the
 * fetches, and spies on revokeObjectURL and the logger show what is released and reported. The
 * spies serve the whole file and are cleared before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ResourceCacheClient } from "../../../src/core/cache/ResourceCacheClient.ts";
import { ResourceCacheHost } from "../../../src/core/cache/ResourceCacheHost.ts";
import { IoError } from "../../../src/core/io/IoError.ts";
import type { IResourceProvider, IResourceResponse } from "../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../src/core/io/resourceResponses.ts";
import { Logger } from "../../../src/core/logging/Logger.ts";
import { URL } from "../../../src/core/url/URL.ts";

const bytes = Uint8Array.of(0x41, 0x42);
const aborted = { errorType: "ABORTED" };

/** Serves every URL with the same two bytes. */
function createCache() {
	const fetch = vi.fn(
		async (url: URL | string): Promise<IResourceResponse> =>
			new Uint8ArrayResourceResponse({ url: String(url), mediaType: "image/png" }, [bytes]),
	);
	const provider = { fetch, getBaseUrl: () => new URL("https://host/book/") };
	const host = new ResourceCacheHost(provider as unknown as IResourceProvider);
	return { fetch, host, createClient: () => new ResourceCacheClient(host) };
}

const revoke = vi.spyOn(globalThis.URL, "revokeObjectURL");
const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
beforeEach(() => {
	revoke.mockClear();
	warn.mockClear();
});
// Makes an unexpected warning fail any test here. A test that provokes one has to clear the spy
// before it ends.
afterEach(() => expect(warn).not.toHaveBeenCalled());

it("makes each form once and keeps it until its last holder is destroyed", async () => {
	const { fetch, createClient } = createCache();
	const [first, second] = [createClient(), createClient()];
	const { data: url } = await first.fetchBrowserNativeUrl("a.png");
	expect((await second.fetchBrowserNativeUrl("a.png")).data).toBe(url);
	const { data: blob } = await second.fetchBlob("a.png");
	expect([blob.type, await blob.text()]).toEqual(["image/png", "AB"]);
	// The object URL is made from the shared blob, so asking for the blob itself costs no second
	// fetch. The bytes below are a separate form and do.
	expect(fetch).toHaveBeenCalledTimes(1);
	expect(second.fetchUint8Array("a.png")).toBe(first.fetchUint8Array("a.png"));
	expect((await first.fetchUint8Array("a.png")).data).toEqual(bytes);
	expect(fetch).toHaveBeenCalledTimes(2);

	const third = createClient();
	await third.fetchBlob("a.png");
	first.destroy();
	// The second client still holds the URL, so the first one's end must not revoke it.
	expect(revoke).not.toHaveBeenCalled();
	second.destroy();
	expect(revoke.mock.calls).toEqual([[url]]);
	// The third client holds the blob but not the URL, so the blob outlives the revoked URL and
	// stays the same object.
	expect((await third.fetchBlob("a.png")).data).toBe(blob);
	expect(fetch).toHaveBeenCalledTimes(2);
	await third.fetchUint8Array("a.png");
	third.destroy();
	await createClient().fetchBlob("a.png");
	// The bytes went with the second client, which makes the third fetch. The blob went with the
	// third client, which makes the fourth.
	expect(fetch).toHaveBeenCalledTimes(4);
});

it("tells resources apart by URL and accepted types, not by fragment", async () => {
	const { fetch, createClient } = createCache();
	const client = createClient();
	await client.fetchText("b%7E.css#top");
	await client.fetchText(new URL("https://host/book/b~.css"), []);
	// Both requests resolve to the same address, since %7E is read as "~", and an empty list of
	// types counts like none. One fetch remains, and it still carries the fragment of the first
	// request.
	expect(fetch.mock.calls.map(([url, ...options]) => [String(url), ...options])).toEqual([
		["https://host/book/b~.css#top", undefined],
	]);
	await client.fetchText("b~.css", ["text/css", "font/*"]);
	expect(fetch).toHaveBeenLastCalledWith(expect.anything(), { accept: ["text/css", "font/*"] });
});

it("makes data URLs on request, and revokes a client's own URLs with the client", async () => {
	const client = createCache().createClient();
	expect((await client.fetchBrowserNativeUrl("a", null, true)).data).toBe("data:image/png;base64,QUI=");
	const url = client.createUrlForContent(["a"], "text/css");
	expect(client.createUrlForContent(["a"], "text/css", true)).toBe("data:text/css;charset=UTF-8,a");
	client.destroy();
	// Destroying twice must not revoke twice. The data URLs made above need no revoking and don't
	// appear in the calls.
	client.destroy();
	expect(revoke.mock.calls).toEqual([[url]]);
	await expect(client.fetchText("a")).rejects.toMatchObject(aborted);
});

it("gives up a body that nobody waits for any more", async () => {
	const { fetch, createClient } = createCache();
	const abort = vi.fn();
	const neverEnding = { abort, asUint8Array: () => new Promise(() => {}) } as unknown as IResourceResponse;
	fetch.mockResolvedValue(neverEnding);
	const [reading, early] = [createClient(), createClient()];
	const url = reading.fetchBrowserNativeUrl("a");
	// Gives the mocked fetch a microtask to deliver its response, so that the first client ends
	// while the body is being read. The second client below ends before its response arrives,
	// which has to be aborted all the same.
	await Promise.resolve();
	reading.destroy();
	await expect(url).rejects.toMatchObject(aborted);
	expect(abort).toHaveBeenCalledTimes(1);

	const body = early.fetchUint8Array("a");
	early.destroy();
	await expect(body).rejects.toMatchObject(aborted);
	expect(abort).toHaveBeenCalledTimes(2);
});

it("reports a failure once and tries again for the next request", async () => {
	const { fetch, createClient } = createCache();
	const client = createClient();
	const error = new IoError("RESOURCE_NOT_FOUND");
	fetch.mockRejectedValueOnce(error);
	await expect(client.fetchBrowserNativeUrl("a")).rejects.toBe(error);
	// The URL depends on the blob, yet one failure must give one warning, not one for each form.
	expect(warn.mock.calls).toEqual([["Unexpected ResourceCache error", error]]);
	// Needed for the check after each test, which then also proves that the abort and the invalid
	// URL below log nothing.
	warn.mockClear();
	fetch.mockRejectedValueOnce(new IoError("ABORTED"));
	await expect(client.fetchBlob("a")).rejects.toMatchObject(aborted);
	expect((await client.fetchBrowserNativeUrl("a")).data).toMatch(/^blob:/);
	await expect(client.fetchText("https://[")).rejects.toThrow(TypeError);
});

it("ends everything with the host", async () => {
	const { host, createClient } = createCache();
	const client = createClient();
	const { data: url } = await client.fetchBrowserNativeUrl("a");
	const contentUrl = client.createUrlForContent(["a"], "");
	const pending = client.fetchText("a");
	// Requests under way end as aborted, while later ones get an error that names the destroyed
	// host.
	host.destroy();
	await expect(pending).rejects.toMatchObject(aborted);
	await expect(client.fetchText("a")).rejects.toMatchObject({ errorType: "RESOURCE_CACHE_HOST_DESTROYED" });
	client.destroy();
	// Client and host are both gone by now, and each URL may appear just once. Sorting leaves the
	// order of revoking open.
	expect(revoke.mock.calls.flat().sort()).toEqual([url, contentUrl].sort());
});
