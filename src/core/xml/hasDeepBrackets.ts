/** Some thousand crash the web view, which follows them by calls within calls. */
const maxDepth = 1000;
/** Attributes, with or without quotes, and stylesheets. Shorter ones can't hold so many. */
const styles =
	/=\s*(?:"[^"]{1000,}"|'[^']{1000,}'|[^\s"'>]{1000,})|<(?:[\w-]+:)?style\b[\s\S]*?<\/(?:[\w-]+:)?style/gi;

/** Whether a text, such as a stylesheet, has so many brackets inside each other that it was made for it. */
export function hasDeepBrackets(text: string): boolean {
	let depth = 0;
	for (const [bracket] of text.matchAll(/[()[\]{}]/g)) {
		depth = /[([{]/.test(bracket) ? depth + 1 : Math.max(depth - 1, 0);
		if (depth > maxDepth) {
			return true;
		}
	}
	return false;
}

/** The same for what a document brings along: parsers read it at once. Brackets in a text may well stay open. */
export function hasDeepBracketsInStyles(markup: string): boolean {
	return hasDeepBrackets(markup) && (markup.match(styles) ?? []).some(hasDeepBrackets);
}
