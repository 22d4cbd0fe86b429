/** Some thousand crash the web view. */
const maxDepth = 1000;

/**
 * Whether a text has so many brackets inside each other that it was made for it. Parsers read the styles in a document at
 * once, by calls within calls.
 */
export function hasDeepBrackets(text: string): boolean {
	let depth = 0;
	for (const [bracket] of text.matchAll(/[(){}]/g)) {
		depth = bracket === "(" || bracket === "{" ? depth + 1 : Math.max(depth - 1, 0);
		if (depth > maxDepth) {
			return true;
		}
	}
	return false;
}
