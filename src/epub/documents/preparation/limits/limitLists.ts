import {
	countAll,
	findAllInDocument,
	namespaceOf,
	removeAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { renameElement } from "../renameElement.ts";
import { chapterLimits } from "./chapterLimits.ts";

const deepList = ":is(ol, ul) ".repeat(chapterLimits.depthOfLists + 1);

/** Browsers number all items of a list anew for each that has a number of its own, and go through all lists around it. */
export function limitLists(document: Document): void {
	for (const item of findAllInDocument(document, "li[value]").slice(chapterLimits.numberedItems)) {
		removeAttribute(item, "value");
	}
	for (const list of findAllInDocument(document, "ol[reversed]")) {
		if (countAll(list, "li") > chapterLimits.itemsCountedDown) {
			removeAttribute(list, "reversed");
		}
	}
	for (const list of findAllInDocument(document, `${deepList}, ${deepList} li`)) {
		renameElement(list, document, namespaceOf(list) ?? "", "div");
	}
}
