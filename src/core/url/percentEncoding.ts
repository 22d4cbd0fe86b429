import { encodeUtf8 } from "../util/bytes.ts";
import { encodeUriText, toScalarValues } from "../util/encodeUriText.ts";

/** The characters to encode in each part of a URL, as runs. */
export const PercentEncodeSet = {
	C0_CONTROL: /[^ -~]+/g,
	FRAGMENT: /[^!#-;=?-_a-~]+/g,
	PATH: /[^!$-;=@-_a-z|~]+/g,
	USERINFO: /[^!$-.0-9A-Z_a-z~]+/g,
	QUERY: /[^!$-;=?-~]+/g,
	SPECIAL_QUERY: /[^!$-&(-;=?-~]+/g,
} as const;

const byteOrderMark = 0xfeff;
const percentSign = 0x25;

let decoder: TextDecoder | undefined;

/** Escapes the characters of the set, as UTF-8. */
export function percentEncode(text: string, set: RegExp): string {
	// Most texts hold nothing to encode, and a search costs far less than a replacement.
	return text.search(set) < 0 ? text : text.replace(set, encodeRun);
}

function encodeRun(run: string): string {
	return encodeUriText(run).replace(/'/g, "%27");
}

/** Resolves escapes as UTF-8; a "%" that starts none stays. */
export function percentDecode(text: string): string {
	if (!text.includes("%") && text.charCodeAt(0) !== byteOrderMark) {
		return toScalarValues(text);
	}
	decoder ??= new TextDecoder();
	const bytes = encodeUtf8(text);
	let length = 0;
	for (let index = 0; index < bytes.length; index++) {
		let byte = bytes[index] ?? 0;
		if (byte === percentSign) {
			const high = hexDigit(bytes[index + 1]);
			const low = hexDigit(bytes[index + 2]);
			if (high >= 0 && low >= 0) {
				byte = high * 16 + low;
				index += 2;
			}
		}
		bytes[length++] = byte;
	}
	return decoder.decode(bytes.subarray(0, length));
}

/** The value of an ASCII hexadecimal digit, or -1. */
function hexDigit(code = 0): number {
	if (code >= 0x30 && code <= 0x39) {
		return code - 0x30;
	}
	const letter = code | 0x20;
	return letter >= 0x61 && letter <= 0x66 ? letter - 0x57 : -1;
}
