export const Endianness = {
	BIG_ENDIAN: "BIG_ENDIAN",
	LITTLE_ENDIAN: "LITTLE_ENDIAN",
} as const;
export type Endianness = (typeof Endianness)[keyof typeof Endianness];
