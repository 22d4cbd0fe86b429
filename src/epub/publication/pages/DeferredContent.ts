import {
	childNodesOf,
	createHtmlElement,
	createText,
	findAll,
	getAttribute,
	headOf,
	insertNode,
	isElement,
	isText,
	localNameOf,
	ownerDocumentOf,
	parentOf,
	previousSiblingOf,
	removeAttribute,
	setAttribute,
	textContentOf,
} from "../../documents/dom/documentMembers.ts";
import { contentRootOf } from "../../documents/dom/domPositions.ts";
import { computedStyleOf, viewOf } from "../../documents/layout/elementStyles.ts";
import type { IReflowContinuation } from "../reflow/reflowTypes.ts";

const deferredAttribute = "data-lumestra-deferred";
const styleAttribute = "data-lumestra-deferred-style";
/** They load while the frame does, since the cutting can't wait for them. */
const loadingElements = "img, video, object, embed";
/** Elements whose children can come one by one, where they hold no text of their own. */
const containers = new Set("article aside blockquote body div dl li main ol section ul".split(" "));
const blockDisplays = new Set(["block", "flow-root", "list-item"]);
/** Of the width of the page. */
const narrowColumn = 0.6;
/** About ten pages of a phone: little enough to be laid out in a moment, and enough to do it seldom. */
const defaultStretchLength = 15_000;
/** Shorter chapters, in stretches, are laid out at once. */
const fewStretches = 3;

interface DeferredBlock {
	element: Element;
	/** What belongs into the element; null when it is there already. */
	content: DocumentFragment | null;
	/** Of the text that comes with the block. */
	length: number;
}

/**
 * The far part of a long chapter. A browser needs seconds to lay a whole novel out, on an old phone, and the reader
 * wants to see its first page. So the frame gets empty and hidden elements for whatever is far, which keep selectors
 * such as ":last-child" right, and they are filled when the cutting comes near them.
 */
export class DeferredContent implements IReflowContinuation {
	readonly #stretchLength: number;
	readonly #onLaidOut: (elements: readonly Element[]) => void;
	/** The next one is the last. */
	#blocks: DeferredBlock[] = [];
	/** Of all text that isn't laid out. */
	#length = 0;
	readonly #wholeLength: number = 0;
	#heightPerCharacter: number | null = null;

	/**
	 * Takes the far content out of a chapter that isn't written yet, but for what the selectors name: that has to be
	 * measured before the first cut. The listener gets what is laid out later.
	 */
	constructor(
		root: Element,
		measuredSelectors: readonly string[],
		onLaidOut: (elements: readonly Element[]) => void,
		stretchLength = defaultStretchLength,
	) {
		this.#stretchLength = stretchLength;
		this.#onLaidOut = onLaidOut;
		const chapter = ownerDocumentOf(root);
		const contentRoot = chapter && contentRootOf(chapter);
		const head = chapter && headOf(chapter);
		if (!contentRoot || !head) {
			return;
		}
		this.#wholeLength = textLengthOf(contentRoot);
		if (this.#wholeLength < stretchLength * fewStretches) {
			return;
		}
		const blocks: DeferredBlock[] = [];
		if (isDivisible(localNameOf(contentRoot), contentRoot)) {
			const presentElements = findWithAncestors(contentRoot, [loadingElements, ...measuredSelectors]);
			deferBehind(contentRoot, stretchLength, presentElements, blocks);
		}
		this.#add(blocks);
		if (blocks.length > 0) {
			const style = createHtmlElement(chapter, "style");
			setAttribute(style, styleAttribute, "");
			insertNode(
				style,
				createText(chapter, `[${deferredAttribute}="hidden"] { display: none !important }`),
				null,
			);
			insertNode(head, style, null);
		}
	}

	isEmpty(): boolean {
		return this.#blocks.length === 0;
	}

	/** The height of all content that is left, as if the text that isn't laid out were like the first that was. */
	estimateHeight(contentRoot: Element): number {
		const { scrollHeight } = contentRoot;
		this.#heightPerCharacter ??= scrollHeight / Math.max(this.#wholeLength - this.#length, 1);
		return scrollHeight + this.#length * this.#heightPerCharacter;
	}

	/** Goes on with the chapter that the frame made of the written one. */
	attachTo(chapter: Document): void {
		const contentRoot = contentRootOf(chapter);
		const elements = contentRoot ? findAll(contentRoot, `[${deferredAttribute}]`) : [];
		this.#blocks = this.#blocks.reverse().flatMap((block, index) => {
			const element = elements[index];
			return element ? { ...block, element } : [];
		});
		this.#blocks.reverse();
		// Where the size of something depends on all that it holds, it has to be there from the start.
		this.#layOut(0);
	}

	/** Hides what was there only to be measured. */
	hideMeasured(): void {
		for (const { element } of this.#blocks) {
			if (getAttribute(element, deferredAttribute) !== "hidden") {
				setAttribute(element, deferredAttribute, "hidden");
			}
		}
	}

	getLastNode(): Node | null {
		const next = this.#blocks[this.#blocks.length - 1];
		return next ? previousSiblingOf(next.element) : null;
	}

	layOutMore(): boolean {
		const isMore = this.#blocks.length > 0;
		if (isMore) {
			this.#onLaidOut(this.#layOut(this.#stretchLength));
		}
		return isMore;
	}

	/** Answers the elements that got their content. */
	#layOut(length: number): Element[] {
		const elements: Element[] = [];
		let room = length;
		let indivisible: Element | null = null;
		for (let block = this.#blocks.pop(); block; block = this.#blocks.pop()) {
			if (room <= 0 && !indivisible?.contains(block.element)) {
				indivisible = findIndivisible(block.element);
				if (!indivisible) {
					this.#blocks.push(block);
					break;
				}
			}
			this.#length -= block.length;
			room -= block.length;
			if (block.content) {
				room += this.#fill(block.element, block.content, block.length + room);
				elements.push(block.element);
			}
			removeAttribute(block.element, deferredAttribute);
		}
		return elements;
	}

	/** Answers the length of what is deferred again, since it doesn't fit into the room. */
	#fill(element: Element, content: DocumentFragment, room: number): number {
		const lengthBefore = this.#length;
		if (textLengthOf(content) > room && isDivisible(localNameOf(element), content)) {
			const blocks: DeferredBlock[] = [];
			deferBehind(content, Math.max(room, 1), new Set(), blocks);
			this.#add(blocks);
		}
		insertNode(element, content, null);
		return this.#length - lengthBefore;
	}

	#add(blocks: DeferredBlock[]): void {
		this.#length += blocks.reduce((sum, { length }) => sum + length, 0);
		this.#blocks.push(...blocks.reverse());
	}
}

/** The pages of the chapter need no such style. */
export function removeDeferralStyle(head: Element): void {
	for (const style of findAll(head, `[${styleAttribute}]`)) {
		style.remove();
	}
}

export function isDeferred(element: Element): boolean {
	return getAttribute(element, deferredAttribute) === "hidden";
}

/** Leaves as much text in the container as there is room for, and answers the room that is left. */
function deferBehind(
	container: Node,
	length: number,
	presentElements: ReadonlySet<Element>,
	blocks: DeferredBlock[],
): number {
	let room = length;
	for (const child of Array.from(childNodesOf(container)).filter(isElement)) {
		const childLength = textLengthOf(child);
		if (room <= 0) {
			defer(child, childLength, presentElements, blocks);
		} else if (childLength > room && isDivisible(localNameOf(child), child)) {
			room = Math.min(deferBehind(child, room, presentElements, blocks), 0);
		} else {
			room -= childLength;
		}
	}
	return room;
}

function defer(
	element: Element,
	length: number,
	presentElements: ReadonlySet<Element>,
	blocks: DeferredBlock[],
): void {
	if (!presentElements.has(element)) {
		const content = ownerDocumentOf(element)?.createDocumentFragment() ?? new DocumentFragment();
		content.append(...childNodesOf(element));
		blocks.push({ element, content, length });
		setAttribute(element, deferredAttribute, "hidden");
		return;
	}
	setAttribute(element, deferredAttribute, "");
	if (isDivisible(localNameOf(element), element)) {
		blocks.push({ element, content: null, length: 0 });
		for (const child of Array.from(childNodesOf(element)).filter(isElement)) {
			defer(child, textLengthOf(child), presentElements, blocks);
		}
	} else {
		blocks.push({ element, content: null, length });
	}
}

function isDivisible(name: string, content: Node): boolean {
	return (
		containers.has(name) &&
		Array.from(childNodesOf(content)).every((child) => !isText(child) || child.data.trim() === "")
	);
}

function textLengthOf(node: Node): number {
	return textContentOf(node)?.length ?? 0;
}

function findWithAncestors(root: Element, selectors: readonly string[]): Set<Element> {
	const found = new Set<Element>();
	for (const selector of selectors) {
		for (const match of findMatches(root, selector)) {
			let element: Node | null = match;
			while (element && isElement(element) && !found.has(element)) {
				found.add(element);
				element = parentOf(element);
			}
		}
	}
	return found;
}

function findMatches(root: Element, selector: string): Element[] {
	try {
		return findAll(root, selector);
	} catch {
		// Whoever measures the matches reports the selector.
		return [];
	}
}

/**
 * The outermost element around the given one whose layout depends on all that it holds: tables and floats get their
 * widths from it, and the margins of a narrow column are cut down when something in it is too wide.
 */
function findIndivisible(element: Element): Element | null {
	const pageWidth = viewOf(element).innerWidth;
	let found: Element | null = null;
	for (let parent = parentOf(element); parent && isElement(parent); parent = parentOf(parent)) {
		const { display, cssFloat, position } = computedStyleOf(parent);
		const isInFlow = blockDisplays.has(display) && cssFloat === "none" && !/absolute|fixed/.test(position);
		if (!isInFlow || parent.clientWidth < pageWidth * narrowColumn) {
			found = parent;
		}
	}
	return found;
}
