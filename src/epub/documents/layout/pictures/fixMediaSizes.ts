import { boxOf, findAll, getAttribute, localNameOf } from "../../../../core/dom/documentMembers.ts";
import { isWebKit } from "../../../../core/platform/isWebKit.ts";
import type { Dimensions } from "../../../../engine/view/renderableTypes.ts";
import {
	computedStyleOf,
	readPixels,
	type StyleValues,
	setImportant,
	tolerance,
	tryImportantOnAll,
	viewOf,
} from "../elementStyles.ts";
import { readColumn } from "../width/capSideSpace.ts";
import { findBlock } from "./findBlock.ts";

const maxDistortion = 0.03;
/** Books stretch pictures up to this size to draw lines and gaps. */
const smallestPicture = 10;
/** The natural sizes of SVG pictures, which cost a layout. */
const vectorSizes = new WeakMap<HTMLElement, Dimensions>();
/** Of pictures that fill their column, in pixels, as it was before its margins were mended. */
const columnWidths = new WeakMap<HTMLElement, number>();

/** Fits media into the width of the page, and rights pictures that lost their proportions to a limit or a style. */
export function fixMediaSizes(root: Element): void {
	const media = findAll(root, "img, video, iframe") as HTMLElement[];
	measureVectors(media);
	const sizes = media.map((element) => findBetterSize(element, vectorSizes.get(element)));
	for (const [index, element] of media.entries()) {
		const size = sizes[index];
		if (size) {
			setImportant(element, size);
		}
	}
}

function findBetterSize(element: HTMLElement, vectorSize: Dimensions | undefined): StyleValues | null {
	const style = computedStyleOf(element);
	if (isTooWide(element, Number.parseFloat(style.width))) {
		// The box around it may be wider than the page as well, and become smaller with all that it holds.
		return { width: "100%", "max-width": style.width, height: "auto" };
	}
	const isShownPicture =
		localNameOf(element) === "img" && style.objectFit === "fill" && element.offsetWidth > 0;
	if (!isShownPicture) {
		return null;
	}
	const size = vectorSize ?? readSize(element as HTMLImageElement);
	const ratio = findRatio(size);
	return findGrownSize(element, size) ?? (ratio === null ? null : findUndistortedSize(style, ratio));
}

/**
 * A picture that filled its column when its size was written down goes on filling it where margins were given up for a
 * long word since. Null for all others.
 */
function findGrownSize(picture: HTMLElement, size: Dimensions): StyleValues | null {
	const block = findBlock(picture);
	if (!block) {
		return null;
	}
	const column = readColumn(block);
	const { left, right } = boxOf(picture);
	const isFull = Math.max(Math.abs(left - column.left), Math.abs(right - column.right)) <= tolerance;
	const former = columnWidths.get(picture);
	if (former === undefined && isFull) {
		columnWidths.set(picture, column.width);
	}
	if (former === undefined || column.width <= former + tolerance) {
		return null;
	}
	// Only where the book gives it the column's width it becomes larger than it is.
	const width = `${isFull ? column.width : Math.min(size.width, column.width)}px`;
	return { "box-sizing": "border-box", width, height: "auto", "object-fit": "contain" };
}

/** In a scaled block, it is shown smaller than its style says. What isn't shown yet has no box. */
function isTooWide(element: HTMLElement, width: number): boolean {
	const { innerWidth } = viewOf(element);
	return width > innerWidth && (boxOf(element).width || width) > innerWidth;
}

/** As large as the picture can be inside the box that it has. Null where it has its proportions. */
function findUndistortedSize(style: CSSStyleDeclaration, ratio: number): StyleValues | null {
	const isBorderBox = style.boxSizing === "border-box";
	const width = readPixels(style.width) - (isBorderBox ? sumEdges(style, ["Left", "Right"]) : 0);
	const height = readPixels(style.height) - (isBorderBox ? sumEdges(style, ["Top", "Bottom"]) : 0);
	const distortion = width / height / ratio;
	if (!(width > 0 && height > 0) || Math.abs(distortion - 1) <= maxDistortion) {
		return null;
	}
	// Flexible boxes stretch what has no height of its own.
	return distortion < 1
		? { "align-self": "flex-start", height: "auto" }
		: { "box-sizing": "content-box", width: `${height * ratio}px` };
}

/** Null where there is nothing that could be distorted. */
function findRatio({ width, height }: Dimensions): number | null {
	return Math.min(width, height) > smallestPicture ? width / height : null;
}

/** A picture that isn't loaded yet has its size in its attributes. */
function readSize(image: HTMLImageElement): Dimensions {
	const { naturalWidth: width, naturalHeight: height } = image;
	return width && height
		? { width, height }
		: {
				width: readPixels(getAttribute(image, "width") ?? ""),
				height: readPixels(getAttribute(image, "height") ?? ""),
			};
}

/** WebKit takes the box of a shown SVG picture for its natural size. */
function measureVectors(media: readonly HTMLElement[]): void {
	const vectors = isWebKit() ? media.filter((element) => !vectorSizes.has(element) && isVector(element)) : [];
	const restore = tryImportantOnAll(vectors, { display: "none" });
	// Reading a measure makes the browser take note that they aren't shown.
	vectors[0]?.getBoundingClientRect();
	for (const image of vectors) {
		vectorSizes.set(image, readSize(image as HTMLImageElement));
	}
	restore();
}

function isVector(element: HTMLElement): element is HTMLImageElement {
	const source = getAttribute(element, "data-lumestra-image-src") ?? getAttribute(element, "src") ?? "";
	return localNameOf(element) === "img" && /\bsvg\b/i.test(source);
}

function sumEdges(
	style: CSSStyleDeclaration,
	sides: readonly ("Left" | "Right" | "Top" | "Bottom")[],
): number {
	return sides.reduce(
		(sum, side) => sum + readPixels(style[`padding${side}`]) + readPixels(style[`border${side}Width`]),
		0,
	);
}
