let encoder: TextEncoder | null = null;

/** The text as UTF-8, by the one encoder of the script. */
export function encodeUtf8(text: string): Uint8Array {
	encoder ??= new TextEncoder();
	return encoder.encode(text);
}

/** A text as UTF-8, or exactly the bytes that a buffer or view covers, without copying them. */
export function toBytes(value: string | ArrayBuffer | ArrayBufferView): Uint8Array {
	if (typeof value === "string") {
		return encodeUtf8(value);
	}
	if (value instanceof Uint8Array) {
		return value;
	}
	return ArrayBuffer.isView(value)
		? new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
		: new Uint8Array(value);
}

/** For reading numbers of several bytes, without copying. */
export function dataViewOf(bytes: Uint8Array): DataView {
	return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

/** The chunks as one array. A single chunk is returned itself, not copied. */
export function joinBytes(chunks: readonly Uint8Array[]): Uint8Array {
	const [first] = chunks;
	if (first && chunks.length === 1) {
		return first;
	}
	const joined = new Uint8Array(chunks.reduce((length, chunk) => length + chunk.length, 0));
	let position = 0;
	for (const chunk of chunks) {
		joined.set(chunk, position);
		position += chunk.length;
	}
	return joined;
}

/** Reads a stream to its end. Nobody else may be reading it. */
export async function readAllBytes(stream: ReadableStream<Uint8Array>): Promise<Uint8Array> {
	const reader = stream.getReader();
	const chunks: Uint8Array[] = [];
	for (let result = await reader.read(); !result.done; result = await reader.read()) {
		chunks.push(result.value);
	}
	return joinBytes(chunks);
}
