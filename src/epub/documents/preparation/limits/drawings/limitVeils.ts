import {
	findAllInDocument,
	getAttribute,
	removeAttribute,
	setAttribute,
} from "../../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { findNested } from "../undoCrowdedRules.ts";

/** Drawing programs write for each element that it hides nothing, and escapes can hide the name. */
const veil = /(?:^|[^-\w])opacity[^:;]*:\s*(?![01](?:\.0*)?\s*(?:[;!]|$))|\\/i;

/** Makes translucent elements solid that stand inside each other without end. Answers whether there were any. */
export function limitVeils(document: Document): boolean {
	const nested = findNested(
		findAllInDocument(document, "[opacity], [style*=opacity i], [style*='\\\\']").filter(isVeil),
	);
	if (nested.length <= chapterLimits.nestedVeils) {
		return false;
	}
	for (const element of nested) {
		removeAttribute(element, "opacity");
		setAttribute(element, "style", `${getAttribute(element, "style") ?? ""};opacity:1!important`);
	}
	return true;
}

function isVeil(element: Element): boolean {
	return veil.test(
		`opacity:${getAttribute(element, "opacity") ?? 1};${getAttribute(element, "style") ?? ""}`,
	);
}
