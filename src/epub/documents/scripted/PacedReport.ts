/** How many times as long as a report took the page gets for everything else. */
const restFactor = 4;

/**
 * Passes on what a document tells again and again. After each report the page rests, and then hears the latest of what
 * came meanwhile: a script can tell of thousands in a moment.
 */
export class PacedReport<Value> {
	readonly #report: (value: Value) => void;
	readonly #minRestMs: number;
	#next: { readonly value: Value } | null = null;
	#timer: ReturnType<typeof setTimeout> | null = null;

	constructor(report: (value: Value) => void, minRestMs = 0) {
		this.#report = report;
		this.#minRestMs = minRestMs;
	}

	tell(value: Value): void {
		if (this.#timer === null) {
			this.tellAtOnce(value);
		} else {
			this.#next = { value };
		}
	}

	/** In place of what still waits. */
	tellAtOnce(value: Value): void {
		this.destroy();
		const start = performance.now();
		try {
			this.#report(value);
		} finally {
			const restMs = Math.max((performance.now() - start) * restFactor, this.#minRestMs);
			this.#timer = setTimeout(() => this.#endRest(), restMs);
		}
	}

	/** What waits is never told. */
	destroy(): void {
		if (this.#timer !== null) {
			clearTimeout(this.#timer);
		}
		this.#timer = null;
		this.#next = null;
	}

	#endRest(): void {
		const next = this.#next;
		this.#timer = null;
		if (next) {
			this.tell(next.value);
		}
	}
}
