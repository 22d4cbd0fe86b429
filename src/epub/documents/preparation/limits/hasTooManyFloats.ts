import { findAllInDocument } from "../../../../core/dom/documentMembers.ts";
import type { FloatRule } from "../../stylesheets/stylesheetPluginTypes.ts";
import { chapterLimits } from "./chapterLimits.ts";
import { findBySelector } from "./findBySelector.ts";

/** Whether the rules let more float than a chapter may have, or would take too long to tell. */
export function hasTooManyFloats(document: Document, rules: readonly FloatRule[]): boolean {
	const elements = rules.length > 0 ? findAllInDocument(document, "*").length : 0;
	return (
		elements > chapterLimits.floats &&
		(elements * rules.length > chapterLimits.comparedElements ||
			rules.reduce((sum, { query }) => sum + findBySelector(document, query).length, 0) >
				chapterLimits.floats)
	);
}
