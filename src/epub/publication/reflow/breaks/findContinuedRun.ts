/*
 * Finds the run of lines that a break splits, by comparing the scopes of the content on both
 * sides.
 */
import { RangeScope } from "../scopes/RangeScope.ts";
import type { BreakPoint } from "./BreakPoint.ts";
import { ScopeBreakPoint } from "./ScopeBreakPoint.ts";

/** The lines that go on after the break. */
export function findContinuedRun(breakPoint: BreakPoint): RangeScope | null {
	// Forced breaks give null. Validity comes first, as the getters below throw.
	if (!(breakPoint instanceof ScopeBreakPoint) || !breakPoint.isValid()) {
		return null;
	}
	const { scope } = breakPoint.getDeepestOrphan();
	return scope instanceof RangeScope && scope === breakPoint.getDeepestWidow().scope ? scope : null;
}
