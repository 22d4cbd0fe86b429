import { Logger } from "../../../../../core/logging/Logger.ts";
import { chapterLimits } from "../chapterLimits.ts";

const { shapesInText } = chapterLimits;
const names =
	"(?:[\\w.-]+:)?(?:circle|ellipse|g|image|line|path|polygon|polyline|rect|stop|text|tspan|use)\\b";
const start = new RegExp(`<${names}`, "gi");
const tag = new RegExp(`</?${names}[^<>]*>`, "gi");
const shortestTag = "<g/>".length;

/** Browsers read, lay out and paint a drawing in one go. So a chapter with too many shapes gets none. Works on the markup. */
export function limitShapesInText(markup: string): string {
	const mayHoldTooMany = markup.length > shapesInText * shortestTag && /svg/i.test(markup);
	if (!mayHoldTooMany || (markup.match(start) ?? []).length <= shapesInText) {
		return markup;
	}
	Logger.logWarning("A chapter has too many shapes: its drawings are left out");
	return markup.replace(tag, "");
}
