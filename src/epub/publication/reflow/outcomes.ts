/*
 * Turns a chosen page end into the finished result of a page, which holds the content taken out of
 * the document and the figures on shrinking and empty space. Forced, unforced and emergency ends
 * all pass through one helper that records the candidates, shrinks elements and only then cuts,
 * since each step needs the nodes as the step before left them. When no break point is to be had
 * and nothing more can be laid out, or when the rest is the last page, the content is moved out
 * whole without a cut.
 */
import { cloneNode, createFragment } from "../../../core/dom/documentMembers.ts";
import { moveChildren } from "../../../core/dom/moveChildren.ts";
import {
	type BreakPointEvaluation,
	evaluateBreakPoint,
	findTightestRoom,
	whitespaceRatioOf,
} from "./breaks/evaluation.ts";
import type { ForcedBreakPoint } from "./breaks/ForcedBreakPoint.ts";
import { ScopeBreakPoint } from "./breaks/ScopeBreakPoint.ts";
import { cutAtBreakPoint } from "./cutAtBreakPoint.ts";
import { replaceMarker, usedMarkerText } from "./ForcedBreakCollector.ts";
import { processShrinkableElements } from "./processShrinkableElements.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import { type ReflowRunState, WalkState } from "./ReflowRunState.ts";
import { type IReflowDocument, type ReflowResult, ReflowResultType } from "./reflowTypes.ts";
import type { RootScope } from "./scopes/RootScope.ts";

/** The page ends where the book or the host demands it. */
export function cutForcedPage(
	document: IReflowDocument,
	breakPoint: ForcedBreakPoint,
	config: ReflowEngineConfig,
): ReflowResult {
	const evaluation = evaluateBreakPoint(breakPoint, config);
	// The helper sets `forcedBreak` to null, so the real one has to come after the spread.
	const result = {
		...cutEvaluatedPage(ReflowResultType.FORCED, document, evaluation, [evaluation], true, config),
		forcedBreak: breakPoint.forcedBreak,
	};
	// Evaluation, shrinking and cutting are over by now, so they still met the marker with its old
	// text.
	if (breakPoint.markerElement) {
		replaceMarker(breakPoint.markerElement, usedMarkerText);
	}
	return result;
}

/** The page ends at the cheapest of the candidates, which come sorted. */
export function cutUnforcedPage(
	document: IReflowDocument,
	best: BreakPointEvaluation,
	evaluations: readonly BreakPointEvaluation[],
	config: ReflowEngineConfig,
): ReflowResult {
	// Elements shrink only if this break point counts on it. Forced and emergency pages pass true
	// in any case.
	const isShrinking = best.breakPoint.shrinkingEnabled;
	return cutEvaluatedPage(ReflowResultType.UNFORCED, document, best, evaluations, isShrinking, config);
}

/**
 * No page end is acceptable: the first leaf gets a page of its own, which is then scaled to fit. Null when there is
 * nothing after it only because that wasn't laid out yet.
 */
export function cutEmergencyPage(
	document: IReflowDocument,
	rootScope: RootScope,
	state: ReflowRunState,
	config: ReflowEngineConfig,
): ReflowResult | null {
	const leaf = rootScope.getNextLeaf(true);
	const breakPoint = leaf && ScopeBreakPoint.afterNode(leaf.getEndNode(), leaf, true);
	// Without a leaf or a break after it, `layOutMore` decides: if it reports more, null goes back
	// before anything was cut or shrunk, otherwise the rest becomes the emergency page.
	if (!breakPoint) {
		return document.layOutMore()
			? null
			: takeAllContent(ReflowResultType.EMERGENCY, document, rootScope, state, config);
	}
	const evaluation = evaluateBreakPoint(breakPoint, config);
	const { shrinkAmountRequiredPx: required, shrinkAmountRegisteredPx: registered } = evaluation;
	// Replaces the factor of the evaluation. Only what the registered elements cannot give up is
	// left for scaling: with 300 px required, 100 px registered and a page of 800 px it is 200 /
	// 800 = 0.25, and never below 0.
	return {
		...cutEvaluatedPage(ReflowResultType.EMERGENCY, document, evaluation, [evaluation], true, config),
		pageShrinkFactor: Math.max(0, required - registered) / rootScope.getPageContentHeight(true),
	};
}

/** All that is left makes the last page. */
export function takeAllContent(
	type: ReflowResultType,
	document: IReflowDocument,
	rootScope: RootScope,
	state: ReflowRunState,
	config: ReflowEngineConfig,
): ReflowResult {
	const pageHeight = rootScope.getPageContentHeight(true);
	const isShrinking =
		type === ReflowResultType.EMERGENCY || state.walkState === WalkState.SEEKING_SHRINK_OVERFLOW;
	// A root without any leaf is measured itself. This has to happen before the children move out
	// below, as the room is that after the last of them.
	const last = rootScope.getPreviousLeaf(true) ?? rootScope;
	const room = findTightestRoom(last, last.getRemainingWhiteSpaceAfter(false), isShrinking);
	// Negative whitespace is overflow: -40 requires 40 px of shrinking, while 120 requires none.
	const required = Math.max(0, -room.whitespace);
	const registered = rootScope.getTotalShrinkableAmount();
	const shrunkElements = isShrinking
		? processShrinkableElements(rootScope, required, registered, config)
		: [];
	// The root element stays in the document, emptied, and a shallow copy of it carries the
	// children, so that the page keeps the root's tag and attributes.
	const pageContent = createFragment(rootScope.element.ownerDocument);
	const piece = cloneNode(rootScope.element, false);
	moveChildren(rootScope.element, piece);
	pageContent.appendChild(piece);
	document.onAllContentConsumed();
	// There is no break here, hence no container, offset or candidates. The shrink figures were
	// taken before the move and are still those of this content.
	return {
		type,
		containerType: null,
		containerPath: [],
		breakOffset: null,
		pageContent,
		insertedNodes: [],
		forcedBreak: null,
		candidateEvaluations: null,
		shrunkElements,
		shrinkAmountRequiredPx: required,
		shrinkAmountRegisteredPx: registered,
		pageShrinkFactor: Math.max(0, required - registered) / pageHeight,
		whitespaceRatio: whitespaceRatioOf(room, pageHeight),
	};
}

function cutEvaluatedPage(
	type: ReflowResultType,
	document: IReflowDocument,
	evaluation: BreakPointEvaluation,
	evaluations: readonly BreakPointEvaluation[],
	isShrinking: boolean,
	config: ReflowEngineConfig,
): ReflowResult {
	const { breakPoint, shrinkAmountRequiredPx, shrinkAmountRegisteredPx } = evaluation;
	// The records name the nodes around the break as they are before the cut.
	const candidateEvaluations = evaluations.map((each) => each.toRecord());
	// Must come before the cut, because the scope before the break point describes content that
	// the cut takes away. The amounts come from the evaluation and are not measured again.
	const shrunkElements = isShrinking
		? processShrinkableElements(
				breakPoint.getScopeBeforeBreakPoint(),
				shrinkAmountRequiredPx,
				shrinkAmountRegisteredPx,
				config,
			)
		: [];
	return {
		type,
		...cutAtBreakPoint(document, breakPoint, config),
		forcedBreak: null,
		candidateEvaluations,
		shrunkElements,
		shrinkAmountRequiredPx,
		shrinkAmountRegisteredPx,
		pageShrinkFactor: evaluation.pageShrinkFactor,
		whitespaceRatio: evaluation.whitespaceRatio,
	};
}
