/*
 * Maps element names to a block class and a type index, and turns such a pair back into a block
 * type. Both directions read the same tables, so an index has a meaning just together with its
 * class: 1 is the second heading level among texts and an image among media. Packed headers carry
 * the index as a number, so another order of rows would change what packed arrays mean. Two sets
 * of names decide separately which attributes blocks keep.
 */
import {
	ContainerContentBlockType,
	ContentBlockClass,
	ContentBlockMicrodataAttribute,
	ContentBlockRdfAttribute,
	MediaContentBlockType,
	TextContentBlockType,
} from "../../../core/readingsystem/contentBlockEnumerations.ts";

/** Of blocks whose element is in no table: plain text and containers of no particular kind. */
export const noTypeIndex = 127;

/** The place in its table is an element's type index. */
const typesByElement: Record<ContentBlockClass, readonly (readonly [element: string, type: string])[]> = {
	TEXT: [
		["h1", TextContentBlockType.HEADING1],
		["h2", TextContentBlockType.HEADING2],
		["h3", TextContentBlockType.HEADING3],
		["h4", TextContentBlockType.HEADING4],
		["h5", TextContentBlockType.HEADING5],
		["h6", TextContentBlockType.HEADING6],
		["p", TextContentBlockType.PARAGRAPH],
	],
	MEDIA: [
		["audio", MediaContentBlockType.AUDIO],
		["img", MediaContentBlockType.IMAGE],
		["picture", MediaContentBlockType.IMAGE],
		["video", MediaContentBlockType.VIDEO],
	],
	CONTAINER: [
		["article", ContainerContentBlockType.ARTICLE],
		["aside", ContainerContentBlockType.ASIDE],
		["blockquote", ContainerContentBlockType.BLOCK_QUOTE],
		["dl", ContainerContentBlockType.DESCRIPTION_LIST],
		["dt", ContainerContentBlockType.DESCRIPTION_TERM],
		["dd", ContainerContentBlockType.DESCRIPTION_DEFINITION],
		["figure", ContainerContentBlockType.FIGURE],
		["ol", ContainerContentBlockType.ORDERED_LIST],
		["ul", ContainerContentBlockType.UNORDERED_LIST],
		["li", ContainerContentBlockType.LIST_ITEM],
		["section", ContainerContentBlockType.SECTION],
		["table", ContainerContentBlockType.TABLE],
		["tbody", ContainerContentBlockType.TABLE_BODY],
		["tfoot", ContainerContentBlockType.TABLE_FOOTER],
		["thead", ContainerContentBlockType.TABLE_HEADER],
		["td", ContainerContentBlockType.TABLE_CELL],
		["th", ContainerContentBlockType.TABLE_HEADER],
		["tr", ContainerContentBlockType.TABLE_ROW],
	],
};

/**
 * Stands in when the index lies outside the table of its class, as 127 does for each of them. A
 * media block without a row of its own counts as an image.
 */
const untypedBlocks: Record<ContentBlockClass, string> = {
	TEXT: TextContentBlockType.TEXT,
	MEDIA: MediaContentBlockType.IMAGE,
	CONTAINER: ContainerContentBlockType.GENERIC,
};

interface BlockElement {
	readonly blockClass: ContentBlockClass;
	/**
	 * Must stay below noTypeIndex for elements in a table, since a row at place 127 would pass for
	 * an element without a type.
	 */
	readonly typeIndex: number;
}

/** By local name: what the element makes of itself, whatever its attributes are. */
export const blockElements: ReadonlyMap<string, BlockElement> = new Map(
	Object.values(ContentBlockClass).flatMap((blockClass) =>
		typesByElement[blockClass].map(([element], typeIndex) => [element, { blockClass, typeIndex }] as const),
	),
);

export function getBlockType(blockClass: ContentBlockClass, typeIndex: number): string {
	// For TEXT, 5 gives the type of h6, while 127 finds no row and falls back to plain text.
	return typesByElement[blockClass][typeIndex]?.[1] ?? untypedBlocks[blockClass];
}

const semanticAttributes: ReadonlySet<string> = new Set([
	"epub:type",
	"role",
	"lang",
	"xml:lang",
	...Object.values(ContentBlockMicrodataAttribute),
	...Object.values(ContentBlockRdfAttribute),
]);
/**
 * Kept, but not counted as meaning: for alt, isSemanticAttribute gives false and isKeptAttribute
 * true.
 */
const describingAttributes: ReadonlySet<string> = new Set(["id", "alt", "title"]);

/** Whether an attribute of that qualified name says what its element means. */
export function isSemanticAttribute(name: string): boolean {
	// Names are compared as written, prefix and case included; those with aria- in front need no
	// entry in the set.
	return name.startsWith("aria-") || semanticAttributes.has(name);
}

/** Whether blocks tell of the attribute. */
export function isKeptAttribute(name: string): boolean {
	return isSemanticAttribute(name) || describingAttributes.has(name);
}
