import { inflateRawSync } from "node:zlib";

/** The entries of a ZIP archive by name, each as a function that unpacks it. */
export function readZipEntries(bytes) {
	const entries = new Map();
	const end = bytes.lastIndexOf("PK\u0005\u0006", undefined, "latin1");
	let at = bytes.readUInt32LE(end + 16);
	for (let left = bytes.readUInt16LE(end + 10); left > 0; left--) {
		const nameLength = bytes.readUInt16LE(at + 28);
		const local = bytes.readUInt32LE(at + 42);
		const size = bytes.readUInt32LE(at + 20);
		const isStored = bytes.readUInt16LE(at + 10) === 0;
		entries.set(bytes.toString("utf8", at + 46, at + 46 + nameLength), () => {
			const start = local + 30 + bytes.readUInt16LE(local + 26) + bytes.readUInt16LE(local + 28);
			const packed = bytes.subarray(start, start + size);
			return isStored ? packed : inflateRawSync(packed);
		});
		at += 46 + nameLength + bytes.readUInt16LE(at + 30) + bytes.readUInt16LE(at + 32);
	}
	return entries;
}
