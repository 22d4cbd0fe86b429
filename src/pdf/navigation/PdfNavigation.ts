import type { Locator } from "../../core/locators/Locator.ts";
import { NavigationCollectionType } from "../../core/readingsystem/viewEnumerations.ts";
import { TreeNodeWalker } from "../../core/util/TreeNodeWalker.ts";
import type { IPublicationNavigation } from "../../engine/contracts/publication.ts";
import type { NavigationItemReference, NavigationItemReferences } from "../../engine/navigationReferences.ts";

export type PdfNavigationItemReference = NavigationItemReference<PdfNavigationCollection, PdfNavigationItem>;
export type PdfNavigationItemReferences = NavigationItemReferences<PdfNavigationItemReference>;

/** An entry of the PDF's outline. */
export class PdfNavigationItem {
	readonly #id: number;
	readonly #textContent: string;
	readonly #children: readonly PdfNavigationItem[];
	readonly #locator: Locator | null;
	#pageIndex: number | null;
	#parent: PdfNavigationItem | null = null;

	constructor(
		id: number,
		textContent: string,
		children: readonly PdfNavigationItem[],
		locator: Locator | null,
		pageIndex: number | null,
	) {
		this.#id = id;
		this.#textContent = textContent;
		this.#children = children;
		this.#locator = locator;
		this.#pageIndex = pageIndex;
		for (const child of children) {
			child.#parent = this;
		}
	}

	getChildren(): readonly PdfNavigationItem[] {
		return this.#children;
	}

	getId(): number {
		return this.#id;
	}

	/** Null when the entry leads nowhere in the file. For embedders. */
	getLocator(): Locator | null {
		return this.#locator;
	}

	/** In the spine. Null until the navigation has given its own page to an entry that leads nowhere. */
	getPageIndex(): number | null {
		return this.#pageIndex;
	}

	/** For embedders. */
	getParent(): PdfNavigationItem | null {
		return this.#parent;
	}

	/** For embedders. */
	getTextContent(): string {
		return this.#textContent;
	}

	isTargetingReaderDocumentInSpine(): boolean {
		return true;
	}

	/** Answers the item's page, which is the given one when it had none. */
	completePageIndex(pageIndex: number): number {
		this.#pageIndex ??= pageIndex;
		return this.#pageIndex;
	}

	toJSON(): Record<string, unknown> {
		return {
			children: this.#children.map((child) => child.toJSON()),
			id: this.#id,
			isTargetingReaderDocumentInSpine: this.isTargetingReaderDocumentInSpine(),
			locator: this.#locator?.toJSON() ?? null,
			parentId: this.#parent?.getId() ?? null,
			textContent: this.#textContent,
		};
	}
}

/** The table of contents, which is all the navigation that a PDF has. */
export class PdfNavigationCollection {
	readonly #children: readonly PdfNavigationItem[];
	readonly #itemsByPage: readonly PdfNavigationItem[];

	constructor(children: readonly PdfNavigationItem[]) {
		this.#children = children;
		this.#itemsByPage = sortByPage(children);
	}

	/** For embedders. */
	getChildren(): readonly PdfNavigationItem[] {
		return this.#children;
	}

	getIndex(): number {
		return 0;
	}

	/** Items of every depth. Those of one page keep their order. */
	getItemsByPage(): readonly PdfNavigationItem[] {
		return this.#itemsByPage;
	}

	getTitle(): null {
		return null;
	}

	getType(): NavigationCollectionType {
		return NavigationCollectionType.TOC;
	}

	toJSON(): Record<string, unknown> {
		return {
			children: this.#children.map((child) => child.toJSON()),
			index: this.getIndex(),
			title: this.getTitle(),
			type: this.getType(),
		};
	}
}

export class PdfPublicationNavigation implements IPublicationNavigation {
	readonly #collections: readonly PdfNavigationCollection[];

	constructor(collections: readonly PdfNavigationCollection[]) {
		this.#collections = collections;
	}

	getNavigationCollections(): readonly PdfNavigationCollection[] {
		return this.#collections;
	}

	toJSON(): Record<string, unknown> {
		return { navigationCollections: this.#collections.map((collection) => collection.toJSON()) };
	}
}

function sortByPage(roots: readonly PdfNavigationItem[]): PdfNavigationItem[] {
	const entries: { item: PdfNavigationItem; pageIndex: number }[] = [];
	const walker = new TreeNodeWalker(roots);
	let pageIndex = 0;
	while (walker.hasNext()) {
		const item = walker.next();
		// An entry that leads nowhere belongs to the page of the one before it.
		pageIndex = item.completePageIndex(pageIndex);
		entries.push({ item, pageIndex });
	}
	return entries.sort((a, b) => a.pageIndex - b.pageIndex).map(({ item }) => item);
}
