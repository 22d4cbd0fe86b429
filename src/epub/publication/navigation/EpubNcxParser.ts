/*
 * Turns the children of an NCX root into collections: the map of points becomes a tree, page and
 * navigation lists become flat lists. parse() appends them to collections that were read before,
 * passing each through a local function that drops empty lists and kinds known already. Labels and
 * targets are found the same way for all kinds of items. Ids come from an awaited callback, which
 * is also called for items that are dropped later.
 */
import {
	childElementsOf,
	firstChildOf,
	firstElementChildOf,
	getAttribute,
	isText,
	localNameOf,
	rootOf,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { NavigationCollectionType } from "../../../core/readingsystem/viewEnumerations.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { EpubNavigationCollection, EpubNavigationItem } from "./EpubPublicationNavigation.ts";
import type { NavigationTarget, NavigationTargetResolver } from "./NavigationTargetResolver.ts";

/** Reads the lists of an NCX file, the navigation of EPUB 2. */
export class EpubNcxParser {
	readonly #document: Document;
	readonly #targets: NavigationTargetResolver;
	readonly #takeItemId: () => Promise<number>;

	constructor(document: Document, targets: NavigationTargetResolver, takeItemId: () => Promise<number>) {
		this.#document = document;
		this.#targets = targets;
		this.#takeItemId = takeItemId;
	}

	/** Adds to the lists that are known already. Those of the same kinds are left out, and lists without items. */
	async parse(known: readonly EpubNavigationCollection[] = []): Promise<EpubNavigationCollection[]> {
		// A copy, so the caller's array stays as it was.
		const collections = [...known];
		const knownTypes = new Set(known.map((list) => list.getType()));
		// Compares with the kinds passed in, not with those added here, so one file can bring
		// several custom lists. Indexes continue from the known lists: after two of them the next
		// gets 2. The items have been parsed by the time this is called, even if the list is then
		// dropped.
		const add = (type: NavigationCollectionType, title: string | null, items: EpubNavigationItem[]) => {
			if (items.length > 0 && !knownTypes.has(type)) {
				collections.push(new EpubNavigationCollection(collections.length, type, title, items));
			}
		};
		const root = rootOf(this.#document);
		for (const list of root ? Array.from(childElementsOf(root)) : []) {
			switch (localNameOf(list)) {
				case "navMap":
					add(NavigationCollectionType.TOC, null, await this.#parseNavMap(list));
					break;
				case "pageList":
					add(NavigationCollectionType.PAGE_LIST, null, await this.#parseTargets(list, "pageTarget"));
					break;
				case "navList":
					add(
						NavigationCollectionType.CUSTOM,
						getLabelText(list) || null,
						await this.#parseTargets(list, "navTarget"),
					);
					break;
			}
		}
		return collections;
	}

	/** Some writers put all points into others without a label, which would take everything along. */
	async #parseNavMap(map: Element): Promise<EpubNavigationItem[]> {
		const items = await this.#parseNavPoints(map);
		if (items.length > 0) {
			return items;
		}
		// No point at this level has a label, so each is read as if it were a map itself and the
		// results are joined. One bare point around three labelled ones gives these three at the
		// top level.
		const lists: EpubNavigationItem[][] = [];
		for (const navPoint of getChildren(map, "navPoint")) {
			lists.push(await this.#parseNavMap(navPoint));
		}
		return lists.flat();
	}

	async #parseNavPoints(parent: Element): Promise<EpubNavigationItem[]> {
		const items: EpubNavigationItem[] = [];
		for (const navPoint of getChildren(parent, "navPoint")) {
			// Asked for ahead of the label and the children, so parents come before their children
			// and a point without a label uses up an id too.
			const id = await this.#takeItemId();
			const label = getLabelText(navPoint);
			// Without a label the whole branch is left out.
			if (label) {
				const children = await this.#parseNavPoints(navPoint);
				items.push(new EpubNavigationItem(id, label, this.#findTarget(navPoint), children));
			}
		}
		return items;
	}

	async #parseTargets(list: Element, name: string): Promise<EpubNavigationItem[]> {
		const items: EpubNavigationItem[] = [];
		for (const element of getChildren(list, name)) {
			// A page target without a label but with the value "12" is called "12". An empty value
			// still makes an item; just a missing one drops it.
			const text = getLabelText(element) || getAttribute(element, "value");
			if (text !== null) {
				items.push(new EpubNavigationItem(await this.#takeItemId(), text, this.#findTarget(element)));
			}
		}
		return items;
	}

	#findTarget(item: Element): NavigationTarget | null {
		// The first "content" counts. Without one, or with an empty src, the item leads nowhere.
		const [content] = getChildren(item, "content");
		const src = content && getAttribute(content, "src");
		return src ? this.#targets.resolve(src) : null;
	}
}

function getChildren(parent: Element, name: string): Element[] {
	// Direct children only. Points nested deeper are left to the recursion, which keeps the tree's
	// shape.
	return Array.from(childElementsOf(parent)).filter((child) => localNameOf(child) === name);
}

/** The text as it stands. Some writers forget the element around it, or put others inside. */
function getLabelText(item: Element): string {
	const [label] = getChildren(item, "navLabel");
	const text = label && firstElementChildOf(label);
	const node = text && firstChildOf(text);
	// Empty when the label has no inner element or that element begins with another one. "One"
	// directly in the "navLabel" is such a case, and the label's whole text is then used, trimmed.
	const data = node && isText(node) ? node.data : "";
	return isNonBlankText(data) ? data : (label && textContentOf(label)?.trim()) || data;
}
