import { Logger } from "../../../core/logging/Logger.ts";
import { chapterLimits } from "./chapterLimits.ts";

/** Ends a chapter that is longer than any book. A browser parses it in one go. Works on the markup. */
export function limitTags(markup: string): string {
	let position = -1;
	for (let count = 0; count <= chapterLimits.tags; count++) {
		position = markup.indexOf("<", position + 1);
		if (position < 0) {
			return markup;
		}
	}
	Logger.logWarning("A chapter has too many tags: it ends before them");
	return markup.slice(0, position);
}
