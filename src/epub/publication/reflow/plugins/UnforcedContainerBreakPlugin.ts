/*
 * Offers the engine a single break candidate for a parent scope, the point right before it, and
 * turns down other scopes. The candidate is passed on as it comes and may be null, so callers have
 * to allow for an empty entry.
 */
import { ScopeBreakPoint } from "../breaks/ScopeBreakPoint.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IReflowPlugin, IUnforcedBreakDetector } from "../reflowPluginTypes.ts";
import { ParentScope } from "../scopes/ParentScope.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";

/** Lets a page end before any block. */
export class UnforcedContainerBreakPlugin implements IReflowPlugin, IUnforcedBreakDetector {
	readonly name = "UnforcedContainerBreakPlugin";

	install(config: ReflowEngineConfig): void {
		config.unforcedBreakDetectors.push(this);
	}

	isUnforcedBreakDetectorFor(scope: ReflowScope): boolean {
		return scope instanceof ParentScope;
	}

	getUnforcedBreakPointCandidates(scope: ReflowScope, shrinkingEnabled: boolean): (ScopeBreakPoint | null)[] {
		return [ScopeBreakPoint.beforeScope(scope, shrinkingEnabled)];
	}
}
