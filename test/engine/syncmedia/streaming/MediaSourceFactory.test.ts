/*
 * Checks which kind of URL a media element is given: a blob or data URL made from fetched bytes,
 * or the address of the resource itself. createUrl() returns an id at once and a promise for the
 * URL; revokeUrl() and destroy() reject that promise with ABORTED if it is still pending.
 * createFactory() sets up a factory over a small source, with or without a cache in between. Tests
 * that depend on the system fake its name, version and touch points, and afterEach undoes that.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { ResourceCacheHost } from "../../../../src/core/cache/ResourceCacheHost.ts";
import { BrowserDetector } from "../../../../src/core/platform/BrowserDetector.ts";
import { URL } from "../../../../src/core/url/URL.ts";
import {
	MediaSourceFactory,
	type MediaSourceFactoryOptions,
} from "../../../../src/engine/syncmedia/streaming/MediaSourceFactory.ts";
import { createSource } from "./mp3Files.ts";

const audio = { localName: "audio" } as HTMLMediaElement;
const video = { localName: "video" } as HTMLMediaElement;
const aborted = { errorType: "ABORTED" };

function createFactory(
	options?: Partial<MediaSourceFactoryOptions>,
	isCached = false,
	bytes = Uint8Array.of(1, 2, 3),
) {
	const source = createSource(bytes, { delayMs: 1, mediaType: "video/x-test" });
	const cacheHost = isCached ? new ResourceCacheHost(source.provider) : null;
	return { source, factory: new MediaSourceFactory(source.provider, cacheHost, options) };
}

function pretendSystem(name: string, version: string, maxTouchPoints: number): void {
	vi.spyOn(BrowserDetector, "getOsName").mockReturnValue(name);
	vi.spyOn(BrowserDetector, "getOsVersion").mockReturnValue(version);
	// Replaces the whole navigator, so within such a test any other property of it is undefined.
	vi.stubGlobal("navigator", { maxTouchPoints });
}

afterEach(() => {
	vi.restoreAllMocks();
	vi.unstubAllGlobals();
});

describe.each([false, true])("a whole resource (from the cache: %s)", (isCached) => {
	it("becomes an object URL that lives as long as its id", async () => {
		// The imported URL class hides the browser's own, which is therefore reached through
		// globalThis.
		const revoke = vi.spyOn(globalThis.URL, "revokeObjectURL");
		const { factory } = createFactory({}, isCached);
		const { mediaSourceId, urlPromise } = factory.createUrl(audio, "audio/ch1.mp3");
		const url = await urlPromise;
		expect([mediaSourceId, url]).toEqual([1, expect.stringMatching(/^blob:/)]);
		const blob = await (await fetch(url)).blob();
		expect(new Uint8Array(await blob.arrayBuffer())).toEqual(Uint8Array.of(1, 2, 3));
		expect(revoke).not.toHaveBeenCalled();
		factory.revokeUrl(mediaSourceId);
		// Neither a second revoke nor an unknown id may do anything, so the URL is revoked exactly
		// once.
		factory.revokeUrl(mediaSourceId);
		factory.revokeUrl(99);
		expect(revoke.mock.calls).toEqual([[url]]);
	});

	it("is given up when its id is revoked or the factory destroyed", async () => {
		const { factory } = createFactory({}, isCached);
		const [first, second] = [factory.createUrl(audio, "a.mp3"), factory.createUrl(audio, "b.mp3")];
		// Nothing has been awaited yet, so both loads are still pending when they are given up.
		factory.revokeUrl(first.mediaSourceId);
		await expect(first.urlPromise).rejects.toMatchObject(aborted);
		factory.destroy();
		await expect(second.urlPromise).rejects.toMatchObject(aborted);
		const late = factory.createUrl(audio, "c.mp3");
		// A destroyed factory hands out no new ids: -1 comes with a promise that is rejected.
		expect(late.mediaSourceId).toBe(-1);
		await expect(late.urlPromise).rejects.toMatchObject(aborted);
	});

	it.each([true, false])(
		"can't be a playlist, which leads to the web (object URL: %s)",
		async (enableBlobUrls) => {
			// A playlist is recognised by its content, despite the name a.mp3 and even behind a
			// byte order mark and an empty line. It could make the player load from other hosts,
			// so it is accepted only where remote URLs are allowed.
			const playlist = new TextEncoder().encode("\u{feff}\n#EXTM3U\n#EXTINF:5,\nhttps://elsewhere/a.ts");
			const create = (allowRemoteUrls: boolean) =>
				createFactory({ enableBlobUrls, allowRemoteUrls }, isCached, playlist).factory.createUrl(
					audio,
					"a.mp3",
				).urlPromise;
			await expect(create(false)).rejects.toMatchObject({ errorType: "MEDIA_STREAM_ERROR" });
			await expect(create(true)).resolves.toMatch(/^(?:blob|data):/);
		},
	);

	// With null the system decides: iOS gets data URLs from 15.4 on, 15.3 still gets object URLs.
	// A Mac with touch points is treated in the same way, with 10.15.5 below the limit and 10.15.7
	// above it, while one without touch points keeps object URLs. A given true or false overrides
	// all this, as in the rows for iOS 16 and Android 12.
	it.each([
		["iOS", "15.3", 5, null, "blob:"],
		["iOS", "15.4", 5, null, "data:"],
		["iOS", "16", 5, true, "blob:"],
		["macOS", "10.15.5", 5, null, "blob:"],
		["macOS", "10.15.7", 5, null, "data:"],
		["macOS", "10.15.7", 0, null, "blob:"],
		["Android", "", 5, null, "blob:"],
		["Android", "12", 5, false, "data:"],
	])(
		"on %s %s with %i touch points (object URLs wanted: %s) begins with %s",
		async (name, version, touchPoints, enableBlobUrls, scheme) => {
			pretendSystem(name, version, touchPoints);
			const { factory } = createFactory({ enableBlobUrls }, isCached);
			expect(await factory.createUrl(audio, "a.mp3").urlPromise).toMatch(new RegExp(`^${scheme}`));
		},
	);
});

it("takes the media type from the name, else from the provider", async () => {
	const { factory } = createFactory({ enableBlobUrls: false });
	// AQID is base64 for the bytes 1, 2, 3. The extension .mp3 wins over the provider's
	// video/x-test, which is used only for the name without an extension.
	expect(await factory.createUrl(audio, "a.mp3").urlPromise).toBe("data:audio/mpeg;base64,AQID");
	expect(await factory.createUrl(audio, "a").urlPromise).toBe("data:video/x-test;base64,AQID");
});

it("leaves URLs alone that the web view can load", async () => {
	const { source, factory } = createFactory({ allowRemoteUrls: true });
	const remote = new URL("https://elsewhere/film%20.mp4");
	expect(await factory.createUrl(video, remote).urlPromise).toBe(remote.href);
	const isSupported = vi.spyOn(source.provider, "isUrlSupportedByBrowser").mockReturnValue(true);
	// The path is resolved against the book and normalised: the needless escape %66 becomes "f",
	// and the space becomes %20.
	expect(await factory.createUrl(video, "%66ilm 1.mp4").urlPromise).toBe("https://host/book/film%201.mp4");
	expect(isSupported.mock.calls[0]?.[1]).toEqual({ accept: ["video/*"] });
	expect(source.requests).toEqual([]);
});

it("fetches what the book may not load from elsewhere through the provider", async () => {
	const { source, factory } = createFactory();
	expect(await factory.createUrl(video, new URL("https://elsewhere/film.mp4")).urlPromise).toMatch(/^blob:/);
	// One read from offset 0: without permission for remote URLs the address is not passed on to
	// the element.
	expect(source.requests).toEqual([0]);
});
