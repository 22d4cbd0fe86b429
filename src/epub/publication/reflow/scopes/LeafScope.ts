/*
 * Works out how much room is left for content that has no offsets to read. The parent's text
 * limit, an offset in CSS pixels, is turned into a screen position, the distance to the leaf's own
 * box is taken there, and the result is scaled back to CSS pixels.
 */
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { ParentScope } from "./ParentScope.ts";
import { ReflowScope } from "./ReflowScope.ts";

/** Content that has no layout of its own to ask: its parent's serves it. */
export abstract class LeafScope extends ReflowScope {
	constructor(
		config: ReflowEngineConfig,
		override readonly parent: ParentScope,
	) {
		super(config, parent);
	}

	override getScopeForNode(node: Node): ReflowScope | null {
		return this.containsNode(node, true) ? this : null;
	}

	/** The parent's offset limit, carried over to the screen along the parent's own edges. */
	override getClientRectBottomLimit(withShrink: boolean): number {
		const box = this.parent.getBoundingClientRect();
		const offsetHeight = this.parent.getOffsetHeight();
		// With no offset height there is no ratio to take; a box that is flat too then gives a
		// scale of 1.
		const scale = offsetHeight > 0 ? box.height / offsetHeight : box.height + 1;
		const shrink = withShrink ? this.getTotalShrinkableAmount() : 0;
		// Box top 100, limit 900, offset top 200 and scale 0.5 give 100 + 700 * 0.5 = 450.
		return box.top + (this.parent.getTextOffsetBottomLimit() + shrink - this.parent.getOffsetTop()) * scale;
	}

	override getRemainingWhiteSpaceAfter(withShrink: boolean): number {
		return this.#roomBelow(this.getBoundingClientRect().bottom, withShrink);
	}

	override getRemainingWhiteSpaceBefore(withShrink: boolean): number {
		return this.#roomBelow(this.getBoundingClientRect().top, withShrink);
	}

	override getTotalNonUsableWhitespace(): number {
		const measurer = this.parent.getMeasurer();
		return (
			measurer.getTotalMarginBottom(0, 0) +
			measurer.getTotalMarginTop(0, 0) +
			measurer.getTotalVerticalPaddingAndBorder()
		);
	}

	#roomBelow(clientY: number, withShrink: boolean): number {
		return (this.getClientRectBottomLimit(withShrink) - clientY) * this.parent.getClientRectScalingFactor();
	}
}
