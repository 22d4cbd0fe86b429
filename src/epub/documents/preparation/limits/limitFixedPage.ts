import {
	bodyOf,
	createHtmlElement,
	findAllInDocument,
	findTexts,
	firstChildOf,
	headOf,
	insertNode,
	isElement,
	isHtmlElement,
	localNameOf,
	parentOf,
	removeNode,
	rootOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { chapterLimits } from "./chapterLimits.ts";

/**
 * Each line gets a box for all elements around it, and books go no deeper than 25. WebKit looks at all rubies of a line for
 * each.
 */
const costlyElements = `${Array(30).fill("*").join(" ")}, ruby`;
const costOfSuch = 20;
const crowd = 5000;
/**
 * Chromium keeps the styles that it worked out, and searches all of them for each element whose parent looks like no other.
 * It keeps none that hold the text of an attribute.
 */
const ownStyles = ":where(*),::before,::after{--lumestra-own:attr(class)}";

/** Nothing cuts such a page into smaller ones, so a browser lays it out in one go. Drawings have limits of their own. */
export function limitFixedPage(document: Document): void {
	const costly = new Set(findAllInDocument(document, costlyElements));
	let room: number = chapterLimits.elementsOnFixedPage;
	const elements = findAllInDocument(document, "*").filter(isHtmlElement);
	const surplus = elements.filter((element) => {
		room -= costly.has(element) ? costOfSuch : 1;
		return room < 0;
	});
	if (surplus.length > 0) {
		Logger.logWarning("A fixed page has too many elements: it ends before them");
		surplus.forEach(removeNode);
	}
	const head = headOf(document) ?? rootOf(document);
	if (head && elements.length > crowd) {
		const style = createHtmlElement(document, "style");
		style.textContent = ownStyles;
		insertNode(head, style, firstChildOf(head));
	}
	const body = bodyOf(document);
	if (body) {
		limitText(body);
	}
}

function limitText(body: Element): void {
	let room: number = chapterLimits.lettersOnFixedPage;
	if ((textContentOf(body)?.length ?? 0) <= room) {
		return;
	}
	for (const text of findTexts(body)) {
		const parent = parentOf(text);
		if (!isElement(parent) || !/^(?:style|script)$/.test(localNameOf(parent))) {
			text.data = text.data.slice(0, room);
			room -= text.data.length;
		}
	}
}
