/*
 * Lists the page-turning renderers as factories, so that the same tests can run over each of them.
 * Every call of create makes a new renderer, and options set in one test don't reach another.
 */
import type { OptionsPatch } from "../../src/core/options/mergeOptions.ts";
import { FlipBookRenderer } from "../../src/renderers/flipbook/FlipBookRenderer.ts";
import type { IRendererOptions } from "../../src/renderers/rendererOptions.ts";
import { StackRenderer } from "../../src/renderers/stack/StackRenderer.ts";
import { SinglePageSwipeRenderer } from "../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { SpreadSwipeRenderer } from "../../src/renderers/swipe/SpreadSwipeRenderer.ts";

/** Every renderer that turns pages, with how many it shows. */
export const pagedRenderers = [
	{
		name: "single-page swipe",
		pagesInView: 1,
		// Some tests take the first entry of the list and expect one page in view, so this one has
		// to stay first.
		create: (options?: OptionsPatch<IRendererOptions>) => new SinglePageSwipeRenderer(options),
	},
	{
		name: "spread swipe",
		pagesInView: 2,
		create: (options?: OptionsPatch<IRendererOptions>) => new SpreadSwipeRenderer(options),
	},
	{
		name: "flip book",
		pagesInView: 2,
		create: (options?: OptionsPatch<IRendererOptions>) => new FlipBookRenderer(options),
	},
	{
		name: "stack",
		pagesInView: 1,
		create: (options?: OptionsPatch<IRendererOptions>) => new StackRenderer(options),
	},
];
