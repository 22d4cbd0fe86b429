import { chapterLimits } from "./chapterLimits.ts";

const attribute = /\bstyle\s*=\s*(?:"[^"]*"?|'[^']*'?|[^\s"'>][^\s>]*)/gi;
/** Also those whose names are written with escapes. */
const costlyDeclaration = /--|\ball\b|\\|&(?!(?:amp|apos|gt|lt|quot);)/gi;
/** It sets all properties that there are. */
const costOfAll = 10;

/**
 * WebKit reads the styles of elements even in documents that are only parsed, and takes up to 30 times as long for these
 * declarations as for others. Works on the markup.
 */
export function limitStyleAttributes(markup: string): string {
	let cost = 0;
	return markup.replace(attribute, (styles) => {
		const added = (styles.match(costlyDeclaration) ?? []).reduce(
			(sum, found) => sum + (found === "--" ? 1 : costOfAll),
			0,
		);
		if (cost + added > chapterLimits.customPropertiesInAttributes) {
			return added > 0 ? 'style=""' : styles;
		}
		cost += added;
		return styles;
	});
}
