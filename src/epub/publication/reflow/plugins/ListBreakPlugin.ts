/*
 * Keeps the numbers of a list right when it is split, and charges for page ends that leave too few
 * items on one side. For a split, the part before the break moves into a copy and the original
 * keeps the rest, so it is the original whose start or marker changes. The penalties are found by
 * counting sibling items, backwards from an item that ends a page and forwards from one that
 * starts the next.
 */
import {
	localNameOf,
	nextElementSiblingOf,
	parentOf,
	previousElementSiblingOf,
} from "../../../../core/dom/documentMembers.ts";
import { moveChildren } from "../../../../core/dom/moveChildren.ts";
import type { BreakPoint } from "../breaks/BreakPoint.ts";
import type { ListBreakOptions } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type {
	IElementFragmenter,
	IOrphanElementPenalizer,
	IReflowPlugin,
	IWidowElementPenalizer,
} from "../reflowPluginTypes.ts";
import { getItemNumber, getListStart, isListItem } from "./listNumbers.ts";

/** Splits lists so that they go on counting, and prices pages that take only an item or two of a list. */
export class ListBreakPlugin
	implements IReflowPlugin, IElementFragmenter, IOrphanElementPenalizer, IWidowElementPenalizer
{
	readonly name = "ListBreakPlugin";

	readonly #options: ListBreakOptions;

	constructor(options: ListBreakOptions) {
		this.#options = options;
	}

	install(config: ReflowEngineConfig): void {
		config.elementFragmenters.push(this);
		// The item at the break counts itself, so a minimum of 1 is met from the outset and needs
		// no penalizer.
		if (this.#options.widows.minItems > 1) {
			config.widowElementPenalizers.push(this);
		}
		if (this.#options.orphans.minItems > 1) {
			config.orphanElementPenalizers.push(this);
		}
	}

	/**
	 * An `ul` has no numbers to carry on and is left to other fragmenters.
	 */
	isFragmenterForElement(element: Element): boolean {
		return isListItem(element) || /^ol$/i.test(localNameOf(element));
	}

	breakElement(element: Element, offset: number): Element {
		const piece = element.cloneNode(false) as Element;
		if (isListItem(element)) {
			// The rest of an item must not show a second marker.
			element.style.listStyleType = "none";
		} else {
			// Has to be read before the next line overwrites the attribute. The offset also refers
			// to the children as they are before the move: a list from 1 that is cut before its
			// fourth item goes on with start 4.
			const start = getListStart(element);
			element.setAttribute("start", String(getItemNumber(element, offset)));
			if (element.hasAttribute("reversed")) {
				// Without a start, a reversed list counts down from the items that are left in it.
				piece.setAttribute("start", String(start));
			}
		}
		moveChildren(element, piece, offset);
		return piece;
	}

	getOrphanElementPenalty(element: Element, _fragmented: boolean, nodesBelow: readonly Node[]): number {
		const { minItems, penalty } = this.#options.orphans;
		// Only the innermost item at the break is priced. An item without a next sibling ends its
		// list, which leaves nothing behind.
		const isLastRead = isListItem(element) && !nodesBelow.some(isListItem) && nextElementSiblingOf(element);
		// With a minimum of 2, a page that ends after the first item of several costs 200, and
		// after the second nothing.
		return isLastRead && !hasItems(element, minItems, previousElementSiblingOf) ? penalty : 0;
	}

	getWidowElementPenalty(
		element: Element,
		fragmented: boolean,
		nodesBelow: readonly Node[],
		breakPoint: BreakPoint,
	): number {
		const { minItems, penalty } = this.#options.widows;
		// A whole nested list that would start the page is parted from the item it belongs to, and
		// costs the penalty however many items it has.
		if (
			!fragmented &&
			/^[ou]l$/i.test(localNameOf(element)) &&
			isInListItem(element, breakPoint.rootScope.element)
		) {
			return penalty;
		}
		// The mirror of the check for orphans: the first item starts its list and costs nothing,
		// while a last item that moves on alone costs 100 by default.
		const isFirstRead =
			isListItem(element) && !nodesBelow.some(isListItem) && previousElementSiblingOf(element);
		return isFirstRead && !hasItems(element, minItems, nextElementSiblingOf) ? penalty : 0;
	}
}

/**
 * The search ends below the root, so an item outside the content being paged does not count.
 */
function isInListItem(element: Element, root: Element): boolean {
	for (let ancestor = parentOf(element); ancestor && ancestor !== root; ancestor = parentOf(ancestor)) {
		if (isListItem(ancestor)) {
			return true;
		}
	}
	return false;
}

/** Stops counting when there are enough: lists may be long. */
function hasItems(
	first: Element,
	minItems: number,
	siblingOf: (element: Element) => Element | null,
): boolean {
	let items = 0;
	// Siblings that are no items are passed over without being counted.
	for (let element: Element | null = first; element && items < minItems; element = siblingOf(element)) {
		items += isListItem(element) ? 1 : 0;
	}
	return items >= minItems;
}
