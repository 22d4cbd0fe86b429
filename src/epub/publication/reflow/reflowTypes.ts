import type { RootScope } from "./scopes/RootScope.ts";

export const ReflowResultType = {
	/** The page ends at a forced break. */
	FORCED: "FORCED",
	/** The page ends at the cheapest candidate. */
	UNFORCED: "UNFORCED",
	/** Nothing acceptable was found: the page holds the first leaf only, or all content. */
	EMERGENCY: "EMERGENCY",
	/** Everything that was left fits on the page. */
	ALL_CONTENT: "ALL_CONTENT",
} as const;
export type ReflowResultType = (typeof ReflowResultType)[keyof typeof ReflowResultType];

/** Where a break lies: between the children of an element, or inside a text node. */
export const BreakContainerType = { ELEMENT: 1, TEXT: 3 } as const;
export type BreakContainerType = (typeof BreakContainerType)[keyof typeof BreakContainerType];

/** The content that is cut into pages, one page from its front per run. */
export interface IReflowDocument {
	/** True when nothing is left to cut. */
	isEmpty(): boolean;
	/** Called at the start of every run that has content. */
	mount(): void;
	getContentRootElement(): Element | null;
	getPageMeasurer(): IReflowPageMeasurer;
	/** Where the layout ends so far; null when it holds all content. */
	getLastNode(): Node | null;
	/** A run came to the last node before its page was full. Answers whether there is more now: so many stretches. */
	layOutMore(stretches?: number): boolean;
	/** Takes the next step in laying out these stretches. Answers whether there was one: the page can't be read before. */
	takeStep(): boolean;
	/** Finds the elements whose styles count or open quotes; null when there are none. */
	getCountingSelector(): string | null;
	/** What they find is marked before its parent is cut, each with its index. */
	getSiblingSelectors(): readonly string[];
	/** A run took all that was left as one page: from now on the document is empty. */
	onAllContentConsumed(): void;
}

/** The far part of a long chapter, which isn't laid out before the cutting comes near it. */
export type IReflowContinuation = Pick<IReflowDocument, "getLastNode" | "layOutMore" | "takeStep">;

/** The size of a page, in the CSS pixels of the frame. */
export interface IReflowPageMeasurer {
	/** For embedders. */
	isPageMeasurerFor(rootScope: RootScope): boolean;
	getPageHeight(rootScope: RootScope): number;
	/** The lowest offset that content may reach, bottom padding included. */
	getPageOffsetBottomLimit(rootScope: RootScope): number;
	getPagePaddingBottom(rootScope: RootScope): number;
	getPagePaddingTop(rootScope: RootScope): number;
}

export interface NodeAttribute {
	name: string;
	value: string;
}

export interface NodeDescription {
	nodeName: string;
	/** Null for anything but an element. */
	attributes: NodeAttribute[] | null;
}

/** What caused a forced break. */
export interface ForcedBreakInfo {
	nodeName: string;
	position: "before" | "after" | "marker";
	/** The detector's answer, such as "page", "left" or "recto". */
	mode: string;
	attributes: NodeAttribute[];
}

/** What the plugins of one role said about one node; there is none when all of them said 0. */
export interface PenaltyRecord {
	entries: { plugin: string; penalty: number }[];
	penalty: number;
	nodeName: string;
	attributes: NodeAttribute[] | null;
}

/** The score of one break point, as plain values. */
export interface BreakPointEvaluationRecord {
	breakPath: NodeDescription[];
	breakOffset: number;
	breakBeforeNodeInfo: NodeDescription | null;
	fragmentation: PenaltyRecord[];
	orphans: PenaltyRecord[];
	widows: PenaltyRecord[];
	shrinkingEnabled: boolean;
	shrinkPenalty: number;
	shrinkAmountRequiredPx: number;
	shrinkAmountRegisteredPx: number;
	pageShrinkFactor: number;
	whitespacePenalty: number;
	whitespaceRatio: number;
	totalPenalty: number;
	valid: boolean;
}

export interface ShrunkElement {
	element: Element;
	shrinkAmount: number;
	maxShrinkAmount: number;
}

/** Its place, in child indexes from the content root. */
export interface InsertedNode {
	readonly path: readonly number[];
	readonly offset: number;
}

/** One page and how it was found. */
export interface ReflowResult {
	type: ReflowResultType;
	/** Null, like `breakOffset`, when all content was taken and nothing was cut. */
	containerType: BreakContainerType | null;
	/** Child indexes from the content root down to the container of the break. */
	containerPath: number[];
	breakOffset: number | null;
	/** Holds one element: the piece of the content root that makes the page. */
	pageContent: DocumentFragment;
	/** What the rest of the content needs and the book doesn't have there, outer and earlier ones first. */
	insertedNodes: readonly InsertedNode[];
	forcedBreak: ForcedBreakInfo | null;
	candidateEvaluations: BreakPointEvaluationRecord[] | null;
	shrunkElements: ShrunkElement[];
	/** By how much the content overflows the page. */
	shrinkAmountRequiredPx: number;
	/** How much of that the media on the page can give up. */
	shrinkAmountRegisteredPx: number;
	pageShrinkFactor: number;
	whitespaceRatio: number;
}
