/*
 * Sets up the paged renderer for two pages side by side: it sizes the open book from the reader
 * view and gives each runtime a view that turns leaves. The size of the whole book, not of one
 * page, goes to the runtime, which passes it to the view and derives the perspective from it.
 */
import type { OptionsPatch } from "../../core/options/mergeOptions.ts";
import { RendererSpreadMode } from "../../core/readingsystem/viewEnumerations.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { ActiveTransformData, IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { Perspective } from "../animation/Perspective.ts";
import { PagedRenderer } from "../paged/PagedRenderer.ts";
import { PagedRendererRuntime } from "../paged/PagedRendererRuntime.ts";
import { fitPage, halveWidth, type PageFitRule, roundDimensions } from "../pageFit.ts";
import { FlipBookView } from "./FlipBookView.ts";
import { createDefaultFlipBookOptions, type IFlipBookRendererOptions } from "./flipBookOptions.ts";

/** An open book whose leaves turn about its spine. */
export class FlipBookRenderer extends PagedRenderer<IFlipBookRendererOptions, FlipBookRendererRuntime> {
	constructor(options?: OptionsPatch<IFlipBookRendererOptions>) {
		super(
			{
				createDefaultOptions: createDefaultFlipBookOptions,
				runtimeClass: FlipBookRendererRuntime,
				runtimeName: "FlipBookRendererRuntime",
				spreadMode: RendererSpreadMode.TWO_PAGES,
			},
			options,
		);
	}

	/** Of the open book. */
	protected override getPageSize(readerViewDimensions: Dimensions, rule: PageFitRule): Dimensions {
		// Rounding comes before doubling, so the book is always an even number of pixels wide and
		// the spine falls on a whole one. A view of 1001 by 700 with a ratio of 0.75 gives halves
		// of 500, pages of 500 by 667 and a book of 1000 by 667.
		const page = roundDimensions(fitPage(halveWidth(readerViewDimensions), rule));
		return { width: page.width * 2, height: page.height };
	}
}

export class FlipBookRendererRuntime extends PagedRendererRuntime<IFlipBookRendererOptions> {
	readonly #perspective: Perspective;

	constructor(host: IRendererRuntimeHost, options: IFlipBookRendererOptions, bookSize: Dimensions) {
		super(host, options, bookSize, (element) => new FlipBookView(element, bookSize, options));
		// The same factor goes into the progress of a dragged leaf, so both must agree or the
		// leaf's edge would miss the finger.
		this.#perspective = new Perspective(
			this.getRendererElement(),
			bookSize.width * options.perspectiveFactor,
		);
	}

	override applyTransform(transform: ActiveTransformData | null): void {
		super.applyTransform(transform);
		this.#perspective.applyTransform(transform, this.host, this.options);
	}
}
