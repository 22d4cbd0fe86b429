import { logFailure } from "../../core/logging/logFailure.ts";
import type { IPublicationStorage, IPublicationStorageState } from "../../engine/contracts/publication.ts";
import { ListenerList } from "../../engine/support/ListenerList.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "./EpubFormatAdapterError.ts";

/** An item that was set, or removed when it has no value. Without a key all of them were. */
export interface StorageChange {
	readonly key: string | null;
	readonly value: string | null;
}

export type StorageChangeListener = (change: StorageChange) => void;

const defaultSizeLimit = 5_000_000;

/** What the scripts of one publication keep while it is open. */
export class EpubPublicationStorage implements IPublicationStorage {
	// A map, since a script may call an item "__proto__".
	#items = new Map<string, string>();
	#size = 0;
	#sizeLimit = defaultSizeLimit;
	readonly #listeners = new ListenerList<StorageChange>();

	/** For embedders. */
	getItems(): ReadonlyMap<string, string> {
		return this.#items;
	}

	setItem(key: string, value: string): void {
		this.#size += sizeOf(key, value) - sizeOf(key, this.#items.get(key));
		this.#items.set(key, value);
		this.#listeners.fire({ key, value }, logFailure);
	}

	removeItem(key: string): void {
		const size = sizeOf(key, this.#items.get(key));
		if (this.#items.delete(key)) {
			this.#size -= size;
			this.#listeners.fire({ key, value: null }, logFailure);
		}
	}

	clear(): void {
		this.#items.clear();
		this.#size = 0;
		this.#listeners.fire({ key: null, value: null }, logFailure);
	}

	addChangeListener(listener: StorageChangeListener): void {
		this.#listeners.add(listener);
	}

	removeChangeListener(listener: StorageChangeListener): void {
		this.#listeners.remove(listener);
	}

	/** In characters of keys and values together. */
	getStorageSize(): number {
		return this.#size;
	}

	/** Of what scripts store. A state may be larger. */
	getStorageSizeLimit(): number {
		return this.#sizeLimit;
	}

	setStorageSizeLimit(limit: number): void {
		this.#sizeLimit = limit;
	}

	getStorageState(): IPublicationStorageState {
		return { localStorage: JSON.stringify(Object.fromEntries(this.#items)) };
	}

	/** Replaces all items; without a text there are none. */
	setStorageState({ localStorage }: IPublicationStorageState): void {
		this.#items = new Map(localStorage === undefined ? [] : readItems(localStorage));
		this.#size = 0;
		for (const [key, value] of this.#items) {
			this.#size += sizeOf(key, value);
		}
	}
}

/** An item that isn't there takes no room. */
function sizeOf(key: string, value: string | undefined): number {
	return value === undefined ? 0 : key.length + value.length;
}

function readItems(text: string): [string, string][] {
	let value: unknown;
	try {
		value = JSON.parse(text);
	} catch {
		// Reported below, like any other text that holds no items.
	}
	if (typeof value !== "object" || value === null || Array.isArray(value)) {
		throw new EpubFormatAdapterError(
			EpubFormatAdapterErrorType.UNSUPPORTED_RESOURCE_DATA_FORMAT,
			"Invalid IPublicationStorageState",
		);
	}
	return Object.entries(value).map(([key, item]) => [key, String(item)]);
}
