import { LineStartFixer } from "./LineStartFixer.ts";
import type { RareFixers } from "./layoutFixes.ts";
import { spreadHeadings } from "./spreadHeadings.ts";
import { WideRowFixer } from "./WideRowFixer.ts";

export const rareFixers: RareFixers = {
	beforeMargins: () => new WideRowFixer(),
	behindMargins: () => new LineStartFixer(),
	finishElement: spreadHeadings,
};
