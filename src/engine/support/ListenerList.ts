/**
 * Listeners that receive one kind of value. A replaying list gives a late listener the last value at once.
 */
export class ListenerList<Value = void> {
	readonly #replay: boolean;
	// Replaced on every change, so that firing walks a list that stands still.
	#listeners: readonly ((value: Value) => void)[] = [];
	#last: { readonly value: Value } | null = null;

	constructor(replay = false) {
		this.#replay = replay;
	}

	add(listener: (value: Value) => void): void {
		if (this.#listeners.includes(listener)) {
			return;
		}
		this.#listeners = [...this.#listeners, listener];
		if (this.#last) {
			listener(this.#last.value);
		}
	}

	remove(listener: (value: Value) => void): void {
		this.#listeners = this.#listeners.filter((other) => other !== listener);
	}

	/** For embedders. */
	size(): number {
		return this.#listeners.length;
	}

	/** Leaves out listeners that were removed before their turn. A listener that throws does not stop the others. */
	fire(value: Value, onError: (error: unknown) => void): void {
		if (this.#replay) {
			this.#last = { value };
		}
		const listeners = this.#listeners;
		for (const listener of listeners) {
			if (listeners !== this.#listeners && !this.#listeners.includes(listener)) {
				continue;
			}
			try {
				listener(value);
			} catch (error) {
				onError(error);
			}
		}
	}

	/** Also forgets the last value. */
	clear(): void {
		this.#listeners = [];
		this.#last = null;
	}
}
