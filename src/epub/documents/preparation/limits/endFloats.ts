import {
	findAllInDocument,
	getAttribute,
	localNameOf,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { isInline } from "../../dom/inlineElements.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** In blocks. Far more than stand beside a picture or a first letter. */
const longestFloat = 1000;

/**
 * Lets no float of a long chapter stand beside all its paragraphs. WebKit looks at all that are beside it for each, and a
 * high float can be made in many ways. Beside a heading there is seldom one, and no gap is seen.
 */
export function endFloats(document: Document): void {
	const blocks = findAllInDocument(document, "body *").filter(
		(element) => !isInline(element) && localNameOf(element) !== "br",
	);
	if (blocks.length <= chapterLimits.blocksBesideFloat) {
		return;
	}
	for (let start = longestFloat - 1; start < blocks.length; start += longestFloat) {
		const next = blocks.slice(start, start + longestFloat);
		const block = next.find((element) => /^h[1-6]$/.test(localNameOf(element))) ?? next[0];
		if (block) {
			setAttribute(block, "style", `clear: both; ${getAttribute(block, "style") ?? ""}`);
		}
	}
}
