/** For word boundaries and counting: all that `\s` matches, and U+0085. */
export function isWhitespace(codeUnit: number): boolean {
	if (codeUnit < 0x85) {
		return codeUnit === 0x20 || (codeUnit >= 0x09 && codeUnit <= 0x0d);
	}
	return (
		codeUnit === 0x85 ||
		codeUnit === 0xa0 ||
		codeUnit === 0x1680 ||
		(codeUnit >= 0x2000 && codeUnit <= 0x200a) ||
		codeUnit === 0x2028 ||
		codeUnit === 0x2029 ||
		codeUnit === 0x202f ||
		codeUnit === 0x205f ||
		codeUnit === 0x3000 ||
		codeUnit === 0xfeff
	);
}

/** Whether the value is a text with at least one character that is not white space. */
export function isNonBlankText(value: unknown): value is string {
	return typeof value === "string" && /[^\s\u0085]/.test(value);
}
