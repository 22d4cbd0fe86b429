/*
 * Collects the style rules whose backgrounds have URLs, asks `resources` in a single call which of
 * their selectors match, and empties the URLs of those that don't. Answers belong to selectors by
 * position, so the order of the map's keys has to stay that of its values.
 */
import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import type { CssDeclaration, CssStyleRule } from "../cssRules.ts";
import { editUrls, emptyUrl, findUrls } from "../cssValues.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { toQuerySelector } from "../selectors.ts";

/** Books share stylesheets among chapters: most background images belong to other ones. */
export const backgroundImageFilter: StylesheetPlugin<"backgroundImageFilter"> = async (
	styles,
	{ jobId },
	resources,
) => {
	const rulesBySelector = new Map<string, CssStyleRule[]>();
	styles.forEachRule((rule) => {
		if (rule.kind === "style" && rule.declarations.some(hasBackgroundImage)) {
			getOrCreate(rulesBySelector, toQuerySelector(rule.selector), () => []).push(rule);
		}
	});
	if (rulesBySelector.size === 0) {
		return;
	}
	const matches = await resources.matchSelectors(jobId, [...rulesBySelector.keys()]);
	for (const [index, rules] of [...rulesBySelector.values()].entries()) {
		// Only a plain false empties the URLs. Without an answer, the images stay.
		if (matches?.[index] === false) {
			for (const declaration of rules
				.flatMap(({ declarations }) => declarations)
				.filter(hasBackgroundImage)) {
				// Edits the URLs alone, so a colour in the same `background` shorthand survives.
				declaration.value = editUrls(declaration.value, () => emptyUrl);
			}
		}
	}
};

function hasBackgroundImage({ name, value }: CssDeclaration): boolean {
	return (name === "background" || name === "background-image") && findUrls(value).length > 0;
}
