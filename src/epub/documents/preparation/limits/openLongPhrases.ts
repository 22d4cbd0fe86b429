import {
	findAllInDocument,
	getAttribute,
	isElement,
	parentOf,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { isInline } from "../../dom/inlineElements.ts";
import { chapterLimits } from "./chapterLimits.ts";

const blocks =
	"address, article, aside, blockquote, center, dd, div, dl, dt, figure, footer, form, h1, h2, h3, h4, h5, h6, header, hr, li, main, nav, ol, p, pre, section, table, ul";
/** Some books make them blocks themselves, so their margins stay. */
const openStyle = "display: block !important";

/** Browsers part a phrase around each block in it, and go through all parts for the next. One with hundreds becomes a block. */
export function openLongPhrases(document: Document): void {
	const counts = new Map<Element, number>();
	for (const block of findAllInDocument(document, blocks)) {
		let outer = parentOf(block);
		// All around one that holds too many do so as well.
		while (isElement(outer) && isInline(outer) && (counts.get(outer) ?? 0) <= chapterLimits.blocksInPhrase) {
			counts.set(outer, (counts.get(outer) ?? 0) + 1);
			outer = parentOf(outer);
		}
	}
	for (const [phrase, count] of counts) {
		if (count > chapterLimits.blocksInPhrase) {
			setAttribute(phrase, "style", `${getAttribute(phrase, "style") ?? ""}; ${openStyle}`);
		}
	}
}
