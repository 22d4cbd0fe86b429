import {
	childNodesOf,
	clientWidthOf,
	containsNode,
	countAll,
	createText,
	findAll,
	insertNode,
	isElement,
	isText,
	localNameOf,
	parentOf,
	previousSiblingOf,
	removeAttribute,
	removeNode,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { undisplayedElements } from "../../documents/dom/undisplayedElements.ts";
import { computedStyleOf, readPixels } from "../../documents/layout/elementStyles.ts";
import {
	deferredAttribute,
	deferredStyleAttribute,
	hiddenValue,
	isDeferred,
} from "../../documents/longChapters/deferredElements.ts";
import { createHidingStyle, findChapterParts } from "../../documents/longChapters/farBlocks.ts";
import {
	findIndivisible,
	isTooLongForItsDisplay,
	letFlowAround,
} from "../../documents/longChapters/indivisibleElements.ts";
import { measureElements } from "../../documents/longChapters/measureElements.ts";
import type { IReflowContinuation } from "../reflow/reflowTypes.ts";
import { BlockDeferral, type DeferredBlock } from "./BlockDeferral.ts";
import { findPresentElements } from "./findPresentElements.ts";

/** A few pages of a phone: little enough to be laid out in a moment, and enough to do it seldom. */
const defaultStretchLength = 6000;
/** The reader waits for the first stretch, and for nothing behind it. */
const firstShare = 1 / 2;
/** So much text tells how high the rest is. Chapters of a few times the length are measured whole. */
const sampleLength = 15_000;
const fewSamples = 3;
/** Margins are narrowed for what is too wide between them, so chapters that may hold such come whole, unless they are long. */
const wideElements = "pre, table";
/** Of the font size. Most letters are half as wide; the rest is for headings, and for margins within lines. */
const letterWidth = 1;
/**
 * Blocks up to this part of a stretch come whole, others bit by bit. A long paragraph is laid out anew for each page
 * that is cut from it, so the less there is of it, the better.
 */
const wholeShare = 1 / 3;
/** Where words end or lines may break within them. The last ones are of scripts without blanks. */
const wordEnd =
	/[\s\u00ad\u200b\u2010-\u2015\-\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\u2e80-\ua4cf\uac00-\ud7af]+/;

/**
 * The far part of a long chapter. An old phone needs seconds to lay a whole novel out, and the reader wants to see its first page.
 * So the frame gets empty and hidden elements for whatever is far, which keep selectors such as ":last-child" right. The
 * constructor empties them before the chapter is written, `attachTo` finds them again in the frame, and `layOutMore` fills the next
 * ones, a few pages at a time, when the cutting comes near. What is filled gets the same mends as the rest.
 */
export class DeferredContent implements IReflowContinuation {
	readonly #stretchLength: number;
	readonly #longest: number;
	readonly #fit: (elements: readonly Element[]) => StepwiseWork<void>;
	/** The next one is the last. */
	#blocks: DeferredBlock[] = [];
	/** Of all text that isn't laid out. */
	#length = 0;
	#wholeLength = 0;
	#longestWord = 0;
	#contentRoot: Element | null = null;
	/** Of all that is or was laid out, cut off or not. */
	#laidOutHeight = 0;
	/** What the last stretch still needs. */
	#unfinished: StepwiseWork<void> | null = null;

	/**
	 * Takes the far content out of a chapter that isn't written yet, but for what the selectors name: that has to be
	 * measured before the first cut. What is laid out later has to be fitted into the page. The lengths are those that
	 * `measureElements` tells.
	 */
	constructor(
		root: Element,
		lengths: ReadonlyMap<Node, number>,
		measuredSelectors: readonly string[],
		fit: (elements: readonly Element[]) => StepwiseWork<void>,
		stretchLength = defaultStretchLength,
	) {
		this.#stretchLength = stretchLength;
		this.#longest = Math.ceil(stretchLength * wholeShare);
		this.#fit = fit;
		const parts = findChapterParts(root);
		if (!parts) {
			return;
		}
		const { chapter, contentRoot, head } = parts;
		this.#wholeLength = lengths.get(contentRoot) ?? 0;
		if (this.#wholeLength < stretchLength) {
			return;
		}
		if (this.#isShort()) {
			if (countAll(contentRoot, wideElements) > 0) {
				return;
			}
			this.#longestWord = findLongestWord(contentRoot);
		}
		// Books may have the attribute too.
		for (const element of findAll(root, `[${deferredAttribute}]`)) {
			removeAttribute(element, deferredAttribute);
		}
		const presentElements = findPresentElements(contentRoot, measuredSelectors, this.#isShort());
		const deferral = new BlockDeferral(lengths, stretchLength * firstShare, this.#longest, presentElements);
		deferral.visit(contentRoot);
		this.#add(deferral.blocks);
		if (!this.isEmpty()) {
			const style = createHidingStyle(chapter, `${deferredAttribute}=${hiddenValue}`);
			// Outlines take no room, and WebKit goes through all that lies inside each whenever a part of it changes.
			insertNode(style, createText(chapter, "* { outline: 0 !important }"), null);
			setAttribute(style, deferredStyleAttribute, "");
			insertNode(head, style, null);
		}
	}

	isEmpty(): boolean {
		return this.#blocks.length === 0;
	}

	/** To be called when nothing but a cut changes heights any more. */
	startMeasuring(contentRoot: Element): void {
		this.#contentRoot = contentRoot;
		this.#laidOutHeight = contentRoot.scrollHeight;
	}

	/** The heights of what was cut off and of what is left, as if the text that isn't laid out were like that which is. */
	measure(): { cutOff: number; left: number } {
		const scrollHeight = this.#contentRoot?.scrollHeight ?? 0;
		const heightPerCharacter = this.#laidOutHeight / Math.max(this.#wholeLength - this.#length, 1);
		return {
			cutOff: this.#laidOutHeight - scrollHeight,
			left: scrollHeight + this.#length * heightPerCharacter,
		};
	}

	/** Lays out what it takes to tell the height of the chapter well. */
	*layOutSample(): StepwiseWork<void> {
		const missing = this.#isShort()
			? Number.POSITIVE_INFINITY
			: sampleLength - (this.#wholeLength - this.#length);
		if (missing > 0 && !this.isEmpty()) {
			yield* this.#layOutMore(missing);
		}
	}

	/** Goes on with the document that the frame made of the written chapter. */
	attachTo(chapter: Element): void {
		const elements = this.isEmpty() ? [] : findAll(chapter, `[${deferredAttribute}]`).reverse();
		this.#blocks = this.#blocks.flatMap((block, index) => {
			const node = elements[index];
			return node && block.kind === "element" ? { ...block, node } : [];
		});
		this.#layOut(this.#stretchLength * firstShare - (this.#wholeLength - this.#length));
	}

	/** Lays out everything where a far word may be too wide for the margins, which are the same on all pages. */
	layOutWideWords(): void {
		const next = this.#blocks[this.#blocks.length - 1];
		let column = next && parentOf(next.node);
		while (isElement(column) && computedStyleOf(column).display === "inline") {
			column = parentOf(column);
		}
		if (!isElement(column) || this.#longestWord === 0) {
			return;
		}
		const { fontSize, paddingLeft, paddingRight } = computedStyleOf(column);
		const width = clientWidthOf(column) - readPixels(paddingLeft) - readPixels(paddingRight);
		if (this.#longestWord * letterWidth * readPixels(fontSize) > width) {
			this.#layOut(Number.POSITIVE_INFINITY);
		}
	}

	/** Hides what was there only to be measured. */
	hideMeasured(): void {
		for (const { node } of this.#blocks) {
			if (isElement(node) && !isDeferred(node)) {
				setAttribute(node, deferredAttribute, hiddenValue);
			}
		}
	}

	getLastNode(): Node | null {
		const next = this.#blocks[this.#blocks.length - 1];
		if (!next) {
			return null;
		}
		return isBegun(next) ? next.node : previousSiblingOf(next.node);
	}

	layOutMore(stretches = 1): boolean {
		if (!this.isEmpty()) {
			this.#unfinished = this.#layOutMore(this.#stretchLength * stretches);
		}
		return this.takeStep();
	}

	takeStep(): boolean {
		const isUnfinished = this.#unfinished !== null;
		if (this.#unfinished?.next().done) {
			this.#unfinished = null;
		}
		return isUnfinished;
	}

	*#layOutMore(length: number): StepwiseWork<void> {
		const heightBefore = this.#contentRoot?.scrollHeight ?? 0;
		const elements = this.#layOut(length);
		yield;
		yield* this.#fit(elements);
		this.#laidOutHeight += (this.#contentRoot?.scrollHeight ?? 0) - heightBefore;
	}

	#isShort(): boolean {
		return this.#wholeLength < sampleLength * fewSamples;
	}

	/** Answers the elements that got content. */
	#layOut(length: number): Element[] {
		const elements = new Set<Element>();
		let room = length;
		let indivisible: Element | null = null;
		for (let block = this.#blocks.pop(); block; block = this.#blocks.pop()) {
			if (!indivisible || !containsNode(indivisible, block.node)) {
				indivisible = room > 0 ? null : this.#findIndivisible(block);
				if (room <= 0 && !indivisible) {
					this.#blocks.push(block);
					break;
				}
			}
			const lengthBefore = this.#length;
			this.#length -= block.length;
			const element = this.#fill(block, indivisible ? Number.POSITIVE_INFINITY : room);
			if (element) {
				elements.add(element);
			}
			const next = this.#blocks[this.#blocks.length - 1];
			room = next && isBegun(next) ? 0 : room - (lengthBefore - this.#length);
		}
		return [...elements];
	}

	/** Around a block that was just taken out of the list. What is too long to be laid out as a whole is made divisible. */
	#findIndivisible(block: DeferredBlock): Element | null {
		const isTooLong = (element: Element) =>
			isTooLongForItsDisplay(element, block.length + this.#measureLastBlocks(element));
		const found = findIndivisible(block.node);
		return found && isTooLong(found)
			? findIndivisible(block.node, letFlowAround(block.node, isTooLong))
			: found;
	}

	#measureLastBlocks(container: Element): number {
		let length = 0;
		for (let index = this.#blocks.length - 1; index >= 0; index--) {
			const block = this.#blocks[index];
			if (!block || !containsNode(container, block.node)) {
				break;
			}
			length += block.length;
		}
		return length;
	}

	/** Defers again what doesn't fit into the room. */
	#fill(block: DeferredBlock, room: number): Element | null {
		if (block.kind === "text") {
			const { node, content } = block;
			// What is there fills no page: an endless word, which would be laid out anew for each bit of it.
			const bit = Math.max(this.#longest, node.data.length);
			const end = room === Number.POSITIVE_INFINITY ? content.length : bit;
			// Not with "appendData", for which Chromium shapes the whole paragraph at once.
			node.data += content.slice(0, end);
			if (end < content.length) {
				this.#add([{ ...block, content: content.slice(end), length: content.length - end }]);
			}
			return parentOf(node) as Element | null;
		}
		const { node, content } = block;
		removeAttribute(node, deferredAttribute);
		if (!content) {
			return null;
		}
		insertNode(node, content, null);
		const deferral = new BlockDeferral(measureElements(node), room, this.#longest);
		deferral.visit(node);
		this.#add(deferral.blocks);
		return node;
	}

	#add(blocks: readonly DeferredBlock[]): void {
		for (const block of [...blocks].reverse()) {
			this.#length += block.length;
			this.#blocks.push(block);
		}
	}
}

/** The pages of the chapter need no such style. */
export function removeHidingStyle(head: Element): void {
	for (const style of findAll(head, `[${deferredStyleAttribute}]`)) {
		removeNode(style);
	}
}

/** Whether a part of the text is laid out. */
function isBegun(block: DeferredBlock): boolean {
	return block.kind === "text" && block.node.data !== "";
}

function findLongestWord(node: Node): number {
	if (isText(node)) {
		return Math.max(...node.data.split(wordEnd).map(({ length }) => length));
	}
	if (!isElement(node) || undisplayedElements.has(localNameOf(node))) {
		return 0;
	}
	return Array.from(childNodesOf(node)).reduce(
		(longest, child) => Math.max(longest, findLongestWord(child)),
		0,
	);
}
