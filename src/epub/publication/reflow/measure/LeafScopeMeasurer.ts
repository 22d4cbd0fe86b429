/*
 * Sets the bottom limit of an element that is placed as a whole: the outer limit less the margins
 * up to the root, both worked out by the base class. What depends on content is refused, or
 * answered by the parent.
 */
import { offsetParentOf } from "../../../../core/dom/documentMembers.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "../ReflowEngineError.ts";
import type { AtomicElementScope } from "../scopes/leafScopes.ts";
import type { ParentScope } from "../scopes/ParentScope.ts";
import { ContainerMeasurer } from "./ContainerMeasurer.ts";
import { isTablePart, scopeOf } from "./ParentScopeMeasurer.ts";

/** Measures an SVG or MathML element, which has no blocks inside. */
export class LeafScopeMeasurer extends ContainerMeasurer {
	readonly #scope: AtomicElementScope;

	constructor(scope: AtomicElementScope) {
		super(scope.rfElement, scope.parent, scope.root);
		this.#scope = scope;
	}

	override getChildOffsetBottomLimitWithoutMargin(): number {
		throw new ReflowEngineError(ReflowEngineErrorType.CHILD_OFFSET_BOTTOM_LIMIT_NOT_SUPPORTED);
	}

	override getOffsetBottomLimit(): number {
		return this.getOuterBottomLimit() - this.getTotalMarginBottom(0, 0);
	}

	/**
	 * Counts from the parent outwards; the element's own padding and border are not in the sum.
	 */
	override getTotalVerticalPaddingAndBorder(): number {
		return this.#scope.parent.getMeasurer().getTotalVerticalPaddingAndBorder();
	}

	protected override getContainingScope(): ParentScope | null {
		if (this.position !== "absolute") {
			return null;
		}
		// SVG and MathML elements have no offsetParent of their own, so the search starts at the
		// parent and goes on from its offset parent.
		const { parent, root } = this.#scope;
		const isInParent = parent.rfElement.getStyle("position") !== "static" || isTablePart(parent.element);
		return isInParent ? parent : scopeOf(offsetParentOf(parent.element), root);
	}

	protected override isMarginJoined(): boolean {
		return false;
	}
}
