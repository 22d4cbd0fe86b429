import {
	childNodesOf,
	countAll,
	firstElementChildOf,
	isElement,
	isText,
	localNameOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import { isInline } from "../dom/inlineElements.ts";
import { textPieceName } from "../preparation/processors/TextSplitProcessor.ts";
import { findLongElements } from "./measureElements.ts";
import { partedAttribute } from "./partCostlyTexts.ts";

/** Of text with line breaks, in letters as they are measured. */
const longText = 100_000;
/** Styles such as `.verse > span` wouldn't find the lines in such blocks, and the longest poems have a million letters. */
const longPhrases = 10 * longText;
/** WebKit takes much longer for each one of more. */
const mostPhrases = 15_000;
/** So many phrases inside others are as much work as one that stands alone. */
const innerPhrases = 3;
/** Pictures stand in lines as well. */
const costlyPhrase = /^(?:img|ruby|svg)$/;
const costlyPhrases = "img, ruby, svg";
/** As much work as one of them: WebKit takes half a second for a paragraph with 2,500 rubies. */
const phrasesForCostly = 6;
/** So that a block has some hundred. */
const lettersForCostly = 60;
const longBlock = longText / 5;

/**
 * Puts thousands of phrases and line breaks in one paragraph into blocks. Browsers would lay out all of them anew with each
 * part that is shown. Adds the elements that hold such blocks.
 */
export function partLongRuns(
	lengths: Map<Node, number>,
	recorder: DomMutationRecorder,
	parted: Set<Node>,
): void {
	// As many rubies as are too many have half the length.
	for (const element of findLongElements(lengths, longText / 2)) {
		for (const run of findRuns(element)) {
			const blocks = divideRun(run, lengths);
			if (blocks.length > 1) {
				for (const { nodes, length } of blocks) {
					const block = recorder.wrap(nodes, textPieceName);
					if (block) {
						lengths.set(block, length);
					}
				}
				setAttribute(element, partedAttribute, "");
				parted.add(element);
			}
		}
	}
}

/** Text and phrases between blocks. */
function findRuns(element: Element): Node[][] {
	const runs: Node[][] = [[]];
	for (const child of childNodesOf(element)) {
		if (isElement(child) && !isInline(child) && !isLineBreak(child) && !isCostly(child)) {
			runs.push([]);
		} else {
			runs[runs.length - 1]?.push(child);
		}
	}
	return runs;
}

interface Block {
	nodes: Node[];
	length: number;
}

function divideRun(run: readonly Node[], lengths: ReadonlyMap<Node, number>): Block[] {
	const lengthOf = (node: Node) =>
		isText(node) ? node.length : (lengths.get(node) ?? 0) + (isCostly(node) ? lettersForCostly : 0);
	const elements = run.filter(isElement);
	const phrases = elements.length - elements.filter(isLineBreak).length;
	const isVerse = phrases > elements.length * 0.1;
	const length = run.reduce((sum, node) => sum + lengthOf(node), 0);
	if (length <= (isVerse ? longPhrases : longText) && countPhrases(elements) <= mostPhrases) {
		return [];
	}
	let block: Block = { nodes: [], length: 0 };
	const blocks = [block];
	for (const [index, node] of run.entries()) {
		block.nodes.push(node);
		block.length += lengthOf(node);
		const next = run[index + 1];
		if (next && mayEndBetween(node, next, block.length / longBlock)) {
			block = { nodes: [], length: 0 };
			blocks.push(block);
		}
	}
	return blocks;
}

/** By the work that they are, so that rubies and pictures count for several. */
function countPhrases(elements: readonly Element[]): number {
	return elements.reduce((sum, element) => {
		// Most are a word or a letter, and each search takes as long as all else.
		if (!firstElementChildOf(element)) {
			return sum + (isLineBreak(element) ? 0 : isCostly(element) ? phrasesForCostly : 1);
		}
		const costly = countAll(element, costlyPhrases) + (isCostly(element) ? 1 : 0);
		const phrases = (isLineBreak(element) ? 0 : 1) + countAll(element, ":not(br)") / innerPhrases;
		return sum + phrases + costly * (phrasesForCostly - 1);
	}, 0);
}

/**
 * Nobody sees it after a line break, and hardly between words or sentences, which only end a block that finds no line break in
 * time. Before a line break it would leave an empty line.
 */
function mayEndBetween(node: Node, next: Node, fullness: number): boolean {
	if (isLineBreak(node) || isLineBreak(next)) {
		return isLineBreak(node) && fullness > 1;
	}
	const isBetweenWords =
		(isText(node) && /[\s\u3002]$/.test(node.data)) || (isText(next) && /^\s/.test(next.data));
	return (isBetweenWords && fullness > 1.5) || (fullness > 2 && !(isText(node) && isText(next)));
}

function isLineBreak(node: Node): boolean {
	return isElement(node) && localNameOf(node) === "br";
}

function isCostly(node: Node): boolean {
	return isElement(node) && costlyPhrase.test(localNameOf(node));
}
