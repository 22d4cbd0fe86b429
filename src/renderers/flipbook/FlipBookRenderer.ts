import type { OptionsPatch } from "../../core/options/mergeOptions.ts";
import { ContentDocumentFlowMode } from "../../core/publication/enumerations.ts";
import { RendererSpreadMode } from "../../core/readingsystem/viewEnumerations.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { ActiveTransformData, IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { losesCharactersWithoutPerspective, Perspective } from "../animation/Perspective.ts";
import { BaseRenderer } from "../BaseRenderer.ts";
import { PagedRendererRuntime } from "../paged/PagedRendererRuntime.ts";
import { fitPage, halveWidth, roundDimensions } from "../pageFit.ts";
import { FlipBookView } from "./FlipBookView.ts";
import { createDefaultFlipBookOptions, type IFlipBookRendererOptions } from "./flipBookOptions.ts";

/** An open book whose leaves turn about its spine. */
export class FlipBookRenderer extends BaseRenderer<IFlipBookRendererOptions, FlipBookRendererRuntime> {
	constructor(options?: OptionsPatch<IFlipBookRendererOptions>) {
		super(
			{
				createDefaultOptions: createDefaultFlipBookOptions,
				flowMode: ContentDocumentFlowMode.PAGINATED,
				runtimeClass: FlipBookRendererRuntime,
				runtimeName: "FlipBookRendererRuntime",
				spreadMode: RendererSpreadMode.TWO_PAGES,
			},
			options,
		);
	}

	protected override buildRuntime(host: IRendererRuntimeHost): FlipBookRendererRuntime {
		return new FlipBookRendererRuntime(host, this.getOptions(), this.getPageSizeFor(host));
	}

	protected override passOptions(runtime: FlipBookRendererRuntime, options: IFlipBookRendererOptions): void {
		runtime.setOptions(options);
	}

	/** Of the open book. */
	protected override getPageSize(
		readerViewDimensions: Dimensions,
		preferredAspectRatio: number,
		allFixedLayout: boolean,
	): Dimensions {
		const { ignoreAspectRatio } = this.getOptions();
		const rule = { allFixedLayout, ignoreAspectRatio, preferredAspectRatio };
		const page = roundDimensions(fitPage(halveWidth(readerViewDimensions), rule));
		return { width: page.width * 2, height: page.height };
	}
}

export class FlipBookRendererRuntime extends PagedRendererRuntime<IFlipBookRendererOptions> {
	readonly #perspective: Perspective;

	constructor(host: IRendererRuntimeHost, options: IFlipBookRendererOptions, bookSize: Dimensions) {
		super(host, options, bookSize, (element) => new FlipBookView(element, bookSize, options));
		this.#perspective = new Perspective(
			this.getRendererElement(),
			bookSize.width * options.perspectiveFactor,
		);
	}

	override applyTransform(transform: ActiveTransformData | null): void {
		super.applyTransform(transform);
		this.#perspective.applyTransform(
			transform,
			() =>
				this.options.fixDisappearingCharactersInChromeForAndroid &&
				losesCharactersWithoutPerspective(this.host),
		);
	}
}
