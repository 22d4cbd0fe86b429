interface WaitingPage {
	/** Whether it has to wait may have changed. */
	onOrderChanged(): void;
}

/**
 * Has the pages that the reader is waiting for drawn before all others: the library reads and decodes everything in
 * one worker.
 */
export class DrawingOrder {
	readonly #pages = new Set<WaitingPage>();
	readonly #awaited = new Set<WaitingPage>();

	add(page: WaitingPage): void {
		this.#pages.add(page);
	}

	remove(page: WaitingPage): void {
		this.setAwaited(page, false);
		this.#pages.delete(page);
	}

	/** Whether the reader looks at the place where the page will be. */
	setAwaited(page: WaitingPage, isAwaited: boolean): void {
		if (isAwaited === this.#awaited.has(page)) {
			return;
		}
		if (isAwaited) {
			this.#awaited.add(page);
		} else {
			this.#awaited.delete(page);
		}
		for (const other of this.#pages) {
			other.onOrderChanged();
		}
	}

	mustWait(page: WaitingPage): boolean {
		return this.#awaited.size > 0 && !this.#awaited.has(page);
	}
}
