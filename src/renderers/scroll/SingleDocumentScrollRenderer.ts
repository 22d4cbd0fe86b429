/*
 * Sets up a view that scrolls through one document at a time, from the choice of flow mode and
 * spread to the size of the column. The size depends on the view and the maximum width in the
 * options. When a runtime is built, that size and the reading area offsets are worked out first
 * and handed over, and the runtime does the scrolling from then on.
 */
import type { OptionsPatch } from "../../core/options/mergeOptions.ts";
import { ContentDocumentFlowMode } from "../../core/publication/enumerations.ts";
import { RendererSpreadMode } from "../../core/readingsystem/viewEnumerations.ts";
import { LengthUtils } from "../../core/util/LengthUtils.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { BaseRenderer } from "../BaseRenderer.ts";
import type { PageFitRule } from "../pageFit.ts";
import { getReadingAreaOffsets } from "./readingArea.ts";
import { SingleDocumentScrollRendererRuntime } from "./SingleDocumentScrollRendererRuntime.ts";
import {
	createDefaultScrollRendererOptions,
	type ISingleDocumentScrollRendererOptions,
} from "./scrollRendererOptions.ts";

/** One reader document at a time, as a scrolling column. */
export class SingleDocumentScrollRenderer extends BaseRenderer<
	ISingleDocumentScrollRendererOptions,
	SingleDocumentScrollRendererRuntime
> {
	constructor(options?: OptionsPatch<ISingleDocumentScrollRendererOptions>) {
		super(
			{
				createDefaultOptions: createDefaultScrollRendererOptions,
				flowMode: ContentDocumentFlowMode.SCROLLED_DOC,
				runtimeClass: SingleDocumentScrollRendererRuntime,
				runtimeName: "SingleDocumentScrollRendererRuntime",
				spreadMode: RendererSpreadMode.SINGLE_PAGE,
			},
			options,
		);
	}

	protected override buildRuntime(host: IRendererRuntimeHost): SingleDocumentScrollRendererRuntime {
		const options = this.getOptions();
		// The size comes first because the offsets are measured against the column's height, not
		// the view's.
		const columnSize = this.getPageSizeFor(host);
		const offsets = getReadingAreaOffsets(options, columnSize.height);
		return new SingleDocumentScrollRendererRuntime(host, options, offsets, columnSize);
	}

	/** Fixed pages get no other column than text. */
	protected override getPageSize(
		{ width: viewWidth, height: viewHeight }: Dimensions,
		{ ignoreAspectRatio, preferredAspectRatio }: PageFitRule,
	): Dimensions {
		const { maxWidth } = this.getOptions();
		// A maximum wider than the view gives way to it, in whole pixels: 1200 in a view 800.5
		// wide gives 800.
		const width = Math.min(
			Math.trunc(LengthUtils.getLengthAsCssPixels(maxWidth, viewWidth)),
			Math.trunc(viewWidth),
		);
		if (ignoreAspectRatio) {
			return { width, height: viewHeight };
		}
		// The side that runs out first decides. With a ratio of 0.75 and a view height of 600, a
		// width of 800 shrinks to 450 by 600, while a width of 300 stays and gives a height of
		// 400.
		return width / viewHeight > preferredAspectRatio
			? { width: Math.floor(viewHeight * preferredAspectRatio), height: Math.floor(viewHeight) }
			: { width, height: Math.floor(width / preferredAspectRatio) };
	}
}
