/*
 * Cuts a text into tokens on demand, one for each call of `next`. The first character selects one
 * of three methods, which look ahead where needed and leave longer pieces to a `CssReader`. That
 * reader's `position` is the only cursor: a token ends where the reader stands when the token is
 * made, so reading has to come first. Comments yield nothing, and bad strings and URLs are set
 * aside, so callers see neither. `peek` holds back one token, which the following `next` hands
 * out.
 */
import { CssReader } from "./CssReader.ts";
import {
	isDigit,
	isEscape,
	isNameCharacter,
	isNameStart,
	startsIdentifier,
	startsNumber,
} from "./characters.ts";
import type { CssTextToken, CssToken } from "./cssTokens.ts";

/**
 * Sticky, so it matches only at `lastIndex`, which must be set before each use. An exponent needs
 * digits: "1e3" is 1000, but "1em" stops after the 1 and leaves "em" as the unit. Likewise "1."
 * leaves its dot.
 */
const numberPattern = /[+-]?(?:\d+(?:\.\d+)?|\.\d+)(?:[eE][+-]?\d+)?/y;

/** Cuts CSS into tokens. Malformed input never fails: what makes no token is listed in `badTokens`. */
export class CssTokenizer {
	/** The input with every line break as one line feed; the tokens' offsets count in it. */
	readonly text: string;
	readonly badTokens: CssTextToken[] = [];
	readonly #reader: CssReader;
	#peeked: CssToken | null = null;

	constructor(text: string) {
		// "\r\n" counts as one break, so the offsets can be smaller than those in the text passed
		// in.
		this.text = /[\r\f]/.test(text) ? text.replace(/\r\n?|\f/g, "\n") : text;
		this.#reader = new CssReader(this.text);
	}

	/** At the end of the input: what would close the string, URL, escape or comment that it ended in. */
	get missingEnd(): string {
		return this.#reader.missingEnd;
	}

	/** Null at the end of the input. */
	next(): CssToken | null {
		const peeked = this.#peeked;
		if (peeked) {
			this.#peeked = null;
			return peeked;
		}
		while (this.#reader.position < this.text.length) {
			// The cursor is already behind the first character when the methods below run; `start`
			// lets them look back at it.
			const start = this.#reader.position++;
			const code = this.text.charCodeAt(start);
			const token =
				code < 48
					? this.getNextTokenLow(start, code)
					: code < 91
						? this.getNextTokenMid(start, code)
						: this.getNextTokenHigh(start, code);
			// Neither these nor comments end the loop, so null can only mean the end of the input.
			if (token?.kind === "bad-url" || token?.kind === "bad-string") {
				this.badTokens.push(token);
			} else if (token) {
				return token;
			}
		}
		return null;
	}

	/** The token that `next` will give. */
	peek(): CssToken | null {
		// The end is not remembered: null makes a later call ask `next` again, which gives null
		// again.
		this.#peeked ??= this.next();
		return this.#peeked;
	}

	/** For a character below "0", which was read already. Null for a comment. */
	getNextTokenLow(start: number, code: number): CssToken | null {
		switch (code) {
			case 0x09:
			case 0x0a:
			case 0x20:
				this.#reader.skipWhitespace();
				// However long the run and whatever it consists of, the value is one space; only
				// the offsets show its extent.
				return this.#token("whitespace", " ", start);
			case 0x22:
			case 0x27:
				return this.#piece(this.#reader.readString(code), start);
			case 0x23:
				// The value leaves out the "#". Digits may come first here, unlike in an
				// identifier, so "#123" is a hash as well.
				if (isNameCharacter(this.#reader.code()) || isEscape(this.text, this.#reader.position)) {
					return this.#token("hash", this.#reader.readName(), start);
				}
				break;
			case 0x24:
				return this.#tokenIfNext("=", "suffix-match", start);
			case 0x28:
				return this.#token("(", "", start);
			case 0x29:
				return this.#token(")", ")", start);
			case 0x2a:
				return this.#tokenIfNext("=", "substring-match", start);
			case 0x2c:
				return this.#token("comma", ",", start);
			case 0x2d:
				// A sign directly before digits belongs to the number: "-5" is one token, while "-
				// 5" is a delimiter, whitespace and a number.
				if (startsNumber(this.text, start)) {
					return this.#readNumber(start);
				}
				// Before the identifier: "--" would start one, too.
				if (this.text.startsWith("->", this.#reader.position)) {
					this.#reader.position += 2;
					return this.#token("CDC", "-->", start);
				}
				if (startsIdentifier(this.text, start)) {
					return this.#readIdentLike(start);
				}
				break;
			case 0x2b:
			case 0x2e:
				if (startsNumber(this.text, start)) {
					return this.#readNumber(start);
				}
				break;
			case 0x2f:
				if (this.#reader.code() === 0x2a) {
					this.#reader.skipComment();
					// Null makes `next` go on behind the comment.
					return null;
				}
				break;
		}
		return this.#token("delim", String.fromCharCode(code), start);
	}

	/** For a character from "0" to "Z", which was read already. */
	getNextTokenMid(start: number, code: number): CssToken | null {
		if (isDigit(code)) {
			return this.#readNumber(start);
		}
		switch (code) {
			case 0x3a:
				return this.#token("colon", ":", start);
			case 0x3b:
				return this.#token("semicolon", ";", start);
			case 0x3c:
				if (this.text.startsWith("!--", this.#reader.position)) {
					this.#reader.position += 3;
					return this.#token("CDO", "<!--", start);
				}
				break;
			case 0x40:
				// The value leaves out the "@". Without a name behind it, the character is a mere
				// delimiter.
				if (startsIdentifier(this.text, this.#reader.position)) {
					return this.#token("at-keyword", this.#reader.readName(), start);
				}
				break;
			case 0x55:
				// The range has to be tried first: as an identifier, "U+26" would fall apart into
				// "U" and the number 26. A failed try does not move the cursor.
				return this.#readUnicodeRange(start) ?? this.#readIdentLike(start);
		}
		return isNameStart(code)
			? this.#readIdentLike(start)
			: this.#token("delim", String.fromCharCode(code), start);
	}

	/** For a character above "Z", which was read already. */
	getNextTokenHigh(start: number, code: number): CssToken | null {
		switch (code) {
			case 0x75:
				return this.#readUnicodeRange(start) ?? this.#readIdentLike(start);
			case 0x5b:
				return this.#token("[", "", start);
			case 0x5d:
				return this.#token("]", "]", start);
			case 0x7b:
				return this.#token("{", "", start);
			case 0x7d:
				return this.#token("}", "}", start);
			case 0x5c:
				if (isEscape(this.text, start)) {
					return this.#readIdentLike(start);
				}
				break;
			case 0x5e:
				return this.#tokenIfNext("=", "prefix-match", start);
			case 0x7e:
				return this.#tokenIfNext("=", "include-match", start);
			case 0x7c:
				// Two bars are tested first; a single one is either the start of "|=" or a
				// delimiter.
				return this.#reader.code() === 0x7c
					? this.#tokenIfNext("|", "column", start)
					: this.#tokenIfNext("=", "dash-match", start);
		}
		return isNameStart(code)
			? this.#readIdentLike(start)
			: this.#token("delim", String.fromCharCode(code), start);
	}

	#token(kind: CssTextToken["kind"], value: string, start: number): CssTextToken {
		// Arguments are evaluated before the call, so a `readName` or `readString` among them has
		// already moved the cursor to the token's end.
		return { kind, value, start, end: this.#reader.position };
	}

	#piece({ kind, value }: Pick<CssTextToken, "kind" | "value">, start: number): CssTextToken {
		return this.#token(kind, value, start);
	}

	/** The two-character token when `second` follows, else the first character alone. */
	#tokenIfNext(second: string, kind: CssTextToken["kind"], start: number): CssTextToken {
		const first = this.text.charAt(start);
		if (this.text.charAt(this.#reader.position) !== second) {
			return this.#token("delim", first, start);
		}
		this.#reader.position++;
		return this.#token(kind, first + second, start);
	}

	/**
	 * Callers must have made sure that a number starts at `start`. A failed match would reset
	 * `lastIndex` to 0 and send the cursor back to the beginning of the text.
	 */
	#readNumber(start: number): CssToken {
		numberPattern.lastIndex = start;
		const value = Number.parseFloat(numberPattern.exec(this.text)?.[0] ?? "");
		this.#reader.position = numberPattern.lastIndex;
		// The unit has to follow directly: "1.5em" is one dimension, "1.5 em" a number, whitespace
		// and an identifier.
		if (startsIdentifier(this.text, this.#reader.position)) {
			const unit = this.#reader.readName();
			return { kind: "dimension", value, unit, start, end: this.#reader.position };
		}
		if (this.#reader.code() === 0x25) {
			this.#reader.position++;
			return { kind: "percentage", value, unit: "%", start, end: this.#reader.position };
		}
		return { kind: "number", value, unit: "", start, end: this.#reader.position };
	}

	#readIdentLike(start: number): CssToken {
		// Back to the first character, because it belongs to the name and may be the backslash of
		// an escape.
		this.#reader.position = start;
		const name = this.#reader.readName();
		if (this.#reader.code() !== 0x28) {
			return this.#token("ident", name, start);
		}
		this.#reader.position++;
		// A URL is read whole, with its closing bracket. For other functions only the opening one
		// is consumed, and their arguments follow as tokens of their own.
		return name.toLowerCase() === "url"
			? this.#piece(this.#reader.readUrl(), start)
			: this.#token("function", name, start);
	}

	/** Behind "u"; question marks stand for any digit. */
	#readUnicodeRange(start: number): CssToken | null {
		// Either two ends, as in "U+25-FF", or digits with question marks behind them. The
		// lookahead demands at least one of the two after the plus sign.
		const pattern = /\+(?:([\da-f]{1,6})-([\da-f]{1,6})|(?=[\da-f?])([\da-f]{0,6})(\?{0,6}))/iy;
		pattern.lastIndex = this.#reader.position;
		const match = pattern.exec(this.text);
		if (!match) {
			return null;
		}
		const [, first, last, digits = "", wildcards = ""] = match;
		// Digits and question marks together make at most six places. In "U+1234????" two marks
		// count, and the cursor goes back before the other two, which become delimiters.
		const placeholders = wildcards.slice(0, 6 - digits.length);
		this.#reader.position = pattern.lastIndex - (wildcards.length - placeholders.length);
		return {
			kind: "unicode-range",
			firstCodePoint: Number.parseInt(first ?? digits + placeholders.replace(/\?/g, "0"), 16),
			lastCodePoint: Number.parseInt(last ?? digits + placeholders.replace(/\?/g, "f"), 16),
			start,
			end: this.#reader.position,
		};
	}
}
