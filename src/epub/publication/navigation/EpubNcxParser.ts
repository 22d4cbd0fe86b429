import {
	childNodesOf,
	firstChildOf,
	firstElementChildOf,
	getAttribute,
	isElement,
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
	readonly #createItemId: () => number;

	constructor(document: Document, targets: NavigationTargetResolver, createItemId: () => number) {
		this.#document = document;
		this.#targets = targets;
		this.#createItemId = createItemId;
	}

	/** Adds to the lists that are known already. Those of the same kinds are left out, and lists without items. */
	parse(known: readonly EpubNavigationCollection[] = []): EpubNavigationCollection[] {
		const collections = [...known];
		const knownTypes = new Set(known.map((list) => list.getType()));
		const add = (type: NavigationCollectionType, title: string | null, items: EpubNavigationItem[]) => {
			if (items.length > 0 && !knownTypes.has(type)) {
				collections.push(new EpubNavigationCollection(collections.length, type, title, items));
			}
		};
		const root = rootOf(this.#document);
		for (const list of root ? getChildElements(root) : []) {
			switch (localNameOf(list)) {
				case "navMap":
					add(NavigationCollectionType.TOC, null, this.#parseNavMap(list));
					break;
				case "pageList":
					add(NavigationCollectionType.PAGE_LIST, null, this.#parseTargets(list, "pageTarget"));
					break;
				case "navList":
					add(
						NavigationCollectionType.CUSTOM,
						getLabelText(list) || null,
						this.#parseTargets(list, "navTarget"),
					);
					break;
			}
		}
		return collections;
	}

	/** Some writers put all points into others without a label, which would take everything along. */
	#parseNavMap(map: Element): EpubNavigationItem[] {
		const items = this.#parseNavPoints(map);
		return items.length > 0
			? items
			: getChildren(map, "navPoint").flatMap((navPoint) => this.#parseNavMap(navPoint));
	}

	#parseNavPoints(parent: Element): EpubNavigationItem[] {
		return getChildren(parent, "navPoint").flatMap((navPoint) => this.#parseNavPoint(navPoint) ?? []);
	}

	/** Without a label the whole branch is left out. */
	#parseNavPoint(navPoint: Element): EpubNavigationItem | null {
		const id = this.#createItemId();
		const label = getLabelText(navPoint);
		return label
			? new EpubNavigationItem(id, label, this.#findTarget(navPoint), this.#parseNavPoints(navPoint))
			: null;
	}

	#parseTargets(list: Element, name: string): EpubNavigationItem[] {
		return getChildren(list, name).flatMap((element) => {
			const text = getLabelText(element) || getAttribute(element, "value");
			return text === null
				? []
				: new EpubNavigationItem(this.#createItemId(), text, this.#findTarget(element));
		});
	}

	#findTarget(item: Element): NavigationTarget | null {
		const [content] = getChildren(item, "content");
		const src = content && getAttribute(content, "src");
		return src ? this.#targets.resolve(src) : null;
	}
}

function getChildElements(parent: Element): Element[] {
	return Array.from(childNodesOf(parent)).filter(isElement);
}

function getChildren(parent: Element, name: string): Element[] {
	return getChildElements(parent).filter((child) => localNameOf(child) === name);
}

/** The text as it stands. Some writers forget the element around it, or put others inside. */
function getLabelText(item: Element): string {
	const [label] = getChildren(item, "navLabel");
	const text = label && firstElementChildOf(label);
	const node = text && firstChildOf(text);
	const data = node && isText(node) ? node.data : "";
	return isNonBlankText(data) ? data : (label && textContentOf(label)?.trim()) || data;
}
