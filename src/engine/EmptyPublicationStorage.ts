/*
 * Keeps nothing of the state it is given: reads answer a new empty object, and only the size limit
 * is remembered, starting at 0.
 */
import type { IPublicationStorage, IPublicationStorageState } from "./contracts/publication.ts";

/** For publications without scripts. */
export class EmptyPublicationStorage implements IPublicationStorage {
	#storageSizeLimit = 0;

	getStorageSizeLimit(): number {
		return this.#storageSizeLimit;
	}

	getStorageState(): IPublicationStorageState {
		return {};
	}

	setStorageSizeLimit(limit: number): void {
		this.#storageSizeLimit = limit;
	}

	setStorageState(): void {}
}
