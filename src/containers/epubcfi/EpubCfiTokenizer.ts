/**
 * Cuts CFI text into tokens in one pass from left to right, with `#position` as the only moving
 * state. Outside brackets `#readToken` knows steps, numbers and signs; a bracket hands over to
 * `#readAssertion`, which has its own signs and nests its tokens inside one `ASSERTION`. Nothing
 * is thrown for bad input: it becomes `INVALID` tokens for the parser to report. Each read moves
 * forward or gives `END_OF_INPUT`, which is what lets the loops end.
 */
export type EpubCfiSign =
	| "START"
	| "INDIRECTION"
	| "COMMA"
	| "COLON"
	| "AT"
	| "TILDE"
	| "END"
	| "END_OF_INPUT"
	| "SEMICOLON"
	| "EQUALS"
	| "INVALID";

export type EpubCfiToken = { srcOffset: number } & (
	| { type: EpubCfiSign; text: string }
	| { type: "STEP" | "NUMBER"; value: number }
	/** Text inside an assertion, with its escapes resolved. */
	| { type: "VALUE"; text: string; hasSpace: boolean }
	| { type: "ASSERTION"; tokens: EpubCfiToken[]; srcEnd: number }
);

export const cfiStart = "epubcfi(";

const outerSigns: Readonly<Record<string, EpubCfiSign>> = {
	"!": "INDIRECTION",
	",": "COMMA",
	":": "COLON",
	"@": "AT",
	"~": "TILDE",
	")": "END",
};

const innerSigns: Readonly<Record<string, EpubCfiSign>> = {
	",": "COMMA",
	";": "SEMICOLON",
	"=": "EQUALS",
	"[": "INVALID",
	"(": "INVALID",
	")": "INVALID",
};

/** What the error record of a token shows. */
export function describeToken(token: EpubCfiToken): string {
	switch (token.type) {
		case "STEP":
		case "NUMBER":
			return String(token.value);
		case "ASSERTION":
			// Values are shown with their escapes already resolved, so this can differ from the
			// source text.
			return `[${token.tokens.map(describeToken).join("")}]`;
		default:
			return token.text;
	}
}

/** Splits a text into tokens, up to the parenthesis that closes the CFI. */
export class EpubCfiTokenizer {
	readonly #src: string;
	#position = 0;

	constructor(src: string) {
		this.#src = src;
	}

	readAll(): EpubCfiToken[] {
		if (!this.#src.startsWith(cfiStart)) {
			return [{ type: "INVALID", text: this.#src, srcOffset: 0 }];
		}
		this.#position = cfiStart.length;
		const tokens: EpubCfiToken[] = [{ type: "START", text: cfiStart, srcOffset: 0 }];
		let token: EpubCfiToken;
		do {
			token = this.#readToken();
			tokens.push(token);
		} while (token.type !== "END" && token.type !== "END_OF_INPUT");
		return tokens;
	}

	#readToken(): EpubCfiToken {
		const srcOffset = this.#position;
		const character = this.#src.charAt(srcOffset);
		if (character === "") {
			return { type: "END_OF_INPUT", text: "", srcOffset };
		}
		if (character === "[") {
			return this.#readAssertion();
		}
		const step = this.#match(/\/(\d+)/y);
		if (step) {
			// The offset points at the digits, one past the slash: in `epubcfi(/6` the slash is at
			// 8 and the step at 9.
			return { type: "STEP", value: Number(step.slice(1)), srcOffset: srcOffset + 1 };
		}
		const number = this.#match(/\d+(?:\.\d+)?/y);
		if (number) {
			return { type: "NUMBER", value: Number(number), srcOffset };
		}
		const sign = outerSigns[character];
		if (sign) {
			this.#position++;
			return { type: sign, text: character, srcOffset };
		}
		// A slash without digits stands alone, so what follows is read afresh. Other stray
		// characters take the letters after them along, so a misplaced word gives one token, not
		// one per letter.
		const text = character === "/" ? this.#match(/\//y) : this.#match(/.[A-Za-z\u0081-\uffff]*/sy);
		return { type: "INVALID", text, srcOffset };
	}

	#readAssertion(): EpubCfiToken {
		const srcOffset = this.#position++;
		const tokens: EpubCfiToken[] = [];
		for (;;) {
			const position = this.#position;
			const character = this.#src.charAt(position);
			if (character === "]") {
				this.#position++;
				break;
			}
			if (character === "") {
				// An unclosed assertion gets its own end mark inside; the next outer read then
				// finds the end of the text too.
				tokens.push({ type: "END_OF_INPUT", text: "", srcOffset: position });
				break;
			}
			const sign = innerSigns[character];
			if (sign) {
				this.#position++;
				tokens.push({ type: sign, text: character, srcOffset: position });
			} else {
				tokens.push(this.#readValue());
			}
		}
		return { type: "ASSERTION", tokens, srcOffset, srcEnd: this.#position };
	}

	#readValue(): EpubCfiToken {
		const srcOffset = this.#position;
		// Stops at the first unescaped sign: `a^,b,c` gives the value `a,b`, then a comma, then
		// `c`. The last `\^?` takes a circumflex at the very end of the text, which would
		// otherwise match nothing and stall the loop. Escaped spaces do not count for `hasSpace`.
		const written = this.#match(/(?:\^.|[^[\](),;=^])*\^?/sy);
		return {
			type: "VALUE",
			text: written.replace(/\^(.?)/gs, "$1"),
			hasSpace: written.replace(/\^./gs, "").includes(" "),
			srcOffset,
		};
	}

	/** The expression must be sticky. */
	#match(expression: RegExp): string {
		// A sticky expression matches at `lastIndex` or not at all. On failure the result is empty
		// and the position stays, so callers can try the next form.
		expression.lastIndex = this.#position;
		const text = expression.exec(this.#src)?.[0] ?? "";
		this.#position += text.length;
		return text;
	}
}
