/*
 * Budgets what drawings copy through `use` elements and paint through references, in document
 * order. Nested paint is settled first, then one counter weighs both kinds, `use` elements before
 * painted references. What no longer fits loses its link, or its target loses its id, and the
 * document is changed in place.
 */
import {
	attributesOf,
	dropAttribute,
	findAllInDocument,
	removeAttribute,
} from "../../../../../core/dom/documentMembers.ts";
import { Logger } from "../../../../../core/logging/Logger.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { findPaintReferences, type PaintReference } from "./paintReferences.ts";
import { ShapeCounter } from "./ShapeCounter.ts";
import { settleNestedPaint } from "./settleNestedPaint.ts";

/** Exporters wrap the outline of a letter into a group or a symbol. */
const elementsOfLetter = 2;

/**
 * Keeps drawings from copying shapes without end: a `use` too many draws nothing, and a mask, a clip or a marker that
 * would be painted too often isn't found. Answers whether anything was changed.
 */
export function limitCopies(document: Document): boolean {
	// Must come before the references are collected and the counter is built, as both describe the
	// document that it leaves behind.
	const isSettled = settleNestedPaint(document);
	const copies = findAllInDocument(document, "use");
	const painted = findPaintReferences(document);
	if (copies.length === 0 && painted.size === 0) {
		return isSettled;
	}
	const counter = new ShapeCounter(document, painted);
	const dropped = limitUses(copies, counter) + limitPainted(painted, counter);
	if (dropped > 0) {
		Logger.logWarning(`Drawings copy too many shapes: ${dropped} references were taken out`);
	}
	return isSettled || dropped > 0;
}

/**
 * Copies of nothing and of letters are budgeted by their number, copies of anything larger by the
 * sum of their shapes. A path inside a group counts 2 and is still a letter. What copies itself
 * counts as infinite, so it fits no budget and loses its links. A copy that is too large doesn't
 * end the loop: smaller ones after it may still fit.
 */
function limitUses(copies: readonly Element[], counter: ShapeCounter): number {
	let ofNothing = 0;
	let ofGroups = 0;
	let ofShapes = 0;
	let dropped = 0;
	for (const copy of copies) {
		const count = counter.countCopied(copy);
		if (count === 0 && ofNothing < chapterLimits.copiesOfNothing) {
			ofNothing++;
		} else if (count > 0 && count <= elementsOfLetter && ofShapes < chapterLimits.copiesOfShapes) {
			ofShapes++;
		} else if (count > elementsOfLetter && ofGroups + count <= chapterLimits.copiesOfGroups) {
			ofGroups += count;
		} else {
			const links = Array.from(attributesOf(copy)).filter(({ localName }) => localName === "href");
			dropped += links.length;
			for (const link of links) {
				dropAttribute(copy, link);
			}
		}
	}
	return dropped;
}

function limitPainted(
	painted: ReadonlyMap<Element, readonly PaintReference[]>,
	counter: ShapeCounter,
): number {
	let total = 0;
	let dropped = 0;
	for (const [element, references] of painted) {
		for (const reference of references) {
			const count = counter.weighPaint(element, reference);
			if (total + count <= chapterLimits.paintedThroughReferences) {
				total += count;
			} else {
				dropped++;
				// Several elements may share the id, and another would be found in place of the
				// first. Once the counter has forgotten it too, later references to that id weigh
				// nothing.
				for (const target of counter.getElements(reference.id)) {
					removeAttribute(target, "id");
				}
				counter.forget(reference.id);
			}
		}
	}
	return dropped;
}
