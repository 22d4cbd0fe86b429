const scheme = /^[\0- ]*([a-z][a-z0-9+.-]*):/i;

/**
 * The scheme that a browser reads from a text, in lower case and without ":"; null for a relative reference.
 * Browsers drop control characters and spaces before it, and tabs and line breaks inside it.
 */
export function urlScheme(text: string): string | null {
	return scheme.exec(text.replace(/[\t\n\r]/g, ""))?.[1]?.toLowerCase() ?? null;
}
