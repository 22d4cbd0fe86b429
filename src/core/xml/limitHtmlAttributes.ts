/** A few thousand bytes hold millions of them, which take a microsecond each: HTML needs no values, and may repeat names. */
const mostAttributes = 500_000;
const shortestAttribute = 2;
const quoted = /"[^"]*(?:"|$)|'[^']*(?:'|$)/g;
/** Up to its ">". */
const tag = new RegExp(`</?[a-z](?:[^"'>]+|${quoted.source})*`, "gi");

/** Ends a text before the tag that has too many. */
export function limitHtmlAttributes(markup: string): string {
	const shortText = mostAttributes * shortestAttribute;
	if (markup.length <= shortText) {
		return markup;
	}
	let attributes = 0;
	for (const { 0: text, index } of markup.matchAll(tag)) {
		const names = text.replace(quoted, " ");
		attributes += names.length > shortText ? names.length : names.split(/[\s/]+/).length - 1;
		if (attributes > mostAttributes) {
			return markup.slice(0, index);
		}
	}
	return markup;
}
