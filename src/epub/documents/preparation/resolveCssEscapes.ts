/** Gives a stylesheet's text as browsers read it. Escaped signs that have a meaning of their own lose the difference. */
export function resolveCssEscapes(css: string): string {
	return css.replace(/\\(?:([\da-f]{1,6})\s?|(.))/gi, (_, code?: string, sign?: string) =>
		code ? String.fromCodePoint(Math.min(Number.parseInt(code, 16), 0x10ffff)) : (sign ?? ""),
	);
}
