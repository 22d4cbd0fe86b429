import { childNodesOf, isText, setAttribute } from "../../../core/dom/documentMembers.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import { textPieceName } from "../preparation/processors/TextSplitProcessor.ts";
import { findLongElements } from "./measureElements.ts";

export const partedAttribute = "data-lumestra-parted";
/** As lines of one block, all pieces would be laid out anew with each that comes. */
export const partingRule = `[${partedAttribute}] ${textPieceName} + ${textPieceName} { display: block; text-indent: 0 }`;
/**
 * Hebrew, Arabic, and Thai and its neighbours. Browsers take a time to order such text, or to find its words, that grows
 * with the square of its length.
 */
const costlyLetters =
	/[\u0590-\u08ff\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc]/;
const longText = 30_000;
/** They end with a sentence, or else with a word. WebKit takes seconds where such a pattern reads whole characters. */
const costlyPieces = /.{1,5000}$|.{1,4999}[.:!?\u05c3\u061f\u06d4]\s|.{1,4999}\s|.{1,4999}[^\ud800-\udbff]/gs;
/** Of code or verse: browsers take such a time for them as well. Those of other text in its file aren't as short. */
const manyLines = /(?:[^\n]+\n?|\n){1,5000}/g;

/** Puts texts that browsers would lay out for seconds into blocks. Returns the elements that hold them. */
export function partCostlyTexts(
	lengths: ReadonlyMap<Node, number>,
	recorder: DomMutationRecorder,
): Set<Node> {
	const parted = new Set<Node>();
	for (const element of findLongElements(lengths, longText)) {
		for (const child of Array.from(childNodesOf(element))) {
			if (isText(child) && child.length > longText) {
				const isCostly = costlyLetters.test(child.data);
				const pieces = (child.data.match(manyLines) ?? []).flatMap((lines) =>
					isCostly ? (lines.match(costlyPieces) ?? []) : lines,
				);
				if (pieces.length > 1) {
					recorder.splitText(
						child,
						pieces.map((piece) => piece.length),
						textPieceName,
					);
					setAttribute(element, partedAttribute, "");
					parted.add(element);
				}
			}
		}
	}
	return parted;
}
