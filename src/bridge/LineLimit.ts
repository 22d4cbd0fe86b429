const windowMs = 1000;
const linesInWindow = 50;

/** Beyond these nothing is new any more: texts can be made up. */
const maxKinds = 500;
const kindLength = 100;

/** Keeps a flood of log lines from the host and the console, where each costs about a millisecond. */
export class LineLimit {
	readonly #tellSkipped: (count: number) => void;
	readonly #kinds = new Set<string>();
	#windowEnd = 0;
	#lines = 0;
	#skipped = 0;

	/** The number of skipped lines is told once they stop, or a second later. */
	constructor(tellSkipped: (count: number) => void) {
		this.#tellSkipped = tellSkipped;
	}

	/** The first line of each kind always is: it may tell what began the flood. Kinds differ in more than numbers. */
	isAdmitted(text: string): boolean {
		const now = performance.now();
		if (now >= this.#windowEnd) {
			this.#windowEnd = now + windowMs;
			this.#lines = 0;
		}
		this.#lines++;
		const kind = text.slice(0, kindLength).replace(/\d+/g, "");
		const isNew = !this.#kinds.has(kind) && this.#kinds.size < maxKinds;
		if (isNew) {
			this.#kinds.add(kind);
		}
		if (isNew || this.#lines <= linesInWindow) {
			return true;
		}
		if (this.#skipped === 0) {
			setTimeout(() => this.#endFlood(), this.#windowEnd - now);
		}
		this.#skipped++;
		return false;
	}

	#endFlood(): void {
		const skipped = this.#skipped;
		this.#skipped = 0;
		this.#tellSkipped(skipped);
	}
}
