import type { ChapterMends } from "./mendLayout.ts";
import { fixMediaSizes } from "./pictures/fixMediaSizes.ts";
import { fixNarrowFloats } from "./pictures/fixNarrowFloats.ts";
import { alignListings } from "./width/alignListings.ts";
import { capSideSpace } from "./width/capSideSpace.ts";
import { HorizontalOverflowFixer } from "./width/HorizontalOverflowFixer.ts";
import { MarginOverflowFixer } from "./width/MarginOverflowFixer.ts";

/** For chapters that run their scripts. Each of them holds a copy of this file, so it does without what few books need. */
export const interactiveMends: ChapterMends = {
	chapter: [capSideSpace],
	elements: [
		alignListings,
		fixMediaSizes,
		fixNarrowFloats,
		{ makeFixers: () => [new MarginOverflowFixer()] },
		{ makeFixers: () => [new HorizontalOverflowFixer()] },
		// Their columns may have become wider or narrower, and their heights are written down.
		fixMediaSizes,
	],
};
