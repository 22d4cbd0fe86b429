import { comparePositions } from "../../../core/dom/documentMembers.ts";
import { type BreakPointEvaluation, evaluateBreakPoint } from "./breaks/evaluation.ts";
import type { ScopeBreakPoint } from "./breaks/ScopeBreakPoint.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import type { ReflowRunState } from "./ReflowRunState.ts";
import { HiddenScope } from "./scopes/leafScopes.ts";
import type { ReflowScope } from "./scopes/ReflowScope.ts";

/**
 * Prices the candidates that the walk found, the cheapest first. While one costs something or leaves much of
 * the page empty, the leaf before it joins in.
 */
export function findUnforcedBreaks(
	state: ReflowRunState,
	config: ReflowEngineConfig,
): BreakPointEvaluation[] {
	const queue: ScopeBreakPoint[] = [];
	const visitedScopes = new Set<ReflowScope>();
	const enqueue = (candidates: readonly ScopeBreakPoint[]) => {
		for (const candidate of candidates) {
			if (!queue.some((queued) => queued.equals(candidate))) {
				queue.push(candidate);
				visitedScopes.add(candidate.scope);
			}
		}
	};
	enqueue(state.candidatesWithoutShrinking);
	enqueue(state.candidatesWithShrinking);
	enqueue(findCandidatesBetween(state, config));

	const evaluations: BreakPointEvaluation[] = [];
	// The queue grows while it is taken.
	for (const candidate of queue) {
		const evaluation = evaluateBreakPoint(candidate, config);
		if (evaluation.valid) {
			evaluations.push(evaluation);
		}
		const leafBefore = isWorthWidening(evaluation, config) ? getLeafBefore(candidate.scope) : null;
		if (leafBefore && !visitedScopes.has(leafBefore)) {
			visitedScopes.add(leafBefore);
			enqueue(config.getUnforcedBreakPointCandidates(leafBefore, candidate.shrinkingEnabled));
		}
	}
	return evaluations.sort(
		(a, b) => a.totalPenalty - b.totalPenalty || compareLaterFirst(a.breakPoint, b.breakPoint),
	);
}

/** Leaves that fit only when media shrink, between the end of the page without shrinking and that with it. */
function findCandidatesBetween(state: ReflowRunState, config: ReflowEngineConfig): ScopeBreakPoint[] {
	const candidates: ScopeBreakPoint[] = [];
	const end = state.candidatesWithoutShrinking[0]?.scope;
	let leaf = state.candidatesWithShrinking[0]?.scope.getPreviousLeaf(false) ?? null;
	while (leaf && leaf !== end) {
		if (!isNothing(leaf)) {
			candidates.push(...config.getUnforcedBreakPointCandidates(leaf, true));
		}
		leaf = leaf.getPreviousLeaf(false);
	}
	return candidates;
}

function isWorthWidening(evaluation: BreakPointEvaluation, config: ReflowEngineConfig): boolean {
	return (
		!evaluation.valid ||
		(!evaluation.breakPoint.shrinkingEnabled &&
			(evaluation.penaltyWithoutWhitespace !== 0 ||
				evaluation.whitespaceRatio < config.minBreakPointSearchRatio))
	);
}

function getLeafBefore(scope: ReflowScope): ReflowScope | null {
	let first = scope;
	while (first.children[0]) {
		first = first.children[0];
	}
	let leaf = first.getPreviousLeaf(false);
	while (leaf && isNothing(leaf)) {
		leaf = leaf.getPreviousLeaf(false);
	}
	return leaf;
}

/**
 * A page could just as well end behind it. There may be thousands in a row, and each candidate among them takes as long as
 * all of them.
 */
function isNothing(leaf: ReflowScope): boolean {
	// Columns of a table have its height.
	return leaf instanceof HiddenScope || (!leaf.isDisplayed() && leaf.getBoundingClientRect().height === 0);
}

function compareLaterFirst(
	a: { container: Node; offset: number },
	b: { container: Node; offset: number },
): number {
	if (a.container === b.container) {
		return b.offset - a.offset;
	}
	// A container inside the other counts as following it.
	const isLater = comparePositions(a.container, b.container) & Node.DOCUMENT_POSITION_FOLLOWING;
	return isLater ? 1 : -1;
}
