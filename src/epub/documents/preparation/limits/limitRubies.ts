import {
	containsNode,
	countAll,
	findAll,
	findAllInDocument,
	namespaceOf,
} from "../../../../core/dom/documentMembers.ts";
import { renameElement } from "../renameElement.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Browsers lay a ruby out in one go, and WebKit looks at all readings before for each. Endless ones become plain text. */
export function limitRubies(document: Document): void {
	let last: Element | null = null;
	for (const ruby of findAllInDocument(document, "ruby")) {
		if (last && containsNode(last, ruby)) {
			continue;
		}
		last = ruby;
		const isEndless =
			countAll(ruby, "*") > chapterLimits.elementsInRuby ||
			countAll(ruby, "ruby") > chapterLimits.rubiesInRuby;
		if (isEndless) {
			for (const element of [ruby, ...findAll(ruby, "ruby")]) {
				renameElement(element, document, namespaceOf(element) ?? "", "span");
			}
		}
	}
}
