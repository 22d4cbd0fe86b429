/** Marks what can be made fields again. */
export const parkedField = "data-lumestra-field";

/** Ends itself in HTML, as fields do. There values may speak of fields, and a quote would end them. */
export function getParkedName(isHtml: boolean): string {
	return isHtml ? `wbr ${parkedField}` : `wbr ${parkedField}=""`;
}

const hasPattern = /\bpattern\s*=/i;
const startTag = /(<(?:[^\s:/<>]+:)?)input(?=[\s/>])/gi;
const endTag = /(<\/(?:[^\s:/<>]+:)?)input(?=[\s/>])/gi;

/**
 * Browsers compare what stands in a field with its pattern as soon as they read both, and "(a*)*b" takes them years. So
 * they read other elements.
 */
export function parkFields(markup: string, isHtml = false): string {
	return hasPattern.test(markup)
		? markup.replace(startTag, `$1${getParkedName(isHtml)}`).replace(endTag, "$1wbr")
		: markup;
}
