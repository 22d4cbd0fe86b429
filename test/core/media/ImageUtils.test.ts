/*
 * Tests how image sizes are read from file headers, how blank images are made, and how code waits
 * for an image element. Small files are written out as hexadecimal digits, so each format's byte
 * order and limits can be seen in its row. ImageUtils reports the size stored in the file, whereas
 * readPlainDimensions answers when the size shown on the page is certain and gives null otherwise.
 * The waiting tests run on fake timers.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { ImageUtils } from "../../../src/core/media/ImageUtils.ts";
import { readPlainDimensions } from "../../../src/core/media/plainDimensions.ts";

const size = (width: number, height: number) => ({ width, height });
const text = (value: string) => new TextEncoder().encode(value);

/** Bytes from hexadecimal digits, with quoted ASCII texts between them and zeros up to `length`. */
function file(description: string, length = 0): Uint8Array {
	// Descriptions are split at spaces, so a quoted text cannot contain one; a space byte is
	// written as 20.
	const bytes = description
		.split(" ")
		.flatMap((part) => (/^'/.test(part) ? [...text(part.slice(1))] : [Number.parseInt(part, 16)]));
	return Uint8Array.from([...bytes, ...new Array(Math.max(length - bytes.length, 0)).fill(0)]);
}

/**
 * Stops one letter short of the chunk name. The rows add 20, 'L or 'X for the lossy, lossless and
 * extended kinds.
 */
const riff = "'RIFF 0 0 0 0 'WEBP 'VP8";
const png = "89 'PNG 0d 0a 1a 0a 0 0 0 d";

describe("the size of an image", () => {
	// JPEG stores the height first and the high byte first: "0 64 1 2c" is 100, then 300. GIF has
	// the width first and the low byte first. Lossy WebP uses 14 bits, so 0x412c gives 300 and
	// 0x8064 gives 100. Extended WebP stores each side less one in three bytes: "ff 0 1" is 65791,
	// hence 65792.
	it.each([
		["JPEG", file("ff d8 ff e0 0 4 1 2 ff ff c0 0 8 8 0 64 1 2c 1"), size(300, 100)],
		["JPEG whose scan comes first", file("ff d8 ff da 0 2 ff c0 0 8 8 0 64 1 2c 1"), null],
		["JPEG with a Huffman table only", file("ff d8 ff c4 0 8 8 0 64 1 2c 1"), null],
		["JPEG cut off in the frame", file("ff d8 ff c0 0 8 8 0 64 1 2c"), null],
		["JPEG of fill bytes", file("ff d8 ff ff ff"), null],
		["GIF", file("'GIF89a 2c 1 64 0"), size(300, 100)],
		["GIF cut off", file("'GIF89a 2c 1 64"), null],
		["PNG", file(`${png} 'IHDR 0 1 0 0 0 0 1 0`), size(65536, 256)],
		["PNG cut off", file(`${png} 'IHDR 0 1 0 0 0 0 1`), null],
		["PNG with another first chunk", file(`${png} 'IDAT 0 1 0 0 0 0 1 0`), null],
		["BMP", file("'BM 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 2c 1 9 9 64 0"), size(300, 100)],
		["lossy WebP", file(`${riff} 20 0 0 0 0 0 0 0 9d 1 2a 2c 41 64 80`), size(300, 100)],
		["lossless WebP", file(`${riff} 'L 0 0 0 0 2f 0 0 0 0`), size(1, 1)],
		["extended WebP", file(`${riff} 'X 0 0 0 0 0 0 0 0 ff 0 1 2 0 0`), size(65792, 3)],
		["WebP of another kind", file(`${riff} 'Y`, 40), null],
		["nothing", new Uint8Array(), null],
	])("is read from a %s file", (_, bytes, expected) => {
		// Places the file at offset 3 of a larger buffer. Code that ignores the offset would start
		// at the wrong byte, and code that ignores the length would complete a cut-off file from
		// the bytes behind it.
		const inLargerBuffer = new Uint8Array([1, 2, 3, ...bytes, 4, 5, 6, 7]).subarray(3, 3 + bytes.length);
		expect(ImageUtils.getImageDimensions(inLargerBuffer)).toEqual(expected);
	});

	// Percentages on the root element give way to the viewBox, and a nested element's size does
	// not count. The huge texts guard the running time: a pattern that backtracks over them
	// repeatedly would exceed the test's time limit.
	it.each([
		["<svg width='100' height='50'>", size(100, 50)],
		[' \n<?xml version="1.0"?><svg width = "100.5px" height="50" stroke-width="2">', size(100, 50)],
		["<svg viewBox='0 0 300 150'>", size(300, 150)],
		['<svg width="100%" height="99.5%" viewBox="0 -5 600 800"><svg width="1" height="1">', size(600, 800)],
		["<svg viewBox='0 0 300.5 150'>", null],
		["<svg width='0' height='10'>", null],
		["\ufeff<svg width='100' height='50'>", null],
		["<html><svg width='100' height='50'>", null],
		["<svg".repeat(200_000), null],
		[`<svg${" width".repeat(200_000)}>`, null],
		[`<svg width="${"1".repeat(200_000)}%">`, null],
	])("is read from the SVG text %.80s", (svg, expected) => {
		expect(ImageUtils.getImageDimensions(text(svg))).toEqual(expected);
	});
});

/**
 * Ends with the checksum of the header chunk and the length of the next one, so a row can go
 * straight on with a chunk name.
 */
const shownPng = `${png} 'IHDR 0 0 1 2c 0 0 0 64 8 2 0 0 0 0 0 0 0 0 0 0 0`;

/** A JPEG file of 300 by 100 pixels, with these tags of two bytes each. */
function photo(tags: string, frame = "c0"): Uint8Array {
	const count = tags.split(" ").length / 4;
	// Expands a tag to an entry of twelve bytes: "12 1 6 0" becomes "12 1 3 0 1 0 0 0 6 0 0 0",
	// which is tag 0x0112 (orientation), a 16-bit number, one value, 6.
	const entries = tags.replace(/(\S+ \S+) (\S+ \S+)/g, "$1 3 0 1 0 0 0 $2 0 0");
	const segment = `'Exif 0 0 'II 2a 0 8 0 0 0 ${count} 0 ${entries} d8 0 0 0 1 0 0 0`;
	// A JPEG segment's length includes its own two bytes. It is written as one byte after a zero,
	// so the segment must stay below 256 bytes.
	const length = file(segment).length + 2;
	return file(`ff d8 ff e1 0 ${length.toString(16)} ${segment} ff ${frame} 0 8 8 0 64 1 2c 1 ff da 0 2`);
}

// Null means "not sure": orientation 6 swaps the sides on the page, and a missing scan or cut-off
// tags leave open what else might follow. A PNG is settled once IDAT arrives with no camera tags
// or animation before it.
it.each([
	["photograph", photo("0 1 1 0"), size(300, 100)],
	["photograph that lies on its side", photo("12 1 6 0"), null],
	["photograph of an unusual kind", photo("12 1 1 0", "c9"), null],
	["photograph cut off before its scan", photo("12 1 1 0").subarray(0, -4), null],
	["photograph whose tags are cut off", file("ff d8 ff e1 0 0a 'Exif 0 0 'II ff c0 0 8 8 0 64 1 2c 1"), null],
	["still PNG", file(`${shownPng} 'IDAT`), size(300, 100)],
	["PNG with a camera's tags", file(`${shownPng} 'eXIf 0 0 0 0 0 0 0 0 'IDAT`), null],
	["animated PNG", file(`${shownPng} 'acTL 0 0 0 0 0 0 0 0 'IDAT`), null],
])("the size on the page of a %s is told if it is sure", (_, bytes, expected) => {
	expect(readPlainDimensions(bytes)).toEqual(expected);
});

describe("blank images", () => {
	it("are SVG texts of one colour", () => {
		const [type, base64 = ""] = ImageUtils.createBlankSvgImageDataUri(10, 20, "red").split(",");
		expect(type).toBe("data:image/svg+xml;base64");
		expect(atob(base64)).toBe(
			'<?xml version="1.0" encoding="UTF-8"?>\n' +
				'<svg xmlns="http://www.w3.org/2000/svg" width="10" height="20" viewBox="0 0 10 20">\n' +
				'    <path d="M0 0h10v20H0z" fill="red"/>\n</svg>\n',
		);
		// The euro sign is outside Latin-1; such a colour must throw rather than produce a damaged
		// image.
		expect(() => ImageUtils.createBlankSvgImageDataUri(1, 1, "€")).toThrow();
	});

	it("are GIF files whose size takes 16 bits", () => {
		const gif = ImageUtils.createBlankGifImageData(70000, 400);
		expect(gif).toHaveLength(35);
		// The width wraps at 16 bits: 70000 - 65536 = 4464. The height of 400 fits and stays.
		expect(ImageUtils.getImageDimensions(gif)).toEqual(size(4464, 400));
	});
});

describe("waitUntilImageLoaded", () => {
	beforeEach(() => {
		vi.useFakeTimers();
	});

	afterEach(() => {
		vi.useRealTimers();
		vi.restoreAllMocks();
	});

	function createImage(complete: boolean) {
		// An event target with a "complete" flag is enough for the function under test, and no
		// picture has to be loaded. The spies call through, so dispatched events still arrive.
		const image = Object.assign(new EventTarget(), { complete }) as HTMLImageElement;
		return {
			image,
			listen: vi.spyOn(image, "addEventListener"),
			drop: vi.spyOn(image, "removeEventListener"),
		};
	}

	it.each(["load", "error", "abort"])("ends at the event %s", async (type) => {
		const { image, listen, drop } = createImage(false);
		// Turns both outcomes into values. The event has to be dispatched after this call, because
		// the listeners do not exist before it.
		const waiting = ImageUtils.waitUntilImageLoaded(image).then(
			() => "loaded",
			(reason) => reason,
		);
		image.dispatchEvent(new Event(type));
		expect(await waiting).toBe(type === "load" ? "loaded" : undefined);
		expect(vi.getTimerCount()).toBe(0);
		// A listener is removed only if type and function match those it was added with, so equal
		// argument lists mean that none is left behind.
		expect(drop.mock.calls).toEqual(listen.mock.calls);
	});

	it("ends with a warning after the time-out, and at once for a complete image", async () => {
		const warn = vi.spyOn(console, "warn").mockReturnValue();
		const waiting = ImageUtils.waitUntilImageLoaded(createImage(false).image, 100);
		vi.advanceTimersByTime(100);
		// A time-out fulfils the promise; a rejection would fail the test here.
		await waiting;
		expect(warn).toHaveBeenCalledWith("ImageUtils.waitUntilImageLoaded() timed out.");
		const { image, listen } = createImage(true);
		await ImageUtils.waitUntilImageLoaded(image);
		expect(listen).not.toHaveBeenCalled();
	});
});
