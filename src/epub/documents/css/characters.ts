const lineFeed = 0x0a;
const backslash = 0x5c;

/** `NaN`, the code behind the end of a text, is none of all these. */
export function isDigit(code: number): boolean {
	return code >= 0x30 && code <= 0x39;
}

export function isHexDigit(code: number): boolean {
	return isDigit(code) || (code >= 0x41 && code <= 0x46) || (code >= 0x61 && code <= 0x66);
}

/** Line breaks were made line feeds before. */
export function isWhitespace(code: number): boolean {
	return code === 0x20 || code === lineFeed || code === 0x09;
}

export function isNameStart(code: number): boolean {
	return (code >= 0x61 && code <= 0x7a) || (code >= 0x41 && code <= 0x5a) || code === 0x5f || code >= 0x80;
}

export function isNameCharacter(code: number): boolean {
	return isNameStart(code) || isDigit(code) || code === 0x2d;
}

/** A backslash at the end of the text is an escape too. */
export function isEscape(text: string, position: number): boolean {
	return text.charCodeAt(position) === backslash && text.charCodeAt(position + 1) !== lineFeed;
}

export function startsIdentifier(text: string, position: number): boolean {
	const code = text.charCodeAt(position);
	if (code === 0x2d) {
		const second = text.charCodeAt(position + 1);
		return isNameStart(second) || second === 0x2d || isEscape(text, position + 1);
	}
	return isNameStart(code) || isEscape(text, position);
}

export function startsNumber(text: string, position: number): boolean {
	const code = text.charCodeAt(position);
	const unsigned = code === 0x2b || code === 0x2d ? position + 1 : position;
	const first = text.charCodeAt(unsigned);
	return isDigit(first) || (first === 0x2e && isDigit(text.charCodeAt(unsigned + 1)));
}
