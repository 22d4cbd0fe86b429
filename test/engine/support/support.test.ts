/*
 * Tests four small helpers that depend on exact order and positions: a listener list, a byte
 * reader, a bit reader and a map of text edits. The readers are fed the same data in different
 * pieces and must give the same values. The edit map is checked by writing its edits as text,
 * parsing that text and mapping positions in both directions.
 */
import { describe, expect, it } from "vitest";
import { BigEndingArrayByteReader } from "../../../src/engine/support/BigEndingArrayByteReader.ts";
import { BitReader } from "../../../src/engine/support/BitReader.ts";
import { ListenerList } from "../../../src/engine/support/ListenerList.ts";
import { TextEditMap, TextEditSourceMap } from "../../../src/engine/support/TextEditMap.ts";

describe("a listener list", () => {
	// The first listener changes the list while it is being fired and then throws. The removed
	// listener must not hear the value, and the late one must not hear it yet.
	it("leaves out listeners removed meanwhile and survives those that fail", () => {
		const list = new ListenerList<number>();
		const heard: string[] = [];
		const removed = (value: number) => heard.push(`removed ${value}`);
		list.add((value) => {
			heard.push(`first ${value}`);
			list.remove(removed);
			list.add((late) => heard.push(`late ${late}`));
			throw "broken";
		});
		list.add(removed);
		list.add(removed);
		list.fire(1, (error) => heard.push(String(error)));
		expect(heard).toEqual(["first 1", "broken"]);
		// What is left is the first listener and the late one; no second entry of the removed
		// listener remains.
		expect(list.size()).toBe(2);
	});

	// Only "last" is replayed, not "old", and only to a listener that is added before the list is
	// cleared.
	it("replays its last value only when it was asked to, and not after it was cleared", () => {
		const heard: string[] = [];
		for (const replay of [true, false]) {
			const list = new ListenerList<string>(replay);
			list.fire("old", () => {});
			list.fire("last", () => {});
			list.add((value) => heard.push(`${replay} ${value}`));
			list.clear();
			list.add((value) => heard.push(`cleared ${value}`));
		}
		expect(heard).toEqual(["true last"]);
	});
});

describe("the byte reader", () => {
	it("reads the same across arrays as within one, and moves back", () => {
		// The values run from 250 to 269 and wrap at 256, so the bytes are fa to ff and then 00 to
		// 0d.
		const bytes = Uint8Array.from({ length: 20 }, (_, index) => 250 + index);
		// Reads 1, 2, 3, 4 and 5 bytes, 15 in all, which leaves 5 of the 20 available.
		const readAll = (reader: BigEndingArrayByteReader) => [
			reader.readUint8(),
			reader.readUint16(),
			reader.readUint24(),
			reader.readUint32(),
			[...reader.readBytes(5)],
			reader.numBytesRead,
			reader.getBytesAvailable(),
		];
		const expected = readAll(new BigEndingArrayByteReader(bytes, true));
		expect(expected.slice(0, 4)).toEqual([0xfa, 0xfbfc, 0xfdfeff, 0x00010203]);
		// These lengths put the borders between arrays at different places inside the numbers.
		for (const pieceLength of [1, 2, 3, 7]) {
			const reader = new BigEndingArrayByteReader();
			for (let start = 0; start < bytes.length; start += pieceLength) {
				reader.pushData(bytes.subarray(start, start + pieceLength), false);
			}
			expect(readAll(reader)).toEqual(expected);
			// Going back by 15 returns to the start, so bytes that were read must still be there.
			reader.rewind(15);
			expect(readAll(reader)).toEqual(expected);
			reader.setPosition(18);
			reader.setPosition(9);
			// Position 9 holds 259 modulo 256, which is 3, and the next byte is 4.
			expect(reader.readUint16()).toBe(0x0304);
			reader.skip(9);
			// Two bytes read from position 9 and nine skipped reach 20. That is the end only once
			// the final chunk has been announced, which may be null.
			expect(reader.isAtEnd()).toBe(false);
			reader.pushData(null, true);
			expect(reader.isAtEnd()).toBe(true);
		}
	});

	it("refuses what can't be", () => {
		const reader = new BigEndingArrayByteReader(Uint8Array.of(255, 255, 255, 255), true);
		// The highest bit is set, so the result must come out unsigned.
		expect(reader.readUint32()).toBe(2 ** 32 - 1);
		expect(() => reader.readUint8()).toThrow("BigEndingArrayByteReader: no input arrays available!");
		expect(() => reader.rewind(5)).toThrow("Cannot rewind() ByteReader pass numBytesRead");
		expect(() => reader.pushData(Uint8Array.of(1), false)).toThrow(
			"pushData called after final chunk was added.",
		);
	});
});

it("the bit reader takes the highest bits first, across arrays", () => {
	const bits = "110101111000000011111111000100100011010010101010";
	const bytes = (bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2));
	const reader = new BitReader();
	reader.push(Uint8Array.from(bytes.slice(0, 1)));
	// An empty array in the middle must not stop a read that runs across it.
	reader.push(new Uint8Array(0));
	reader.push(Uint8Array.from(bytes.slice(1)));
	let read = "";
	// The counts add up to 48, the full length. The 24 bits begin inside the first array and end
	// in the last.
	for (const [count, few] of [
		[3, true],
		[24, false],
		[1, true],
		[8, true],
		[12, false],
	] as const) {
		const value = few ? reader.readFewBits(count) : reader.readBits(count);
		// The padding brings back leading zeros, which toString drops.
		read += value.toString(2).padStart(count, "0");
		expect(reader.getBitsAvailable()).toBe(bits.length - read.length);
	}
	expect(read).toBe(bits);
});

describe("the text edit map", () => {
	it("writes its edits as text and maps positions back through it", () => {
		const map = new TextEditMap("  Hello   world ");
		map.trimStart();
		map.trimEnd();
		map.collapseWhitespace();
		// Each position refers to the text as the edits before it left it. Once two blanks are cut
		// in front, the last one is at 13 and the three in the middle start at 5.
		expect([map.toString(), map.toSourceMapText()]).toEqual(["Hello world", "D0:2,D13:1,R5:3:1"]);
		// Parts that can't be read are passed over, so the junk changes no result. Position 6, the
		// "w", becomes 8 before the collapse and 10 in the source.
		const withJunk = TextEditSourceMap.parse("D0:2,R1:2,X1:2,A1,D:12,D1:-2,D13:1,R5:3:1,");
		expect([0, 5, 6].map((position) => withJunk.mapToSource(position))).toEqual([2, 7, 10]);

		const untouched = new TextEditMap("word");
		untouched.trimStart();
		untouched.collapseWhitespace();
		// Edits that change nothing leave no trace.
		expect(untouched.toSourceMapText()).toBe("");
	});

	it("maps appended text to the place where it was added, and undoes a slice", () => {
		const map = new TextEditMap("abcdef");
		map.slice(2, 5);
		map.append("-xy");
		// The slice is written as two deletions and the appended text as its place and length.
		expect([map.toString(), map.toSourceMapText()]).toEqual(["cde-xy", "D0:2,D3:1,A3:3"]);
		const sourceMap = TextEditSourceMap.parse(map.toSourceMapText());
		// Position 1 is the "d" at 3. Positions in the appended text all lead to 6, the end of the
		// source.
		expect([1, 3, 5].map((position) => sourceMap.mapToSource(position))).toEqual([3, 6, 6]);
	});

	it("finds every letter of the result again in the source, and the other way round", () => {
		// A fixed seed gives the same 300 texts on each run, so a failure can be repeated. The
		// products stay below 2 to the power of 53 and are therefore exact.
		let seed = 1;
		const random = (limit: number) => {
			seed = (seed * 48271) % 2147483647;
			return seed % limit;
		};
		for (let round = 0; round < 300; round++) {
			const source = Array.from({ length: random(40) }, () => "ab  \n\u00a0".charAt(random(6))).join("");
			const map = new TextEditMap(source);
			map.trimStart();
			map.trimEnd();
			map.collapseWhitespace();
			const edited = map.toString();
			const sourceMap = TextEditSourceMap.parse(map.toSourceMapText());
			for (let position = 0; position < edited.length; position++) {
				// Blanks are left out because one blank may come from several in the source and
				// has no single place there.
				if (edited.charAt(position) !== " ") {
					const sourcePosition = sourceMap.mapToSource(position);
					expect(source.charAt(sourcePosition)).toBe(edited.charAt(position));
					expect(sourceMap.mapFromSource(sourcePosition)).toBe(position);
				}
			}
		}
	});
});
