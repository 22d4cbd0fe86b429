/** Nothing waits longer: a hidden view paints nothing, and the pictures of a page may take long. */
const longestWaitMs = 300;

/** Holds back the work behind the reader's page until he has that page. It is open as long as there is none to wait for. */
export class PaintGate {
	/** Null while the gate is open. */
	#waiting: (() => void)[] | null = null;
	#timer: ReturnType<typeof setTimeout> | undefined;
	#frameRequest: number | null = null;

	close(): void {
		this.#forgetOpening();
		this.#waiting ??= [];
		this.#timer = setTimeout(() => this.open(), longestWaitMs);
	}

	/** For a page that is complete, but not on the screen yet. */
	openAfterPaint(): void {
		if (this.#waiting && this.#frameRequest === null) {
			this.#frameRequest = requestAnimationFrame(() => {
				// Frames are painted after these calls.
				clearTimeout(this.#timer);
				this.#timer = setTimeout(() => this.open(), 0);
			});
		}
	}

	open(): void {
		this.#forgetOpening();
		const waiting = this.#waiting ?? [];
		this.#waiting = null;
		for (const work of waiting) {
			work();
		}
	}

	isOpen(): boolean {
		return this.#waiting === null;
	}

	/** At once when the gate is open. */
	run(work: () => void): void {
		if (this.#waiting) {
			this.#waiting.push(work);
		} else {
			work();
		}
	}

	#forgetOpening(): void {
		clearTimeout(this.#timer);
		if (this.#frameRequest !== null) {
			cancelAnimationFrame(this.#frameRequest);
			this.#frameRequest = null;
		}
	}
}
