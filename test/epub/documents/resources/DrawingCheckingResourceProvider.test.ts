/*
 * Checks that a wrapper around a resource provider denies the browser direct loading of SVG
 * drawings, known by manifest type or by file extension, and keeps the wrapped provider's answer
 * for a photo.
 */
import { expect, it } from "vitest";
import type { IResourceProvider } from "../../../../src/core/io/resource.ts";
import { URL } from "../../../../src/core/url/URL.ts";
import { DrawingCheckingResourceProvider } from "../../../../src/epub/documents/resources/DrawingCheckingResourceProvider.ts";

it("leaves no drawing to the browser, which would load it unchecked", () => {
	const provider = {
		getBaseUrl: () => new URL("http://b.test/1/"),
		getResourceManifest: () => [
			{ url: "http://b.test/1/a/plan", pathRelativeToBaseUrl: "a/plan", mediaType: "image/svg+xml" },
			{ url: "http://b.test/1/a/photo", pathRelativeToBaseUrl: "a/photo", mediaType: "image/jpeg" },
		],
		isUrlSupportedByBrowser: (url: URL) => url.hostname === "b.test",
	} as unknown as IResourceProvider;
	const checking = new DrawingCheckingResourceProvider(provider);
	// The path a/plan has no extension, so its manifest entry must give it away, found in spite of
	// the fragment. The last path is refused for its host.
	const paths = ["a/photo", "a/plan#x", "b.svg?x", "b.SVG", "http://c.test/photo"];
	expect(paths.map((path) => checking.isUrlSupportedByBrowser(new URL(path, "http://b.test/1/")))).toEqual([
		true,
		false,
		false,
		false,
		false,
	]);
});
