const piecesInSlice = 200;

/**
 * Does small pieces of work at once, as long as there are few. Of thousands, each slice takes its share, so that the
 * reader can turn pages in between.
 */
export class WorkSlices {
	readonly #waiting: (() => void)[] = [];
	#begun = 0;

	run(work: () => void): void {
		if (this.#begun === piecesInSlice) {
			this.#waiting.push(work);
			return;
		}
		if (this.#begun === 0) {
			setTimeout(() => this.#beginSlice());
		}
		this.#begun++;
		work();
	}

	#beginSlice(): void {
		this.#begun = 0;
		for (const work of this.#waiting.splice(0, piecesInSlice)) {
			this.run(work);
		}
	}
}
