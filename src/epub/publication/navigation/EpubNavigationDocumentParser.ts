/*
 * Turns the "nav" elements of a navigation document into collections of nested items. parse()
 * picks those of a known type and hands their "ol" to #parseNavList, which calls #parseEntry for
 * each "li"; that in turn calls #parseNavList for nested lists, so items are built from the leaves
 * up. Links go through the target resolver, and ids come from a callback that is awaited once per
 * entry, in document order.
 */
import {
	childElementsOf,
	childNodesOf,
	findAll,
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

/**
 * Looked up with the whole value of "epub:type". A "nav" with another value, or without the
 * attribute, is passed over.
 */
const collectionTypes: ReadonlyMap<string | null, NavigationCollectionType> = new Map([
	["toc", NavigationCollectionType.TOC],
	["landmarks", NavigationCollectionType.LANDMARKS],
	["loa", NavigationCollectionType.LIST_OF_AUDIO_CLIPS],
	["loi", NavigationCollectionType.LIST_OF_ILLUSTRATIONS],
	["lot", NavigationCollectionType.LIST_OF_TABLES],
	["lov", NavigationCollectionType.LIST_OF_VIDEO_CLIPS],
	["page-list", NavigationCollectionType.PAGE_LIST],
]);

/** Reads the lists of an EPUB 3 navigation document. */
export class EpubNavigationDocumentParser {
	readonly #document: Document;
	readonly #targets: NavigationTargetResolver;
	readonly #takeItemId: () => Promise<number>;

	constructor(document: Document, targets: NavigationTargetResolver, takeItemId: () => Promise<number>) {
		this.#document = document;
		this.#targets = targets;
		this.#takeItemId = takeItemId;
	}

	/** Lists without items are left out. */
	async parse(): Promise<EpubNavigationCollection[]> {
		const root = rootOf(this.#document);
		const collections: EpubNavigationCollection[] = [];
		for (const nav of root ? findAll(root, "nav") : []) {
			const type = collectionTypes.get(getAttribute(nav, "epub:type"));
			if (!type) {
				continue;
			}
			let title: string | null = null;
			let items: EpubNavigationItem[] = [];
			for (const child of Array.from(childElementsOf(nav))) {
				const name = localNameOf(child);
				// If a "nav" has several headings or lists, the last of each counts.
				if (/^h[1-6]$/.test(name)) {
					title = textContentOf(child);
				} else if (name === "ol") {
					items = await this.#parseNavList(child);
				}
			}
			// The index is the place among the collections that are kept, so skipped ones leave no
			// gaps.
			if (items.length > 0) {
				collections.push(new EpubNavigationCollection(collections.length, type, title, items));
			}
		}
		return collections;
	}

	async #parseNavList(list: Element): Promise<EpubNavigationItem[]> {
		const items: EpubNavigationItem[] = [];
		for (const entry of Array.from(childElementsOf(list))) {
			const item = localNameOf(entry) === "li" ? await this.#parseEntry(entry) : null;
			if (item) {
				items.push(item);
			}
		}
		return items;
	}

	/** Null for an entry that has neither a label nor entries of its own. */
	async #parseEntry(entry: Element): Promise<EpubNavigationItem | null> {
		// Taken before the nested lists are read, so a parent asks for its id ahead of its
		// children. An entry that turns out to be empty has used one up all the same.
		const id = await this.#takeItemId();
		let label = "";
		let target: NavigationTarget | null = null;
		let children: EpubNavigationItem[] = [];
		for (const child of Array.from(childElementsOf(entry))) {
			switch (localNameOf(child)) {
				case "a": {
					const href = getAttribute(child, "href");
					const text = textContentOf(child) ?? "";
					// A link without an href leaves a target that was found earlier in place.
					target = href ? this.#targets.resolve(href) : target;
					label = isNonBlankText(text) ? text : (getAttribute(child, "title") ?? "");
					break;
				}
				case "ol":
					children = await this.#parseNavList(child);
					break;
				default: {
					// Some writers put the link into a paragraph.
					const link = findAll(child, "a[href]")[0];
					// Fills in a target only if there is none yet, so a link that stands directly
					// in the entry has precedence.
					target ??= link ? this.#targets.resolve(getAttribute(link, "href") ?? "") : null;
					// Other elements than "span" leave the label alone. For a paragraph around the
					// link "One" it stays empty here, and the entry's own text then gives "One".
					label = localNameOf(child) === "span" ? (textContentOf(child) ?? "") : label;
				}
			}
		}
		label = tidyLabel(label) || tidyLabel(getOwnText(entry));
		return label || children.length > 0 ? new EpubNavigationItem(id, label, target, children) : null;
	}
}

function tidyLabel(label: string): string {
	// Runs of two or more whitespace characters become one space, as where a label is broken and
	// indented in the source. A single line break or tab inside the text stays.
	return label.replace(/\s{2,}/g, " ").trim();
}

/** Without that of nested lists. */
function getOwnText(parent: Element): string {
	let text = "";
	for (const child of childNodesOf(parent)) {
		if (isText(child)) {
			// Text is gathered at any depth, but an "ol" is left out wherever it stands; otherwise
			// a parent without a label would be named after all its descendants.
			text += child.data;
		} else if (isElement(child) && localNameOf(child) !== "ol") {
			text += getOwnText(child);
		}
	}
	return text;
}
