import type { ElementStyle } from "../view/renderableTypes.ts";

/** Leaves out properties that the platform doesn't know, and the numbers under which it lists those that are set. */
export function applyStyles(element: HTMLElement, style: ElementStyle): void {
	const inlineStyle = element.style as CSSStyleDeclaration & Record<string, unknown>;
	for (const [property, value] of Object.entries(style)) {
		if (typeof inlineStyle[property] === "string" && !/^\d/.test(property)) {
			inlineStyle[property] = value;
		}
	}
}

/** Also takes away what only the old style has. */
export function replaceStyles(element: HTMLElement, oldStyle: ElementStyle, newStyle: ElementStyle): void {
	const removed = getMissingKeys(newStyle, oldStyle).map((property) => [property, ""]);
	applyStyles(element, { ...Object.fromEntries(removed), ...newStyle });
}

/** The keys that only the second record has. */
export function getMissingKeys(record: object, other: object): string[] {
	const keys = Object.keys(record);
	return Object.keys(other).filter((key) => !keys.includes(key));
}
