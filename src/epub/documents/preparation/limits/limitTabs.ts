import { findTexts } from "../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Of the letters in a text. Code that tabs indent has far fewer. */
const unusualShare = 1 / 4;
/** Between elements, markup is indented with a dozen. */
const fewTabs = 100;

/** Browsers measure each tab by itself. In texts that are full of them, those too many become blanks. */
export function limitTabs(chapter: Document, markup: string): void {
	if (!mayHoldManyTabs(markup)) {
		return;
	}
	let room: number = chapterLimits.tabs;
	for (const text of findTexts(chapter)) {
		const tabs = countTabs(text.data);
		if (tabs > fewTabs && tabs > text.length * unusualShare) {
			room -= tabs;
			text.data = room < 0 ? text.data.replace(/\t/g, " ") : text.data;
		}
	}
}

/** Numbers can stand for them. */
function mayHoldManyTabs(markup: string): boolean {
	return countTabs(markup) > chapterLimits.tabs || /&#(?:0*9|x0*9);|<!ENTITY/i.test(markup);
}

function countTabs(text: string): number {
	return text.split("\t").length - 1;
}
