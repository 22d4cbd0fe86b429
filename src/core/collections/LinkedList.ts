export interface LinkedListEntry<Value> {
	readonly value: Value;
}

interface Entry<Value> extends LinkedListEntry<Value> {
	previous: Entry<Value> | null;
	next: Entry<Value> | null;
	list: LinkedList<Value> | null;
}

/** A doubly linked list. Whoever keeps the entry that `append` gave can unlink it in constant time. */
export class LinkedList<Value> {
	#first: Entry<Value> | null = null;
	#last: Entry<Value> | null = null;
	#size = 0;

	append(value: Value): LinkedListEntry<Value> {
		const entry: Entry<Value> = { value, previous: this.#last, next: null, list: this };
		if (this.#last) {
			this.#last.next = entry;
		} else {
			this.#first = entry;
		}
		this.#last = entry;
		this.#size++;
		return entry;
	}

	/** An entry that is no longer in the list is left alone. */
	unlink(linked: LinkedListEntry<Value>): void {
		const entry = linked as Entry<Value>;
		if (entry.list !== this) {
			return;
		}
		if (entry.previous) {
			entry.previous.next = entry.next;
		} else {
			this.#first = entry.next;
		}
		if (entry.next) {
			entry.next.previous = entry.previous;
		} else {
			this.#last = entry.previous;
		}
		entry.previous = null;
		entry.next = null;
		entry.list = null;
		this.#size--;
	}

	/** Unlinks the first entry that holds the value. For embedders. */
	remove(value: Value): void {
		const entry = this.find((other) => other.value === value);
		if (entry) {
			this.unlink(entry);
		}
	}

	/** Null when the list is empty. For embedders. */
	shift(): Value | null {
		const first = this.#first;
		if (!first) {
			return null;
		}
		this.unlink(first);
		return first.value;
	}

	/** For embedders. */
	size(): number {
		return this.#size;
	}

	// The visits go from first to last, save for `findLast`. Their function may unlink the entry it is given.

	every(predicate: (entry: LinkedListEntry<Value>) => boolean): boolean {
		return this.find((entry) => !predicate(entry)) === null;
	}

	find(predicate: (entry: LinkedListEntry<Value>) => boolean): LinkedListEntry<Value> | null {
		let entry = this.#first;
		while (entry) {
			const { next } = entry;
			if (predicate(entry)) {
				return entry;
			}
			entry = next;
		}
		return null;
	}

	findLast(predicate: (entry: LinkedListEntry<Value>) => boolean): LinkedListEntry<Value> | null {
		let entry = this.#last;
		while (entry) {
			const { previous } = entry;
			if (predicate(entry)) {
				return entry;
			}
			entry = previous;
		}
		return null;
	}

	/** For embedders. */
	forEach(visit: (entry: LinkedListEntry<Value>) => void): void {
		this.find((entry) => {
			visit(entry);
			return false;
		});
	}
}
