/**
 * Builds small ZIP archives in memory, with room for wrong values and odd layouts. Each entry
 * turns into a local header with its data, and into a directory record that is held back until all
 * entries are written. A running position supplies the offsets, so parts have to be added in
 * archive order. The pieces are joined into one array at the end.
 */
export interface ZipFixtureEntry {
	path: string | Uint8Array;
	/** As stored in the archive. */
	data?: Uint8Array | string;
	/** 8 with deflated data, whose real size then has to be given. */
	method?: number;
	size?: number;
	flags?: number;
	extra?: number[];
	/** Puts other values into the directory than the true ones. */
	directory?: { compressedSize?: number; size?: number; offset?: number };
}

const encoder = new TextEncoder();
const toBytes = (value: string | Uint8Array) => (typeof value === "string" ? encoder.encode(value) : value);

/**
 * Divides instead of shifting, so values above 32 bits work too. Bytes beyond the length are
 * dropped: 2048 in two bytes gives [0, 8].
 */
export function littleEndian(value: number, length: number): number[] {
	return Array.from({ length }, (_, index) => Math.floor(value / 256 ** index) % 256);
}

/** Writes an archive record by record. Names are marked as UTF-8 unless flags are given. */
export function buildZip(
	entries: ZipFixtureEntry[],
	options: { comment?: string | Uint8Array; beforeEnd?: (start: number) => number[]; gap?: number } = {},
): Uint8Array<ArrayBuffer> {
	const parts: Uint8Array[] = [];
	const central: Uint8Array[] = [];
	let position = 0;
	const add = (bytes: Uint8Array | number[]) => {
		parts.push(Uint8Array.from(bytes));
		position += bytes.length;
	};
	for (const { path, data = "", method = 0, size, flags = 2048, extra = [], directory = {} } of entries) {
		const name = toBytes(path);
		const content = toBytes(data);
		// The eight zeros stand where time, date and CRC-32 belong, so no entry has a real
		// checksum.
		const fields = [...littleEndian(flags, 2), ...littleEndian(method, 2), ...littleEndian(0, 8)];
		const offset = directory.offset ?? position;
		// Both records share these sizes, so an override of a size shows in the local header too,
		// while an override of the offset shows in the directory alone.
		const sizes = [
			...littleEndian(directory.compressedSize ?? content.length, 4),
			...littleEndian(directory.size ?? size ?? content.length, 4),
			...littleEndian(name.length, 2),
		];
		add([0x50, 0x4b, 3, 4, 20, 0, ...fields, ...sizes, 0, 0, ...name]);
		add(content);
		central.push(
			Uint8Array.from([
				...[0x50, 0x4b, 1, 2, 20, 0, 20, 0, ...fields, ...sizes, ...littleEndian(extra.length, 2)],
				...littleEndian(0, 10),
				...littleEndian(offset, 4),
				...name,
				...extra,
			]),
		);
	}
	const start = position;
	central.forEach(add);
	// Taken before the gap and the extra records, which therefore don't count as part of the
	// directory.
	const length = position - start;
	add(new Uint8Array(options.gap ?? 0));
	add(options.beforeEnd?.(start) ?? []);
	const comment = toBytes(options.comment ?? "");
	const count = littleEndian(entries.length, 2);
	add([0x50, 0x4b, 5, 6, 0, 0, 0, 0, ...count, ...count, ...littleEndian(length, 4)]);
	add([...littleEndian(start, 4), ...littleEndian(comment.length, 2)]);
	add(comment);

	const archive = new Uint8Array(position);
	let offset = 0;
	for (const part of parts) {
		archive.set(part, offset);
		offset += part.length;
	}
	return archive;
}
