import {
	findAll,
	firstElementChildOf,
	getAttribute,
	localNameOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";
import type { ViewportDimensions } from "../../../engine/contracts/publication.ts";

/** Drawing programs count in tens of thousands, and browsers paint frames of that size in part or not at all. */
const longestSvgSide = 2000;

/** The size that a chapter with a fixed layout declares; null without one. */
export function readXhtmlViewport(document: Document): ViewportDimensions | null {
	const root = rootOf(document);
	const head = root && firstElementChildOf(root);
	if (!head || localNameOf(head) !== "head") {
		return null;
	}
	const viewport = findAll(head, "meta").find((meta) => getAttribute(meta, "name") === "viewport");
	const content = (viewport && getAttribute(viewport, "content")) ?? "";
	return toDimensions(/width\s*=\s*(\d+)/.exec(content)?.[1], /height\s*=\s*(\d+)/.exec(content)?.[1]);
}

/** The size of a picture: its own, or that of its coordinates. Larger ones are reduced in proportion. */
export function readSvgViewport(document: Document): ViewportDimensions | null {
	const root = rootOf(document);
	if (!root) {
		return null;
	}
	const [, , width, height] = (getAttribute(root, "viewBox") ?? "").trim().split(/\s+/);
	const coordinates = toDimensions(width, height);
	const size = toDimensions(getAttribute(root, "width"), getAttribute(root, "height")) ?? coordinates;
	// Without a view box the drawing would keep its size and be cut off.
	return size && coordinates ? limitSides(size) : size;
}

function limitSides({ width, height }: ViewportDimensions): ViewportDimensions {
	const scale = Math.min(1, longestSvgSide / Math.max(width, height));
	return { width: width * scale, height: height * scale };
}

function toDimensions(
	widthText: string | null | undefined,
	heightText: string | null | undefined,
): ViewportDimensions | null {
	const width = Number(widthText ?? 0);
	const height = Number(heightText ?? 0);
	return width > 0 && height > 0 ? { width, height } : null;
}
