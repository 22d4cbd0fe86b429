/*
 * Converts bytes to Base64 text and back, three bytes against four digits at a time. Each
 * direction looks its digits up in a table that its first call creates and later calls share.
 * Decoding checks the length first but the characters only after the loops, so the bytes leave the
 * method only once the whole text has passed. Both failures are a `LumestraError` with the code
 * INVALID_BASE64.
 */
import { LumestraError } from "../errors/LumestraError.ts";

const alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
const padding = 61;
const invalid = 255;

// Both tables are made on first use: scripts that never decode a text don't pay for them.
let codeOfDigit: Uint8Array | null = null;
let digitOfCode: Uint8Array | null = null;

/** Base64 with the standard alphabet and "=" padding. */
export class Base64 {
	static encode(bytes: Uint8Array): string {
		codeOfDigit ??= Uint8Array.from(alphabet, (character) => character.charCodeAt(0));
		const codes = codeOfDigit;
		const text = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
		let position = 0;
		for (let i = 0; i < bytes.length; i += 3) {
			// Bytes past the end count as zero, and padding later replaces the digits that hold
			// nothing else. The single byte 77 gives the digits 19, 16, 0 and 0, thus "TQ==".
			const group = ((bytes[i] as number) << 16) | ((bytes[i + 1] ?? 0) << 8) | (bytes[i + 2] ?? 0);
			text[position++] = codes[group >> 18] as number;
			text[position++] = codes[(group >> 12) & 63] as number;
			text[position++] = codes[(group >> 6) & 63] as number;
			text[position++] = codes[group & 63] as number;
		}
		// The outer remainder turns 3 into 0 when the last group is full.
		const missing = (3 - (bytes.length % 3)) % 3;
		text.fill(padding, text.length - missing);
		return new TextDecoder().decode(text);
	}

	/** Fails on anything but complete groups of four digits. */
	static decode(text: string): Uint8Array {
		if (text.length % 4 !== 0) {
			throw invalidText("The length is not a multiple of four.");
		}
		digitOfCode ??= createDigitTable();
		const digits = digitOfCode;
		const missing = text.endsWith("==") ? 2 : text.endsWith("=") ? 1 : 0;
		// "TQ==" has one group and two paddings: 3 - 2 = 1 byte.
		const bytes = new Uint8Array((text.length / 4) * 3 - missing);
		const wholeGroupsEnd = missing ? text.length - 4 : text.length;
		let seen = 0;
		let position = 0;
		for (let i = 0; i < wholeGroupsEnd; i += 4) {
			// Codes above 255 lie outside the table and give undefined, hence the fallback.
			const a = digits[text.charCodeAt(i)] ?? invalid;
			const b = digits[text.charCodeAt(i + 1)] ?? invalid;
			const c = digits[text.charCodeAt(i + 2)] ?? invalid;
			const d = digits[text.charCodeAt(i + 3)] ?? invalid;
			seen |= a | b | c | d;
			bytes[position++] = (a << 2) | (b >> 4);
			// The array keeps the low eight bits, which drops those of `b` that the byte before
			// already holds.
			bytes[position++] = (b << 4) | (c >> 2);
			bytes[position++] = (c << 6) | d;
		}
		if (missing) {
			const a = digits[text.charCodeAt(wholeGroupsEnd)] ?? invalid;
			const b = digits[text.charCodeAt(wholeGroupsEnd + 1)] ?? invalid;
			const c = missing === 1 ? (digits[text.charCodeAt(wholeGroupsEnd + 2)] ?? invalid) : 0;
			seen |= a | b | c;
			bytes[position++] = (a << 2) | (b >> 4);
			if (missing === 1) {
				bytes[position] = (b << 4) | (c >> 2);
			}
		}
		// A digit is below 64: one test after the loop finds a foreign character anywhere in the text.
		if (seen > 63) {
			throw invalidText("A character is outside the alphabet.");
		}
		return bytes;
	}
}

function createDigitTable(): Uint8Array {
	// Zero can't mark a foreign character, being the digit of "A".
	const digits = new Uint8Array(256).fill(invalid);
	for (let digit = 0; digit < alphabet.length; digit++) {
		digits[alphabet.charCodeAt(digit)] = digit;
	}
	return digits;
}

function invalidText(reason: string): LumestraError {
	return new LumestraError("lumestra.core", "INVALID_BASE64", reason);
}
