/*
 * Maps the renderer type that the host names to a new renderer, which gets the options unchanged.
 * Each call builds another instance, so callers can also make one just to look at its options.
 */
import type { IRenderer } from "../../engine/view/rendererTypes.ts";
import { FlipBookRenderer } from "../../renderers/flipbook/FlipBookRenderer.ts";
import { SingleDocumentScrollRenderer } from "../../renderers/scroll/SingleDocumentScrollRenderer.ts";
import { StackRenderer } from "../../renderers/stack/StackRenderer.ts";
import { SinglePageSwipeRenderer } from "../../renderers/swipe/SinglePageSwipeRenderer.ts";
import { SpreadSwipeRenderer } from "../../renderers/swipe/SpreadSwipeRenderer.ts";

/** Null for a type that doesn't exist. */
export function createRenderer(type: string, options: { name: string }): IRenderer | null {
	switch (type) {
		case "FLIP_BOOK":
			return new FlipBookRenderer(options);
		case "SINGLE_DOCUMENT_SCROLL":
			return new SingleDocumentScrollRenderer(options);
		case "SINGLE_PAGE_SWIPE":
			return new SinglePageSwipeRenderer(options);
		case "SPREAD_SWIPE":
			return new SpreadSwipeRenderer(options);
		case "STACK":
			return new StackRenderer(options);
		// Null instead of an error leaves it to the caller to report the type; addRenderer logs it
		// and adds nothing.
		default:
			return null;
	}
}
