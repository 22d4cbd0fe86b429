import type { CssDeclaration, CssDeclarationBlock } from "../cssRules.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

const unsupportedProperty = /^(?:-\w+-)?(?:columns|column-(?:count|width)|writing-mode)$/;

/**
 * Pages are cut where the content crosses a height, from one column that runs down the page. What tells where to
 * break stays: the cut reads it.
 */
export const unsupportedReflowDeclarationRemover: StylesheetPlugin<"unsupportedReflowDeclarationRemover"> = (
	styles,
) => {
	styles.forEachBlock(putFixedBoxIntoText);
	styles.editValues((declaration) =>
		unsupportedProperty.test(declaration.name) || sets(declaration, "display", "contents")
			? null
			: declaration.value,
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

/**
 * No box stays while pages turn: each stands in the text, and holds what is placed in it. It must not move from there by
 * what centred it in the window, a transform or negative margins.
 */
function putFixedBoxIntoText(block: CssDeclarationBlock): void {
	const position = block.declarations.find((declaration) => sets(declaration, "position", "fixed"));
	if (position) {
		block.declarations = block.declarations.filter(
			({ name, value }) => name !== "position" && !(name.startsWith("margin") && /-[\d.]/.test(value)),
		);
		block.declarations.push({ ...position, name: "transform", value: "translate(0)" });
	}
}

function sets({ name, value }: CssDeclaration, property: string, keyword: string): boolean {
	return name === property && value.toLowerCase() === keyword;
}
