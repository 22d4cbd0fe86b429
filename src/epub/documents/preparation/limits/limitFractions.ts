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
		levels.set(fraction, findLevel(fraction, levels));
	}
	for (const [fraction, level] of levels) {
		if (level > chapterLimits.fractionsOnFractions) {
			renameElement(fraction, document, namespaceOf(fraction) ?? "", "mrow");
		}
	}
}

/** One more than that of the fraction it stands on, alone or with more. Below the line of one it has the same. */
function findLevel(fraction: Element, levels: ReadonlyMap<Element, number>): number {
	let part = fraction;
	let outer = parentOf(part);
	while (isElement(outer) && localNameOf(outer) !== "mfrac") {
		part = outer;
		outer = parentOf(outer);
	}
	return isElement(outer) ? (levels.get(outer) ?? 1) + (firstElementChildOf(outer) === part ? 1 : 0) : 1;
}
