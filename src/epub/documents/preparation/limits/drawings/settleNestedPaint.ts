import {
	countAll,
	createHtmlElement,
	findAllInDocument,
	getAttribute,
	insertNode,
	styleOf,
	textContentOf,
} from "../../../../../core/dom/documentMembers.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { findBySelector } from "../findBySelector.ts";

const properties = ["mask", "clip-path", "marker-start", "marker-mid", "marker-end"];

/**
 * What clips, masks and markers hold can be clipped and masked in turn, and styles say so in ways that only a browser
 * understands. Where that could multiply without end, it is written into the elements themselves, to be counted there, and
 * linked stylesheets have no say in it. Answers whether anything was changed.
 */
export function settleNestedPaint(document: Document): boolean {
	let mostPainted = 1;
	for (const holder of findAllInDocument(document, "clipPath, mask, marker")) {
		mostPainted *= Math.max(countAll(holder, "*"), 1);
		if (mostPainted > chapterLimits.paintedThroughReferences) {
			const styles = findStyles(document);
			const held = findAllInDocument(document, "clipPath *, mask *, marker *");
			return held.filter((element) => settle(element, styles.get(element) ?? [])).length > 0;
		}
	}
	return false;
}

/** Of the rules that the document itself holds, the last first. */
function findStyles(document: Document): Map<Element, CSSStyleDeclaration[]> {
	const styles = new Map<Element, CSSStyleDeclaration[]>();
	const visit = (rules: CSSRuleList | undefined) => {
		for (const rule of Array.from(rules ?? [])) {
			const { cssRules, selectorText, style } = rule as CSSStyleRule & CSSGroupingRule;
			if (selectorText && properties.some((property) => style.getPropertyValue(property))) {
				for (const element of findBySelector(document, selectorText)) {
					styles.set(element, [style, ...(styles.get(element) ?? [])]);
				}
			}
			visit(cssRules);
		}
	};
	// A document that is never shown loads nothing.
	const scratch = window.document.implementation.createHTMLDocument("");
	for (const element of findAllInDocument(document, "style")) {
		const copy = createHtmlElement(scratch, "style") as HTMLStyleElement;
		copy.textContent = textContentOf(element);
		insertNode(scratch.head, copy, null);
		visit(copy.sheet?.cssRules);
	}
	return styles;
}

function settle(element: Element, styles: readonly CSSStyleDeclaration[]): boolean {
	const former = getAttribute(element, "style");
	const own = styleOf(element as HTMLElement) as CSSStyleDeclaration | undefined;
	for (const property of own ? properties : []) {
		const values = [own, ...styles].map((style) => style?.getPropertyValue(property));
		const value = values.find(Boolean) ?? getAttribute(element, property) ?? "none";
		// Stays where the browser can't read the value.
		own?.setProperty(property, "none", "important");
		if (!value.includes("var(")) {
			own?.setProperty(property, value, "important");
		}
	}
	return getAttribute(element, "style") !== former;
}
