import { chapterLimits } from "./chapterLimits.ts";

const { details, fields, frames, metaElements, players, sources } = chapterLimits;
const limits: Readonly<Record<string, number>> = {
	audio: players,
	button: fields,
	details,
	iframe: frames,
	input: fields,
	meta: metaElements,
	object: fields,
	option: fields,
	output: fields,
	source: sources,
	track: sources,
	video: players,
};
const names = Object.keys(limits).join("|");
/** With the prefixes that XML allows. */
const startTag = new RegExp(`<(?:[\\w.-]+:)?(${names})\\b`, "gi");

/**
 * Some elements take time even where nobody sees them, in documents that are only parsed. So a chapter with too many of a
 * kind gets none. Works on the markup.
 */
export function limitCostlyTags(markup: string): string {
	const counts: Record<string, number> = {};
	for (const [, name = ""] of markup.matchAll(startTag)) {
		const key = name.toLowerCase();
		counts[key] = (counts[key] ?? 0) + 1;
	}
	const tooMany = Object.keys(counts).filter((name) => (counts[name] ?? 0) > (limits[name] ?? 0));
	return tooMany.length === 0
		? markup
		: markup.replace(new RegExp(`(</?(?:[\\w.-]+:)?)(?:${tooMany.join("|")})\\b`, "gi"), "$1span");
}
