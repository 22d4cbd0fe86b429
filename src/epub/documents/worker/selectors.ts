import type { CssComponentValue } from "../css/componentValues.ts";
import { parseValue, splitList } from "./cssValues.ts";

/** One pseudo-class or pseudo-element of a selector, with its colons. */
export interface Pseudo {
	/** In lower case, without colons. */
	name: string;
	isElement: boolean;
	start: number;
	end: number;
	/** Inside of a function's brackets. */
	values: readonly CssComponentValue[];
}

// These four are pseudo-elements with one colon, too.
const oldPseudoElements = ["before", "after", "first-line", "first-letter"];

/** What holds for a document whatever the reader does with it, and whatever part of it is shown. */
const structuralPseudoClasses =
	/^(?:root|empty|(?:first|last|only)-(?:child|of-type)|nth-.*|not|is|where|matches|any|has|lang|dir|link|any-link|-webkit-any(?:-link)?)$/;

/** Without the states in their brackets these find more elements, and others such as `:not()` fewer. */
const alternatives = /^(?:is|where)$/;

/** Those that stand in brackets are not among them. */
export function findPseudos(components: readonly CssComponentValue[]): Pseudo[] {
	const pseudos: Pseudo[] = [];
	for (const [index, component] of components.entries()) {
		const previous = components[index - 1];
		if (previous?.kind !== "colon") {
			continue;
		}
		const isDouble = components[index - 2]?.kind === "colon";
		const start = isDouble ? previous.start - 1 : previous.start;
		if (component.kind === "ident" || component.kind === "function-block") {
			const isFunction = component.kind === "function-block";
			const name = (isFunction ? component.name : component.value).toLowerCase();
			pseudos.push({
				name,
				isElement: isDouble || oldPseudoElements.includes(name),
				start,
				end: component.end,
				values: isFunction ? component.values : [],
			});
		}
	}
	return pseudos;
}

/**
 * A selector that finds every element the given one could ever apply to: without pseudo-elements, without
 * states such as `:hover`, and with any namespace in place of declared ones.
 */
export function toQuerySelector(selector: string): string {
	const components = parseValue(selector);
	const namespaces = findNamespaces(components).map(({ start, end }) => ({ start, end, text: "*" }));
	const replacements = [...findStates(components), ...namespaces].sort((a, b) => a.start - b.start);
	let result = "";
	let copied = 0;
	for (const { start, end, text } of replacements) {
		if (start >= copied) {
			result += selector.slice(copied, start);
			// A pseudo that stands alone stands for any element.
			const isAlone = /(?:^|[\s>+~,(])$/.test(result) && /^(?:$|[\s>+~,)])/.test(selector.slice(end));
			result += text || (isAlone ? "*" : "");
			copied = end;
		}
	}
	return result + selector.slice(copied);
}

function findStates(
	components: readonly CssComponentValue[],
): { start: number; end: number; text: string }[] {
	return findPseudos(components).flatMap(({ name, isElement, start, end, values }) => {
		const inner = findStates(values);
		const isKept =
			!isElement && structuralPseudoClasses.test(name) && (inner.length === 0 || alternatives.test(name));
		return isKept ? inner : [{ start, end, text: "" }];
	});
}

/** The prefixes before "|", also those of attributes. */
export function findNamespaces(components: readonly CssComponentValue[]) {
	const prefixes: { start: number; end: number; isAttribute: boolean }[] = [];
	const search = (values: readonly CssComponentValue[], isAttribute: boolean) => {
		for (const [index, component] of values.entries()) {
			const next = values[index + 1];
			if (component.kind === "ident" && next?.kind === "delim" && next.value === "|") {
				prefixes.push({ start: component.start, end: component.end, isAttribute });
			} else if ("values" in component) {
				search(component.values, component.kind === "block" && component.opening === "[");
			}
		}
	};
	search(components, false);
	return prefixes;
}

/** Those selectors of a list that name the root element, be it by a class; empty when there are none. */
export function toRootSelector(selector: string, rootClasses: readonly string[]): string {
	const rootNames = ["*", ...rootClasses.map((name) => `.${name}`)];
	// Most rules are about other elements: don't cut them up.
	if (!/html|:root/i.test(selector) && !rootNames.some((name) => selector.includes(name))) {
		return "";
	}
	return splitList(selector)
		.map((part) => (rootNames.includes(part) ? `${part}:where(:root)` : part))
		.filter(isRootSelector)
		.join(", ");
}

function isRootSelector(selector: string): boolean {
	const components = parseValue(selector);
	const [first] = components;
	const isHtml = first?.kind === "ident" && first.value.toLowerCase() === "html";
	const pseudos = findPseudos(components);
	return (
		(isHtml || selector.endsWith(":where(:root)") || pseudos.some(({ name }) => name === "root")) &&
		!pseudos.some(({ isElement }) => isElement) &&
		!components.some((component) => isCombinator(component))
	);
}

export function isCombinator(component: CssComponentValue): boolean {
	return component.kind === "whitespace" || (component.kind === "delim" && /[>+~]/.test(component.value));
}
