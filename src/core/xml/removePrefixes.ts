const declaration =
	/\sxmlns:([\w.-]+)\s*=\s*["']http:\/\/www\.w3\.org\/(?:2000\/svg|1998\/Math\/MathML|1999\/xhtml)["']/gi;

/** The HTML parser knows drawings and formulas by their names alone: `<s:svg>` shows nothing. */
export function removePrefixes(text: string): string {
	const prefixes = new Set(Array.from(text.matchAll(declaration), ([, prefix = ""]) => prefix));
	if (prefixes.size === 0) {
		return text;
	}
	const names = Array.from(prefixes, (prefix) => prefix.replace(/\./g, "\\.")).join("|");
	return text.replace(new RegExp(`(</?)(?:${names}):`, "g"), "$1");
}
