/*
 * Reads names, escapes, strings and URLs from one text, with `position` as the state that all
 * methods share and advance. Each method expects the caller to have passed the opening characters,
 * and leaves `position` at the first character it did not use. Unescaped stretches are copied as
 * slices, and `readEscape` supplies what stands between them. Input that ends too early is
 * accepted, and `missingEnd` collects what would complete it.
 */
import { isEscape, isHexDigit, isNameCharacter, isWhitespace } from "./characters.ts";

const replacementCharacter = "\uFFFD";

/** The text of a string or URL, escapes resolved. */
interface TextPiece {
	kind: "string" | "bad-string" | "url" | "bad-url";
	value: string;
}

/** Reads the pieces of CSS that may hold escapes, and moves `position` behind them. */
export class CssReader {
	readonly text: string;
	position = 0;
	/** At the end of the text: the characters that would close the string, URL, escape or comment it ended in. */
	missingEnd = "";

	constructor(text: string) {
		this.text = text;
	}

	/** Of the next character; `NaN` at the end. */
	code(): number {
		return this.text.charCodeAt(this.position);
	}

	skipComment(): void {
		const end = this.text.indexOf("*/", this.position + 1);
		this.position = end < 0 ? this.text.length : end + 2;
		if (end < 0) {
			this.missingEnd = "*/";
		}
	}

	skipWhitespace(): void {
		while (isWhitespace(this.code())) {
			this.position++;
		}
	}

	readName(): string {
		let name = "";
		// Start of the stretch not yet added to `name`. After an escape it moves behind it, so
		// `a\62 c` gives "abc".
		let copied = this.position;
		for (;;) {
			if (isNameCharacter(this.code())) {
				this.position++;
			} else if (isEscape(this.text, this.position)) {
				// The slice ends before the backslash; the increment then steps over it, as
				// `readEscape` needs.
				name += this.text.slice(copied, this.position++) + this.readEscape();
				copied = this.position;
			} else {
				return name + this.text.slice(copied, this.position);
			}
		}
	}

	/** Behind the backslash. */
	readEscape(): string {
		if (this.position >= this.text.length) {
			this.missingEnd = replacementCharacter;
			return replacementCharacter;
		}
		const start = this.position;
		while (this.position < start + 6 && isHexDigit(this.code())) {
			this.position++;
		}
		if (this.position === start) {
			// Taken as a whole code point, so that a character made of two surrogates is not cut
			// in half.
			const character = String.fromCodePoint(this.text.codePointAt(start) ?? 0xfffd);
			this.position += character.length;
			return character;
		}
		const codePoint = Number.parseInt(this.text.slice(start, this.position), 16);
		// One blank ends the digits and belongs to the escape: `\41 B` is "AB", still a single
		// name.
		if (isWhitespace(this.code())) {
			this.position++;
		}
		// Six digits can exceed the last code point, for which `String.fromCodePoint` would throw.
		const isSurrogate = codePoint >= 0xd800 && codePoint <= 0xdfff;
		return codePoint === 0 || isSurrogate || codePoint > 0x10ffff
			? replacementCharacter
			: String.fromCodePoint(codePoint);
	}

	/** Behind the opening quote. */
	readString(quote: number): TextPiece {
		let value = "";
		let copied = this.position;
		for (;;) {
			const code = this.code();
			if (this.position >= this.text.length || code === quote || code === 0x0a) {
				value += this.text.slice(copied, this.position);
				// The line feed is left unread, so it becomes whitespace for the next token.
				if (code === 0x0a) {
					return { kind: "bad-string", value };
				}
				if (code === quote) {
					this.position++;
				} else {
					// Added, not assigned: a backslash at the very end has already put a line feed
					// there, which must come before the quote.
					this.missingEnd += String.fromCharCode(quote);
				}
				return { kind: "string", value };
			}
			this.position++;
			if (code === 0x5c) {
				value += this.text.slice(copied, this.position - 1);
				// A backslash before a line break continues the string on the next line, and
				// neither becomes part of the value.
				if (this.code() === 0x0a) {
					this.position++;
				} else if (this.position < this.text.length) {
					value += this.readEscape();
				} else {
					this.missingEnd = "\n";
				}
				copied = this.position;
			}
		}
	}

	/** Behind "url(". */
	readUrl(): TextPiece {
		this.skipWhitespace();
		if (this.position >= this.text.length) {
			this.missingEnd = ")";
			return { kind: "bad-url", value: "EOF" };
		}
		const quote = this.code();
		if (quote === 0x22 || quote === 0x27) {
			this.position++;
			const { kind, value } = this.readString(quote);
			if (kind === "bad-string") {
				// The string stopped at a line break, but the URL still reaches to its bracket, so
				// the rest is skipped too.
				return this.#readBadUrl(value);
			}
			this.skipWhitespace();
			return this.#closeUrl() ? { kind: "url", value } : this.#readBadUrl("Unexpected end of URL");
		}
		let value = "";
		let copied = this.position;
		for (;;) {
			const code = this.code();
			// Blanks may only stand before the closing bracket: `url(a )` is a URL, while `url(a
			// b)` is bad up to and including its bracket.
			if (this.position >= this.text.length || code === 0x29 || isWhitespace(code)) {
				value += this.text.slice(copied, this.position);
				this.skipWhitespace();
				return this.#closeUrl() ? { kind: "url", value } : this.#readBadUrl(value);
			}
			// Must be asked before `position` moves on, as it looks at the backslash itself.
			const escaped = isEscape(this.text, this.position);
			if (code === 0x22 || code === 0x27 || code === 0x28 || (code === 0x5c && !escaped)) {
				return this.#readBadUrl(value + this.text.slice(copied, this.position));
			}
			this.position++;
			if (escaped) {
				value += this.text.slice(copied, this.position - 1) + this.readEscape();
				copied = this.position;
			}
		}
	}

	/** The end of the input closes a URL as well. */
	#closeUrl(): boolean {
		// Added behind a quote that `readString` may have noted, so `url("a` is completed by a
		// quote and then the bracket.
		if (this.position >= this.text.length) {
			this.missingEnd += ")";
			return true;
		}
		if (this.code() !== 0x29) {
			return false;
		}
		this.position++;
		return true;
	}

	/** Up to where the URL would have ended. */
	#readBadUrl(value: string): TextPiece {
		while (this.position < this.text.length) {
			const escaped = isEscape(this.text, this.position);
			const code = this.code();
			this.position++;
			if (code === 0x29) {
				return { kind: "bad-url", value };
			}
			// Passing over the whole escape keeps `\)` from ending the bad URL.
			if (escaped) {
				this.readEscape();
			}
		}
		this.missingEnd += ")";
		return { kind: "bad-url", value };
	}
}
