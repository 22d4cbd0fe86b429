/*
 * Covers the lookup of media types by file extension, by category pattern and by the leading bytes
 * of a blob. What is not recognised gives null, or an empty list for a category.
 */
import { expect, it, vi } from "vitest";
import { MediaTypeDetector } from "../../../src/core/io/MediaTypeDetector.ts";

// A name without a dot counts as the extension itself, a dot in a folder name does not count, and
// "constructor" must not find a key that objects inherit.
it.each([
	["/OEBPS/Images/Cover.JPG", "image/jpeg"],
	["woff2", "font/woff2"],
	["movie.m4v", "video/mp4"],
	["cover.jpeg", null],
	["a.d/file", null],
	["constructor", null],
])("takes the type of %s from its extension", (path, expected) => {
	expect(MediaTypeDetector.getMediaTypeByExtension(path)).toBe(expected);
});

it("lists the types of a category", () => {
	expect(MediaTypeDetector.getMediaTypesFromCategory("font/*")).toEqual([
		"font/opentype",
		"font/truetype",
		"font/woff",
		"font/woff2",
	]);
	expect(MediaTypeDetector.getMediaTypesFromCategory("text/*")).toEqual([]);
});

it("recognises pictures by the start of their bytes", async () => {
	// The spy still calls the real method; its first argument shows that 16,000 of the 20,004
	// bytes were read.
	const detect = vi.spyOn(MediaTypeDetector, "detectFromUint8Array");
	const picture = new Blob([Uint8Array.of(0xff, 0xd8, 0xff, 0xe0), new Uint8Array(20_000)]);
	expect(await MediaTypeDetector.detectFromBlob(picture)).toBe("image/jpeg");
	expect(detect.mock.calls[0]?.[0].length).toBe(16_000);
	expect(await MediaTypeDetector.detectFromBlob(new Blob(["GIF89a"]))).toBe("image/gif");
	expect(await MediaTypeDetector.detectFromBlob(new Blob())).toBeNull();
	detect.mockRestore();
});
