import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { computedStyleOf } from "../../../documents/layout/elementStyles.ts";
import { isHiddenDisplay, isHiddenOutside } from "./visibility.ts";

/** An element with its computed style, read live. */
export class RfElement {
	readonly #style: Record<string, unknown>;

	constructor(readonly element: Element) {
		this.#style = computedStyleOf(element) as unknown as Record<string, unknown>;
	}

	/** The computed value of a property such as "marginBottom"; empty when it has none. */
	getStyle(property: string): string {
		const value = this.#style[property];
		return typeof value === "string" ? value : "";
	}

	/** 0 for "normal", "auto" and whatever else does not start with a number. */
	getStyleAsNumber(property: string): number {
		return Number.parseFloat(this.getStyle(property)) || 0;
	}

	/** Each value that is read costs some microseconds: who has asked for it already hands it on. */
	isHidden(display = this.getStyle("display")): boolean {
		return isHiddenDisplay(display) || isHiddenOutside(this.element, { position: this.getStyle("position") });
	}

	/** Taken out of the inline flow, whatever its display value says. */
	isBlockified(): boolean {
		const position = this.getStyle("position");
		return position === "fixed" || position === "absolute" || this.getStyle("cssFloat") !== "none";
	}

	/** Ruby counts as inline: browsers give it display values of its own, and it stands inside lines. */
	isInnerInline(display = this.getStyle("display")): boolean {
		const isInline = display === "inline" || display === "inline flow" || display.startsWith("ruby");
		return isInline && !this.isBlockified();
	}
}

/** Keeps every value that it read: only for a run that changes no style. */
class CachedRfElement extends RfElement {
	readonly #values = new Map<string, string>();

	override getStyle(property: string): string {
		return getOrCreate(this.#values, property, () => super.getStyle(property));
	}
}

/** Style wrappers of one run. */
export class RfElementCache {
	readonly #elements = new WeakMap<Element, RfElement>();
	readonly #isCaching: boolean;

	constructor(isCaching: boolean) {
		this.#isCaching = isCaching;
	}

	getRfElement(element: Element): RfElement {
		if (!this.#isCaching) {
			return new RfElement(element);
		}
		return getOrCreate(this.#elements, element, () => new CachedRfElement(element));
	}
}
