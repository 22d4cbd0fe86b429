import {
	boxOf,
	findAll,
	firstElementChildOf,
	isHtmlElement,
	nextElementSiblingOf,
	parentOf,
	styleOf,
} from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, isPlaced, readPixels } from "../elementStyles.ts";

/** A name that reaches into the next one by less than this part of the font size covers no letters. */
const smallestOverlap = 0.25;

/**
 * Plays may place the name of a speaker beside the speech. In large letters it can take more lines than a short speech, and
 * would run over the next name.
 */
export function separateSpeakers(root: Element): void {
	const names = findAll(root, ":is(dd, div, li, p) > :first-child").filter(isPlacedName);
	const heights = names.flatMap((name) => {
		const speech = parentOf(name);
		const next = isHtmlElement(speech) ? nextElementSiblingOf(speech) : null;
		if (!isHtmlElement(speech) || !next || !isPlacedName(firstElementChildOf(next))) {
			return [];
		}
		const { bottom, height } = boxOf(speech);
		const nextBox = boxOf(next);
		// What comes later in a long chapter has no place yet.
		const limit = nextBox.height > 0 ? nextBox.top : bottom;
		const overlap = boxOf(name).bottom - limit;
		const { fontSize } = computedStyleOf(name);
		const isTooHigh = height > 0 && overlap > readPixels(fontSize) * smallestOverlap;
		return isTooHigh ? [{ speech, height: readPixels(computedStyleOf(speech).height) + overlap }] : [];
	});
	for (const { speech, height } of heights) {
		// Not as important: where a speech goes on, on the next page, it needs no room for the name.
		styleOf(speech).setProperty("min-height", `${height}px`);
	}
}

function isPlacedName(element: Element | null): boolean {
	return isHtmlElement(element) && isPlaced(computedStyleOf(element));
}
