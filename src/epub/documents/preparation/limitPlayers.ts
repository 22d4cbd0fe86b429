import { chapterLimits } from "./chapterLimits.ts";

/** With the prefixes that XML allows. */
const playerTag = /<(?:[\w.-]+:)?(?:audio|video)\b/gi;
const frameTag = /<(?:[\w.-]+:)?iframe\b/gi;
const tagNames = /(<\/?(?:[\w.-]+:)?)(?:audio|iframe|video)\b/gi;

/**
 * Each player and frame is a small machine of its own, which takes time even where nobody sees it: in documents that are
 * only parsed, players do. So a chapter with too many gets none. Works on the markup.
 */
export function limitPlayers(markup: string): string {
	const isWithinLimits =
		countMatches(markup, playerTag) <= chapterLimits.players &&
		countMatches(markup, frameTag) <= chapterLimits.frames;
	return isWithinLimits ? markup : markup.replace(tagNames, "$1span");
}

function countMatches(text: string, pattern: RegExp): number {
	return text.match(pattern)?.length ?? 0;
}
