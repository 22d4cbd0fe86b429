const twoTo32 = 2 ** 32;

export function readUint16(bytes: Uint8Array, offset: number): number {
	return (bytes[offset] ?? 0) | ((bytes[offset + 1] ?? 0) << 8);
}

export function readUint32(bytes: Uint8Array, offset: number): number {
	return readUint16(bytes, offset) + readUint16(bytes, offset + 2) * 0x10000;
}

/** Null when the value is larger than a number can hold exactly. */
export function readUint64(bytes: Uint8Array, offset: number): number | null {
	const value = readUint32(bytes, offset + 4) * twoTo32 + readUint32(bytes, offset);
	return value <= Number.MAX_SAFE_INTEGER ? value : null;
}

/** Whether the four bytes at the offset are "PK" and these two. */
export function hasSignature(bytes: Uint8Array, offset: number, third: number, fourth: number): boolean {
	return (
		bytes[offset] === 0x50 &&
		bytes[offset + 1] === 0x4b &&
		bytes[offset + 2] === third &&
		bytes[offset + 3] === fourth
	);
}
