import {
	firstElementChildOf,
	isHtmlElement,
	localNameOf,
	offsetParentOf,
} from "../../../../core/dom/documentMembers.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "../ReflowEngineError.ts";
import { ParentScope } from "../scopes/ParentScope.ts";
import type { RootScope } from "../scopes/RootScope.ts";
import { ContainerMeasurer, type Edge } from "./ContainerMeasurer.ts";

/** Measures a block. */
export class ParentScopeMeasurer extends ContainerMeasurer {
	private childOffsetBottomLimit: number | undefined;
	private readonly paddingBottom: number;
	private readonly borderBottom: number;
	private readonly zoom: number;
	private containingScope: ParentScope | null | undefined;

	constructor(
		private readonly scope: ParentScope,
		isZoomSupported: boolean,
	) {
		super(scope.rfElement, scope.parent, scope.root);
		this.paddingBottom = this.style.getStyleAsNumber("paddingBottom");
		this.borderBottom = this.style.getStyleAsNumber("borderBottomWidth");
		this.zoom = (isZoomSupported && this.style.getStyleAsNumber("zoom")) || 1;
	}

	override getChildOffsetBottomLimitWithoutMargin(withPadding: boolean): number {
		this.childOffsetBottomLimit ??= this.measureChildOffsetBottomLimit() / this.zoom;
		// When the last child ends the element, its border has to fit as well.
		return this.childOffsetBottomLimit - (withPadding ? 0 : this.paddingBottom + this.borderBottom);
	}

	override getOffsetBottomLimit(): number {
		return (this.getOuterBottomLimit() - this.getTotalMarginBottom(0, 0)) / this.zoom;
	}

	override getTotalVerticalPaddingAndBorder(): number {
		const outer = this.position === "absolute" ? this.getContainingScope()?.parent : this.parent;
		return (
			this.paddingBottom +
			this.borderBottom +
			this.style.getStyleAsNumber("paddingTop") +
			this.style.getStyleAsNumber("borderTopWidth") +
			(outer?.getMeasurer().getTotalVerticalPaddingAndBorder() ?? 0)
		);
	}

	protected override getContainingScope(): ParentScope | null {
		if (this.containingScope === undefined) {
			const { element } = this.scope;
			this.containingScope =
				this.position === "absolute" ? scopeOf(offsetParentOf(element), this.root) : null;
		}
		return this.containingScope;
	}

	protected override isMarginJoined(edge: Edge): boolean {
		return (
			this.style.getStyleAsNumber(`border${edge}Width`) === 0 &&
			this.style.getStyleAsNumber(`padding${edge}`) === 0
		);
	}

	/** Children of a positioned element report their offsets from its top, all others from further up. */
	private measureChildOffsetBottomLimit(): number {
		const outerLimit = this.getOuterBottomLimit();
		switch (this.position) {
			case "static":
				return this.isOffsetParent() ? outerLimit - this.getChildOrigin() : outerLimit;
			case "absolute":
			case "fixed":
			case "relative":
			case "sticky":
			// The name that Safari reports before version 13.
			case "-webkit-sticky":
				return outerLimit - this.getChildOrigin();
			default:
				throw new ReflowEngineError(ReflowEngineErrorType.UNKNOWN_CSS_POSITION, this.position);
		}
	}

	/**
	 * Transforms and the like make a static element one, which only its children can tell. They name the body
	 * too, though their offsets count from the top of the page.
	 */
	private isOffsetParent(): boolean {
		const { element, parent } = this.scope;
		const child = firstElementChildOf(element);
		return (
			isTablePart(element) || (parent !== null && isHtmlElement(child) && offsetParentOf(child) === element)
		);
	}

	private getChildOrigin(): number {
		return this.scope.getOffsetTop() + this.style.getStyleAsNumber("borderTopWidth");
	}
}

/** The block that an offset parent belongs to. */
export function scopeOf(offsetParent: Element | null, root: RootScope): ParentScope | null {
	const scope = offsetParent && root.getScopeForNode(offsetParent);
	return scope instanceof ParentScope ? scope : (scope?.parent ?? null);
}

/** These serve as offset parents without being positioned. */
export function isTablePart(element: Element): boolean {
	return /^(table|td|th)$/i.test(localNameOf(element));
}
