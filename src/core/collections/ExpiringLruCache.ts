import { LinkedList, type LinkedListEntry } from "./LinkedList.ts";

export interface ExpiringLruCacheOptions {
	/** 0 for entries that never expire; else only entries unused for this long may be evicted. */
	readonly entryLifetimeMs: number;
	/** Larger entries are not stored. */
	readonly maximumEntrySize: number;
	/** Eviction runs while the entries together are larger. */
	readonly maximumTotalSize: number;
	/** Eviction never goes below this many entries. */
	readonly minimumEntries: number;
}

interface Entry<Key, Value> {
	readonly key: Key;
	readonly value: Value;
	readonly size: number;
	holds: number;
	expiryTime: number;
}

/** Drops the values that were not used for longest once they take too much room. Held values stay. */
export class ExpiringLruCache<Key, Value> {
	readonly #options: ExpiringLruCacheOptions;
	readonly #entries = new Map<Key, LinkedListEntry<Entry<Key, Value>>>();
	/** The entry used last stands at the end. */
	#usage = new LinkedList<Entry<Key, Value>>();
	#totalSize = 0;

	constructor(options: ExpiringLruCacheOptions) {
		this.#options = options;
	}

	get(key: Key): Value | null {
		const linked = this.#entries.get(key);
		return linked ? this.#markUsed(linked) : null;
	}

	/** Does not count as a use. For embedders. */
	has(key: Key): boolean {
		return this.#entries.has(key);
	}

	/** Asks from the value used last to the one used first. For embedders. */
	find(predicate: (value: Value, key: Key) => boolean): Value | null {
		const linked = this.#usage.findLast(({ value: entry }) => predicate(entry.value, entry.key));
		return linked ? this.#markUsed(linked) : null;
	}

	/** Replaces an entry of the same key, but keeps its holds. */
	set(key: Key, value: Value, size: number): void {
		const { maximumEntrySize, maximumTotalSize, minimumEntries } = this.#options;
		if (size > maximumEntrySize || (minimumEntries === 0 && size > maximumTotalSize)) {
			return;
		}
		this.#store(key, value, size, 0);
	}

	/** Keeps the value from being evicted until `release`. */
	hold(key: Key): Value | null {
		const linked = this.#entries.get(key);
		if (!linked) {
			return null;
		}
		linked.value.holds++;
		return this.#markUsed(linked);
	}

	holdAndSet(key: Key, value: Value, size: number): void {
		this.#store(key, value, size, 1);
	}

	isHeld(key: Key): boolean {
		return (this.#entries.get(key)?.value.holds ?? 0) > 0;
	}

	/** Answers how many holds remain. */
	release(key: Key): number {
		const entry = this.#entries.get(key)?.value;
		if (!entry) {
			return 0;
		}
		entry.holds = Math.max(entry.holds - 1, 0);
		if (entry.holds === 0) {
			this.#evict();
		}
		return entry.holds;
	}

	remove(key: Key): void {
		const linked = this.#entries.get(key);
		if (linked) {
			this.#entries.delete(key);
			this.#usage.unlink(linked);
			this.#totalSize -= linked.value.size;
		}
	}

	clear(): void {
		this.#entries.clear();
		this.#usage = new LinkedList();
		this.#totalSize = 0;
	}

	#store(key: Key, value: Value, size: number, newHolds: number): void {
		const holds = (this.#entries.get(key)?.value.holds ?? 0) + newHolds;
		this.remove(key);
		const entry = { key, value, size, holds, expiryTime: this.#getExpiryTime() };
		this.#entries.set(key, this.#usage.append(entry));
		this.#totalSize += size;
		this.#evict();
	}

	#markUsed(linked: LinkedListEntry<Entry<Key, Value>>): Value {
		const entry = linked.value;
		this.#usage.unlink(linked);
		this.#entries.set(entry.key, this.#usage.append(entry));
		if (this.#options.entryLifetimeMs > 0) {
			entry.expiryTime = this.#getExpiryTime();
			this.#evict();
		}
		return entry.value;
	}

	/** On the clock that never jumps: a phone that sets its time back must not keep everything for hours. */
	#getExpiryTime(): number {
		const { entryLifetimeMs } = this.#options;
		return entryLifetimeMs > 0 ? performance.now() + entryLifetimeMs : 0;
	}

	#evict(): void {
		const { maximumTotalSize, minimumEntries } = this.#options;
		const now = performance.now();
		this.#usage.every(({ value: entry }) => {
			if (
				this.#totalSize <= maximumTotalSize ||
				this.#entries.size <= minimumEntries ||
				entry.expiryTime > now
			) {
				return false;
			}
			if (entry.holds === 0) {
				this.remove(entry.key);
			}
			return true;
		});
	}
}
