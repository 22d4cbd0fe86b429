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
 * high float can be made in many ways.
 */
export function endFloats(document: Document): void {
	const blocks = findAllInDocument(document, "body *").filter(
		(element) => !isInline(element) && localNameOf(element) !== "br",
	);
	if (blocks.length > chapterLimits.blocksBesideFloat) {
		for (const [index, block] of blocks.entries()) {
			if (index % longestFloat === longestFloat - 1) {
				setAttribute(block, "style", `clear: both; ${getAttribute(block, "style") ?? ""}`);
			}
		}
	}
}
