/*
 * Holds the parsed navigation as collections of item trees and answers which items lead into the
 * spine. Parsers create items from the leaves up, since each item makes itself the parent of the
 * children it is given. The navigation then flattens each tree once, in its constructor, and sorts
 * the result by a key taken from each item's CFI, so that later lookups by document can search a
 * sorted list. The toJSON methods call one another from the navigation down to the leaves.
 */
import { EpubCfiSelector } from "../../../containers/epubcfi/EpubCfiSelector.ts";
import type { Locator } from "../../../core/locators/Locator.ts";
import type { NavigationCollectionType } from "../../../core/readingsystem/viewEnumerations.ts";
import { TreeNodeWalker } from "../../../core/util/TreeNodeWalker.ts";
import type { IPublicationNavigation } from "../../../engine/contracts/publication.ts";
import type {
	NavigationItemReference,
	NavigationItemReferences,
} from "../../../engine/navigationReferences.ts";
import type { NavigationTarget } from "./NavigationTargetResolver.ts";

export type EpubNavigationItemReference = NavigationItemReference<
	EpubNavigationCollection,
	EpubNavigationItem
>;
export type EpubNavigationItemReferences = NavigationItemReferences<EpubNavigationItemReference>;

/** An entry of a table of contents or another list. */
export class EpubNavigationItem {
	readonly #id: number;
	readonly #textContent: string;
	readonly #target: NavigationTarget | null;
	readonly #children: readonly EpubNavigationItem[];
	/**
	 * Null for items at the top level, and until the parent is constructed. An item handed to two
	 * parents keeps the later one.
	 */
	#parent: EpubNavigationItem | null = null;

	/** Becomes the parent of the children. */
	constructor(
		id: number,
		textContent: string,
		target: NavigationTarget | null,
		children: readonly EpubNavigationItem[] = [],
	) {
		this.#id = id;
		this.#textContent = textContent;
		this.#target = target;
		this.#children = children;
		for (const child of children) {
			child.#parent = this;
		}
	}

	getChildren(): readonly EpubNavigationItem[] {
		return this.#children;
	}

	/** With its "#"; empty when the item leads to a whole document, null when it leads nowhere. */
	getFragment(): string | null {
		return this.#target?.fragment ?? null;
	}

	getId(): number {
		return this.#id;
	}

	getLocator(): Locator | null {
		return this.#target?.locator ?? null;
	}

	/** For embedders. */
	getParent(): EpubNavigationItem | null {
		return this.#parent;
	}

	/** For embedders. */
	getTextContent(): string {
		return this.#textContent;
	}

	/**
	 * False for an item without a target.
	 */
	isTargetingReaderDocumentInSpine(): boolean {
		return this.#target?.isInSpine ?? false;
	}

	/**
	 * Names the parent by its id, because the parent itself holds this item among its children and
	 * the output would go round in circles.
	 */
	toJSON(): Record<string, unknown> {
		return {
			children: this.#children.map((child) => child.toJSON()),
			id: this.#id,
			isTargetingReaderDocumentInSpine: this.isTargetingReaderDocumentInSpine(),
			locator: this.getLocator()?.toJSON() ?? null,
			parentId: this.#parent?.getId() ?? null,
			textContent: this.#textContent,
		};
	}
}

/**
 * A list with its kind and title. The index is given by the parser and is the list's place among
 * the collections.
 */
export class EpubNavigationCollection {
	readonly #index: number;
	readonly #type: NavigationCollectionType;
	readonly #title: string | null;
	readonly #children: readonly EpubNavigationItem[];

	constructor(
		index: number,
		type: NavigationCollectionType,
		title: string | null,
		children: readonly EpubNavigationItem[],
	) {
		this.#index = index;
		this.#type = type;
		this.#title = title;
		this.#children = children;
	}

	getChildren(): readonly EpubNavigationItem[] {
		return this.#children;
	}

	getIndex(): number {
		return this.#index;
	}

	/** For embedders. */
	getTitle(): string | null {
		return this.#title;
	}

	getType(): NavigationCollectionType {
		return this.#type;
	}

	toJSON() {
		return {
			children: this.#children.map((child) => child.toJSON()),
			index: this.#index,
			title: this.#title,
			type: this.#type,
		};
	}
}

export interface SpineItem {
	readonly item: EpubNavigationItem;
	/** Position of the document's itemref among its siblings. */
	readonly documentKey: number;
}

/** The table of contents of an EPUB, with its other lists. */
export class EpubPublicationNavigation implements IPublicationNavigation {
	readonly #collections: readonly EpubNavigationCollection[];
	/**
	 * Keyed by the collection object itself, so an equal copy of a collection finds nothing.
	 */
	readonly #spineItems: ReadonlyMap<EpubNavigationCollection, readonly SpineItem[]>;

	/** Takes the position of the spine among the children of the package. */
	constructor(collections: readonly EpubNavigationCollection[], spineElementIndex: number) {
		this.#collections = collections;
		// In a CFI, the child elements of a node have the even steps 2, 4, 6 and so on. A spine
		// that is the third child, at index 2, has the step 2 * (2 + 1) = 6.
		const spineStep = 2 * (spineElementIndex + 1);
		this.#spineItems = new Map(
			collections.map((collection) => [collection, sortBySpine(collection.getChildren(), spineStep)]),
		);
	}

	getNavigationCollections(): readonly EpubNavigationCollection[] {
		return this.#collections;
	}

	/** The items that lead into the spine, in its order; those of one document as the collection has them. */
	getSpineItems(collection: EpubNavigationCollection): readonly SpineItem[] {
		return this.#spineItems.get(collection) ?? [];
	}

	toJSON() {
		return { navigationCollections: this.#collections.map((collection) => collection.toJSON()) };
	}
}

/**
 * Flattens the tree, so nested items stand beside their parents. Items that lead nowhere, outside
 * the spine, or to a place without a usable key are left out.
 */
function sortBySpine(items: readonly EpubNavigationItem[], spineStep: number): SpineItem[] {
	const found: SpineItem[] = [];
	const walker = new TreeNodeWalker(items);
	while (walker.hasNext()) {
		const item = walker.next();
		const documentKey = item.isTargetingReaderDocumentInSpine() ? getDocumentKey(item, spineStep) : null;
		if (documentKey !== null) {
			found.push({ item, documentKey });
		}
	}
	// The sort is stable, so items with the same document keep the order in which the walker gave
	// them. Lookups that search for a key rely on the ascending order.
	return found.sort((a, b) => a.documentKey - b.documentKey);
}

/**
 * Reads the position of the itemref from the item's first CFI selector. Null if there is no
 * locator, no such selector, or a path that doesn't lead through the spine.
 */
function getDocumentKey(item: EpubNavigationItem, spineStep: number): number | null {
	const selector = item
		.getLocator()
		?.getSelectors()
		.find((candidate) => candidate instanceof EpubCfiSelector);
	// The part that leads through the package document, such as /6/14 in epubcfi(/6/14!/4/2).
	const steps = selector?.getRootNode().parentPath?.localPaths[0]?.steps ?? [];
	const [spine, itemRef] = steps;
	// Exactly two steps are accepted, the spine and the itemref. With a spine step of 6, /6/14
	// gives 14 / 2 - 1 = 6, the seventh child of the spine.
	return steps.length === 2 && itemRef && spine?.stepValue === spineStep
		? Math.floor(itemRef.stepValue / 2) - 1
		: null;
}
