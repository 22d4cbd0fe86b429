/** Takes a few hundredths of a second where phones are slow. */
const maxBegun = 200;

/**
 * Begins work at once, up to a number of pieces; the rest waits for later slices. Thousands of highlights would
 * otherwise hold up the reader, who wants to turn a page.
 */
export class WorkSlices {
	readonly #waiting: (() => void)[] = [];
	#begun = 0;

	run(work: () => void): void {
		if (this.#begun === maxBegun) {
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
		for (const work of this.#waiting.splice(0, maxBegun)) {
			this.run(work);
		}
	}
}
