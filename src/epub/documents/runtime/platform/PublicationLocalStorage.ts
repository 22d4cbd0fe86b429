import { Logger } from "../../../../core/logging/Logger.ts";
import { exceedsStorage } from "../../exceedsStorage.ts";

type ReportChange = (key: string | null, value: string | null) => void;

/** What the scripts of one publication keep, in the place of a storage of the document's own, which it can't have. */
export class PublicationLocalStorage {
	// A map, since a script may call an item "__proto__".
	readonly #items: Map<string, string>;
	readonly #sizeLimit: number;
	/** Null for items that no other document shares. */
	readonly #reportChange: ReportChange | null;
	/** In characters of keys and values. */
	#size = 0;
	/** The object that the book's scripts use. */
	readonly area: Storage;

	constructor(itemsText: string, sizeLimit: number, reportChange: ReportChange | null) {
		this.#items = readItems(itemsText);
		this.#sizeLimit = sizeLimit;
		this.#reportChange = reportChange;
		for (const [key, value] of this.#items) {
			this.#size += key.length + value.length;
		}
		this.area = this.#createArea();
	}

	/** In place of the platform's storage, whose mere mention fails here. */
	install(): void {
		const descriptor = { value: this.area };
		if (!Reflect.defineProperty(window, "localStorage", descriptor)) {
			Logger.logWarning("window.localStorage is not configurable");
		}
		Reflect.defineProperty(window, "lumestraLocalStorage", descriptor);
	}

	/** A change made in another document. Without a key all items go, without a value that item goes. */
	applyChange(key: string | null, value: string | null): void {
		if (key === null) {
			if (this.#items.size > 0) {
				this.#clear();
			}
		} else if (value !== (this.#items.get(key) ?? null)) {
			this.#change(key, value);
		}
	}

	#setItem(key: string, value: string): void {
		if (exceedsStorage(key, value, this.#size, this.#sizeLimit)) {
			throw new Error(`Quota exceeded. LocalStorage size limit is ${this.#sizeLimit}`);
		}
		this.#reportChange?.(key, value);
		this.#change(key, value);
	}

	#removeItem(key: string): void {
		if (this.#items.has(key)) {
			this.#reportChange?.(key, null);
			this.#change(key, null);
		}
	}

	#change(key: string, value: string | null): void {
		const oldValue = this.#items.get(key) ?? null;
		this.#size -= oldValue === null ? 0 : key.length + oldValue.length;
		if (value === null) {
			this.#items.delete(key);
		} else {
			this.#items.set(key, value);
			this.#size += key.length + value.length;
		}
		this.#dispatchEvent(key, oldValue, value);
	}

	#clear(): void {
		this.#items.clear();
		this.#size = 0;
		this.#dispatchEvent(null, null, null);
	}

	#dispatchEvent(key: string | null, oldValue: string | null, newValue: string | null): void {
		if (!this.#reportChange) {
			return;
		}
		try {
			const event = new StorageEvent("storage", { key, oldValue, newValue, url: location.href });
			// The constructor takes only a storage of the platform's own.
			Object.defineProperty(event, "storageArea", { value: this.area });
			window.dispatchEvent(event);
		} catch (error) {
			Logger.logWarning(error);
		}
	}

	/** Items are properties, too, except those named like a member. */
	#createArea(): Storage {
		const items = this.#items;
		const members = Object.freeze(
			Object.assign(Object.create(null), {
				key: (index: number) => [...items.keys()][index] ?? null,
				clear: () => {
					this.#reportChange?.(null, null);
					this.#clear();
				},
				getItem: (key: unknown) => items.get(String(key)) ?? null,
				setItem: (key: unknown, value: unknown) => this.#setItem(String(key), String(value)),
				removeItem: (key: unknown) => this.#removeItem(String(key)),
				// Many scripts ask for an item like this.
				hasOwnProperty: (key: unknown) => items.has(String(key)),
			}),
		);
		return new Proxy(Object.create(null), {
			get: (_target, key) => {
				if (key === "length") {
					return items.size;
				}
				return key in members || typeof key === "symbol" ? members[key] : (items.get(key) ?? null);
			},
			set: (_target, key, value) => {
				this.#setItem(String(key), String(value));
				return true;
			},
			deleteProperty: (_target, key) => {
				this.#removeItem(String(key));
				return true;
			},
			has: (_target, key) => key === "length" || key in members || items.has(String(key)),
			ownKeys: () => [...items.keys()],
			getOwnPropertyDescriptor: (_target, key) => {
				const value = items.get(String(key));
				return value === undefined
					? undefined
					: { value, configurable: true, enumerable: true, writable: true };
			},
		});
	}
}

function readItems(text: string): Map<string, string> {
	try {
		return new Map(Object.entries(JSON.parse(text)).map(([key, value]) => [key, String(value)]));
	} catch (error) {
		Logger.logWarning(error);
		return new Map();
	}
}
