import {
	childNodesOf,
	comparePositions,
	containsNode,
	isElement,
	localNameOf,
	nextSiblingOf,
	nodeTypeOf,
	parentOf,
	rootOf,
	styleOf,
} from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, setImportant, viewOf } from "../../documents/layout/elementStyles.ts";
import type { BreakPoint } from "./breaks/BreakPoint.ts";
import { type NodeVisitor, walkNodes } from "./dom/nodeWalk.ts";
import { isHiddenDisplay } from "./dom/visibility.ts";
import type { IReflowDocument } from "./reflowTypes.ts";

/** What the styles of seams write before the content of a page that begins inside quotes. */
const openQuotesProperty = "--lumestra-open-quotes";

/** A counter of the book's styles. Those with the same name nest. */
interface Counter {
	readonly name: string;
	value: number;
	/** The parent of the element that made the counter: its later children see it too. */
	readonly scope: Node;
}

/**
 * Null when nothing on the page counts. Quotes do so without any style of the book, and one that is still open has to be
 * remembered by the rest.
 */
export function readPageCounters(document: IReflowDocument, breakPoint: BreakPoint): PageCounters | null {
	const selector = document.getCountingSelector();
	const path = breakPoint.getFragmentedNodes().filter(isElement);
	const hasQuotes = () =>
		path.some((element) => localNameOf(element) === "q") || hasOpenQuotes(breakPoint.rootScope.element);
	return selector !== null || hasQuotes()
		? new PageCounters(breakPoint, selector ? `${selector}, q` : "q", document.getLastNode())
		: null;
}

function hasOpenQuotes(root: HTMLElement): boolean {
	return styleOf(root).getPropertyValue(openQuotesProperty) !== "";
}

/**
 * Counts as the browser does what a page takes off a chapter, so that the rest goes on from there. Only elements that
 * match the selector are looked at closely.
 */
export class PageCounters implements NodeVisitor {
	readonly #selector: string;
	readonly #path: readonly Element[];
	readonly #container: Node;
	/** The first node behind the break in its container. */
	readonly #next: Node | null;
	/** Outer ones come first. */
	#counters: Counter[] = [];
	/** Where those of the root element stand when its content begins: each page has them from its own root. */
	readonly #startValues = new Map<string, number>();
	/** The element behind the break, and the counters that its own styles reset. */
	readonly #follower: { element: HTMLElement; ownReset: string } | null;
	#quoteDepth = 0;
	#hiddenElement: Element | null = null;

	/** Reads the layout, so the chapter must not be cut yet. */
	constructor(breakPoint: BreakPoint, selector: string, lastNode: Node | null) {
		const { container, offset, rootScope } = breakPoint;
		this.#selector = selector;
		this.#path = breakPoint.getFragmentedNodes().filter(isElement);
		this.#container = container;
		this.#next = isElement(container) ? skipComments(childNodesOf(container)[offset]) : container;
		const root = rootOf(rootScope.element.ownerDocument);
		if (root && root !== rootScope.element && this.#isCounting(root)) {
			this.#count(computedStyleOf(root), root.ownerDocument);
			for (const { name, value } of this.#counters) {
				this.#startValues.set(name, value);
			}
		}
		walkNodes(this, rootScope.element);
		this.#leaveScopes(this.#path[this.#path.length - 1] ?? rootScope.element);
		const follower = findFollower(this.#next, lastNode);
		this.#follower = follower && { element: follower, ownReset: computedStyleOf(follower).counterReset };
	}

	enterElement(element: HTMLElement): boolean {
		if (element === this.#next) {
			return true;
		}
		const style = computedStyleOf(element);
		if (isHiddenDisplay(style.display)) {
			this.#hiddenElement = element;
		} else if (this.#isCounting(element)) {
			this.#leaveScopes(element);
			this.#count(style, parentOf(element) ?? element);
			this.#countAdded(element, "::before");
		}
		return false;
	}

	descendInto(element: HTMLElement): boolean {
		return element !== this.#hiddenElement;
	}

	leaveElement(element: HTMLElement): boolean {
		if (element === this.#container) {
			return true;
		}
		if (element !== this.#hiddenElement && this.#isCounting(element)) {
			this.#leaveScopes(element);
			this.#countAdded(element, "::after");
		}
		return false;
	}

	visitText(text: Text): boolean {
		return text === this.#next;
	}

	visitOther(node: Node): boolean {
		return node === this.#next;
	}

	/** Changes the elements that were cut, and the one behind the break, so that they count on. */
	continueInRest(): void {
		for (const element of this.#path as HTMLElement[]) {
			const scope = parentOf(element);
			const reset = writeCounters(this.#counters.filter((counter) => counter.scope === scope));
			if (reset || this.#isCounting(element)) {
				// What the element counts itself was counted on its first page.
				setImportant(element, {
					"counter-reset": reset || "none",
					"counter-increment": element === this.#path[0] ? this.#writeProgressOfRoot() : "none",
					"counter-set": "none",
				});
			}
		}
		this.#continueInFollower();
		const quotes = Array(this.#quoteDepth).fill("no-open-quote").join(" ");
		if (this.#path[0]) {
			setImportant(this.#path[0] as HTMLElement, { [openQuotesProperty]: quotes });
		}
	}

	/** Counters that an element before the break made for itself and what follows it. */
	#continueInFollower(): void {
		const container = this.#path[this.#path.length - 1];
		const reset = writeCounters(this.#counters.filter(({ scope }) => scope === container));
		if (this.#follower && reset) {
			const { element, ownReset } = this.#follower;
			// Of two values for one counter the last one holds.
			setImportant(element, { "counter-reset": ownReset === "none" ? reset : `${reset} ${ownReset}` });
		}
	}

	#writeProgressOfRoot(): string {
		const counters = this.#counters.filter(({ scope }) => scope === this.#path[0]?.ownerDocument);
		return (
			writeCounters(
				counters.map((counter) => ({
					...counter,
					value: counter.value - (this.#startValues.get(counter.name) ?? 0),
				})),
			) || "none"
		);
	}

	#isCounting(element: Element): boolean {
		return element === this.#path[0] || Element.prototype.matches.call(element, this.#selector);
	}

	#leaveScopes(element: Element): void {
		this.#counters = this.#counters.filter(({ scope }) => containsNode(scope, element));
	}

	#countAdded(element: Element, pseudoElement: "::before" | "::after"): void {
		const style = viewOf(element).getComputedStyle(element, pseudoElement);
		const { content } = style;
		if (!content || content === "none" || content === "normal") {
			return;
		}
		this.#count(style, element);
		for (const [, quote] of content.replace(/"(?:\\.|[^"\\])*"/g, "").matchAll(/(open|close)-quote/g)) {
			this.#quoteDepth = Math.max(0, this.#quoteDepth + (quote === "open" ? 1 : -1));
		}
	}

	#count({ counterReset, counterIncrement, counterSet }: CSSStyleDeclaration, scope: Node): void {
		for (const { name, value } of readCounters(counterReset)) {
			this.#counters = this.#counters.filter((counter) => counter.name !== name || counter.scope !== scope);
			this.#counters.push({ name, value, scope });
		}
		for (const { name, value } of readCounters(counterIncrement)) {
			this.#find(name, scope).value += value;
		}
		for (const { name, value } of readCounters(counterSet)) {
			this.#find(name, scope).value = value;
		}
	}

	/** Who counts without a counter makes one. */
	#find(name: string, scope: Node): Counter {
		const known = this.#counters.filter((counter) => counter.name === name).pop();
		if (known) {
			return known;
		}
		const made = { name, value: 0, scope };
		this.#counters.push(made);
		return made;
	}
}

function skipComments(first: Node | undefined): Node | null {
	let node = first ?? null;
	while (node && nodeTypeOf(node) === Node.COMMENT_NODE) {
		node = nextSiblingOf(node);
	}
	return node;
}

/** The next element that is shown. What isn't laid out yet, behind the last node, is hidden only for now. */
function findFollower(next: Node | null, lastNode: Node | null): HTMLElement | null {
	const isLaidOut = (node: Node) =>
		!lastNode || (comparePositions(lastNode, node) & Node.DOCUMENT_POSITION_FOLLOWING) === 0;
	for (let node = next; node; node = nextSiblingOf(node)) {
		if (isElement(node) && !(isLaidOut(node) && isHiddenDisplay(computedStyleOf(node).display))) {
			return node as HTMLElement;
		}
	}
	return null;
}

/** Items of lists are numbered by other means, whatever their styles say. */
function readCounters(value: string | undefined): { name: string; value: number }[] {
	return Array.from((value ?? "").matchAll(/([^\s()]+)\s+(-?\d+)/g), ([, name = "", number]) => ({
		name,
		value: Number(number),
	})).filter(({ name }) => name !== "list-item");
}

function writeCounters(counters: readonly { name: string; value: number }[]): string {
	return counters.map(({ name, value }) => `${name} ${value}`).join(" ");
}
