import { boxOf, ownerDocumentOf, styleOf, windowOf } from "../../../core/dom/documentMembers.ts";

export type StyleValues = Readonly<Record<string, string>>;

/** In pixels. Browsers round widths and heights. */
export const tolerance = 1;

/** The width in pixels of what is no more than a dot. */
const smallestSeen = 2;

/** The window that shows the element. */
export function viewOf(element: Element): Window {
	const document = ownerDocumentOf(element);
	return (document && windowOf(document)) ?? window;
}

export function computedStyleOf(element: Element): CSSStyleDeclaration {
	return viewOf(element).getComputedStyle(element);
}

/** Whether an element stands where its styles say, and not in the text. */
export function isPlaced({ position }: Pick<CSSStyleDeclaration, "position">): boolean {
	return position === "absolute" || position === "fixed";
}

/** Not for what only voices should read: it is cut to nothing, or a pixel wide. */
export function isSeen(element: Element, style: CSSStyleDeclaration): boolean {
	const { clip, clipPath, opacity, visibility } = style;
	const isWhole = clip === "auto" && clipPath === "none" && boxOf(element).width > smallestSeen;
	return isWhole && visibility === "visible" && opacity !== "0";
}

/** Whether a box lies pages away, where titles for screen readers are hidden. Lines made for wide paper end nearer. */
export function isFarOutside({ left, right }: Pick<DOMRect, "left" | "right">, pageWidth: number): boolean {
	return right < -pageWidth || left > 4 * pageWidth;
}

/** 0 for "auto" and the like. */
export function readPixels(value: string): number {
	return Number.parseFloat(value) || 0;
}

/** Wins over whatever the book says. Properties are named as in CSS. */
export function setImportant(element: HTMLElement, values: StyleValues): void {
	const style = styleOf(element);
	for (const [property, value] of Object.entries(values)) {
		style.setProperty(property, value, "important");
	}
}

/** Sets the values as `setImportant` does, and returns how to undo it. */
export function tryImportant(element: HTMLElement, values: StyleValues): () => void {
	const style = styleOf(element);
	const former = Object.keys(values).map(
		(property) => [property, style.getPropertyValue(property), style.getPropertyPriority(property)] as const,
	);
	setImportant(element, values);
	return () => {
		for (const [property, value, priority] of former) {
			style.setProperty(property, value, priority);
		}
	};
}

/** The same for several elements at once. */
export function tryImportantOnAll(elements: readonly HTMLElement[], values: StyleValues): () => void {
	const restores = elements.map((element) => tryImportant(element, values));
	return () => {
		for (const restore of restores) {
			restore();
		}
	};
}
