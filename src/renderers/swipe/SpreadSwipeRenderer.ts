/*
 * Sets up the swipe renderer that shows two pages at once. It differs from a single-page strip in
 * how it measures: the renderer fits a page into half of the view, and the runtime tells
 * SwipeRendererRuntime that two such pages are in view. Sliding, dragging and placing the slots
 * are left to SwipeView.
 */
import type { OptionsPatch } from "../../core/options/mergeOptions.ts";
import { RendererSpreadMode } from "../../core/readingsystem/viewEnumerations.ts";
import { Axis } from "../../core/util/enumerations.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { PagedRenderer } from "../paged/PagedRenderer.ts";
import { fitPage, halveWidth, type PageFitRule, roundDimensions } from "../pageFit.ts";
import { createDefaultRendererOptions } from "../rendererOptions.ts";
import { SwipeRendererRuntime } from "./SwipeRendererRuntime.ts";
import type { ISwipeRendererOptions } from "./SwipeView.ts";

export interface ISpreadSwipeRendererOptions extends ISwipeRendererOptions {
	/** In CSS pixels. */
	minMarginBetweenSpreads: number;
}

/** Two pages side by side, pushed aside by the next two. */
export class SpreadSwipeRenderer extends PagedRenderer<
	ISpreadSwipeRendererOptions,
	SpreadSwipeRendererRuntime
> {
	constructor(options?: OptionsPatch<ISpreadSwipeRendererOptions>) {
		super(
			{
				// With direction Y the spreads follow one below the other, while the two pages of
				// each stay side by side.
				createDefaultOptions: () => ({
					...createDefaultRendererOptions(),
					direction: Axis.X,
					minMarginBetweenSpreads: 24,
					rubberBandElasticity: 0.65,
					useWindowDimensionsForPageContainers: true,
				}),
				runtimeClass: SpreadSwipeRendererRuntime,
				runtimeName: "SpreadSwipeRendererRuntime",
				spreadMode: RendererSpreadMode.TWO_PAGES,
			},
			options,
		);
	}

	/**
	 * The width is halved before fitting, so that both pages fit: a view of 1000 by 600 offers
	 * each page 500 by 600.
	 */
	protected override getPageSize(readerViewDimensions: Dimensions, rule: PageFitRule): Dimensions {
		return roundDimensions(fitPage(halveWidth(readerViewDimensions), rule));
	}
}

export class SpreadSwipeRendererRuntime extends SwipeRendererRuntime<ISpreadSwipeRendererOptions> {
	constructor(host: IRendererRuntimeHost, options: ISpreadSwipeRendererOptions, pageSize: Dimensions) {
		// The margin counts between spreads, not between their pages. Two pages of 490 in a window
		// of 1000 leave 21 of the stride of 1001, so a margin of 24 widens it to 1004.
		super(host, options, {
			className: "lumestra-paged-view-spread-swipe",
			minMargin: options.minMarginBetweenSpreads,
			pageSize,
			pagesInView: 2,
			showPageShadow: false,
		});
	}
}
