import { findTexts } from "../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./chapterLimits.ts";

const { marksInARow } = chapterLimits;
/** In markup numbers can stand for them, and halves of pairs at the ends of a piece. */
const onlyMarks = /^(?=[\p{M}\p{Cs}\w&#;]+$).*(?:\p{M}|&#)/u;
const surplusMarks = new RegExp(`(\\p{M}{${marksInARow}})\\p{M}+`, "gu");

/** Browsers compare all marks on a letter with each other. */
export function dropEndlessMarks(chapter: Document, markup: string): void {
	if (!mayHoldEndlessMarks(markup)) {
		return;
	}
	for (const text of findTexts(chapter)) {
		text.data = text.data.replace(surplusMarks, "$1");
	}
}

/** The markup tells it a hundred times as fast as the chapter's text, which has to be put together. */
function mayHoldEndlessMarks(markup: string): boolean {
	for (let end = marksInARow; end <= markup.length; end += marksInARow) {
		if (onlyMarks.test(markup.slice(end - marksInARow, end))) {
			return true;
		}
	}
	return markup.includes("<!ENTITY");
}
