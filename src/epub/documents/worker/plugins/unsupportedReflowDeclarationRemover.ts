import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { turnVerticalSpacing } from "./turnVerticalSpacing.ts";

const unsupportedProperty = /^(?:-\w+-)?(?:columns|column-(?:count|width)|writing-mode)$/;
const unsupportedValues = new Map([
	["display", "contents"],
	["position", "fixed"],
]);

/**
 * Pages are cut where the content crosses a height, from one column that runs down the page. What tells where to
 * break stays: the cut reads it.
 */
export const unsupportedReflowDeclarationRemover: StylesheetPlugin<"unsupportedReflowDeclarationRemover"> = (
	styles,
) => {
	turnVerticalSpacing(styles);
	styles.editValues(({ name, value }) =>
		unsupportedProperty.test(name) || unsupportedValues.get(name) === value.toLowerCase() ? null : value,
	);
	// Against all rules and style attributes that could set them on these two.
	styles.addAfter(`
		html, body {
			height: auto !important;
			min-height: 0 !important;
			max-height: none !important;
			overflow: visible !important;
		}
	`);
};
