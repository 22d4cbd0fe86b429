import {
	clientWidthOf,
	findAll,
	firstElementChildOf,
	isElement,
	isHtmlElement,
	localNameOf,
	parentOf,
	scrollWidthOf,
} from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, readPixels, tryImportant } from "../elementStyles.ts";
import type { ILayoutFixer, Rounds } from "../runInRounds.ts";
import { measureOwnMarker } from "./measureOwnMarker.ts";

/** Of lists in lists. Each can cost a layout. */
const mostLevels = 4;

/**
 * Tables of contents are lists in lists, each with its indent. In large letters little of a phone's width is left, and
 * words would be broken. All lists of one level give the same, the outer ones first, so that their lines stay aligned.
 */
export class ListIndentFixer implements ILayoutFixer {
	*enterElement(element: Element): Rounds {
		const parent = parentOf(element);
		if (!isHtmlElement(element) || !isList(element) || (isElement(parent) && localNameOf(parent) === "li")) {
			return;
		}
		const restores: (() => void)[] = [];
		let missing = measureMissing(element);
		let lists: HTMLElement[] = [element];
		for (let level = 0; level < mostLevels && lists.length > 0 && missing > 0; level++) {
			const indents = lists.map((list) => readPixels(computedStyleOf(list).paddingInlineStart));
			const spare = lists.reduce(
				(least, list, index) => Math.min(least, (indents[index] ?? 0) - measureMarkers(list)),
				missing,
			);
			if (spare > 0) {
				yield;
				for (const [index, list] of lists.entries()) {
					const padding = `${(indents[index] ?? 0) - spare}px`;
					restores.push(tryImportant(list, { "padding-inline-start": padding }));
				}
				yield;
				missing = measureMissing(element);
			}
			lists = lists.flatMap(findInnerLists);
		}
		if (missing > 0) {
			yield;
			for (const restore of restores) {
				restore();
			}
		}
	}
}

function isList(element: Element): boolean {
	return /^[ou]l$/.test(localNameOf(element));
}

function measureMissing(list: Element): number {
	return scrollWidthOf(list) - clientWidthOf(list);
}

/** Markers stand in the indent, and need it. */
function measureMarkers(list: HTMLElement): number {
	const item = firstElementChildOf(list) ?? list;
	return computedStyleOf(item).listStyleType === "none" ? measureOwnMarker(item) : Number.POSITIVE_INFINITY;
}

function findInnerLists(list: HTMLElement): HTMLElement[] {
	return findAll(list, ":scope > li > ol, :scope > li > ul") as HTMLElement[];
}
