/** In bytes, by the first one; 0 for what is no number in code and dictionaries alike. */
export const numberLengths = Uint8Array.from({ length: 256 }, (_, byte) => {
	if (byte === 255) {
		return 5;
	}
	return byte === 28 ? 3 : byte > 246 ? 2 : byte > 31 ? 1 : 0;
});

/** Without its fraction, which only the longest ones have. */
export function readNumber(bytes: Uint8Array, position: number): number {
	const byte = bytes[position] ?? 0;
	const next = bytes[position + 1] ?? 0;
	if (byte === 28 || byte === 255) {
		return (((next << 8) | (bytes[position + 2] ?? 0)) << 16) >> 16;
	}
	if (byte > 246) {
		return byte > 250 ? -(byte - 251) * 256 - next - 108 : (byte - 247) * 256 + next + 108;
	}
	return byte - 139;
}
