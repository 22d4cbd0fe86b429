/*
 * Limits the stops of gradients and the length of the chains in which gradients and patterns link
 * to one another. A gradient with too many stops loses its id, so that nothing finds it; a chain
 * that is too long is cut at its start.
 */
import {
	childElementCountOf,
	findAllInDocument,
	getAttribute,
	hasAttribute,
	localNameOf,
	removeAttribute,
} from "../../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { findLinkedIds } from "./fragmentOf.ts";

/** Browsers read what a gradient consists of anew for each shape that it fills. Answers whether anything was changed. */
export function limitGradients(document: Document): boolean {
	const gradients = findAllInDocument(document, "linearGradient, radialGradient, pattern");
	const elementsById = new Map(gradients.map((gradient) => [getAttribute(gradient, "id") ?? "", gradient]));
	const findNext = (gradient: Element) =>
		findLinkedIds(gradient)
			.map((id) => elementsById.get(id))
			.find(Boolean);
	let isChanged = false;
	const drop = (gradient: Element, name: string) => {
		// Only an attribute that was there counts as a change.
		isChanged ||= hasAttribute(gradient, name);
		removeAttribute(gradient, name);
	};
	for (const gradient of gradients) {
		const isPattern = localNameOf(gradient) === "pattern";
		if (!isPattern && childElementCountOf(gradient) > chapterLimits.stopsInGradient) {
			drop(gradient, "id");
		}
		let next = findNext(gradient);
		// With a limit of 3, a chain a, b, c, d, e still has e after three steps, so a loses its
		// link, while b runs out in time and keeps its own. Circles end here too, because the
		// steps are counted.
		for (let step = 0; next && step < chapterLimits.chainedGradients; step++) {
			next = findNext(next);
		}
		if (next) {
			drop(gradient, "href");
			drop(gradient, "xlink:href");
		}
	}
	return isChanged;
}
