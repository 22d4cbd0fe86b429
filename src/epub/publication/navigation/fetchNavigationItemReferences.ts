import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { rememberChildIndexes } from "../../../core/dom/childIndexOf.ts";
import { elementById, rootOf } from "../../../core/dom/documentMembers.ts";
import { percentDecode } from "../../../core/url/percentEncoding.ts";
import type { NavigationItemReferenceOptions } from "../../../engine/contracts/content.ts";
import { NavigationItemReference, NavigationItemReferences } from "../../../engine/navigationReferences.ts";
import type { DomPosition } from "../../contracts.ts";
import {
	compareDomPositions,
	contentRootOf,
	documentStart,
	domPositionFromPoint,
	nodePathFromContentRoot,
} from "../../documents/dom/domPositions.ts";
import { childAt } from "../../documents/geometry/nodeOrder.ts";
import type { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import { createDomRangeForReaderDocument } from "../locations/locationsInDocument.ts";
import type {
	EpubNavigationItemReference,
	EpubNavigationItemReferences,
	SpineItem,
} from "./EpubPublicationNavigation.ts";
import { findVisibleContent, isAtContentStart, isBlankBetween } from "./visibleContent.ts";

/** A part of a list of navigation items; the end is exclusive. */
interface Slice {
	start: number;
	end: number;
}

/** Where a location lies in its first document. */
interface Place {
	readonly document: Document;
	readonly contentRoot: Element;
	readonly range: Range;
	readonly start: DomPosition;
	readonly end: DomPosition;
	/** Nothing visible precedes the location. */
	readonly isAtStart: boolean;
	/** A chapter can have an item for each of its verses. */
	readonly indexOf: (child: Node, parent: Node) => number;
}

/** Finds the entries of the navigation before, inside and after a location, within its first document. */
export async function fetchNavigationItemReferences(
	location: EpubContentLocation,
	{ collectionTypes, greedy = false }: NavigationItemReferenceOptions,
): Promise<EpubNavigationItemReferences> {
	const [readerDocument] = location.getReaderDocuments();
	const [document, navigation] = await Promise.all([
		readerDocument.fetchDomDocument(),
		location.getReaderPublication().fetchPublicationNavigation(),
	]);
	const itemRef = readerDocument.getSourceContentDocument().getOpfSpineItemElement();
	const before: EpubNavigationItemReference[] = [];
	const inRange: EpubNavigationItemReference[] = [];
	const after: EpubNavigationItemReference[] = [];
	const place = createPlace(document, createDomRangeForReaderDocument(location, readerDocument, document));
	if (itemRef && place) {
		const documentKey = Array.from(itemRef.parentElement?.children ?? []).indexOf(itemRef);
		for (const collection of navigation.getNavigationCollections()) {
			if (collectionTypes && !collectionTypes.includes(collection.getType())) {
				continue;
			}
			const items = navigation.getSpineItems(collection);
			const { start, end } = findSlice(items, documentKey, place, greedy);
			const refer = (part: readonly SpineItem[]) =>
				part.map(({ item }) => new NavigationItemReference(collection, item, readerDocument));
			before.push(...refer(items.slice(Math.max(start - 1, 0), start)));
			inRange.push(...refer(items.slice(start, end)));
			after.push(...refer(items.slice(end, end + 1)));
		}
	}
	return new NavigationItemReferences(before, inRange, after);
}

function createPlace(document: Document, range: Range | null): Place | null {
	const contentRoot = contentRootOf(document);
	if (!range || !contentRoot) {
		return null;
	}
	const isAtStart = isAtContentStart(contentRoot, range.startContainer, range.startOffset);
	const firstContent = range.collapsed && isAtStart ? findVisibleContent(contentRoot) : null;
	if (firstContent) {
		range.setStartBefore(firstContent);
	}
	const start = domPositionFromPoint(range.startContainer, range.startOffset) ?? documentStart;
	const end = domPositionFromPoint(range.endContainer, range.endOffset) ?? start;
	return { document, contentRoot, range, start, end, isAtStart, indexOf: rememberChildIndexes() };
}

function findSlice(items: readonly SpineItem[], documentKey: number, place: Place, greedy: boolean): Slice {
	const slice = { start: findFirst(items, documentKey), end: findFirst(items, documentKey + 1) };
	const beginsWithItem = trimStart(items, slice, place);
	trimEnd(items, slice, place);
	// The location begins in the middle of what the item before it names.
	if (greedy && slice.start > 0 && !beginsWithItem) {
		slice.start--;
	}
	return slice;
}

/** The first item of this document or a later one. */
function findFirst(items: readonly SpineItem[], documentKey: number): number {
	const compare = (index: number) => ((items[index]?.documentKey ?? 0) < documentKey ? 1 : -1);
	return Math.max(binarySearch(items.length, compare, "after"), 0);
}

/** Drops the items before the location. Answers whether the first one left stands at its very start. */
function trimStart(items: readonly SpineItem[], slice: Slice, place: Place): boolean {
	const { contentRoot, range, isAtStart } = place;
	for (; slice.start < slice.end; slice.start++) {
		const target = findTarget(items[slice.start], place);
		if (target === "document") {
			if (isAtStart) {
				return true;
			}
			continue;
		}
		if (!target) {
			continue;
		}
		if (isAtStart && isWholeDocument(target, place)) {
			return true;
		}
		const order = compareToPlace(target, place);
		if (order === 0) {
			const { startContainer, startOffset } = range;
			return (
				childAt(startContainer, startOffset) === target ||
				isBlankBetween(startContainer, startOffset, target, contentRoot)
			);
		}
		if (order > 0) {
			slice.end = slice.start;
			return false;
		}
	}
	return false;
}

/** Drops the items behind the location, and those whose elements are missing. */
function trimEnd(items: readonly SpineItem[], slice: Slice, place: Place): void {
	while (slice.end - 1 > slice.start) {
		const target = findTarget(items[slice.end - 1], place);
		if (
			target === "document" ||
			(target && (isWholeDocument(target, place) || compareToPlace(target, place) === 0))
		) {
			return;
		}
		slice.end--;
	}
}

/** Null when the document has no element of that id. */
function findTarget(spineItem: SpineItem | undefined, { document }: Place): Element | "document" | null {
	const id = spineItem?.item.getFragment()?.slice(1);
	return id ? elementById(document, percentDecode(id)) : "document";
}

function isWholeDocument(element: Element, { document, contentRoot }: Place): boolean {
	return element === contentRoot || element === rootOf(document);
}

/** Of the point before the element: 0 inside the range or at its ends. */
function compareToPlace(element: Element, { start, end, indexOf }: Place): number {
	const path = nodePathFromContentRoot(element, indexOf);
	const offset = path?.pop();
	if (!path || offset === undefined) {
		return -1;
	}
	const position = { path, offset };
	return Math.min(compareDomPositions(position, start), 0) || Math.max(compareDomPositions(position, end), 0);
}
