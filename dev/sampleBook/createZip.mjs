import { crc32, deflateRawSync } from "node:zlib";

/** A ZIP archive of files {name, bytes, stored}; dates are fixed, so equal files give equal archives. */
export function createZip(files) {
	const parts = [];
	const directory = [];
	let offset = 0;
	for (const { name, bytes, stored } of files) {
		const body = stored ? bytes : deflateRawSync(bytes);
		const encodedName = Buffer.from(name);
		const fields = Buffer.alloc(26);
		fields.writeUInt16LE(20, 0);
		fields.writeUInt16LE(0x800, 2);
		fields.writeUInt16LE(stored ? 0 : 8, 4);
		fields.writeUInt16LE(0x21, 8);
		fields.writeUInt32LE(crc32(bytes), 10);
		fields.writeUInt32LE(body.length, 14);
		fields.writeUInt32LE(bytes.length, 18);
		fields.writeUInt16LE(encodedName.length, 22);
		parts.push(Buffer.from("PK\u0003\u0004", "latin1"), fields, encodedName, body);

		const rest = Buffer.alloc(14);
		rest.writeUInt32LE(offset, 10);
		directory.push(Buffer.from("PK\u0001\u0002\u0014\u0000", "latin1"), fields, rest, encodedName);
		offset += 30 + encodedName.length + body.length;
	}
	const packedDirectory = Buffer.concat(directory);
	const end = Buffer.alloc(18);
	end.writeUInt16LE(files.length, 4);
	end.writeUInt16LE(files.length, 6);
	end.writeUInt32LE(packedDirectory.length, 8);
	end.writeUInt32LE(offset, 12);
	return Buffer.concat([...parts, packedDirectory, Buffer.from("PK\u0005\u0006", "latin1"), end]);
}
