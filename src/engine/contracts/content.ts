import type { Locator } from "../../core/locators/Locator.ts";
import type {
	ContentBlockClass,
	ContentBlockMarkType,
	ContentBlockTargetAnchorPoint,
	ContentBlockTargetFetchMode,
} from "../../core/readingsystem/contentBlockEnumerations.ts";
import type { NavigationCollectionType } from "../../core/readingsystem/viewEnumerations.ts";
import type { NavigationItemReferences } from "../navigationReferences.ts";
import type { IReaderDocument, IReaderPublication } from "./publication.ts";

export interface NavigationItemReferenceOptions {
	/** All types when absent. */
	collectionTypes?: readonly NavigationCollectionType[] | undefined;
	greedy?: boolean | undefined;
}

/** A position or range inside a reader publication. Immutable. */
export interface IContentLocation {
	collapseToEnd(): IContentLocation;
	collapseToStart(): IContentLocation;
	contains(other: IContentLocation): boolean;
	/** Throws when the two can't span a range. */
	createRangeTo(endLocation: IContentLocation): IContentLocation;
	equals(other: IContentLocation): boolean;
	fetchContentBlockTargets(fetchMode: ContentBlockTargetFetchMode): Promise<IContentBlockTarget[]>;
	fetchContentResolver(): Promise<IContentResolver>;
	fetchNavigationItemReferences(options: NavigationItemReferenceOptions): Promise<NavigationItemReferences>;
	getLocator(): Locator;
	/** In spine order, never empty. */
	getReaderDocuments(): readonly IReaderDocument[];
	getReaderPublication(): IReaderPublication;
	intersects(other: IContentLocation): boolean;
	isAfter(other: IContentLocation): boolean;
	isBefore(other: IContentLocation): boolean;
	isRange(): boolean;
	toJSON(): unknown;
}

/** Whatever names a place: operations on unresolved locations take all forms. */
export type AnyLocation = IContentLocation | IUnresolvedContentLocation | Locator;

/**
 * A location whose exact place is still to be looked up in its document. What compares it, makes another of it or reads
 * there is for embedders: the reader page resolves it first.
 */
export interface IUnresolvedContentLocation {
	collapseToEnd(): Promise<IUnresolvedContentLocation>;
	collapseToStart(): Promise<IUnresolvedContentLocation>;
	contains(other: AnyLocation): Promise<boolean>;
	createRangeTo(endLocation: AnyLocation): Promise<IUnresolvedContentLocation>;
	equals(other: AnyLocation): Promise<boolean>;
	fetchContentBlockTargets(fetchMode: ContentBlockTargetFetchMode): Promise<IContentBlockTarget[]>;
	fetchContentResolver(): Promise<IContentResolver>;
	fetchNavigationItemReferences(options: NavigationItemReferenceOptions): Promise<NavigationItemReferences>;
	getLocator(): Locator;
	getReaderDocuments(): readonly IReaderDocument[];
	getReaderPublication(): IReaderPublication;
	intersects(other: AnyLocation): Promise<boolean>;
	isAfter(other: AnyLocation): Promise<boolean>;
	isBefore(other: AnyLocation): Promise<boolean>;
	isRange(): Promise<boolean>;
	resolve(): Promise<IContentLocation>;
	toJSON(): unknown;
}

/** The text at a location and around it; lengths are UTF-16 code units. */
export interface IContentResolver {
	getTextContent(): string;
	getTextContentAfter(maxLength: number): string;
	getTextContentBefore(maxLength: number): string;
}

/** A link or emphasised words in the text of a block. */
export interface ContentBlockMark {
	/** Of the element that makes the mark. */
	readonly attributes: readonly ContentBlockAttribute[];
	readonly endOffset: number;
	readonly startOffset: number;
	readonly type: ContentBlockMarkType;
}

export interface ContentBlockDataOptions {
	createLocators?: boolean | undefined;
	recursive?: boolean | undefined;
}

export interface ContentBlockAttribute {
	localName: string;
	namespaceURI: string | null;
	prefix: string | null;
	value: string;
}

/** A heading, paragraph, picture, list, and so on. Ids grow in the order of the tree. */
export interface IContentBlock {
	contains(other: IContentBlock): boolean;
	equals(other: IContentBlock): boolean;
	getAttributes(): readonly ContentBlockAttribute[];
	getBlockClass(): ContentBlockClass;
	getBlockType(): string;
	getChildren(): readonly IContentBlock[];
	getContentBlockTree(): IContentBlockTree;
	/** Of `length` characters from `startOffset`; of the whole block without them. */
	getContentLocation(startOffset?: number, length?: number): IContentLocation;
	getId(): number;
	getLanguage(): string | null;
	getLocator(startOffset?: number, length?: number): Locator;
	getMarks(): readonly ContentBlockMark[];
	/** For embedders. */
	getNextSibling(): IContentBlock | null;
	getParent(): IContentBlock | null;
	/** For embedders. */
	getPreviousSibling(): IContentBlock | null;
	/** Null for blocks that are no media. */
	getResourceHrefs(): readonly string[] | null;
	getTextContent(): string;
	isAfter(other: IContentBlock): boolean;
	/** For embedders. */
	isBefore(other: IContentBlock): boolean;
	/** For embedders. */
	isLeaf(): boolean;
	toSerializableData(options?: ContentBlockDataOptions): unknown;
}

/** In the text of a block. */
export interface TextStretch {
	readonly start: number;
	/** Exclusive. */
	readonly end: number;
}

/**
 * A stretch of a block's text that is not part of what a reader reads there: the reading over a word, what isn't
 * displayed, or a hyphen that only a line's end put there.
 */
export interface TextAside extends TextStretch {
	readonly kind: "READING" | "HIDDEN" | "HYPHEN";
}

/** Between two characters of a block's text. */
export interface TextPoint {
	readonly block: IContentBlock;
	readonly offset: number;
}

export interface BlockTextLayout {
	/** In the order of the text, none over another. */
	readonly asides: readonly TextAside[];
	/** What readings stand over, in order. */
	readonly wordsWithReadings?: readonly TextStretch[] | undefined;
	/** Whether the text goes on where that of the block before it ended: with the same word, perhaps. */
	readonly isContinuation: boolean;
	/** Whether such a text is only a piece of the one before it. Notes and their like are not: voices pause there. */
	readonly isFragment?: boolean | undefined;
}

/** Tells how the texts of a document's blocks read on its page. */
export interface ITextLayout {
	/** Of a block with a text. What isn't displayed at all is one aside. */
	describe(block: IContentBlock): BlockTextLayout;
}

export interface IContentBlockTree {
	/** Of the characters between two points. They may lie in different blocks, the first one read before the other. */
	createTextLocation(start: TextPoint, end: TextPoint): IContentLocation;
	/** For embedders. */
	destroy(): void;
	fetchTextLayout(): Promise<ITextLayout>;
	getContentBlockById(id: number): IContentBlock | null;
	/** The top-level blocks. */
	getContentBlocks(): readonly IContentBlock[];
	getReaderDocument(): IReaderDocument;
	toSerializableData(options?: ContentBlockDataOptions): unknown;
}

/** The block found at or near a content location. */
export interface IContentBlockTarget {
	getAnchorPoint(): ContentBlockTargetAnchorPoint;
	getCharLength(): number;
	getCharOffset(): number;
	getContentBlock(): IContentBlock;
}
