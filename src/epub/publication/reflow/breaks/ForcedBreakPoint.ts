import type { ForcedBreakInfo } from "../reflowTypes.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";
import type { RootScope } from "../scopes/RootScope.ts";
import { BreakPoint } from "./BreakPoint.ts";
import { findScopeBefore } from "./neighbours.ts";
import type { BreakPlace } from "./placement.ts";

/** A page end that the book or the host demands. It is placed without a look at the content around it. */
export class ForcedBreakPoint extends BreakPoint {
	constructor(
		place: BreakPlace,
		rootScope: RootScope,
		shrinkingEnabled: boolean,
		readonly forcedBreak: ForcedBreakInfo,
		/** The element that only marks the page end, if one does. */
		readonly markerElement: Element | null,
	) {
		super(place, rootScope, shrinkingEnabled);
	}

	override getScopeBeforeBreakPoint(): ReflowScope | null {
		return findScopeBefore(this, this.rootScope, this.rootScope);
	}

	protected override getNearScope(): ReflowScope {
		return this.rootScope;
	}
}
