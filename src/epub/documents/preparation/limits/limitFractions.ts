import {
	findAllInDocument,
	firstElementChildOf,
	isElement,
	localNameOf,
	namespaceOf,
	parentOf,
} from "../../../../core/dom/documentMembers.ts";
import { renameElement } from "../renameElement.ts";
import { chapterLimits } from "./chapterLimits.ts";

const deepFraction = "mfrac ".repeat(chapterLimits.fractionsOnFractions + 1);

/** Makes rows of the fractions that stand on too many others. Those below each other may be as many as their author likes. */
export function limitFractions(document: Document): void {
	if (findAllInDocument(document, deepFraction).length === 0) {
		return;
	}
	const levels = new Map<Element, number>();
	for (const fraction of findAllInDocument(document, "mfrac")) {
		const outer = findFractionBelow(fraction);
		levels.set(fraction, outer ? (levels.get(outer) ?? 0) + 1 : 1);
	}
	for (const [fraction, level] of levels) {
		if (level > chapterLimits.fractionsOnFractions) {
			renameElement(fraction, document, namespaceOf(fraction) ?? "", "mrow");
		}
	}
}

/** The one that it stands on, alone or with more. */
function findFractionBelow(fraction: Element): Element | null {
	let part = fraction;
	let outer = parentOf(part);
	while (isElement(outer) && localNameOf(outer) !== "mfrac") {
		part = outer;
		outer = parentOf(outer);
	}
	return isElement(outer) && firstElementChildOf(outer) === part ? outer : null;
}
