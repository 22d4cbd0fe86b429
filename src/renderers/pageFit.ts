import type { Dimensions } from "../engine/view/renderableTypes.ts";

/** What the size of a page depends on, beside the room it has. */
export interface PageFitRule {
	/** Width divided by height. */
	preferredAspectRatio: number;
	/** Fixed pages always keep their proportions. */
	allFixedLayout: boolean;
	ignoreAspectRatio: boolean;
}

/** The largest page of the preferred proportions inside the box, or the box itself. */
export function fitPage(box: Dimensions, rule: PageFitRule): Dimensions {
	const { preferredAspectRatio } = rule;
	if (rule.ignoreAspectRatio && !rule.allFixedLayout) {
		return box;
	}
	return box.width / box.height > preferredAspectRatio
		? { width: box.height * preferredAspectRatio, height: box.height }
		: { width: box.width, height: box.width / preferredAspectRatio };
}

export function roundDimensions({ width, height }: Dimensions): Dimensions {
	return { width: Math.round(width), height: Math.round(height) };
}

/** The room of one page where two lie side by side. */
export function halveWidth({ width, height }: Dimensions): Dimensions {
	return { width: Math.floor(width / 2), height };
}
