import type { Dimensions } from "../renderableTypes.ts";
import type { IRenderer } from "../rendererTypes.ts";
import type { IResponsiveViewRule } from "./ResponsiveViewRule.ts";

export interface AddedRenderer {
	renderer: IRenderer;
	/** Null for a renderer that steps in when no rule finds one. */
	rule: IResponsiveViewRule | null;
}

export interface RendererSelectionFacts {
	allFixedLayout: boolean;
	pageAspectRatio: number;
	readerViewDimensions: Dimensions;
}

/** The renderer that gives the pages the most room, first among those whose rule matches. */
export function selectRenderer(
	addedRenderers: readonly AddedRenderer[],
	facts: RendererSelectionFacts,
): IRenderer | null {
	const matching = addedRenderers.filter(({ rule }) => rule?.matches());
	const withoutRule = addedRenderers.filter(({ rule }) => !rule);
	return findLargest(matching, facts) ?? findLargest(withoutRule, facts);
}

function findLargest(candidates: readonly AddedRenderer[], facts: RendererSelectionFacts): IRenderer | null {
	let largestArea = -1;
	let largest: IRenderer | null = null;
	for (const { renderer } of candidates) {
		const area = renderer.getVisiblePagesArea(
			facts.readerViewDimensions,
			facts.pageAspectRatio,
			facts.allFixedLayout,
		);
		if (area > largestArea) {
			largestArea = area;
			largest = renderer;
		}
	}
	return largest;
}
