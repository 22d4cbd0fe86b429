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
	parse(): EpubNavigationCollection[] {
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
					add(NavigationCollectionType.TOC, null, this.#parseNavPoints(first));
					break;
				case "pageList":
					add(NavigationCollectionType.PAGE_LIST, null, this.#parseTargets(first, "pageTarget"));
					break;
				case "navList": {
					const title = first && localNameOf(first) === "navLabel" ? getLabelText(first) : null;
					add(NavigationCollectionType.CUSTOM, title, this.#parseTargets(first, "navTarget"));
					break;
				}
			}
		}
		return collections;
	}

	#parseNavPoints(first: Element | null): EpubNavigationItem[] {
		return getElementsFrom(first)
			.filter((element) => localNameOf(element) === "navPoint")
			.flatMap((navPoint) => this.#parseNavPoint(navPoint) ?? []);
	}

	/** Without a label the whole branch is left out. */
	#parseNavPoint(navPoint: Element): EpubNavigationItem | null {
		const id = this.#nextItemId++;
		const { label, target, next } = this.#parseStart(navPoint);
		return label ? new EpubNavigationItem(id, label, target, this.#parseNavPoints(next)) : null;
	}

	#parseTargets(first: Element | null, name: string): EpubNavigationItem[] {
		return getElementsFrom(first)
			.filter((element) => localNameOf(element) === name)
			.flatMap((element) => {
				const { label, target } = this.#parseStart(element);
				const text = label || getAttribute(element, "value");
				return text === null ? [] : new EpubNavigationItem(this.#nextItemId++, text, target);
			});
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
