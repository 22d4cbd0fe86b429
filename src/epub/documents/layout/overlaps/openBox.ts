import {
	clientHeightOf,
	findAll,
	localNameOf,
	scrollHeightOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { computedStyleOf, isPlaced, readPixels, setImportant, tryImportant } from "../elementStyles.ts";
import type { Rounds } from "../runInRounds.ts";
import { findPlacedTexts } from "./findPlacedTexts.ts";

/** A box less high than this part of a letter holds no line. What was a line high in the book is no more than that once its text is large. */
const smallestLine = 1 / 3;
const anyHeight = { height: "auto", "max-height": "none" };

/** For what was placed, and stands in the text now. */
export const inFlow = { position: "static", width: "auto", height: "auto", margin: "0", transform: "none" };

/** For pages that were cut from the document, where nobody can scroll a box. */
export function* openBox(element: HTMLElement): Rounds {
	if (/auto|scroll/.test(computedStyleOf(element).overflowX)) {
		yield;
		setImportant(element, { overflow: "visible" });
		yield* freeHeight(element);
	} else {
		yield* heightenBox(element);
	}
}

/** Gives room to a text that is too large for its box: it would run over what follows, or be cut off. */
export function* heightenBox(element: HTMLElement): Rounds {
	const { fontSize, overflowY } = computedStyleOf(element);
	const letter = readPixels(fontSize);
	const height = clientHeightOf(element);
	const isTextOutside = height >= letter * smallestLine && scrollHeightOf(element) - height >= letter / 2;
	if (!isTextOutside || /auto|scroll/.test(overflowY) || /^(?:html|body)$/.test(localNameOf(element))) {
		return;
	}
	// Books part their paragraphs by low boxes that hold a space.
	if (height < letter && !isNonBlankText(textContentOf(element) ?? "")) {
		return;
	}
	const placedTexts = findPlacedTexts(element, letter / 2);
	if (placedTexts.length > 0) {
		// A picture may be its background.
		const { height: givenHeight } = computedStyleOf(element);
		yield;
		setImportant(element, { ...anyHeight, "min-height": givenHeight });
		for (const text of placedTexts) {
			setImportant(text, inFlow);
		}
		yield;
		return;
	}
	// Pictures may well be cut.
	if (findAll(element, "img, svg, video, canvas, iframe").length > 0) {
		return;
	}
	yield;
	const restore = yield* freeHeight(element);
	if (clientHeightOf(element) <= height) {
		// What sticks out floats, or was placed there.
		yield;
		restore();
		yield;
	}
}

/** Answers how to undo it. */
function* freeHeight(element: HTMLElement): Rounds<() => void> {
	const restoreHeight = tryImportant(element, anyHeight);
	yield;
	const style = computedStyleOf(element);
	const { top } = style;
	if (!isPlaced(style) || scrollHeightOf(element) <= clientHeightOf(element)) {
		return restoreHeight;
	}
	yield;
	// What is placed between a top and a bottom keeps its height.
	const restoreBottom = tryImportant(element, { top, bottom: "auto" });
	yield;
	return () => {
		restoreBottom();
		restoreHeight();
	};
}
