import { getOrCreate } from "../../../../../core/collections/getOrCreate.ts";
import {
	clearChildren,
	cloneNode,
	containsNode,
	countAll,
	findAll,
	findAllInDocument,
	getAttribute,
	insertNode,
	localNameOf,
	nextElementSiblingOf,
	parentOf,
	removeAttribute,
	removeNode,
} from "../../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { findDrawing } from "./findDrawing.ts";

const sourceNames = ["linearGradient", "radialGradient", "pattern", "clipPath", "mask", "marker", "filter"];
/** Selects them all. */
export const paintSources = sourceNames.join();
const namedSources = sourceNames.map((name) => `${name}[id]`).join();
/** Fewer take no time, whatever they are painted with. */
const manyElements = 2000;
const crowdedDrawing = 5000;

/** WebKit goes through all shapes whenever one of their gradients goes. Answers whether anything was changed. */
export function limitPaintSources(document: Document): boolean {
	const found = findAllInDocument(document, paintSources);
	const surplus = found.splice(chapterLimits.paintSources);
	surplus.forEach(removeNode);
	const repeated = findRepeated(found);
	for (const source of repeated) {
		removeAttribute(source, "id");
	}
	return surplus.length + repeated.length > 0;
}

/** Of those in the same drawing browsers take the first. Other drawings can get pages of their own. */
function findRepeated(found: readonly Element[]): Element[] {
	const idsByDrawing = new Map<Element, Set<string>>();
	return found.filter((source) => {
		const id = getAttribute(source, "id");
		if (id === null) {
			return false;
		}
		const ids = getOrCreate(idsByDrawing, findDrawing(source), () => new Set());
		const isRepeated = ids.has(id);
		ids.add(id);
		return isRepeated;
	});
}

/** The ids of all that shapes can be painted with; null where nobody needs them. */
export function findPaintSources(document: Document, elements: number): string[] | null {
	return elements > manyElements
		? findAllInDocument(document, namedSources).map((source) => getAttribute(source, "id") ?? "")
		: null;
}

/**
 * WebKit takes a drawing apart from front to back. Shapes whose gradient goes before them wait for another one, and it
 * looks at all that wait whenever one goes: four seconds for 20,000. So gradients, clips and the like go last. Answers
 * whether anything was changed.
 */
export function putPaintSourcesLast(document: Document): boolean {
	let isChanged = false;
	for (const drawing of findAllInDocument(document, "svg")) {
		const isCrowded = findDrawing(drawing) === drawing && countAll(drawing, "*") > crowdedDrawing;
		const found = isCrowded ? findAll(drawing, namedSources) : [];
		if (found[0] && !isLast(found[0], drawing)) {
			isChanged = true;
			for (const source of found) {
				// One inside another has gone with it.
				if (containsNode(drawing, source)) {
					insertNode(drawing, cloneNode(source, true), null);
					// Stays in its place, or positions in the drawing would shift.
					removeAttribute(source, "id");
					clearChildren(source);
				}
			}
		}
	}
	return isChanged;
}

function isLast(source: Element, drawing: Element): boolean {
	let element: Element | null = source;
	while (element && sourceNames.includes(localNameOf(element))) {
		element = nextElementSiblingOf(element);
	}
	return !element && parentOf(source) === drawing;
}
