import { CssTokenizer } from "../css/CssTokenizer.ts";
import { type CssComponentValue, readComponentValues } from "../css/componentValues.ts";

/** Takes the place of something without effect: valid wherever a URL is, and nothing is loaded. */
export const emptyUrl = 'url("data:,")';

export function parseValue(value: string): CssComponentValue[] {
	return readComponentValues(new CssTokenizer(value));
}

/** The significant parts of a value, without the white space between them. */
export function parseWords(value: string): CssComponentValue[] {
	return parseValue(value).filter(({ kind }) => kind !== "whitespace");
}

/** The parts between the commas that stand outside of brackets. */
export function splitList(value: string): string[] {
	const parts: string[] = [];
	let start = 0;
	for (const component of value.includes(",") ? parseValue(value) : []) {
		if (component.kind === "comma") {
			parts.push(value.slice(start, component.start).trim());
			start = component.end;
		}
	}
	return [...parts, value.slice(start).trim()];
}

/**
 * Puts the text that `edit` gives in place of a component and copies the rest as it was written. Where it gives
 * null, what stands inside the component's brackets is offered next, with the name of the function around it.
 */
export function editComponents(
	value: string,
	edit: (component: CssComponentValue, functionName: string) => string | null,
): string {
	let result = "";
	let copied = 0;
	const visit = (components: readonly CssComponentValue[], functionName: string) => {
		for (const component of components) {
			const text = edit(component, functionName);
			if (text !== null) {
				result += value.slice(copied, component.start) + text;
				copied = component.end;
			} else if ("values" in component) {
				visit(component.values, component.kind === "function-block" ? component.name : functionName);
			}
		}
	};
	visit(parseValue(value), "");
	return result + value.slice(copied);
}

/** The URLs that a value refers to. `edit` gives the text for each, such as another `url()`. */
export function editUrls(value: string, edit: (url: string) => string | null): string {
	// Most values have none: don't cut them up.
	return /url\(|image-set\(|\\/i.test(value)
		? editComponents(value, (component, functionName) => {
				const isUrl =
					component.kind === "url" || (component.kind === "string" && functionName.endsWith("image-set"));
				return isUrl ? edit(component.value) : null;
			})
		: value;
}

export function findUrls(value: string): string[] {
	const urls: string[] = [];
	editUrls(value, (url) => {
		urls.push(url);
		return null;
	});
	return urls;
}

export function writeUrl(url: string): string {
	return `url("${url.replace(/["\\\n]/g, (character) => `\\${character.charCodeAt(0).toString(16)} `)}")`;
}

/** Without the noise of binary fractions, and never in the form with an exponent. */
export function writeNumber(value: number): string {
	return String(Number(value.toFixed(4)));
}
