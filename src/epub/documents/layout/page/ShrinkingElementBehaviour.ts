import {
	childNodesOf,
	getAttribute,
	isElement,
	isText,
	ownerDocumentOf,
	parentOf,
	rootOf,
} from "../../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { forElements } from "../../behaviours/behaviourFactories.ts";
import type {
	IElementBehaviour,
	IElementBehaviourFactory,
} from "../../behaviours/ElementBehaviourRegistry.ts";
import { computedStyleOf, isPlaced, type StyleValues, setImportant } from "../elementStyles.ts";
import { shrinkRoomAround } from "../width/scaledBlocks.ts";

/** Holds by how many pixels an element must become less high for its page to fit. */
export const shrinkAttribute = "data-lumestra-shrinking-element";

type Side = "left" | "center" | "right";

const marginsBySide: Record<Side, StyleValues> = {
	left: {},
	center: { "margin-left": "auto", "margin-right": "auto" },
	right: { "margin-left": "auto" },
};

/** For pages whose media were shrunk when they were cut. */
export function createShrinkingElementFactory(): IElementBehaviourFactory {
	return forElements(
		(element) => getAttribute(element, shrinkAttribute) !== null,
		(element) => new ShrinkingElementBehaviour(element as HTMLElement),
	);
}

/** Shrinks a medium by the amount that the cutting of its page counted on, and keeps its proportions. */
export class ShrinkingElementBehaviour implements IElementBehaviour {
	readonly #element: HTMLElement;

	constructor(element: HTMLElement) {
		this.#element = element;
	}

	attach(): void {
		const amount = Number(getAttribute(this.#element, shrinkAttribute));
		const height = heightOf(this.#element);
		if (!amount || !height) {
			return;
		}
		if (!this.#shrinkWithWrappers(height, amount)) {
			this.#shrinkAlone(height - amount);
		}
		shrinkRoomAround(this.#element);
	}

	/** Wrappers of a fixed height would keep the place that the element gives up. */
	#shrinkWithWrappers(height: number, amount: number): boolean {
		const wrappers = findWrappers(this.#element).map((element) => ({
			element,
			height: heightOf(element) ?? 0,
		}));
		if (wrappers.every((wrapper) => wrapper.height < height)) {
			return false;
		}
		setImportant(this.#element, { height: `${height - amount}px` });
		const followed = wrappers.map((wrapper) => (heightOf(wrapper.element) ?? 0) < wrapper.height);
		if (followed.every(Boolean)) {
			return false;
		}
		// The empty room around the element goes first.
		const fixedHeights = wrappers.filter((_, index) => !followed[index]).map((wrapper) => wrapper.height);
		const slack = Math.max(0, Math.min(...fixedHeights) - height);
		for (const [index, wrapper] of wrappers.entries()) {
			if (!followed[index]) {
				setImportant(wrapper.element, { height: `${wrapper.height - amount}px`, width: "auto" });
				const others = wrappers.slice(index + 1);
				if (others.every((other) => heightOf(other.element) !== other.height)) {
					break;
				}
			}
		}
		setImportant(this.#element, {
			height: `${height - Math.max(0, amount - slack)}px`,
			width: "auto",
			...(isBlockified(this.#element) ? marginsBySide[findSide(this.#element)] : {}),
		});
		return true;
	}

	#shrinkAlone(wantedHeight: number): void {
		const element = this.#element;
		setImportant(element, { height: "auto" });
		const naturalHeight = heightOf(element) ?? wantedHeight;
		const height = `${Math.min(naturalHeight, wantedHeight)}px`;
		const isBlock = naturalHeight >= wantedHeight && isBlockified(element);
		const { objectFit } = computedStyleOf(element);
		if (!isBlock) {
			const keepsWidth = objectFit && objectFit !== "fill";
			setImportant(element, keepsWidth ? { height } : { height, width: "auto" });
		} else if (objectFit) {
			if (objectFit === "fill") {
				setImportant(element, { "object-fit": "contain", "object-position": findSide(element) });
			}
			setImportant(element, { height, width: "100%" });
		} else {
			alignByMargins(element, height, findSide(element));
		}
	}
}

function isBlockified(element: Element): boolean {
	return getAttribute(element, "data-lumestra-blockified") !== null;
}

/** Where the picture stood in its line. */
function findSide(element: Element): Side {
	const { direction, textAlign } = computedStyleOf(element);
	// That is how browsers name what a `center` element and the attribute `align` ask for.
	const alignment = textAlign.replace("-webkit-", "");
	switch (alignment) {
		case "left":
		case "center":
		case "right":
			return alignment;
		default:
			return (alignment === "end") === (direction === "ltr") ? "right" : "left";
	}
}

/** Where pictures can't be aligned inside their boxes. */
function alignByMargins(element: HTMLElement, height: string, side: Side): void {
	if (side === "left") {
		setImportant(element, { height, width: "auto" });
		return;
	}
	const formerWidth = element.offsetWidth;
	setImportant(element, { display: "inline", height, width: "auto" });
	const lostWidth = formerWidth - element.offsetWidth;
	setImportant(
		element,
		side === "right"
			? { display: "block", "margin-left": `${lostWidth}px` }
			: { display: "block", "margin-left": `${lostWidth / 2}px`, "margin-right": `${lostWidth / 2}px` },
	);
}

/** Ancestors with a height that hold nothing but the element. */
function findWrappers(element: HTMLElement): HTMLElement[] {
	const document = ownerDocumentOf(element);
	const root = document && rootOf(document);
	const wrappers: HTMLElement[] = [];
	let parent = parentOf(element);
	while (parent && isElement(parent) && parent !== root && countContent(parent) <= 1) {
		const wrapper = parent as HTMLElement;
		if (heightOf(wrapper) !== null) {
			wrappers.push(wrapper);
		}
		const { position } = computedStyleOf(wrapper);
		parent = position === "static" || position === "relative" ? parentOf(wrapper) : null;
	}
	return wrappers;
}

/** A title that was placed on a picture goes with it. */
function countContent(parent: Element): number {
	return Array.from(childNodesOf(parent)).filter((child) =>
		isElement(child) ? !isPlaced(computedStyleOf(child)) : isText(child) && isNonBlankText(child.data),
	).length;
}

/** Null for inline elements, whose height is "auto". */
function heightOf(element: Element): number | null {
	const height = Number.parseFloat(computedStyleOf(element).height);
	return Number.isNaN(height) ? null : height;
}
