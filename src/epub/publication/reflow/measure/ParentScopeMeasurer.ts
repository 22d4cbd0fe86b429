import {
	firstElementChildOf,
	isHtmlElement,
	localNameOf,
	offsetParentOf,
} from "../../../../core/dom/documentMembers.ts";
import { getBlockScale } from "../../../documents/layout/width/scaledBlocks.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "../ReflowEngineError.ts";
import { ParentScope } from "../scopes/ParentScope.ts";
import type { RootScope } from "../scopes/RootScope.ts";
import { ContainerMeasurer, type Edge } from "./ContainerMeasurer.ts";

/** Measures a block. */
export class ParentScopeMeasurer extends ContainerMeasurer {
	#childOffsetBottomLimit: number | undefined;
	#totalPaddingAndBorder: number | undefined;
	readonly #paddingBottom: number;
	readonly #borderBottom: number;
	readonly #zoom: number;
	readonly #scale: number;
	#containingScope: ParentScope | null | undefined;
	readonly #scope: ParentScope;

	constructor(scope: ParentScope, isZoomSupported: boolean) {
		super(scope.rfElement, scope.parent, scope.root);
		this.#scope = scope;
		this.#paddingBottom = this.style.getStyleAsNumber("paddingBottom");
		this.#borderBottom = this.style.getStyleAsNumber("borderBottomWidth");
		this.#scale = getBlockScale(scope.element);
		this.#zoom = (isZoomSupported && this.style.getStyleAsNumber("zoom")) || 1;
	}

	override getChildOffsetBottomLimitWithoutMargin(withPadding: boolean): number {
		this.#childOffsetBottomLimit ??= this.#measureChildOffsetBottomLimit() / (this.#zoom * this.#scale);
		// When the last child ends the element, its border has to fit as well.
		return this.#childOffsetBottomLimit - (withPadding ? 0 : this.#paddingBottom + this.#borderBottom);
	}

	override getOffsetBottomLimit(): number {
		const limit = (this.getOuterBottomLimit() - this.getTotalMarginBottom(0, 0)) / this.#zoom;
		const top = this.#scale === 1 ? 0 : this.#scope.getOffsetTop();
		return top + (limit - top) / this.#scale;
	}

	override getTotalVerticalPaddingAndBorder(): number {
		const outer = this.position === "absolute" ? this.getContainingScope()?.parent : this.parent;
		this.#totalPaddingAndBorder ??=
			this.#paddingBottom +
			this.#borderBottom +
			this.style.getStyleAsNumber("paddingTop") +
			this.style.getStyleAsNumber("borderTopWidth") +
			(outer?.getMeasurer().getTotalVerticalPaddingAndBorder() ?? 0);
		return this.#totalPaddingAndBorder;
	}

	/** A scaled block has a margin that takes back the room it doesn't need: nothing inside can stand there. */
	protected override getMargin(edge: Edge): number {
		const surplus =
			edge === "Bottom" && this.#scale !== 1 ? this.#scope.getOffsetHeight() * (1 - this.#scale) : 0;
		return super.getMargin(edge) + surplus;
	}

	protected override getContainingScope(): ParentScope | null {
		if (this.#containingScope === undefined) {
			const { element } = this.#scope;
			this.#containingScope =
				this.position === "absolute" ? scopeOf(offsetParentOf(element), this.root) : null;
		}
		return this.#containingScope;
	}

	protected override isMarginJoined(edge: Edge): boolean {
		return (
			this.style.getStyleAsNumber(`border${edge}Width`) === 0 &&
			this.style.getStyleAsNumber(`padding${edge}`) === 0
		);
	}

	/** Children of a positioned element report their offsets from its top, all others from further up. */
	#measureChildOffsetBottomLimit(): number {
		const outerLimit = this.getOuterBottomLimit();
		switch (this.position) {
			case "static":
				return this.#isOffsetParent() ? outerLimit - this.#getChildOrigin() : outerLimit;
			case "absolute":
			case "fixed":
			case "relative":
			case "sticky":
			// The name that Safari reports before version 13.
			case "-webkit-sticky":
				return outerLimit - this.#getChildOrigin();
			default:
				throw new ReflowEngineError(ReflowEngineErrorType.UNKNOWN_CSS_POSITION, this.position);
		}
	}

	/**
	 * Transforms and the like make a static element one, which only its children can tell. They name the body
	 * too, though their offsets count from the top of the page.
	 */
	#isOffsetParent(): boolean {
		const { element, parent } = this.#scope;
		const child = firstElementChildOf(element);
		return (
			isTablePart(element) || (parent !== null && isHtmlElement(child) && offsetParentOf(child) === element)
		);
	}

	#getChildOrigin(): number {
		return this.#scope.getOffsetTop() + this.style.getStyleAsNumber("borderTopWidth");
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
