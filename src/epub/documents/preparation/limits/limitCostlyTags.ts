import { chapterLimits } from "./chapterLimits.ts";

const { bodies, details, fields, frames, inputs, metaElements, pictures, players, sources } = chapterLimits;
const limits: Readonly<Record<string, number>> = {
	audio: players,
	body: bodies,
	button: fields,
	details,
	html: bodies,
	iframe: frames,
	input: inputs,
	meta: metaElements,
	meter: fields,
	img: pictures,
	object: fields,
	option: fields,
	output: fields,
	progress: fields,
	source: sources,
	track: sources,
	video: players,
};
const names = Object.keys(limits).join("|");
/** With the prefixes that XML allows. */
const startTag = new RegExp(`<(?:[\\w.-]+:)?(${names})\\b`, "gi");

/** Browsers go through all that these hold whenever something is added. */
const groups = ["fieldset", "font-face", "option", "picture", "textarea", "title"];
const groupName = new RegExp(`^(?:[\\w.-]+:)?(?:${groups.join("|")})$`, "i");
/** A title with text alone, as most chapters have, is none. */
const groupStart = /<(?:[\w.-]+:)?(?:(?:fieldset|font-face|option|picture|textarea)\b|title\b[^<]*<[^/])/i;
const textField = /<(?:[\w.-]+:)?textarea\b/i;
/** Numbers can stand for them. */
const lineBreak = /\r\n?|\n|&#(?:0*1[03]|x0*[ad]);/gi;
const condition = /@(?:media|supports)\b/gi;
/** Up to its ">", or what only looks like tags. */
const anyTag =
	/<!--.*?(?:-->|$)|<!\[CDATA\[.*?(?:\]\]>|$)|<(\/?)([a-z][^\s/>]*)(?:[^"'>]|"[^"]*(?:"|$)|'[^']*(?:'|$))*/gis;

/**
 * Some elements take time even where nobody sees them, in documents that are only parsed. So a chapter with too many of a
 * kind gets none. Works on the markup.
 */
export function limitCostlyTags(source: string, isHtml = false): string {
	// WebKit reads the styles there too.
	const isCrowded = (source.match(condition)?.length ?? 0) > chapterLimits.conditions;
	const markup = isCrowded ? source.replace(condition, "@none") : source;
	const counts: Record<string, number> = {};
	for (const [, name = ""] of markup.matchAll(startTag)) {
		const key = name.toLowerCase();
		counts[key] = (counts[key] ?? 0) + 1;
	}
	const tooMany = Object.keys(counts).filter((name) => (counts[name] ?? 0) > (limits[name] ?? 0));
	if (groupStart.test(markup) && countPairsInGroups(markup, isHtml) > chapterLimits.pairsInGroups) {
		tooMany.push(...groups);
	}
	if (textField.test(markup) && (markup.match(lineBreak)?.length ?? 0) > chapterLimits.linesWithTextFields) {
		tooMany.push("textarea");
	}
	return tooMany.length === 0
		? markup
		: markup.replace(new RegExp(`(</?(?:[\\w.-]+:)?)(?:${tooMany.join("|")})\\b`, "gi"), "$1span");
}

/** Of tags. HTML ignores that an element ends itself. */
function countPairsInGroups(markup: string, isHtml: boolean): number {
	let pairs = 0;
	let depth = 0;
	let tags = 0;
	for (const [tag, slash, name = ""] of markup.matchAll(anyTag)) {
		tags++;
		if (groupName.test(name)) {
			if (slash) {
				depth = Math.max(depth - 1, 0);
			} else if (isHtml || !tag.endsWith("/")) {
				depth++;
			}
		}
		if (depth === 0) {
			pairs += tags ** 2;
			tags = 0;
		}
	}
	return pairs + tags ** 2;
}
