/** Marks what can be made fields again. */
export const parkedField = "data-lumestra-field";
/** Ends itself in HTML, as fields do. */
export const parkedName = `wbr ${parkedField}=""`;

const hasPattern = /\bpattern\s*=/i;
const startTag = /(<(?:[^\s:/<>]+:)?)input(?=[\s/>])/gi;
const endTag = /(<\/(?:[^\s:/<>]+:)?)input(?=[\s/>])/gi;

/**
 * Browsers compare what stands in a field with its pattern as soon as they read both, and "(a*)*b" takes them years. So
 * they read other elements.
 */
export function parkFields(markup: string): string {
	return hasPattern.test(markup)
		? markup.replace(startTag, `$1${parkedName}`).replace(endTag, "$1wbr")
		: markup;
}
