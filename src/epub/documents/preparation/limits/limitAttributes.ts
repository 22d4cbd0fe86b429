import {
	attributeNamesOf,
	findAllInDocument,
	localNameOf,
	namespaceOf,
} from "../../../../core/dom/documentMembers.ts";
import { renameElement } from "../renameElement.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Of a tag that goes beyond the limit: `a=""` and a blank for each. */
const shortestTag = chapterLimits.attributes * 5;

/** Takes out what goes beyond the limit. */
export function limitAttributes(document: Document, text: string, isHtml: boolean): void {
	// In HTML attributes need no values.
	if (!isHtml && !hasLongTag(text)) {
		return;
	}
	for (const element of findAllInDocument(document, "*")) {
		if (attributeNamesOf(element).length > chapterLimits.attributes) {
			// This takes over as many as there may be. To take out one after the other searches all of them each time.
			renameElement(element, document, namespaceOf(element) ?? "", localNameOf(element));
		}
	}
}

/** Leaps over texts with tags at the usual distance. */
function hasLongTag(text: string): boolean {
	let tag = text.indexOf("<");
	while (tag >= 0) {
		let next = text.lastIndexOf("<", tag + shortestTag);
		if (next === tag) {
			next = text.indexOf("<", tag + 1);
			const end = next < 0 ? text.length : next;
			if (text.slice(tag, end).split("=").length > chapterLimits.attributes) {
				return true;
			}
		}
		tag = next;
	}
	return false;
}
