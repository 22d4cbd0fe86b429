/**
 * Holds the vocabulary for content blocks: their classes, the types within each class, marks,
 * attributes, and how a block is sought from a content location. Nearly all sets are constant
 * objects paired with a union type of the same name, so plain strings of the right spelling are
 * accepted too. The exception is a numeric enum, whose values carry an order.
 */
export const ContentBlockClass = {
	CONTAINER: "CONTAINER",
	MEDIA: "MEDIA",
	TEXT: "TEXT",
} as const;
export type ContentBlockClass = (typeof ContentBlockClass)[keyof typeof ContentBlockClass];

export const ContainerContentBlockType = {
	ARTICLE: "ARTICLE",
	ASIDE: "ASIDE",
	BLOCK_QUOTE: "BLOCK_QUOTE",
	DESCRIPTION_LIST: "DESCRIPTION_LIST",
	DESCRIPTION_TERM: "DESCRIPTION_TERM",
	DESCRIPTION_DEFINITION: "DESCRIPTION_DEFINITION",
	FIGURE: "FIGURE",
	GENERIC: "GENERIC",
	ORDERED_LIST: "ORDERED_LIST",
	LIST_ITEM: "LIST_ITEM",
	SECTION: "SECTION",
	TABLE: "TABLE",
	TABLE_BODY: "TABLE_BODY",
	TABLE_CELL: "TABLE_CELL",
	TABLE_FOOTER: "TABLE_FOOTER",
	TABLE_HEADER: "TABLE_HEADER",
	TABLE_ROW: "TABLE_ROW",
	UNORDERED_LIST: "UNORDERED_LIST",
} as const;
export type ContainerContentBlockType =
	(typeof ContainerContentBlockType)[keyof typeof ContainerContentBlockType];

export const MediaContentBlockType = {
	AUDIO: "AUDIO",
	IMAGE: "IMAGE",
	VIDEO: "VIDEO",
} as const;
export type MediaContentBlockType = (typeof MediaContentBlockType)[keyof typeof MediaContentBlockType];

/**
 * TEXT is also a value of ContentBlockClass. Both are the same string, so the compiler does not
 * notice when one is passed for the other.
 */
export const TextContentBlockType = {
	HEADING1: "HEADING1",
	HEADING2: "HEADING2",
	HEADING3: "HEADING3",
	HEADING4: "HEADING4",
	HEADING5: "HEADING5",
	HEADING6: "HEADING6",
	PARAGRAPH: "PARAGRAPH",
	TEXT: "TEXT",
} as const;
export type TextContentBlockType = (typeof TextContentBlockType)[keyof typeof TextContentBlockType];

export const ContentBlockMarkType = {
	ANCHOR: "ANCHOR",
	EMPHASIS: "EMPHASIS",
	STRONG: "STRONG",
} as const;
export type ContentBlockMarkType = (typeof ContentBlockMarkType)[keyof typeof ContentBlockMarkType];

/**
 * The values are the attribute names of HTML microdata as they stand in markup, in lower case, so
 * they differ from their keys and can't be respelled freely.
 */
export const ContentBlockMicrodataAttribute = {
	ITEMSCOPE: "itemscope",
	ITEMPROP: "itemprop",
	ITEMID: "itemid",
	ITEMTYPE: "itemtype",
	ITEMREF: "itemref",
} as const;
export type ContentBlockMicrodataAttribute =
	(typeof ContentBlockMicrodataAttribute)[keyof typeof ContentBlockMicrodataAttribute];

/**
 * As with microdata above, the values are literal attribute names, here those of RDFa.
 */
export const ContentBlockRdfAttribute = {
	VOCAB: "vocab",
	TYPEOF: "typeof",
	PROPERTY: "property",
} as const;
export type ContentBlockRdfAttribute =
	(typeof ContentBlockRdfAttribute)[keyof typeof ContentBlockRdfAttribute];

/** Where a block found for a content location lies relative to it. */
export enum ContentBlockTargetAnchorPoint {
	/**
	 * The sign gives the side: negative before the location, zero where they meet, positive after
	 * it. Zero is falsy, so a truthiness test would take an intersecting block for a missing one.
	 */
	BEFORE_CONTENT_LOCATION = -1,
	INTERSECTS_CONTENT_LOCATION = 0,
	AFTER_CONTENT_LOCATION = 1,
}

/**
 * Two of the modes name a side to fall back to when nothing intersects; INTERSECTING names none.
 */
export const ContentBlockTargetFetchMode = {
	INTERSECTING_OR_NEAREST_BEFORE: "INTERSECTING_OR_NEAREST_BEFORE",
	INTERSECTING: "INTERSECTING",
	INTERSECTING_OR_NEAREST_AFTER: "INTERSECTING_OR_NEAREST_AFTER",
} as const;
export type ContentBlockTargetFetchMode =
	(typeof ContentBlockTargetFetchMode)[keyof typeof ContentBlockTargetFetchMode];
