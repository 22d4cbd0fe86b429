/** After so much work at a stretch the page gets to do something else. */
const sliceMs = 10;
/** More than so many aren't kept. A peer in the same process gets slower when they are handled at once. */
const maxWaiting = 100;

/**
 * Hands messages on in their order. Browsers unpack a message when it is read, so what a peer sends too fast waits unread
 * while the page does its other work.
 */
export class PacedMessages {
	readonly #handle: (event: MessageEvent) => void;
	readonly #waiting: MessageEvent[] = [];
	#isResting = false;

	/** `handle` must not throw. */
	constructor(handle: (event: MessageEvent) => void) {
		this.#handle = handle;
	}

	add(event: MessageEvent): void {
		this.#waiting.push(event);
		if (!this.#isResting) {
			this.#work();
		} else if (this.#waiting.length > maxWaiting) {
			this.#handleNext();
		}
	}

	#work(): void {
		const start = performance.now();
		while (this.#waiting.length > 0) {
			this.#handleNext();
			if (performance.now() - start > sliceMs) {
				this.#isResting = true;
				setTimeout(() => {
					this.#isResting = false;
					this.#work();
				});
				return;
			}
		}
	}

	#handleNext(): void {
		const event = this.#waiting.shift();
		if (event) {
			this.#handle(event);
		}
	}
}
