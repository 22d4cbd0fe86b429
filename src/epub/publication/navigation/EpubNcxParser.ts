import {
	firstChildOf,
	firstElementChildOf,
	getAttribute,
	isText,
	localNameOf,
	nextElementSiblingOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";
import { NavigationCollectionType } from "../../../core/readingsystem/viewEnumerations.ts";
import { EpubNavigationCollection, EpubNavigationItem } from "./EpubPublicationNavigation.ts";
import type { NavigationTarget, NavigationTargetResolver } from "./NavigationTargetResolver.ts";

/** How every item of an NCX file begins. */
interface ItemStart {
	label: string;
	target: NavigationTarget | null;
	/** The first element behind label and target. */
	next: Element | null;
}

/** The page gets to do something else after so many. Hardly a book has them. */
const itemsAtOnce = 5000;

/** Reads the lists of an NCX file, the navigation of EPUB 2. */
export class EpubNcxParser {
	readonly #document: Document;
	readonly #targets: NavigationTargetResolver;
	#nextItemId = 1;

	constructor(document: Document, targets: NavigationTargetResolver) {
		this.#document = document;
		this.#targets = targets;
	}

	/** Lists without items are left out. */
	async parse(): Promise<EpubNavigationCollection[]> {
		const collections: EpubNavigationCollection[] = [];
		const add = (type: NavigationCollectionType, title: string | null, items: EpubNavigationItem[]) => {
			if (items.length > 0) {
				collections.push(new EpubNavigationCollection(collections.length, type, title, items));
			}
		};
		const root = rootOf(this.#document);
		for (const list of getElementsFrom(root && firstElementChildOf(root))) {
			const first = firstElementChildOf(list);
			switch (localNameOf(list)) {
				case "navMap":
					add(NavigationCollectionType.TOC, null, await this.#parseNavPoints(first));
					break;
				case "pageList":
					add(NavigationCollectionType.PAGE_LIST, null, await this.#parseTargets(first, "pageTarget"));
					break;
				case "navList": {
					const title = first && localNameOf(first) === "navLabel" ? getLabelText(first) : null;
					add(NavigationCollectionType.CUSTOM, title, await this.#parseTargets(first, "navTarget"));
					break;
				}
			}
		}
		return collections;
	}

	async #parseNavPoints(first: Element | null): Promise<EpubNavigationItem[]> {
		const items: EpubNavigationItem[] = [];
		for (const element of getElementsFrom(first)) {
			const item = localNameOf(element) === "navPoint" ? await this.#parseNavPoint(element) : null;
			if (item) {
				items.push(item);
			}
		}
		return items;
	}

	/** Without a label the whole branch is left out. */
	async #parseNavPoint(navPoint: Element): Promise<EpubNavigationItem | null> {
		const id = await this.#takeItemId();
		const { label, target, next } = this.#parseStart(navPoint);
		return label ? new EpubNavigationItem(id, label, target, await this.#parseNavPoints(next)) : null;
	}

	async #parseTargets(first: Element | null, name: string): Promise<EpubNavigationItem[]> {
		const items: EpubNavigationItem[] = [];
		for (const element of getElementsFrom(first).filter((each) => localNameOf(each) === name)) {
			const { label, target } = this.#parseStart(element);
			const text = label || getAttribute(element, "value");
			if (text !== null) {
				items.push(new EpubNavigationItem(await this.#takeItemId(), text, target));
			}
		}
		return items;
	}

	async #takeItemId(): Promise<number> {
		const id = this.#nextItemId++;
		if (id % itemsAtOnce === 0) {
			await new Promise((resolve) => setTimeout(resolve));
		}
		return id;
	}

	#parseStart(item: Element): ItemStart {
		let label = "";
		let target: NavigationTarget | null = null;
		let next = firstElementChildOf(item);
		if (next && localNameOf(next) === "navLabel") {
			label = getLabelText(next) ?? "";
			next = nextElementSiblingOf(next);
		}
		if (next && localNameOf(next) === "content") {
			const src = getAttribute(next, "src");
			target = src ? this.#targets.resolve(src) : null;
			next = nextElementSiblingOf(next);
		}
		return { label, target, next };
	}
}

/** The element with all that follow it. */
function getElementsFrom(first: Element | null): Element[] {
	const elements: Element[] = [];
	for (let element = first; element; element = nextElementSiblingOf(element)) {
		elements.push(element);
	}
	return elements;
}

function getLabelText(label: Element): string | null {
	const text = firstElementChildOf(label);
	const node = text && firstChildOf(text);
	return node && isText(node) ? node.data : null;
}
