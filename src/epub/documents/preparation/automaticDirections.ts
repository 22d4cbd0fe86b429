import {
	findAllInDocument,
	getAttribute,
	removeAttribute,
	setAttribute,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./limits/chapterLimits.ts";
import { restoreTexts } from "./restoreTexts.ts";

/** Shorter texts hold too few elements, and needn't be searched. */
const shortText = 10_000;
const parked = "data-lumestra-dir";
/** Also with escaped letters. */
const automatic = /\sdir\s*=\s*["']?(?:\s*auto\b|[^"'<>]*&)|<(?:[\w.-]+:)?bdi\b/i;
/** Behind others, whose values may speak of it. */
const attribute =
	/(<[^\s<>/!?]+(?:\s+[^\s=<>"'/]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'<>]+))?)*?\s+)dir(?=\s*=\s*["']?(?:\s*auto\b|[^"'<>]*&))/gi;
/** It has an automatic direction of its own. */
const isolation = /(<(?:[\w.-]+:)?bdi\b)(?![^<>]*\sdir\b)/gi;
const letter = /\p{L}/u;
const rightToLeft = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u;

/**
 * Where an element takes its direction from its text, WebKit goes through all that it holds whenever something is added, so
 * that ten thousand elements take seconds. So they get that direction when all is there. Works on the markup.
 */
export function parkDirections(markup: string): string {
	return markup.length < shortText || !automatic.test(markup)
		? markup
		: markup.replace(attribute, `$1dir="ltr" ${parked}`).replace(isolation, `$1 dir="ltr" ${parked}="auto"`);
}

export function restoreDirections(document: Document): void {
	restoreTexts(document, `dir="ltr" ${parked}`, "dir");
	for (const element of findAllInDocument(document, `[${parked}]`)) {
		const direction = getAttribute(element, parked) ?? "";
		const { length } = Element.prototype.getElementsByTagName.call(element, "*");
		const isLarge = length > chapterLimits.elementsWithAutomaticDirection;
		const settled = isLarge && /auto/i.test(direction) ? findDirection(element) : direction;
		// Each change goes through all that the element holds.
		if (settled !== "ltr") {
			setAttribute(element, "dir", settled);
		}
		removeAttribute(element, parked);
	}
}

function findDirection(element: Element): string {
	const [first = ""] = letter.exec(textContentOf(element) ?? "") ?? [];
	return rightToLeft.test(first) ? "rtl" : "ltr";
}
