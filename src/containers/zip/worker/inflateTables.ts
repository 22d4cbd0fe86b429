import { HuffmanTable } from "./HuffmanTable.ts";

/** The order in which a block lists the lengths of the codes that its code lengths are written in. */
export const codeLengthOrder = new Uint8Array([
	16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15,
]);

export const lengthExtraBits = new Uint8Array([
	0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5, 5, 0,
]);
export const lengthBases = new Uint16Array([
	3, 4, 5, 6, 7, 8, 9, 10, 11, 13, 15, 17, 19, 23, 27, 31, 35, 43, 51, 59, 67, 83, 99, 115, 131, 163, 195,
	227, 258,
]);

export const distanceExtraBits = new Uint8Array([
	0, 0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 7, 7, 8, 8, 9, 9, 10, 10, 11, 11, 12, 12, 13, 13,
]);
export const distanceBases = new Uint16Array([
	1, 2, 3, 4, 5, 7, 9, 13, 17, 25, 33, 49, 65, 97, 129, 193, 257, 385, 513, 769, 1025, 1537, 2049, 3073, 4097,
	6145, 8193, 12289, 16385, 24577,
]);

interface HuffmanTables {
	literals: HuffmanTable;
	distances: HuffmanTable;
}

let fixedTables: HuffmanTables | null = null;

/** The codes of blocks that don't bring their own. */
export function getFixedTables(): HuffmanTables {
	if (!fixedTables) {
		const lengths = new Uint8Array(288).fill(8);
		lengths.fill(9, 144, 256);
		lengths.fill(7, 256, 280);
		fixedTables = {
			literals: new HuffmanTable(lengths),
			distances: new HuffmanTable(new Uint8Array(30).fill(5)),
		};
	}
	return fixedTables;
}
