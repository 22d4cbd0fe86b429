import type { OptionsPatch } from "../../core/options/mergeOptions.ts";
import { ContentDocumentFlowMode } from "../../core/publication/enumerations.ts";
import { RendererSpreadMode } from "../../core/readingsystem/viewEnumerations.ts";
import { Axis } from "../../core/util/enumerations.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { BaseRenderer } from "../BaseRenderer.ts";
import { fitPage, halveWidth, roundDimensions } from "../pageFit.ts";
import { createDefaultRendererOptions } from "../rendererOptions.ts";
import { SwipeRendererRuntime } from "./SwipeRendererRuntime.ts";
import type { ISwipeRendererOptions } from "./SwipeView.ts";

export interface ISpreadSwipeRendererOptions extends ISwipeRendererOptions {
	/** In CSS pixels. */
	minMarginBetweenSpreads: number;
}

/** Two pages side by side, pushed aside by the next two. */
export class SpreadSwipeRenderer extends BaseRenderer<
	ISpreadSwipeRendererOptions,
	SpreadSwipeRendererRuntime
> {
	constructor(options?: OptionsPatch<ISpreadSwipeRendererOptions>) {
		super(
			{
				createDefaultOptions: () => ({
					...createDefaultRendererOptions(),
					direction: Axis.X,
					minMarginBetweenSpreads: 24,
					rubberBandElasticity: 0.65,
					useWindowDimensionsForPageContainers: true,
				}),
				flowMode: ContentDocumentFlowMode.PAGINATED,
				runtimeClass: SpreadSwipeRendererRuntime,
				runtimeName: "SpreadSwipeRendererRuntime",
				spreadMode: RendererSpreadMode.TWO_PAGES,
			},
			options,
		);
	}

	protected override buildRuntime(host: IRendererRuntimeHost): SpreadSwipeRendererRuntime {
		return new SpreadSwipeRendererRuntime(host, this.getOptions(), this.getPageSizeFor(host));
	}

	protected override passOptions(
		runtime: SpreadSwipeRendererRuntime,
		options: ISpreadSwipeRendererOptions,
	): void {
		runtime.setOptions(options);
	}

	protected override getPageSize(
		readerViewDimensions: Dimensions,
		preferredAspectRatio: number,
		allFixedLayout: boolean,
	): Dimensions {
		const { ignoreAspectRatio } = this.getOptions();
		const rule = { allFixedLayout, ignoreAspectRatio, preferredAspectRatio };
		return roundDimensions(fitPage(halveWidth(readerViewDimensions), rule));
	}
}

export class SpreadSwipeRendererRuntime extends SwipeRendererRuntime<ISpreadSwipeRendererOptions> {
	constructor(host: IRendererRuntimeHost, options: ISpreadSwipeRendererOptions, pageSize: Dimensions) {
		super(host, options, {
			className: "lumestra-paged-view-spread-swipe",
			minMargin: options.minMarginBetweenSpreads,
			pageSize,
			pagesInView: 2,
			showPageShadow: false,
		});
	}
}
