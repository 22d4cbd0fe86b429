import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import { HorizontalOverflowFixer } from "./HorizontalOverflowFixer.ts";
import { MarginOverflowFixer } from "./MarginOverflowFixer.ts";
import { MediaLoadWaiter } from "./MediaLoadWaiter.ts";
import { MediaSizeFixer } from "./MediaSizeFixer.ts";

/**
 * What a loaded document that flows goes through, step by step: sizes can be mended only when pictures have theirs,
 * and the rest only with the right sizes.
 */
export function createLayoutFixes(): IDocumentProcessor[][] {
	return [
		[new MediaLoadWaiter()],
		[new MediaSizeFixer(), new MarginOverflowFixer()],
		[new HorizontalOverflowFixer()],
	];
}
