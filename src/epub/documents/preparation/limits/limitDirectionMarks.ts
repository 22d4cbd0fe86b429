import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { findTexts, parentOf } from "../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./chapterLimits.ts";

const marks = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
/** As markup has them: names and numbers can stand for them. */
const writtenMarks = new RegExp(
	`${marks.source}|&(?:[lr]lm|#0*(?:1564|820[67]|823[4-8]|829[4-7])|#x0*(?:61c|200[ef]|202[a-e]|206[6-9]))`,
	"gi",
);
/** They cost little in any text. */
const fewMarks = 100;

/** WebKit goes through a whole text for each mark that turns its direction. */
export function limitDirectionMarks(chapter: Document, markup: string): void {
	if (!holdsManyMarks(markup)) {
		return;
	}
	// Texts of one element grow together where what stands between them is taken out.
	const textsOfElements = new Map<Node | null, Text[]>();
	for (const text of findTexts(chapter)) {
		getOrCreate(textsOfElements, parentOf(text), () => []).push(text);
	}
	for (const texts of textsOfElements.values()) {
		const length = texts.reduce((sum, text) => sum + text.length, 0);
		let room = chapterLimits.lettersForMarks / length;
		if (room < length) {
			for (const text of texts) {
				text.data = text.data.replace(marks, (mark) => (room-- > 0 ? mark : ""));
			}
		}
	}
}

function holdsManyMarks(markup: string): boolean {
	return (markup.match(writtenMarks)?.length ?? 0) > fewMarks || markup.includes("<!ENTITY");
}
