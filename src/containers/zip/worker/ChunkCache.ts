interface CacheEntry<Value> {
	value: Value;
	weight: number;
}

/** Keeps the values used last, up to a total weight. */
export class ChunkCache<Value> {
	readonly #capacity: number;
	readonly #onRemoved: (value: Value) => void;
	/** The entry used last stands at the end. */
	readonly #entries = new Map<string, CacheEntry<Value>>();
	#totalWeight = 0;

	constructor(capacity: number, onRemoved: (value: Value) => void) {
		this.#capacity = capacity;
		this.#onRemoved = onRemoved;
	}

	get(key: string): Value | null {
		const entry = this.#entries.get(key);
		if (!entry) {
			return null;
		}
		this.#entries.delete(key);
		this.#entries.set(key, entry);
		return entry.value;
	}

	/** The value used last that fits. */
	find(fits: (value: Value) => boolean): Value | null {
		const found = [...this.#entries].reverse().find(([, { value }]) => fits(value));
		return found ? this.get(found[0]) : null;
	}

	/** A value that is heavier than the whole cache is not kept, and pushes nothing out. Tells if it is kept. */
	set(key: string, value: Value, weight: number): boolean {
		this.remove(key);
		if (weight > this.#capacity) {
			return false;
		}
		this.#entries.set(key, { value, weight });
		this.#totalWeight += weight;
		for (const oldest of this.#entries.keys()) {
			if (this.#totalWeight <= this.#capacity) {
				break;
			}
			this.remove(oldest);
		}
		return true;
	}

	remove(key: string): void {
		const entry = this.#entries.get(key);
		if (entry) {
			this.#entries.delete(key);
			this.#totalWeight -= entry.weight;
			this.#onRemoved(entry.value);
		}
	}
}
