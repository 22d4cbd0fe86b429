import type { ForcedBreakPoint } from "./breaks/ForcedBreakPoint.ts";
import type { ScopeBreakPoint } from "./breaks/ScopeBreakPoint.ts";
import type { RootScope } from "./scopes/RootScope.ts";

/** How far the walk through the page has come. */
export const WalkState = {
	/** Everything fits so far. */
	SEEKING_OVERFLOW: 1,
	/** Something overflows, but shrinking media may still help. */
	SEEKING_SHRINK_OVERFLOW: 2,
	/** The page end is passed. One more leaf is read, so that every break has content after it. */
	LOOKAHEAD: 3,
	DONE: 4,
} as const;
export type WalkState = (typeof WalkState)[keyof typeof WalkState];

/** What one run found out on its walk. */
export class ReflowRunState {
	walkState: WalkState = WalkState.SEEKING_OVERFLOW;
	rootScope: RootScope | null = null;
	/** In the order they were met. */
	readonly forcedBreakPoints: ForcedBreakPoint[] = [];
	readonly candidatesWithoutShrinking: ScopeBreakPoint[] = [];
	readonly candidatesWithShrinking: ScopeBreakPoint[] = [];
	/** Whether a scope fits only because media shrink. */
	shrinkHelps = false;
	/** Whether the next leaf to close ends the walk. */
	isNextLeafLast = false;

	isSeeking(): boolean {
		return this.walkState < WalkState.LOOKAHEAD;
	}

	isDone(): boolean {
		return this.walkState === WalkState.DONE;
	}
}
