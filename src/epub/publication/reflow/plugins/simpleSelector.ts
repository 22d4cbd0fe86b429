import {
	classListOf,
	getAttribute,
	hasAttribute,
	localNameOf,
} from "../../../../core/dom/documentMembers.ts";

/** A selector as a record: all that is given must match, and one that says nothing never does. */
export interface SimpleSelector {
	tagName?: string;
	attributeName?: string;
	attributeValue?: string;
	classNames?: string[];
}

export type ElementMatcher = (element: Element) => boolean;

/**
 * Reads selectors such as `a[href], [epub:type=bridgehead], .title`. The platform's own matching rejects
 * names with a colon unless they are escaped.
 */
export function parseSelector(selector: string | SimpleSelector): ElementMatcher {
	const selectors = typeof selector === "string" ? selector.split(",").map(parseSimpleSelector) : [selector];
	return (element) => selectors.some((each) => matches(each, element));
}

function parseSimpleSelector(text: string): SimpleSelector {
	const trimmed = text.trim();
	const withoutAttribute = trimmed.replace(/\[[^\]]*\]?/g, "");
	const classNames = Array.from(withoutAttribute.matchAll(/\.([^\s.]+)/g), ([, name]) => name ?? "");
	return {
		tagName: /^[^\s.[]*/.exec(trimmed)?.[0].toLowerCase() ?? "",
		attributeName: /\["?([^\s="\]]*)/.exec(trimmed)?.[1] ?? "",
		attributeValue: /="?([^"\]]*)/.exec(trimmed)?.[1] ?? "",
		classNames,
	};
}

function matches(selector: SimpleSelector, element: Element): boolean {
	const { tagName, attributeName, attributeValue, classNames = [] } = selector;
	if (!tagName && !attributeName && classNames.length === 0) {
		return false;
	}
	if (tagName && tagName !== localNameOf(element)) {
		return false;
	}
	if (attributeName && attributeValue && getAttribute(element, attributeName) !== attributeValue) {
		return false;
	}
	if (attributeName && !hasAttribute(element, attributeName)) {
		return false;
	}
	return classNames.every((name) => classListOf(element).contains(name));
}
