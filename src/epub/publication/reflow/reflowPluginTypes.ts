import type { BreakPoint } from "./breaks/BreakPoint.ts";
import type { ScopeBreakPoint } from "./breaks/ScopeBreakPoint.ts";
import type { RfElement } from "./dom/RfElement.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import type { RangeScope } from "./scopes/RangeScope.ts";
import type { ReflowScope } from "./scopes/ReflowScope.ts";

/**
 * Everything the engine knows about good and bad page ends comes from plugins. A plugin reads the layout and
 * never changes the document: a write between two reads would cost a whole layout.
 */
export interface IReflowPlugin {
	readonly name: string;
	/** Adds the plugin to the role lists of the configuration. */
	install(config: ReflowEngineConfig): void;
}

/**
 * Distances of one scope, margins and paddings of its ancestors included. Margin runs are the largest
 * positive and the smallest negative margin collected from below.
 */
export interface IReflowContainerMeasurer {
	/** How low the content of the scope's children may reach, in the offsets those children report. */
	getChildOffsetBottomLimitWithoutMargin(withPadding: boolean): number;
	/** How low the scope's own box may reach. */
	getOffsetBottomLimit(): number;
	getTotalMarginBottom(positiveRun: number, negativeRun: number): number;
	getTotalMarginTop(positiveRun: number, negativeRun: number): number;
	getTotalVerticalPaddingAndBorder(): number;
}

export interface IContainerMeasurerFactory {
	isContainerMeasurerFactoryFor(scope: ReflowScope): boolean;
	createContainerMeasurer(scope: ReflowScope): IReflowContainerMeasurer;
}

export interface IElementFragmenter {
	isFragmenterForElement(element: Element, offset: number): boolean;
	/** Answers a new element with the children before the offset; the given one keeps the rest. */
	breakElement(element: Element, offset: number): Element;
}

export interface ITextFragmenter {
	isFragmenterForText(text: Text, offset: number): boolean;
	/** Answers a new text with what stands before the offset; the given one keeps the rest. */
	breakText(text: Text, offset: number): Text;
}

/** Answers break modes such as "page", or null. */
export interface IForcedBreakDetector {
	detectForcedBreakBefore(element: RfElement, isXml: boolean): string | null;
	detectForcedBreakAfter(element: RfElement, isXml: boolean): string | null;
	/** An element that only marks a page end. */
	detectForcedBreakMarker?(element: RfElement, isXml: boolean): string | null;
}

export interface IFragmentableDetector {
	isFragmentableDetectorFor(element: RfElement, isXml: boolean): boolean;
	isElementFragmentable(element: RfElement, isXml: boolean): boolean;
}

export interface IUnforcedBreakDetector {
	isUnforcedBreakDetectorFor(scope: ReflowScope): boolean;
	getUnforcedBreakPointCandidates(scope: ReflowScope, shrinkingEnabled: boolean): (ScopeBreakPoint | null)[];
}

/**
 * Penalties are numbers; negative ones make a break cheaper. `nodesBelow` is what follows the node on the way
 * down to the break or to the content beside it, `fragmented` says whether the break splits the node.
 */
export interface IFragmentationPenalizer {
	readonly name: string;
	getFragmentationPenalty(node: Node, nodesBelow: readonly Node[], isXml: boolean): number;
}

export interface IOrphanElementPenalizer {
	readonly name: string;
	getOrphanElementPenalty(
		element: Element,
		fragmented: boolean,
		nodesBelow: readonly Node[],
		breakPoint: BreakPoint,
	): number;
}

export interface IWidowElementPenalizer {
	readonly name: string;
	getWidowElementPenalty(
		element: Element,
		fragmented: boolean,
		nodesBelow: readonly Node[],
		breakPoint: BreakPoint,
	): number;
}

export interface IOrphanTextPenalizer {
	readonly name: string;
	getOrphanTextPenalty(scope: RangeScope, fragmented: boolean, breakPoint: BreakPoint): number;
}

export interface IWidowTextPenalizer {
	readonly name: string;
	getWidowTextPenalty(scope: RangeScope, fragmented: boolean, breakPoint: BreakPoint): number;
}

export interface IWhitespacePenalizer {
	/** Asked with the empty part of the page, from 0 to 1. */
	getWhitespacePenalty(whitespaceRatio: number): number;
}

export interface IShrinkPenalizer {
	getShrinkPenalty(requiredPx: number, registeredPx: number): number;
}

export interface IShrinkDetector {
	isShrinkDetectorFor(scope: ReflowScope): boolean;
	getMaxShrinkAmountPx(scope: ReflowScope): number;
	/** Marks what must shrink. */
	postProcessShrink?(scope: ReflowScope, shrinkAmount: number, maxShrinkAmount: number): void;
}
