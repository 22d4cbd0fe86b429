/*
 * Ties places in the content to navigation entries. One class joins an entry with its collection
 * and document; the other groups such references by where they lie around a location. Both hold
 * what their constructor gets, without checking it. Conversion to JSON runs from the group into
 * each reference, where live objects give way to indexes, ids and a URL.
 */
import type { NavigationCollectionType } from "../core/readingsystem/viewEnumerations.ts";
import type { IReaderDocument } from "./contracts/publication.ts";

/**
 * Asks only for what the JSON form needs; through the type parameters, callers get their own
 * fuller types back from the getters.
 */
interface INavigationCollection {
	getIndex(): number;
	getType(): NavigationCollectionType;
}

interface INavigationItem {
	getId(): number;
}

/** Points from a content location to an entry of the publication's navigation. Its getters are for embedders. */
export class NavigationItemReference<
	Collection extends INavigationCollection = INavigationCollection,
	Item extends INavigationItem = INavigationItem,
> {
	readonly #collection: Collection;
	readonly #item: Item;
	readonly #readerDocument: IReaderDocument;

	constructor(collection: Collection, item: Item, readerDocument: IReaderDocument) {
		this.#collection = collection;
		this.#item = item;
		this.#readerDocument = readerDocument;
	}

	getNavigationCollection(): Collection {
		return this.#collection;
	}

	getNavigationItem(): Item {
		return this.#item;
	}

	getReaderDocument(): IReaderDocument {
		return this.#readerDocument;
	}

	/**
	 * JSON.stringify calls this by itself. Values are read from the live objects at each call, not
	 * kept from construction.
	 */
	toJSON(): Record<string, unknown> {
		return {
			collectionIndex: this.#collection.getIndex(),
			collectionType: this.#collection.getType(),
			navigationItemId: this.#item.getId(),
			readerDocumentIndexInSpine: this.#readerDocument.getIndexInSpine(),
			readerPublicationDefaultLocatorUrl: this.#readerDocument.getReaderPublication().getDefaultLocatorUrl(),
		};
	}
}

/** The navigation entries before, inside and after a content location. Its getters are for embedders. */
export class NavigationItemReferences<Reference extends NavigationItemReference = NavigationItemReference> {
	/**
	 * The lists are held as passed in, not copied: a caller that changes its array later changes
	 * this too.
	 */
	readonly #itemsBefore: readonly Reference[];
	readonly #itemsInRange: readonly Reference[];
	readonly #itemsAfter: readonly Reference[];

	constructor(
		itemsBefore: readonly Reference[],
		itemsInRange: readonly Reference[],
		itemsAfter: readonly Reference[],
	) {
		this.#itemsBefore = itemsBefore;
		this.#itemsInRange = itemsInRange;
		this.#itemsAfter = itemsAfter;
	}

	getItemsAfter(): readonly Reference[] {
		return this.#itemsAfter;
	}

	getItemsBefore(): readonly Reference[] {
		return this.#itemsBefore;
	}

	getItemsInRange(): readonly Reference[] {
		return this.#itemsInRange;
	}

	/**
	 * The order within each list is kept, and an empty list gives an empty array.
	 */
	toJSON(): Record<string, unknown> {
		return {
			itemsAfter: this.#itemsAfter.map((item) => item.toJSON()),
			itemsBefore: this.#itemsBefore.map((item) => item.toJSON()),
			itemsInRange: this.#itemsInRange.map((item) => item.toJSON()),
		};
	}
}
