import {
	findAllInDocument,
	getAttribute,
	parentOf,
	removeAttribute,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "./chapterLimits.ts";

const fewAround = 5;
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

/** Those inside more than a few others. */
export function findNested(elements: readonly Element[]): Element[] {
	const found = new Set<Node>(elements);
	return elements.filter((element) => {
		let around = 0;
		for (let outer = parentOf(element); outer && around <= fewAround; outer = parentOf(outer)) {
			around += found.has(outer) ? 1 : 0;
		}
		return around > fewAround;
	});
}
