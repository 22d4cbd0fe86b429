/** Where a stream gets its pieces from. */
export interface PieceSource {
	/** Null at the end. An empty piece is passed over. */
	read(): Promise<Uint8Array | null>;
	/** Tells the other side that nobody reads on. */
	cancel(): void;
}

/**
 * A stream whose bytes another script context hands over piece by piece. It can be ended from outside at any
 * moment, even while it waits for an answer that will never come.
 */
export class RemoteStream {
	readonly stream: ReadableStream<Uint8Array>;
	readonly #source: PieceSource;
	readonly #onEnd: () => void;
	#controller: ReadableStreamDefaultController<Uint8Array> | null = null;

	constructor(source: PieceSource, onEnd: () => void = () => {}) {
		this.#source = source;
		this.#onEnd = onEnd;
		this.stream = new ReadableStream<Uint8Array>({
			start: (controller) => {
				this.#controller = controller;
			},
			pull: () => this.#pull(),
			cancel: () => {
				if (this.#end()) {
					source.cancel();
				}
			},
		});
	}

	/** Fails the stream, pending reads included, unless it has ended. */
	abort(error: unknown): void {
		const controller = this.#end();
		if (controller) {
			controller.error(error);
			this.#source.cancel();
		}
	}

	async #pull(): Promise<void> {
		try {
			let piece = await this.#source.read();
			while (piece?.length === 0 && this.#controller) {
				piece = await this.#source.read();
			}
			if (piece) {
				this.#controller?.enqueue(piece);
			} else {
				this.#end()?.close();
			}
		} catch (error) {
			// The other side keeps its stream when an answer comes too late.
			this.abort(error);
		}
	}

	/** Gives the controller to the one who ends the stream. */
	#end(): ReadableStreamDefaultController<Uint8Array> | null {
		const controller = this.#controller;
		if (controller) {
			this.#controller = null;
			this.#onEnd();
		}
		return controller;
	}
}
