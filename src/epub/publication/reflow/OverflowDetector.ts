/*
 * Moves the shared walk state on as scopes close: from seeking an overflow, through a second
 * search with shrinking where detectors for it exist, to a lookahead and then the end. Break
 * candidates found on the way are added to the same state.
 */
import { ScopeBreakPoint } from "./breaks/ScopeBreakPoint.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import { type ReflowRunState, WalkState } from "./ReflowRunState.ts";
import { ParentScope } from "./scopes/ParentScope.ts";
import { RangeScope } from "./scopes/RangeScope.ts";
import type { ReflowScope } from "./scopes/ReflowScope.ts";

/** Finds the leaf that crosses the end of the page, and ends the walk soon after it. */
export class OverflowDetector {
	readonly #config: ReflowEngineConfig;
	readonly #state: ReflowRunState;

	constructor(config: ReflowEngineConfig, state: ReflowRunState) {
		this.#config = config;
		this.#state = state;
	}

	/** Called with every scope as it closes. */
	checkClosedScope(scope: ReflowScope): void {
		// This comes before the seeking, so the leaf that starts the lookahead isn't taken for the
		// one after it.
		if (scope.isLeaf() && (!(scope instanceof ParentScope) || scope.isDisplayed())) {
			this.#lookAhead(scope);
		}
		if (this.#state.isSeeking() && scope.isDisplayed()) {
			this.#seekOverflow(scope);
		}
	}

	#lookAhead(leaf: ReflowScope): void {
		const state = this.#state;
		if (state.walkState !== WalkState.LOOKAHEAD) {
			return;
		}
		if (
			state.isNextLeafLast ||
			state.candidatesWithoutShrinking.length > 0 ||
			state.forcedBreakPoints.length > 0
		) {
			state.walkState = WalkState.DONE;
		} else {
			// With no break collected, the walk goes on to a leaf that a break can stand before,
			// and ends at the next leaf after that.
			state.isNextLeafLast = ScopeBreakPoint.beforeScope(leaf, true) !== null;
		}
	}

	#seekOverflow(scope: ReflowScope): void {
		const config = this.#config;
		const state = this.#state;
		if (state.walkState === WalkState.SEEKING_OVERFLOW) {
			if (!scope.isLeaf() || !scope.isOverflowing(false)) {
				return;
			}
			state.candidatesWithoutShrinking.push(...config.getUnforcedBreakPointCandidates(scope, false));
			if (config.shrinkDetectors.length === 0) {
				state.walkState = WalkState.LOOKAHEAD;
				return;
			}
			// No return here: the same scope is tested at once with shrinking.
			state.walkState = WalkState.SEEKING_SHRINK_OVERFLOW;
		}
		if (!scope.isOverflowing(true)) {
			state.shrinkHelps ||= scope.getTotalShrinkableAmount() > 0;
		} else if (state.shrinkHelps && scope.isLeaf()) {
			state.candidatesWithShrinking.push(...config.getUnforcedBreakPointCandidates(scope, true));
			state.walkState = WalkState.LOOKAHEAD;
		} else if (!(scope instanceof RangeScope)) {
			state.walkState = WalkState.LOOKAHEAD;
		}
	}
}
