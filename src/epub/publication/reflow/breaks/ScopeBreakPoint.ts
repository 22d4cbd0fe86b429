/*
 * Ties a break point to one scope and starts the search for its neighbours there instead of at the
 * root. The static factories first move the break outwards to the widest ancestor that shares the
 * node's edge, and then build it only if content lies on the far side, so callers have to handle
 * null. Orphan and widow are found on first demand by the base class; the getters here throw where
 * its own answer null, so `isValid()` has to be asked before them.
 */
import { isElement, isText, nextSiblingOf, previousSiblingOf } from "../../../../core/dom/documentMembers.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "../ReflowEngineError.ts";
import { RangeScope } from "../scopes/RangeScope.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";
import { BreakPoint } from "./BreakPoint.ts";
import { findScopeBefore, type Neighbour } from "./neighbours.ts";
import { type BreakPlace, climbToEnd, climbToStart, placeAfter, placeBefore } from "./placement.ts";

/** A page end that a plugin proposes for one scope. */
export class ScopeBreakPoint extends BreakPoint {
	readonly #scopeBefore: ReflowScope | null;

	constructor(
		place: BreakPlace,
		/** The scope it is proposed for. */
		readonly scope: ReflowScope,
		shrinkingEnabled: boolean,
	) {
		super(place, scope.root, shrinkingEnabled);
		// `cutAtBreakPoint` can split only an element or a text, so other containers are refused
		// here already.
		if (!isElement(place.container) && !isText(place.container)) {
			throw new ReflowEngineError(ReflowEngineErrorType.ILLEGAL_BREAK_POINT_CONTAINER);
		}
		// Looked up once, so the answer stays that of the document at construction.
		this.#scopeBefore = findScopeBefore(place, scope, scope.root);
	}

	/** Null when no content would stay before the break. */
	static beforeNode(node: Node, scope: ReflowScope, shrinkingEnabled: boolean): ScopeBreakPoint | null {
		// With a heading before a section, the section's first paragraph climbs to the section:
		// the break lands in their common parent, at the section's index.
		const reached = climbToStart(node, scope.root.element);
		const place = reached && placeBefore(reached);
		if (!place) {
			return null;
		}
		// Inside a run, a sibling before the break that belongs to the same run is enough;
		// otherwise an earlier leaf must exist.
		const hasContentBefore =
			isInRun(scope, previousSiblingOf(reached)) || scope.getPreviousLeaf(true) !== null;
		return hasContentBefore ? new ScopeBreakPoint(place, scope, shrinkingEnabled) : null;
	}

	/** Null when no content would stay after the break. */
	static afterNode(node: Node, scope: ReflowScope, shrinkingEnabled: boolean): ScopeBreakPoint | null {
		const reached = climbToEnd(node, scope.root.element);
		const place = reached && placeAfter(reached);
		if (!place) {
			return null;
		}
		const hasContentAfter = isInRun(scope, nextSiblingOf(reached)) || scope.getNextLeaf(true) !== null;
		return hasContentAfter ? new ScopeBreakPoint(place, scope, shrinkingEnabled) : null;
	}

	static beforeScope(scope: ReflowScope, shrinkingEnabled: boolean): ScopeBreakPoint | null {
		return ScopeBreakPoint.beforeNode(scope.getStartNode(), scope, shrinkingEnabled);
	}

	override getScopeBeforeBreakPoint(): ReflowScope | null {
		return this.#scopeBefore;
	}

	override getDeepestOrphan(): Neighbour {
		const orphan = this.findDeepestOrphan();
		if (!orphan) {
			throw new ReflowEngineError(ReflowEngineErrorType.ORPHAN_NOT_FOUND);
		}
		return orphan;
	}

	override getDeepestWidow(): Neighbour {
		const widow = this.findDeepestWidow();
		if (!widow) {
			throw new ReflowEngineError(ReflowEngineErrorType.WIDOW_NOT_FOUND);
		}
		return widow;
	}

	protected override getNearScope(): ReflowScope {
		return this.scope;
	}
}

/**
 * The sibling may be null at the edge of its parent, which counts as outside the run.
 */
function isInRun(scope: ReflowScope, node: Node | null): boolean {
	return node !== null && scope instanceof RangeScope && scope.containsNode(node);
}
