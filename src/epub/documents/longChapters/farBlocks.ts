import {
	childElementsOf,
	createHtmlElement,
	createText,
	findAll,
	getAttribute,
	headOf,
	insertNode,
	isElement,
	isHtmlElement,
	localNameOf,
	ownerDocumentOf,
	parentOf,
	removeAttribute,
	scrollHeightOf,
	setAttribute,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { setImportant } from "../layout/elementStyles.ts";
import { splitTexts } from "../preparation/processors/TextSplitProcessor.ts";
import { isTooLongForItsDisplay, letFlow } from "./indivisibleElements.ts";
import { isTooLongForOneLayout, measureElements } from "./measureElements.ts";
import { partCostlyTexts, partingRule } from "./partCostlyTexts.ts";
import { partLongRuns } from "./partLongRuns.ts";

const farAttribute = "data-lumestra-far";
/** In letters. Browsers lay it out in a fifth of a second. */
const stretchLength = 100_000;
const firstStretch = stretchLength / 10;
const longText = stretchLength / 10;
const layoutMs = 100;
/** Outweighs all selectors: books insist on how their paragraphs are displayed. No element has two ids. */
const strongest = `:not(#a${"#b".repeat(254)})`;
const containers = new Set("article aside blockquote body div dl main ol section ul".split(" "));

/**
 * Hides all but the beginning of a long chapter that isn't written yet. Browsers would lay it out in one go, for seconds,
 * and answer nobody meanwhile.
 */
export function hideFarBlocks(root: Element, recorder: DomMutationRecorder): void {
	const parts = findChapterParts(root);
	if (!parts) {
		return;
	}
	const { chapter, contentRoot, head } = parts;
	const lengths = measureElements(contentRoot);
	const isLong = (lengths.get(contentRoot) ?? 0) > stretchLength;
	const parted = partCostlyTexts(lengths, recorder);
	partLongRuns(lengths, recorder, parted);
	let end = 0;
	let hasFarBlocks = false;
	const visit = (container: Element) => {
		// Only elements can be hidden. Some books are a single text, which WebKit reads as several.
		splitTexts(container, recorder, longText, stretchLength);
		for (const child of Array.from(childElementsOf(container))) {
			const length = lengths.get(child) ?? textContentOf(child)?.length ?? 0;
			if (
				(length > stretchLength && (containers.has(localNameOf(child)) || parted.has(child))) ||
				isTooLongForOneLayout(child, length)
			) {
				visit(child);
				continue;
			}
			end += length;
			// Text runs around line breaks, and each one that comes later would have it all laid out anew.
			if (isLong && end > firstStretch && localNameOf(child) !== "br") {
				setAttribute(child, farAttribute, String(end));
				hasFarBlocks = true;
			}
		}
	};
	visit(contentRoot);
	if (hasFarBlocks) {
		insertNode(head, createHidingStyle(chapter, farAttribute), null);
	}
	if (parted.size > 0) {
		insertNode(head, createStyle(chapter, partingRule), null);
	}
}

/**
 * Lays them out in the chapter's frame, one stretch after the other. Some books have letters that take a hundred times as long
 * as others, so each stretch is as long as the one before it allows.
 */
export function* showFarBlocks(root: Element): StepwiseWork<void> {
	const blocks = findAll(root, `[${farAttribute}]`);
	const ends = blocks.map((block) => Number(getAttribute(block, farAttribute)));
	openLongContainers(blocks, ends);
	let stretch = firstStretch;
	let limit = (ends[0] ?? 0) + stretch;
	for (const [index, block] of blocks.entries()) {
		removeAttribute(block, farAttribute);
		const nextEnd = ends[index + 1];
		if (nextEnd === undefined || nextEnd > limit) {
			const start = performance.now();
			scrollHeightOf(root);
			const fittingStretch = (stretch * layoutMs) / (performance.now() - start + 1);
			// Each layout may go through all that is shown already, so there can't be too many.
			stretch = Math.min(Math.max(fittingStretch, firstStretch, limit / 10), stretchLength);
			limit = (nextEnd ?? 0) + stretch;
			yield;
		}
	}
}

/** Tables, grids and the like would be laid out whole for each stretch. */
function openLongContainers(blocks: readonly Element[], ends: readonly number[]): void {
	const lengthsInside = new Map<Node | null, number>();
	for (const [index, block] of blocks.entries()) {
		const length = (ends[index] ?? 0) - (ends[index - 1] ?? 0);
		lengthsInside.set(parentOf(block), (lengthsInside.get(parentOf(block)) ?? 0) + length);
	}
	const lengths = new Map<Element, number>();
	for (const [parent, length] of lengthsInside) {
		for (let element = parent; isElement(element); element = parentOf(element)) {
			lengths.set(element, (lengths.get(element) ?? 0) + length);
		}
	}
	const long = Array.from(lengths)
		.filter(([element, length]) => isTooLongForItsDisplay(element, length))
		.map(([element]) => element);
	letFlow(long);
	// The rows still make a table together, so some of them have to part it.
	const opened = new Set<Node | null>(long);
	let end = 0;
	for (const [index, row] of blocks.entries()) {
		const endOfRow = ends[index] ?? 0;
		const isRow = localNameOf(row) === "tr" && isHtmlElement(row) && opened.has(parentOf(row));
		if (isRow && endOfRow > end + stretchLength) {
			end = endOfRow;
			setImportant(row, { display: "block" });
		}
	}
}

interface ChapterParts {
	chapter: Document;
	contentRoot: Element;
	/** Takes the style that hides what lies far. */
	head: Element;
}

export function findChapterParts(root: Element): ChapterParts | null {
	const chapter = ownerDocumentOf(root);
	const contentRoot = chapter && contentRootOf(chapter);
	const head = chapter && headOf(chapter);
	return contentRoot && head ? { chapter, contentRoot, head } : null;
}

export function createHidingStyle(document: Document, attribute: string): Element {
	// Browsers make a font for each size, even where nothing is written in it.
	return createStyle(
		document,
		`[${attribute}]${strongest} { display: none !important; font: inherit !important }`,
	);
}

/** Quotes would be escaped, and HTML documents don't read them so in a stylesheet. */
function createStyle(document: Document, rule: string): Element {
	const style = createHtmlElement(document, "style");
	insertNode(style, createText(document, rule), null);
	return style;
}
