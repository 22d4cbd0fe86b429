/*
 * Replaces the page's global URL classes for the length of these tests and checks that browser
 * functions accept the URLs made with them.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { installUrlClasses } from "../../../src/core/url/installUrlClasses.ts";
import { URL } from "../../../src/core/url/URL.ts";
import { URLSearchParams } from "../../../src/core/url/URLSearchParams.ts";

describe("the page's URL classes", () => {
	// Must be read before beforeAll runs, otherwise afterAll would put the replaced classes back.
	const platform = { URL: globalThis.URL, URLSearchParams: globalThis.URLSearchParams };

	beforeAll(installUrlClasses);

	afterAll(() => {
		Object.assign(globalThis, platform);
	});

	it("are ours", () => {
		expect(globalThis.URL).toBe(URL);
		expect(globalThis.URLSearchParams).toBe(URLSearchParams);
	});

	it("make URLs that fetch, Request and Worker take", async () => {
		const script = new Blob(["postMessage(location.protocol)"], { type: "text/javascript" });
		const url = new globalThis.URL(URL.createObjectURL(script));
		expect(url).toBeInstanceOf(URL);
		expect(await (await fetch(url)).text()).toBe(await script.text());
		const worker = new Worker(url);
		const message = await new Promise((resolve) => {
			worker.onmessage = (event) => resolve(event.data);
		});
		worker.terminate();
		// The worker reports the protocol of its own address, which proves that it was started
		// from the blob URL.
		expect(message).toBe("blob:");
		URL.revokeObjectURL(url.href);
		// After revoking, the same object no longer leads to the script.
		await expect(fetch(url)).rejects.toThrow();
		expect(new Request(url).url).toBe(url.href);
	});
});
