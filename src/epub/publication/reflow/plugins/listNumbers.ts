import { isElement, localNameOf } from "../../../../core/dom/documentMembers.ts";
import { setImportant } from "../../../documents/layout/elementStyles.ts";

export function isListItem(node: Node): node is HTMLLIElement {
	return isElement(node) && /^li$/i.test(localNameOf(node));
}

/** The number that an ordered list starts from. A reversed one counts down from the number of its items. */
export function getListStart(list: Element): number {
	const start = readInteger(list, "start");
	if (start !== null) {
		return start;
	}
	return list.hasAttribute("reversed") ? Array.from(list.children).filter(isListItem).length : 1;
}

/** The number shown by the first item at or after the child index. */
export function getItemNumber(list: Element, childIndex: number): number {
	const step = list.hasAttribute("reversed") ? -1 : 1;
	let number = getListStart(list);
	let index = 0;
	for (let child = list.firstChild; child; child = child.nextSibling) {
		if (isListItem(child)) {
			number = readInteger(child, "value") ?? number;
			if (index >= childIndex) {
				return number;
			}
			number += step;
		}
		index++;
	}
	return number;
}

/** Styles may number a list that has no start of its own. An item that is cut keeps its number in both lists. */
export function continueItemNumbers(listBefore: Element, list: Element, isItemCut: boolean): void {
	const item = Array.from(list.children).find(isListItem);
	if (item) {
		const end = listBefore.childNodes.length;
		const number = readInteger(item, "value") ?? getItemNumber(listBefore, isItemCut ? end - 1 : end);
		item.setAttribute("value", String(number));
		// Outside ordered lists the styles of some browsers don't see the value.
		setImportant(item, { "counter-set": `list-item ${number}` });
	}
}

function readInteger(element: Element, attribute: string): number | null {
	const value = Number.parseInt(element.getAttribute(attribute) ?? "", 10);
	return Number.isNaN(value) ? null : value;
}
