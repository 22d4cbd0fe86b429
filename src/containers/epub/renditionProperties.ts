/*
 * Translates the layout, flow, orientation, spread and direction settings of a book into the
 * enumerations of the core. Settings for the whole book come from the package metadata or the
 * spine, two of them with display options as a second source, and end in a default when no known
 * value is found. Settings for one document come from the properties of its spine entry, where the
 * first known word decides. Both kinds go through lookup tables, so a value has to match exactly,
 * including its case.
 */
import { XmlNamespace } from "../../core/dom/XmlNamespace.ts";
import {
	ContentDocumentFlowMode,
	ContentDocumentLayout,
	PageProgressionDirection,
	PageSpreadSlot,
	PublicationOrientation,
	SyntheticSpreadBehavior,
} from "../../core/publication/enumerations.ts";
import type { EpubAppleBooksDisplayOptions } from "./EpubAppleBooksOptions.ts";
import type { EpubOpfMetadata } from "./EpubOpfMetadata.ts";
import type { EpubOpfSpine, EpubOpfSpineItemRef } from "./EpubOpfSpine.ts";

/**
 * The key type allows null because a book may not state a value. Looking up null finds nothing, so
 * the reader falls through to its default. The other tables with such keys work alike.
 */
const flowModes: ReadonlyMap<string | null, ContentDocumentFlowMode> = new Map([
	["paginated", ContentDocumentFlowMode.PAGINATED],
	["scrolled-continuous", ContentDocumentFlowMode.SCROLLED_CONTINUOUS],
	["scrolled-doc", ContentDocumentFlowMode.SCROLLED_DOC],
]);

const orientations: ReadonlyMap<string | null, PublicationOrientation> = new Map([
	["landscape", PublicationOrientation.LANDSCAPE],
	["portrait", PublicationOrientation.PORTRAIT],
]);

/**
 * "portrait" is treated as "both". "auto" needs no entry, since whatever isn't found becomes AUTO
 * anyway.
 */
const spreadBehaviors: ReadonlyMap<string | null, SyntheticSpreadBehavior> = new Map([
	["none", SyntheticSpreadBehavior.NONE],
	["landscape", SyntheticSpreadBehavior.LANDSCAPE],
	["both", SyntheticSpreadBehavior.BOTH],
	["portrait", SyntheticSpreadBehavior.BOTH],
]);

const progressionDirections: ReadonlyMap<string, PageProgressionDirection> = new Map([
	["ltr", PageProgressionDirection.LTR],
	["rtl", PageProgressionDirection.RTL],
]);

const documentLayouts: ReadonlyMap<string, ContentDocumentLayout> = new Map([
	["rendition:layout-pre-paginated", ContentDocumentLayout.PRE_PAGINATED],
	["rendition:layout-reflowable", ContentDocumentLayout.REFLOWABLE],
]);

/**
 * Left and right are known with and without the prefix, center only with it.
 */
const documentSlots: ReadonlyMap<string, PageSpreadSlot> = new Map([
	["rendition:page-spread-left", PageSpreadSlot.LEFT],
	["page-spread-left", PageSpreadSlot.LEFT],
	["rendition:page-spread-right", PageSpreadSlot.RIGHT],
	["page-spread-right", PageSpreadSlot.RIGHT],
	["rendition:page-spread-center", PageSpreadSlot.CENTER],
]);

/**
 * Unlike the table for the whole book, this one must list "auto": a document that says so gets
 * AUTO, while one that says nothing gets null. Without the entry the two would look the same.
 */
const documentSpreadBehaviors: ReadonlyMap<string, SyntheticSpreadBehavior> = new Map([
	["rendition:spread-landscape", SyntheticSpreadBehavior.LANDSCAPE],
	["rendition:spread-both", SyntheticSpreadBehavior.BOTH],
	["rendition:spread-portrait", SyntheticSpreadBehavior.BOTH],
	["rendition:spread-auto", SyntheticSpreadBehavior.AUTO],
	["rendition:spread-none", SyntheticSpreadBehavior.NONE],
]);

/** Books that carry display options say "reflowable" out of habit: the options then win. */
export function readDefaultLayout(
	metadata: EpubOpfMetadata,
	options: EpubAppleBooksDisplayOptions | null,
): ContentDocumentLayout {
	// Either source is enough to make the book pre-paginated. So "reflowable" in the metadata
	// can't undo a fixed layout in the options, and missing options change nothing.
	return getRendition(metadata, "layout") === "pre-paginated" || options?.isFixedLayout()
		? ContentDocumentLayout.PRE_PAGINATED
		: ContentDocumentLayout.REFLOWABLE;
}

export function readFlowMode(metadata: EpubOpfMetadata): ContentDocumentFlowMode {
	return flowModes.get(getRendition(metadata, "flow")) ?? ContentDocumentFlowMode.AUTO;
}

export function readOrientation(
	metadata: EpubOpfMetadata,
	options: EpubAppleBooksDisplayOptions | null,
): PublicationOrientation {
	// Here the metadata comes first, the other way round than for the layout. The lock from the
	// options counts only if the metadata names neither landscape nor portrait, which includes a
	// stated "auto".
	return (
		orientations.get(getRendition(metadata, "orientation")) ??
		options?.getOrientationLock() ??
		PublicationOrientation.AUTO
	);
}

export function readSpreadBehavior(metadata: EpubOpfMetadata): SyntheticSpreadBehavior {
	return spreadBehaviors.get(getRendition(metadata, "spread")) ?? SyntheticSpreadBehavior.AUTO;
}

export function readProgressionDirection(spine: EpubOpfSpine): PageProgressionDirection {
	// Anything but "ltr" and "rtl" gives AUTO.
	return progressionDirections.get(spine.getPageProgressionDirection()) ?? PageProgressionDirection.AUTO;
}

/** What one document says for itself; null where it says nothing. */
export function readDocumentLayout(itemRef: EpubOpfSpineItemRef | null): ContentDocumentLayout | null {
	return findFirst(itemRef, documentLayouts);
}

/**
 * Gives AUTO and not null where the document names no slot, so callers can't tell silence from a
 * choice here.
 */
export function readDocumentSlot(itemRef: EpubOpfSpineItemRef | null): PageSpreadSlot {
	return findFirst(itemRef, documentSlots) ?? PageSpreadSlot.AUTO;
}

export function readDocumentSpreadBehavior(
	itemRef: EpubOpfSpineItemRef | null,
): SyntheticSpreadBehavior | null {
	// Null leaves the choice to the caller, as with the layout of a document.
	return findFirst(itemRef, documentSpreadBehaviors);
}

function getRendition(metadata: EpubOpfMetadata, name: string): string | null {
	return metadata.getValue(XmlNamespace.EPUB_RENDITION, name);
}

/**
 * Without a spine entry the result is null, the same as for an entry with no known property.
 */
function findFirst<Value>(
	itemRef: EpubOpfSpineItemRef | null,
	values: ReadonlyMap<string, Value>,
): Value | null {
	// The order of the words in the spine entry decides, not that of the table. With
	// "page-spread-left rendition:page-spread-right" the slot is LEFT. Unknown words are skipped.
	const property = itemRef?.properties.find((name) => values.has(name));
	return property === undefined ? null : (values.get(property) ?? null);
}
