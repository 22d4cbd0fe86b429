import type { BigEndingArrayByteReader } from "../../support/BigEndingArrayByteReader.ts";

/** Whether the reader has received its last bytes, read or not. */
export function isFinalReader(reader: BigEndingArrayByteReader): boolean {
	const position = reader.numBytesRead;
	reader.skip(reader.getBytesAvailable());
	const isFinal = reader.isAtEnd();
	reader.setPosition(position);
	return isFinal;
}
