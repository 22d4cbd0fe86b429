import { findAllInDocument, isHtmlElement, styleOf } from "../../../../core/dom/documentMembers.ts";
import { isInline } from "../../dom/inlineElements.ts";
import { chapterLimits } from "./chapterLimits.ts";
import { countBlocksInLine } from "./undoCrowdedRules.ts";

/** Makes those blocks again that style attributes put into the lines of one paragraph by the thousand. */
export function limitBlocksInLine(document: Document): void {
	const styled = findAllInDocument(document, "[style]").filter(isHtmlElement);
	if (styled.length <= chapterLimits.blocksInLine) {
		return;
	}
	const blocks = styled.filter(
		(element) => !isInline(element) && /inline|contents|var\(/.test(styleOf(element).display),
	);
	if (countBlocksInLine(blocks) > chapterLimits.blocksInLine) {
		for (const block of blocks) {
			styleOf(block).setProperty("display", "block", "important");
		}
	}
}
