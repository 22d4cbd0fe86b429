import {
	boxOf,
	clientRectsOf,
	containsNode,
	createRange,
	findAll,
	isElement,
	isHtmlElement,
	localNameOf,
	ownerDocumentOf,
	parentOf,
} from "../../../core/dom/documentMembers.ts";
import { setImportant } from "./elementStyles.ts";

/** Pages of a chapter seldom have more. */
const fewElements = 1500;
const elementsInRun = 500;
/** These may have no size yet. */
const lateElements = "img, picture, video, audio, canvas, iframe, object, embed";

/**
 * Hides boxes without any size where hundreds follow each other: styles may hide all that they hold. Chromium takes seconds to
 * find a place for the caret among them, and skips what is hidden.
 */
export function hideEmptyRuns(root: Element): void {
	const document = ownerDocumentOf(root);
	// Line breaks are seen without a width.
	const elements = findAll(root, "body :not(br)");
	if (!document || elements.length <= fewElements) {
		return;
	}
	const range = createRange(document);
	const empty: Element[] = [];
	for (let end = elementsInRun; end <= elements.length; end += elementsInRun) {
		const run = elements.slice(end - elementsInRun, end);
		const [first, last] = [run[0], run[elementsInRun - 1]];
		// One look is enough for most.
		if (!first || !last || hasSize(boxOf(last))) {
			continue;
		}
		// Others may go on behind the run, and be seen there.
		const whole = run.filter((element) => !containsNode(element, last));
		range.setStartBefore(first);
		range.setEndAfter(last);
		// The range tells of all texts, but of no box inside another.
		if (!hasSize(range.getBoundingClientRect()) && !whole.some((element) => hasSize(boxOf(element)))) {
			empty.push(...whole);
		}
	}
	// The reader may open what is hidden already.
	const displayed = empty
		.filter(isHtmlElement)
		.filter((element) => isDisplayed(element) && !mayGrow(element));
	for (const element of displayed) {
		setImportant(element, { display: "none" });
	}
}

function mayGrow(element: Element): boolean {
	return Element.prototype.matches.call(element, lateElements) || findAll(element, lateElements).length > 0;
}

function isDisplayed(element: Element): boolean {
	const parent = parentOf(element);
	// These have no box of their own.
	const box = localNameOf(element) === "wbr" && isElement(parent) ? parent : element;
	return clientRectsOf(box).length > 0;
}

function hasSize({ width, height }: DOMRect): boolean {
	return width > 0 && height > 0;
}
