/*
 * Compares the computed size of an image, video or frame with the window and, for images, the
 * natural proportions, then overrides both dimensions if either check fails.
 */
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import { computedStyleOf, setImportant, viewOf } from "./elementStyles.ts";

/**
 * Absolute difference between ratios: 800 by 600 (1.333) shown at 400 by 310 (1.290) is off by
 * 0.043, too much.
 */
const maxDistortion = 0.03;

/** Fits media into the width of the page, and rights images that the book's styles distort. */
export class MediaSizeFixer implements IDocumentProcessor {
	leaveElement(element: Element, localName: string): void {
		if (localName !== "img" && localName !== "video" && localName !== "iframe") {
			return;
		}
		const style = computedStyleOf(element);
		// A width of "auto" gives NaN, which fails both comparisons below, so the element stays
		// untouched.
		const width = Number.parseFloat(style.width);
		const ratio = width / Number.parseFloat(style.height);
		if (
			width > viewOf(element).innerWidth ||
			(localName === "img" && isDistorted(element as HTMLImageElement, ratio))
		) {
			setImportant(element as HTMLElement, { width: "100%", height: "auto" });
		}
	}
}

function isDistorted({ naturalWidth, naturalHeight }: HTMLImageElement, ratio: number): boolean {
	return (
		naturalWidth > 0 && naturalHeight > 0 && Math.abs(naturalWidth / naturalHeight - ratio) > maxDistortion
	);
}
