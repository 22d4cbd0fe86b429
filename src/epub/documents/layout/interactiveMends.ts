import { alignListings } from "./alignListings.ts";
import { capSideSpace } from "./capSideSpace.ts";
import { fixMediaSizes } from "./fixMediaSizes.ts";
import { fixNarrowFloats } from "./fixNarrowFloats.ts";
import { HorizontalOverflowFixer } from "./HorizontalOverflowFixer.ts";
import { MarginOverflowFixer } from "./MarginOverflowFixer.ts";
import type { ChapterMends } from "./mendLayout.ts";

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
