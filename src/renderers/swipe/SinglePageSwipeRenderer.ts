/*
 * Sets up the swipe renderer that shows single pages. The renderer supplies defaults and fits one
 * page into the whole reader view; PagedRenderer takes the runtime class from it. The runtime adds
 * no behaviour of its own: it translates the options into the parts that SwipeRendererRuntime and
 * its SwipeView work with.
 */
import type { OptionsPatch } from "../../core/options/mergeOptions.ts";
import { RendererSpreadMode } from "../../core/readingsystem/viewEnumerations.ts";
import { Axis } from "../../core/util/enumerations.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { PagedRenderer } from "../paged/PagedRenderer.ts";
import { fitPage, type PageFitRule, roundDimensions } from "../pageFit.ts";
import { createDefaultRendererOptions } from "../rendererOptions.ts";
import { SwipeRendererRuntime } from "./SwipeRendererRuntime.ts";
import type { ISwipeRendererOptions } from "./SwipeView.ts";

export interface ISinglePageSwipeRendererOptions extends ISwipeRendererOptions {
	/** In CSS pixels. */
	minMarginBetweenPages: number;
	/**
	 * Gives each page container an extra class; how the shadow looks is up to the style sheet.
	 */
	showPageBackgroundShadow: boolean;
}

/** One page at a time, pushed aside by its neighbour. */
export class SinglePageSwipeRenderer extends PagedRenderer<
	ISinglePageSwipeRendererOptions,
	SinglePageSwipeRendererRuntime
> {
	constructor(options?: OptionsPatch<ISinglePageSwipeRendererOptions>) {
		super(
			{
				// A function rather than a shared object, so each call yields fresh defaults that
				// can be changed without touching another renderer's.
				createDefaultOptions: () => ({
					...createDefaultRendererOptions(),
					direction: Axis.X,
					minMarginBetweenPages: 24,
					rubberBandElasticity: 0.65,
					showPageBackgroundShadow: false,
					useWindowDimensionsForPageContainers: true,
				}),
				runtimeClass: SinglePageSwipeRendererRuntime,
				runtimeName: "SinglePageSwipeRendererRuntime",
				spreadMode: RendererSpreadMode.SINGLE_PAGE,
			},
			options,
		);
	}

	/**
	 * The rounded size is what SwipeView sets on the page containers and uses for their margins
	 * and for the stride.
	 */
	protected override getPageSize(readerViewDimensions: Dimensions, rule: PageFitRule): Dimensions {
		return roundDimensions(fitPage(readerViewDimensions, rule));
	}
}

export class SinglePageSwipeRendererRuntime extends SwipeRendererRuntime<ISinglePageSwipeRendererOptions> {
	constructor(host: IRendererRuntimeHost, options: ISinglePageSwipeRendererOptions, pageSize: Dimensions) {
		// The margin is a minimum, not an addition. In a window 400 px wide the stride is 401; a
		// page of 390 would leave a gap of 11, so with a margin of 24 the stride grows to 414.
		super(host, options, {
			className: "lumestra-paged-view-single-page-swipe",
			minMargin: options.minMarginBetweenPages,
			pageSize,
			pagesInView: 1,
			showPageShadow: options.showPageBackgroundShadow,
		});
	}
}
