/*
 * The library reads a page's text with `for await` over a stream, which WebKit's streams don't offer. Imported
 * before the library, in the page and in its worker.
 */
if (typeof ReadableStream === "function" && !(Symbol.asyncIterator in ReadableStream.prototype)) {
	Object.defineProperty(ReadableStream.prototype, Symbol.asyncIterator, {
		configurable: true,
		value: iterate,
		writable: true,
	});
}

async function* iterate<Chunk>(this: ReadableStream<Chunk>): AsyncGenerator<Chunk, void> {
	const reader = this.getReader();
	let isDone = false;
	try {
		for (;;) {
			const { done, value } = await reader.read();
			if (done) {
				isDone = true;
				return;
			}
			yield value;
		}
	} finally {
		// Whoever leaves the loop early wants no more.
		if (!isDone) {
			reader.cancel().catch(() => {});
		}
		reader.releaseLock();
	}
}
