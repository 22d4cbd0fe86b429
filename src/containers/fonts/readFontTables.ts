import { dataViewOf, joinBytes } from "../../core/util/bytes.ts";
import { Inflater } from "../zip/worker/Inflater.ts";
import { createPlatformInflater, inflateByPlatform } from "../zip/worker/platformInflater.ts";

/** The tables that say how letters are drawn, by their tags. WOFF2 has a "glyf" of its own, here "woff2". */
export type FontTables = ReadonlyMap<string, Uint8Array>;

interface StoredTable {
	readonly tag: string;
	readonly stored: Uint8Array;
	/** Unpacked. */
	readonly length: number;
}

export const outlineTables = new Set(["head", "loca", "glyf", "CFF ", "CFF2"]);
const plainFonts = new Set(["\0\x01\0\0", "OTTO", "true"]);
const longestHeader = 44;
/** In bytes, once they are unpacked: a few can become very many. */
export const longestTables = 20_000_000;

/** None for what is no font, or one packed as WOFF2. Throws for damaged ones. */
export function readFontTables(font: Uint8Array): FontTables {
	return new Map(
		findTables(font).map(({ tag, stored, length }) => [
			tag,
			stored.length < length ? inflate(stored, length) : stored,
		]),
	);
}

/** The same, with the platform unpacking the tables while the page goes on. */
export async function fetchFontTables(font: Uint8Array): Promise<FontTables> {
	const tables = new Map<string, Uint8Array>();
	for (const { tag, stored, length } of findTables(font)) {
		tables.set(tag, stored.length < length ? await inflateAside(stored, length) : stored);
	}
	return tables;
}

function findTables(font: Uint8Array): StoredTable[] {
	const tables: StoredTable[] = [];
	const signature = String.fromCharCode(...font.subarray(0, 4));
	const isPacked = signature === "wOFF";
	const isCollection = signature === "ttcf";
	if (font.length < longestHeader || !(isPacked || isCollection || plainFonts.has(signature))) {
		return tables;
	}
	const view = dataViewOf(font);
	// Of a collection browsers show the first font.
	const start = isCollection ? view.getUint32(12) : 0;
	const tableCount = view.getUint16(start + (isPacked ? 12 : 4));
	let length = 0;
	for (let index = 0; index < tableCount; index++) {
		const record = isPacked ? 44 + index * 20 : start + 12 + index * 16;
		const tag = String.fromCharCode(...font.subarray(record, record + 4));
		if (outlineTables.has(tag)) {
			const offset = view.getUint32(record + (isPacked ? 4 : 8));
			const storedLength = view.getUint32(record + (isPacked ? 8 : 12));
			const tableLength = isPacked ? view.getUint32(record + 12) : storedLength;
			length += isPacked ? tableLength : 0;
			if (tables.some((table) => table.tag === tag) || length > longestTables) {
				throw new Error(`The table "${tag}" stands there twice or is too long`);
			}
			tables.push({ tag, stored: font.subarray(offset, offset + storedLength), length: tableLength });
		}
	}
	return tables;
}

async function inflateAside(packed: Uint8Array, length: number): Promise<Uint8Array> {
	const inflater = createPlatformInflater();
	const parts: Uint8Array[] = [];
	let room = length;
	try {
		// The envelope ends with a check sum of four bytes.
		const data = (async function* () {
			yield packed.subarray(2, -4);
		})();
		for await (const part of inflater ? inflateByPlatform(data, inflater) : []) {
			parts.push(part);
			room -= part.length;
			if (room < 0) {
				break;
			}
		}
	} catch {
		// Platforms are stricter than what reads fonts.
	}
	return room === 0 ? joinBytes(parts) : inflate(packed, length);
}

function inflate(packed: Uint8Array, length: number): Uint8Array {
	const parts: Uint8Array[] = [];
	let room = length;
	const inflater = new Inflater(
		(bytes) => {
			room -= bytes.length;
			if (room < 0) {
				throw new Error("A table is longer than it says");
			}
			parts.push(bytes);
		},
		() => {},
	);
	// The data stands in an envelope of zlib's, which begins with two bytes.
	inflater.push(packed.subarray(2), true);
	return joinBytes(parts);
}
