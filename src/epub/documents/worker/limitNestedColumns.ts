import type { CssDeclaration } from "./cssRules.ts";
import type { DocumentStyles } from "./DocumentStyles.ts";
import { flatten, isNested } from "./nestedRules.ts";
import { toQuerySelector } from "./selectors.ts";

const columnProperty = /^(?:-\w+-)?(?:columns|column-(?:count|width))$/;

/**
 * Lets columns stand inside columns once, but no deeper: browsers lay out what they hold several times, on each level anew,
 * so that thirty levels take hours. Rules inside other rules set none.
 */
export function limitNestedColumns(styles: DocumentStyles): void {
	const selectors = new Set<string>();
	styles.forEachRule((rule) => {
		if (rule.kind === "unknown" && setsColumns({ name: "", value: rule.text, important: false })) {
			rule.text = "";
		}
	});
	styles.forEachBlock((block) => {
		block.declarations = block.declarations.filter((declaration) => {
			const isColumns = setsColumns(declaration);
			if (isColumns) {
				selectors.add("selector" in block ? toQuerySelector(String(block.selector)) : '[style*="column"]');
				// It would count for more than the limit.
				declaration.important = false;
			}
			return !(isColumns && isNested(declaration));
		});
	});
	if (selectors.size > 0) {
		const columns = `:is(${[...selectors].join()})`;
		styles.addAfter(`${columns} ${columns} ${columns} { columns: auto !important }`);
	}
}

function setsColumns(declaration: CssDeclaration): boolean {
	return flatten([declaration]).some(({ name }) => columnProperty.test(name));
}
