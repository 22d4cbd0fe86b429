import { boxOf, findAll, getAttribute, localNameOf } from "../../../../core/dom/documentMembers.ts";
import { isWebKit } from "../../../../core/platform/isWebKit.ts";
import type { Dimensions } from "../../../../engine/view/renderableTypes.ts";
import {
	computedStyleOf,
	readPixels,
	type StyleValues,
	setImportant,
	tryImportantOnAll,
	viewOf,
} from "../elementStyles.ts";

const maxDistortion = 0.03;
/** Books stretch pictures up to this size to draw lines and gaps. */
const smallestPicture = 10;
/** The natural sizes of SVG pictures, which cost a layout. */
const vectorSizes = new WeakMap<HTMLElement, Dimensions>();

/** Null for a picture that needs no other size. */
export type FindSize = (picture: HTMLElement, naturalSize: Dimensions) => StyleValues | null;

/** Fits media into the width of the page, and rights pictures that lost their proportions to a limit or a style. */
export function fixMediaSizes(root: Element): void {
	setMediaSizes(root, () => null);
}

/** The same with sizes of the caller's own, where it finds some. */
export function setMediaSizes(root: Element, findOtherSize: FindSize): void {
	const media = findAll(root, "img, video, iframe") as HTMLElement[];
	measureVectors(media);
	const sizes = media.map((element) => findBetterSize(element, findOtherSize));
	for (const [index, element] of media.entries()) {
		const size = sizes[index];
		if (size) {
			setImportant(element, size);
		}
	}
}

function findBetterSize(element: HTMLElement, findOtherSize: FindSize): StyleValues | null {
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
	const size = vectorSizes.get(element) ?? readSize(element as HTMLImageElement);
	const ratio = findRatio(size);
	return findOtherSize(element, size) ?? (ratio === null ? null : findUndistortedSize(style, ratio));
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
