import { joinBytes } from "../../../core/util/bytes.ts";

export interface PlatformInflater {
	readonly readable: ReadableStream<Uint8Array>;
	readonly writable: WritableStream<Uint8Array>;
}

/** Data can grow a thousandfold, and what one write gives is all in memory at once. */
const maxInputLength = 16_384;
const maxPieceLength = 1_000_000;

/** Null where the browser has none, or only one for other formats, as before Chrome 103 and Safari 16.4. */
export function createPlatformInflater(): PlatformInflater | null {
	const { DecompressionStream } = globalThis as {
		DecompressionStream?: new (format: string) => PlatformInflater;
	};
	try {
		return DecompressionStream ? new DecompressionStream("deflate-raw") : null;
	} catch {
		return null;
	}
}

/** The content in few large pieces, each with a buffer of its own: handing one to the page costs more than to inflate it. */
export async function* inflateByPlatform(
	data: AsyncIterable<Uint8Array>,
	{ readable, writable }: PlatformInflater,
): AsyncGenerator<Uint8Array, void> {
	const reader = readable.getReader();
	feed(data, writable.getWriter());
	try {
		let parts: Uint8Array[] = [];
		let length = 0;
		for (let result = await reader.read(); !result.done; result = await reader.read()) {
			parts.push(result.value);
			length += result.value.length;
			if (length >= maxPieceLength) {
				yield joinParts(parts);
				parts = [];
				length = 0;
			}
		}
		if (length > 0) {
			yield joinParts(parts);
		}
	} finally {
		reader.cancel().catch(() => {}); // Whoever reads the pieces was told of the failure already.
	}
}

/** A failure reaches the one who reads the other end. */
async function feed(
	data: AsyncIterable<Uint8Array>,
	writer: WritableStreamDefaultWriter<Uint8Array>,
): Promise<void> {
	try {
		for await (const piece of data) {
			for (let start = 0; start < piece.length; start += maxInputLength) {
				await writer.write(piece.subarray(start, start + maxInputLength));
			}
		}
		await writer.close();
	} catch (error) {
		writer.abort(error).catch(() => {});
	}
}

/** In a buffer of its own. A part may view one that belongs to the platform. */
export function joinParts(parts: readonly Uint8Array[]): Uint8Array {
	const joined = joinBytes(parts);
	return joined.length === joined.buffer.byteLength ? joined : joined.slice();
}
