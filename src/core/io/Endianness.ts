/** For embedders of the engine: the reader page doesn't use it. */
export const Endianness = {
	BIG_ENDIAN: "BIG_ENDIAN",
	LITTLE_ENDIAN: "LITTLE_ENDIAN",
} as const;
export type Endianness = (typeof Endianness)[keyof typeof Endianness];
