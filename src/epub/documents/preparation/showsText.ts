import { findAll, walkTexts } from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { contentRootOf } from "../dom/domPositions.ts";

/** They show text that stands in no text node. */
const writingElements = "input, li, option, select, summary, textarea";

/** Whether any text of a document can be seen, but for what its styles add. Covers and comics have none. */
export function showsText(document: Document): boolean {
	const root = contentRootOf(document);
	if (!root) {
		return false;
	}
	for (const { data } of walkTexts(root)) {
		if (isNonBlankText(data)) {
			return true;
		}
	}
	return findAll(root, writingElements).length > 0;
}
