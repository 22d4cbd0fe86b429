/*
 * Ties a pile of single pages to the base classes for paged rendering. The renderer hands its
 * defaults and its runtime class up to PagedRenderer and works out the page size; the runtime uses
 * that size both for the base class and for the StackView it creates. Depth is kept apart from the
 * view: the runtime holds a Perspective for its element, or null when the options switch it off.
 */
import type { OptionsPatch } from "../../core/options/mergeOptions.ts";
import { RendererSpreadMode } from "../../core/readingsystem/viewEnumerations.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { ActiveTransformData, IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { Perspective } from "../animation/Perspective.ts";
import { PagedRenderer } from "../paged/PagedRenderer.ts";
import { PagedRendererRuntime } from "../paged/PagedRendererRuntime.ts";
import { fitPage, type PageFitRule } from "../pageFit.ts";
import { StackView } from "./StackView.ts";
import { createDefaultStackOptions, type IStackRendererOptions } from "./stackOptions.ts";

/** One page at a time, taken from the top of a pile. */
export class StackRenderer extends PagedRenderer<IStackRendererOptions, StackRendererRuntime> {
	constructor(options?: OptionsPatch<IStackRendererOptions>) {
		super(
			{
				createDefaultOptions: createDefaultStackOptions,
				runtimeClass: StackRendererRuntime,
				runtimeName: "StackRendererRuntime",
				spreadMode: RendererSpreadMode.SINGLE_PAGE,
			},
			options,
		);
	}

	protected override getPageSize(readerViewDimensions: Dimensions, rule: PageFitRule): Dimensions {
		return fitPage(readerViewDimensions, rule);
	}
}

export class StackRendererRuntime extends PagedRendererRuntime<IStackRendererOptions> {
	readonly #perspective: Perspective | null;

	constructor(host: IRendererRuntimeHost, options: IStackRendererOptions, pageSize: Dimensions) {
		super(host, options, pageSize, (element) => new StackView(element, pageSize, options));
		// The distance of the eye grows with the page: 400 px of width and the default factor of 2
		// give 800.
		this.#perspective = options.disable3dPerspective
			? null
			: new Perspective(this.getRendererElement(), pageSize.width * options.perspectiveFactor);
	}

	/**
	 * Perspective depends on the zoom too, so a new transform goes to the base class first and
	 * then to it.
	 */
	override applyTransform(transform: ActiveTransformData | null): void {
		super.applyTransform(transform);
		this.#perspective?.applyTransform(transform, this.host, this.options);
	}
}
