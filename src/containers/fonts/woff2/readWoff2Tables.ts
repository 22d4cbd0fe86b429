import { brotliDecode } from "brotli-lib/decode";
import { dataViewOf } from "../../../core/util/bytes.ts";
import { type FontTables, longestTables, outlineTables } from "../readFontTables.ts";

/** Tags that the format writes as a number. Of the others only their place counts. */
const numberedTags: Record<number, string> = { 1: "head", 10: "glyf", 11: "loca", 13: "CFF " };
const tagFollows = 63;
/** The font's list of tables begins behind it. */
const headerLength = 48;

/** All tables are packed as one. It is unpacked up to the last one that says how letters are drawn. */
export function readWoff2Tables(font: Uint8Array): FontTables {
	const view = dataViewOf(font);
	if (view.getUint32(4) === 0x74746366) {
		throw new Error("No book needs a collection of fonts in one");
	}
	let position = headerLength;
	const readNumber = () => {
		let value = 0;
		let byte: number;
		do {
			byte = view.getUint8(position++);
			value = value * 128 + (byte & 127);
		} while (byte > 127);
		return value;
	};
	const places = new Map<string, { isRewritten: boolean; start: number; end: number }>();
	let start = 0;
	for (let count = view.getUint16(12); count > 0; count--) {
		const flags = view.getUint8(position++);
		let tag = numberedTags[flags & 63] ?? "";
		if ((flags & 63) === tagFollows) {
			tag = String.fromCharCode(...font.subarray(position, position + 4));
			position += 4;
		}
		const version = flags >> 6;
		const isOutline = tag === "glyf" || tag === "loca";
		if (isOutline && version % 3 > 0) {
			throw new Error(`Programs read version ${version} of "${tag}" in different ways`);
		}
		// These two are rewritten by rule, others by way of exception.
		const isRewritten = isOutline === (version === 0);
		const plainLength = readNumber();
		const end = start + (isRewritten ? readNumber() : plainLength);
		if (outlineTables.has(tag)) {
			if (places.has(tag) || end > longestTables) {
				throw new Error(`The table "${tag}" stands there twice or is too long`);
			}
			places.set(tag, { isRewritten, start, end });
		}
		start = end;
	}
	const glyf = places.get("glyf");
	if (!glyf || glyf.isRewritten) {
		// These serve plain outlines only, and stand far behind others.
		places.delete("head");
		places.delete("loca");
	}
	const length = Math.max(0, ...Array.from(places.values(), ({ end }) => end));
	const packed = font.subarray(position, position + view.getUint32(20));
	const unpacked = length > 0 ? brotliDecode(packed, length) : packed;
	return new Map(
		Array.from(places, ([tag, { isRewritten, start, end }]) => [
			tag === "glyf" && isRewritten ? "woff2" : tag,
			unpacked.subarray(start, end),
		]),
	);
}
