import type { CssStyleRule } from "../cssRules.ts";
import { editComponents, parseValue, splitList } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { findPseudos, isCombinator } from "../selectors.ts";

const isMarked = ":where([data-lumestra-siblings-marked] > *)";
/** Books have two at most: `h1 + p + p`. Each makes the selector longer. */
const maxSigns = 3;
/** That of the element, before its pseudo-class. */
const elementName = /(?:^|[\s>+~,(])([a-z][\w-]*)(?:[.#][\w.#-]*)?:$/i;

/**
 * Each page is a document of its own, on which elements have fewer siblings than in the chapter. What `tr:nth-child(even)`
 * and `h1 ~ p` find is marked before its parent is cut for the first time, and from then on the marks count.
 */
export const siblingSelectorRewriter: StylesheetPlugin<"siblingSelectorRewriter"> = (styles) => {
	const marked: string[] = [];
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && (/:nth-|-of-type|~(?!=)/i.test(rule.selector) || isAboutNext(rule))) {
			rule.selector = splitList(countKinds(rule.selector))
				.map((selector) => rewriteFollowers(rewritePlaces(selector, marked), marked))
				.join(", ");
		}
	});
	return { siblingSelectors: marked };
};

/** Most novels have such styles for the indents of paragraphs, which are seen to as a page is cut, and for the room above them. */
function isAboutNext({ selector, declarations }: CssStyleRule): boolean {
	return (
		selector.includes("+") && declarations.some(({ name }) => !/^(?:text-indent|margin-top)$/.test(name))
	);
}

/** `p:last-of-type` becomes `p:nth-last-of-type(1)`. */
function countKinds(selector: string): string {
	return selector
		.replace(/:only-of-type\b/gi, ":first-of-type:where(:last-of-type)")
		.replace(/:first-of-type\b/gi, ":nth-of-type(1)")
		.replace(/:last-of-type\b/gi, ":nth-last-of-type(1)");
}

/** `tr:nth-child(2)` becomes `tr:is(:nth-child(2):not(…), [mark])`. */
function rewritePlaces(selector: string, marked: string[]): string {
	let passed = 0;
	return editComponents(selector, (component) => {
		if (component.kind !== "function-block" || !component.name.startsWith("nth-")) {
			return null;
		}
		const place = `:${selector.slice(component.start, component.end)}`;
		const [, name = ""] = elementName.exec(selector.slice(passed, component.start)) ?? [];
		passed = component.end;
		return `is(${place}:not(${isMarked}), ${mark(name + place, marked)})`;
	});
}

/** `h1 ~ p > b` becomes `p:is(h1 ~ *, [mark]) > b`, and `h1 + p` becomes `p:is(h1 + *, [mark])`. */
function rewriteFollowers(selector: string, marked: string[]): string {
	const signs = parseValue(selector).filter((part) => part.kind === "delim" && /[~+]/.test(part.value));
	const [sign] = signs;
	const before = selector.slice(0, sign?.start).trim();
	if (!sign || signs.length > maxSigns || before === "") {
		return selector;
	}
	const followers = `${before} ${selector[sign.start]} *`;
	const after = selector.slice(sign.end).trim();
	const components = parseValue(after);
	const end = (components.find(isCombinator) ?? findPseudos(components).find(({ isElement }) => isElement))
		?.start;
	// A mark weighs nothing, so the selector weighs what it did.
	const follows = `:is(${followers}, :where(${mark(followers, marked)}))`;
	return rewriteFollowers(after.slice(0, end) + follows + after.slice(end ?? after.length), marked);
}

function mark(selector: string, marked: string[]): string {
	const known = marked.indexOf(selector);
	return `[data-lumestra-sibling-marks~="${known === -1 ? marked.push(selector) - 1 : known}"]`;
}
