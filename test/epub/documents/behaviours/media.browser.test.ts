import { afterEach, expect, it, vi } from "vitest";
import { ResourceCacheHost } from "../../../../src/core/cache/ResourceCacheHost.ts";
import type { IResourceProvider } from "../../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../../src/core/io/resourceResponses.ts";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { URL } from "../../../../src/core/url/URL.ts";
import type { MediaSourceFactory } from "../../../../src/engine/syncmedia/streaming/MediaSourceFactory.ts";
import { AutoplayBehaviour } from "../../../../src/epub/documents/behaviours/AutoplayBehaviour.ts";
import type { DocumentEngineEvents } from "../../../../src/epub/documents/behaviours/DocumentEngineEvents.ts";
import { createMediaResourceForElement } from "../../../../src/epub/documents/behaviours/MediaResource.ts";
import { MediaSourceBehaviour } from "../../../../src/epub/documents/behaviours/MediaSourceBehaviour.ts";
import type { IProcessedDocument } from "../../../../src/epub/documents/preparation/IProcessedDocument.ts";

/**
 * Error logging does nothing in this whole file, so whatever the broken cases log stays out of the
 * test output. Clearing after each test forgets the calls but keeps the replacement in place.
 */
const logError = vi.spyOn(Logger, "logError").mockImplementation(() => {});
afterEach(() => logError.mockClear());

/**
 * Both flags follow from the prefix alone: "a.mp3" is neither remote nor a data URL.
 */
const source = (src: string, type: string | null = null) => ({
	isDataUrl: src.startsWith("data:"),
	remote: src.startsWith("https:"),
	src,
	type,
});

function createElement(localName: string, attributes: Record<string, unknown>): Element {
	const element = document.createElement(localName);
	for (const [name, value] of Object.entries(attributes)) {
		// Strings go in as they are and everything else as JSON. An array of sources thus becomes
		// a JSON list, "no list" stays text that doesn't parse as JSON, and "" gives an empty
		// attribute instead of a pair of quotes.
		element.setAttribute(name, typeof value === "string" ? value : JSON.stringify(value));
	}
	return element;
}

function createMediaDocument() {
	// A spy, so that a test can count the fetches or let a single one fail. Each call answers with
	// a new response of one byte.
	const fetch = vi.fn(
		async (url: URL | string) =>
			new Uint8ArrayResourceResponse({ url: String(url), mediaType: "image/png" }, [Uint8Array.of(1)]),
	);
	const provider = { fetch, getBaseUrl: () => null } as unknown as IResourceProvider;
	const host = new ResourceCacheHost(provider);
	const processedDocument = {
		getContentUrl: () => new URL("https://book.test/text/one.xhtml"),
		getPublicationResources: () => ({ getResourceCacheHost: () => host }),
	} as unknown as IProcessedDocument;
	return { fetch, processedDocument };
}

it("names the resource of a media element as its document does", () => {
	const { processedDocument } = createMediaDocument();
	const long = `data:image/png,${"0".repeat(5_000_000)}`;
	// The last column is the address in the resource's JSON. Null belongs to a resource that gives
	// no address, as for the data URL of five million characters; undefined is what comes out when
	// there is no resource. Of several media sources the first one is named.
	const cases: [string, Record<string, unknown>, string | null | undefined][] = [
		["img", { "data-lumestra-image-src": source("../a b.png") }, "https://book.test/a%20b.png"],
		["img", { "data-lumestra-image-src": source(long) }, null],
		[
			"video",
			{ "data-lumestra-media-sources": [source("v.mp4"), source("v.ogv")] },
			"https://book.test/text/v.mp4",
		],
		["video", { "data-lumestra-media-sources": [], "data-lumestra-image-src": source("p.png") }, undefined],
		["audio", {}, undefined],
		["audio", { "data-lumestra-media-sources": "no list" }, undefined],
		["p", { "data-lumestra-image-src": source("a.png") }, undefined],
	];
	for (const [localName, attributes, expected] of cases) {
		const resource = createMediaResourceForElement(createElement(localName, attributes), processedDocument);
		const json = resource?.toJSON() as { resourceUrl: string | null } | undefined;
		// The label is cut to 80 characters because one of the attributes is millions of
		// characters long.
		expect(json?.resourceUrl, JSON.stringify(attributes).slice(0, 80)).toBe(expected);
	}
});

it("tells a tapped picture's address even when its page has gone meanwhile", () => {
	const { processedDocument } = createMediaDocument();
	const element = createElement("img", { "data-lumestra-image-src": source("a.png") });
	const resource = createMediaResourceForElement(element, processedDocument);
	const address = resource?.getResourceUrl();
	// From here on the document can't be asked for its address any more. The JSON must therefore
	// repeat what getResourceUrl() worked out before, without resolving the source again.
	processedDocument.getContentUrl = () => {
		throw new Error("ABORTED");
	};
	expect(resource?.toJSON()).toMatchObject({ resourceUrl: address });
});

it("keeps a resource's URL until its last user gives it back", async () => {
	const { fetch, processedDocument } = createMediaDocument();
	const element = createElement("img", { "data-lumestra-image-src": source("a.png") });
	const resource = createMediaResourceForElement(element, processedDocument);
	const revoke = vi.spyOn(globalThis.URL, "revokeObjectURL");
	// Two users ask at the same time, before the first fetch has ended. They must share one fetch
	// and one object URL.
	const [first, second] = await Promise.all([resource?.createUrl(), resource?.createUrl()]);
	expect([first === second, fetch.mock.calls.length]).toEqual([true, 1]);
	// Two users hold the URL now. A foreign address doesn't count as giving it back, and the first
	// true return still leaves one user, so only the second return may revoke it.
	resource?.revokeUrl("blob:other");
	resource?.revokeUrl(first ?? "");
	expect(revoke).not.toHaveBeenCalled();
	resource?.revokeUrl(first ?? "");
	expect(revoke).toHaveBeenCalledWith(first);
	const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	// With its last user gone the URL has to be fetched anew, and that one fetch fails. The call
	// after it must fetch once more instead of handing out the rejected promise again.
	fetch.mockRejectedValueOnce(new Error("gone"));
	await expect(resource?.createUrl()).rejects.toThrow("gone");
	expect(await resource?.createUrl(), "a failure is not kept").toMatch(/^blob:/);
	revoke.mockRestore();
	warn.mockRestore();
});

/** An element over a factory that answers with "loaded:" URLs, except for broken ones. */
function createPlayer(sources: readonly object[]) {
	const element = createElement("audio", { "data-lumestra-media-sources": sources }) as HTMLAudioElement;
	const requests: string[] = [];
	const revoked: number[] = [];
	const factory = {
		createUrl: (_element: Element, url: URL) => {
			const name = url.pathname.replace("/text/", "");
			requests.push(name);
			// The name alone decides: "broken.mp3" gets a rejected promise, "a.mp3" resolves to
			// "loaded:a.mp3".
			const urlPromise = name.startsWith("broken")
				? Promise.reject(new Error(name))
				: Promise.resolve(`loaded:${name}`);
			// The id is the number of requests so far, so the first source has the id 1, which is
			// what the detach test expects to see revoked.
			return { mediaSourceId: requests.length, urlPromise };
		},
		revokeUrl: (id: number) => revoked.push(id),
	} as unknown as MediaSourceFactory;
	const reports: string[] = [];
	const events = {
		processedDocument: createMediaDocument().processedDocument,
		context: {
			getEngineEventDispatcher: () => ({
				// Cuts the common prefix off, so "mediaElementReady" is noted as "Ready".
				dispatchMediaElementEvent: (type: string) => reports.push(type.replace("mediaElement", "")),
			}),
		},
		createLocation: () => ({}),
		createTarget: () => ({}),
	} as unknown as DocumentEngineEvents;
	// The made-up addresses can't be loaded, so load() is only counted.
	const load = vi.spyOn(element, "load").mockImplementation(() => {});
	return {
		behaviour: new MediaSourceBehaviour(element, factory, events),
		element,
		load,
		reports,
		requests,
		revoked,
	};
}

/**
 * A zero timeout fires after the promise callbacks that are already queued, and after those they
 * queue in turn, so a chain of settled promises has run to its end by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 0));

it("gives a player what it can play, one source after the other", async () => {
	// The columns are the name, the given sources, the addresses the element ends up with and the
	// number of load() calls. An unplayable type is left out beside another source, but kept when
	// it is the only one.
	const cases: [string, object[], string[], number][] = [
		["one source", [source("a.mp3")], ["loaded:a.mp3"], 0],
		[
			"several, one of them broken",
			[source("a.mp3"), source("broken.mp3"), source("c.mp3")],
			["loaded:a.mp3", "loaded:c.mp3"],
			1,
		],
		["an unplayable type beside none", [source("a.xyz", "audio/x-unknown"), source("b")], ["loaded:b"], 0],
		["only an unplayable type", [source("a.xyz", "audio/x-unknown")], ["loaded:a.xyz"], 0],
		["a data URL", [source("data:audio/wav;base64,AA==")], ["data:audio/wav;base64,AA=="], 0],
	];
	for (const [name, sources, expected, loads] of cases) {
		const { behaviour, element, load } = createPlayer(sources);
		behaviour.attach();
		await settle();
		const children = Array.from(element.querySelectorAll("source"), (child) => child.getAttribute("src"));
		// The addresses are either in child source elements or in the src attribute of the player
		// itself; the attribute is read only when there are no children.
		expect(children.length > 0 ? children : [element.getAttribute("src")], name).toEqual(expected);
		expect(load.mock.calls.length, name).toBe(loads);
	}
});

it("plays as soon as it can when its button was pressed before", async () => {
	const { behaviour, element } = createPlayer([source("a.mp3")]);
	element.controls = true;
	const play = vi.spyOn(element, "play").mockResolvedValue();
	behaviour.attach();
	// An own property hides the getter of the prototype, so the element claims to be playing while
	// its source is still on its way. The behaviour must then call play() itself once the source
	// is set.
	Object.defineProperty(element, "paused", { value: false });
	await settle();
	expect([element.getAttribute("src"), play.mock.calls.length]).toEqual(["loaded:a.mp3", 1]);
});

it("doesn't touch a player whose page is gone", async () => {
	const { behaviour, element, revoked, requests } = createPlayer([source("a.mp3"), source("b.mp3")]);
	behaviour.attach();
	// Detaching in the same turn comes before any callback of the source promise. The second
	// source must then never be requested, the first one is given back by its id, and the element
	// stays empty.
	behaviour.detach();
	await settle();
	expect([element.innerHTML, requests, revoked]).toEqual(["", ["a.mp3"], [1]]);
});

it("tells how a player on a shown page is doing", () => {
	const { behaviour, element, reports } = createPlayer([source("a.mp3")]);
	// Empties the shared array in place, since the dispatcher keeps pushing into that same one.
	// dispatchEvent() runs its listeners before it returns, so no waiting is needed before the
	// reports are read.
	const raise = (...types: string[]) => {
		reports.length = 0;
		for (const type of types) {
			element.dispatchEvent(new Event(type));
		}
		return reports.join(" ");
	};
	behaviour.show();
	expect(reports).toEqual(["InsideVisiblePages"]);
	// An event that is repeated without a change of state is reported once: four events give two
	// reports.
	expect(raise("canplay", "canplay", "play", "play")).toBe("Ready Play");
	expect(raise("timeupdate", "timeupdate")).toBe("CurrentTimeChanged");
	// A seek and a pause report the current time first. After "waiting" the player counts as not
	// ready, so the next "canplay" is reported again.
	expect(raise("seeked", "waiting", "waiting", "canplay")).toBe("CurrentTimeChanged Seeked Waiting Ready");
	expect(raise("pause", "pause")).toBe("CurrentTimeChanged Paused");
	reports.length = 0;
	behaviour.hide();
	expect(reports).toEqual(["OutsideVisiblePages"]);
	// Hiding has to end the reports, even though the element itself still raises events.
	expect(raise("play")).toBe("");
});

it("plays by itself only while shown, from the start", () => {
	const element = createElement("video", { "data-lumestra-autoplay": "" }) as HTMLVideoElement;
	const play = vi.spyOn(element, "play").mockResolvedValue();
	const pause = vi.spyOn(element, "pause").mockImplementation(() => {});
	const behaviour = new AutoplayBehaviour(element);
	behaviour.show();
	expect(play).toHaveBeenCalledTimes(1);
	// The replaced play() starts nothing, so the element has to be made to look as if it were
	// playing before it is hidden.
	Object.defineProperty(element, "paused", { value: false });
	behaviour.hide();
	expect(pause).toHaveBeenCalledTimes(1);
	// Without the autoplay attribute, showing the page must leave the video alone.
	const silent = createElement("video", {}) as HTMLVideoElement;
	const silentPlay = vi.spyOn(silent, "play").mockResolvedValue();
	new AutoplayBehaviour(silent).show();
	expect(silentPlay).not.toHaveBeenCalled();
});
