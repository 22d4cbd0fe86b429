/*
 * Builds tiny fonts byte by byte and checks that those whose letters cost browsers much work are
 * told from ordinary ones. Functions such as createTrueType and createCff make bare tables, which
 * createFont wraps as a plain font or as WOFF, and createWoff2 as WOFF2. The fonts hold little
 * beyond what a count of points or drawing commands needs, so a browser would not load them. The
 * last test sends such fonts through the resource provider and the style check.
 */
import { brotliCompressSync, deflateSync } from "node:zlib";
import { describe, expect, it } from "vitest";
import { hasHeavyLetters, isHeavyFont } from "../../../src/containers/fonts/isHeavyFont.ts";
import { isHeavyFontFile } from "../../../src/containers/fonts/isHeavyFontFile.ts";
import { readWoff2Tables } from "../../../src/containers/fonts/woff2/readWoff2Tables.ts";
import type { IResourceProvider } from "../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../src/core/io/resourceResponses.ts";
import { isHarmlessDrawing } from "../../../src/epub/documents/preparation/limits/drawings/drawingMarkup.ts";
import { limitStyleUrl } from "../../../src/epub/documents/preparation/limits/drawings/limitDrawingMarkup.ts";
import { FontCheckingResourceProvider } from "../../../src/epub/documents/resources/FontCheckingResourceProvider.ts";

type Tables = Record<string, readonly number[]>;

/**
 * Font files store numbers with the high byte first. Negative ones come out as two's complement,
 * so -1 becomes 255, 255.
 */
const u16 = (value: number) => [(value >> 8) & 255, value & 255];
const u32 = (value: number) => [...u16(value >> 16), ...u16(value)];
const textOf = (text: string) => Array.from(text, (character) => character.charCodeAt(0));

function createFont(tables: Tables, isPacked = false): Uint8Array {
	const entries = Object.entries(tables);
	const records: number[] = [];
	const contents: number[] = [];
	for (const [tag, table] of entries) {
		const packed = Array.from(deflateSync(Uint8Array.from(table)));
		// WOFF keeps a table as it is when packing does not make it shorter; equal lengths in its
		// record then say that it is not packed.
		const stored = isPacked && packed.length < table.length ? packed : table;
		// Places count from the start of the file, past the header, all records and the tables
		// already written. In a plain font with three tables, the first one begins at 12 + 3 * 16
		// = 60.
		const place = (isPacked ? 44 : 12) + entries.length * (isPacked ? 20 : 16) + contents.length;
		// The two formats order their records differently: WOFF has the place, both lengths and
		// then the checksum, a plain font has the checksum first. Checksums are left at zero.
		records.push(
			...textOf(tag),
			...(isPacked
				? [...u32(place), ...u32(stored.length), ...u32(table.length), ...u32(0)]
				: [...u32(0), ...u32(place), ...u32(stored.length)]),
		);
		contents.push(...stored);
	}
	const count = u16(entries.length);
	const header = isPacked
		? [...textOf("wOFF"), ...u32(0), ...u32(0), ...count, ...new Array<number>(30).fill(0)]
		: [...u32(0x00010000), ...count, ...new Array<number>(6).fill(0)];
	return Uint8Array.from([...header, ...records, ...contents]);
}

function createWoff2(tables: Tables): Uint8Array {
	const records = Object.entries(tables).flatMap(([tag, { length }]) => {
		// Lengths are written in groups of seven bits, with the high bit set on all bytes but the
		// last. Two bytes reach up to 16383: 300 becomes 130, 44, since 2 * 128 + 44 = 300.
		const size = [128 | (length >> 7), length & 127];
		// The first one is written anew, and says how long it was.
		return tag === "glyf" ? [10, 0, ...size] : [13, ...size];
	});
	// WOFF2 packs all tables together as one stream, so they must follow each other in the order
	// of their records.
	const packed = brotliCompressSync(Uint8Array.from(Object.values(tables).flat()));
	const header = [...textOf("wOF2"), ...new Array<number>(8).fill(0), ...u16(Object.keys(tables).length)];
	const rest = [...u16(0), ...u32(0), ...u32(packed.length), ...new Array<number>(24).fill(0)];
	return Uint8Array.from([...header, ...rest, ...records, ...packed]);
}

const createParts = (letter: number, count: number) =>
	Array.from({ length: count }, (_, part) => [
		...u16(part < count - 1 ? 32 : 0),
		...u16(letter),
		...u16(0),
	]).flat();

/** The same letters as `createTrueType` makes, in the form that WOFF2 gives them. */
function createStreams(points: number, ...copies: number[]): Tables {
	// A simple letter states its number of contours, here 1, and a composed one states -1.
	const contours = [1, ...copies.map(() => -1)].flatMap(u16);
	const parts = copies.flatMap((count, index) => createParts(index, count));
	// The sizes of the seven streams, in their fixed order. The second is 3 bytes long: 253
	// announces a point count in two bytes. Flags and coordinates are left empty.
	const lengths = [contours.length, 3, 0, 0, parts.length, 0, 0].flatMap(u32);
	const start = [...u32(0), ...u16(copies.length + 1), ...u16(0), ...lengths];
	return { glyf: [...start, ...contours, 253, ...u16(points), ...parts] };
}

/** The second letter is made of the first, the third of the second, and so on. */
function createTrueType(points: number, ...copies: number[]): Tables {
	// The letter holds no coordinates. The index of its last point is enough to claim any number
	// of points in 12 bytes.
	const letters = [[...u16(1), ...u32(0), ...u32(0), ...u16(points - 1)]];
	for (const [index, count] of copies.entries()) {
		letters.push([...u16(-1), ...u32(0), ...u32(0), ...createParts(index, count)]);
	}
	const places = letters.map((_, index) => letters.slice(0, index).flat().length);
	// The 1 at byte 50 of head says that loca holds 32-bit places. That table has one entry more
	// than there are letters, for the end of the last. With copies of 2 and 2 it reads 0, 12, 34,
	// 56.
	return {
		glyf: letters.flat(),
		head: [...new Array<number>(50).fill(0), ...u16(1), ...u16(0)],
		loca: [...places, letters.flat().length].flatMap(u32),
	};
}

/** A letter whose code calls other code, which calls other code. */
function createCff(isVariable: boolean, ...calls: number[]): Tables {
	const list = (items: number[][]) => [
		...(isVariable ? u32(items.length) : u16(items.length)),
		// An empty list is just its count. Others tell where each item begins, and where the last one ends.
		...(items.length > 0
			? [2, ...[...items, []].flatMap((_, index) => u16(1 + items.slice(0, index).flat().length))]
			: []),
		...items.flat(),
	];
	// Numbers are stored with 139 added, so this is a line by 1, 1, and 5 is the operator that
	// draws it.
	const line = [140, 140, 5];
	// With so few subroutines, 107 is subtracted from the index before a call, and 29 is the call
	// itself.
	const call = (index: number) => [139 + index - 107, 29];
	// The first piece draws lines, and each later one calls the piece before it. The counts
	// multiply: 20, 5, 5 gives 500 lines, and 20, 20, 20 gives 8000 from little code.
	const code = calls.map((count, index) =>
		Array.from({ length: count }, () => (index > 0 ? call(index - 1) : line)).flat(),
	);
	const stem = [139, 149];
	// The mask that follows 19 has a bit for each stem, and looks like the end of the letter.
	const letter = [...stem, 1, ...stem, 19, 14, ...call(calls.length - 1)];
	// CFF needs 11 to return from a subroutine and 14 to end a letter. CFF2 has neither operator.
	const subroutines = list(isVariable ? code : code.map((piece) => [...piece, 11]));
	// Operator 17 tells where the letters begin. The number behind 29 always takes four bytes, so
	// the length measured with place 0 below holds for the real place too.
	const top = (place: number) => [29, ...u32(place), 17];
	const start = isVariable
		? (place: number) => [2, 0, 5, ...u16(6), ...top(place), ...subroutines]
		: (place: number) => [1, 0, 4, 2, ...list([[65]]), ...list([top(place)]), ...list([]), ...subroutines];
	const letters = list([isVariable ? letter : [...letter, 14]]);
	return { [isVariable ? "CFF2" : "CFF "]: [...start(start(0).length), ...letters] };
}

describe("a font whose letters take browsers seconds is known, unlike others", () => {
	it.each<[string, Tables, Tables]>([
		["TrueType", createTrueType(3000), createTrueType(60_000)],
		["composed TrueType", createTrueType(50, 2, 2), createTrueType(50, 20, 20)],
		["OpenType", createCff(false, 20, 5, 5), createCff(false, 20, 20, 20)],
		["variable OpenType", createCff(true, 20, 5, 5), createCff(true, 20, 20, 20)],
	])("%s", async (_, honest, heavy) => {
		for (const isPacked of [false, true]) {
			const fonts = [createFont(honest, isPacked), createFont(heavy, isPacked)];
			expect(fonts.map(isHeavyFont)).toEqual([false, true]);
			expect(await Promise.all(fonts.map(isHeavyFontFile))).toEqual([false, true]);
		}
	});

	it.each<[string, Tables, Tables]>([
		["TrueType", createStreams(3000), createStreams(60_000)],
		["composed TrueType", createStreams(50, 2, 2), createStreams(50, 20, 20)],
		["OpenType", createCff(false, 20, 5, 5), createCff(false, 20, 20, 20)],
	])("%s packed as WOFF2", (_, honest, heavy) => {
		const isHeavy = (tables: Tables) => hasHeavyLetters(readWoff2Tables(createWoff2(tables)));
		expect([honest, heavy].map(isHeavy)).toEqual([false, true]);
	});

	it("also by letters that are ornate, and all alike", () => {
		// The first letter has 1500 points and each of the other 20 consists of the one before, so
		// all 21 come to 1500.
		const letters = createTrueType(1500, ...new Array<number>(20).fill(1));
		// These 24,000 bytes belong to no letter, as loca is unchanged. The same letters are then
		// no longer heavy, so the verdict depends on more than their points.
		const others = Array.from({ length: 12_000 }, (_, index) => u16(index)).flat();
		expect(isHeavyFont(createFont({ ...letters, glyf: [...(letters.glyf ?? []), ...others] }))).toBe(false);
		expect(isHeavyFont(createFont(letters))).toBe(true);
	});
});

it("heavy fonts are kept out of files, stylesheets and drawings, whatever they are called", async () => {
	const isKept = async (font: Uint8Array) => {
		// The response calls itself an image, so only a look at the bytes can reveal the font.
		const response = new Uint8ArrayResourceResponse({ url: "a.bin", mediaType: "image/png" }, [font]);
		const provider = { fetch: async () => response } as unknown as IResourceProvider;
		const checked = await new FontCheckingResourceProvider(provider).fetch("a.bin", { accept: ["font/*"] });
		const url = `data:image/png;base64,${btoa(String.fromCharCode(...font))}`;
		// The fetch itself succeeds even for a heavy font. The refusal comes when the bytes are
		// read.
		const isDelivered = await checked.asUint8Array().then(
			() => true,
			() => false,
		);
		// An accepted address comes back unchanged from limitStyleUrl, so equality stands for
		// acceptance.
		return [isDelivered, (await limitStyleUrl(url)) === url];
	};
	expect(await isKept(createFont(createTrueType(50)))).toEqual([true, true]);
	expect(await isKept(createFont(createTrueType(60_000)))).toEqual([false, false]);
	expect(isHarmlessDrawing('<svg><style>@font-face {src: url("data:,")}</style></svg>')).toBe(false);
});
