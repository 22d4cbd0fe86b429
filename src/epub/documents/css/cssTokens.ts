/** Where a token stands in the tokenizer's text; `end` is exclusive. */
interface Span {
	readonly start: number;
	readonly end: number;
}

/** The texts in `value` have their escapes resolved. */
export interface CssTextToken extends Span {
	readonly kind:
		| "ident"
		| "function"
		| "at-keyword"
		| "hash"
		| "string"
		| "url"
		| "whitespace"
		| "delim"
		| "include-match"
		| "dash-match"
		| "prefix-match"
		| "suffix-match"
		| "substring-match"
		| "column"
		| "CDO"
		| "CDC"
		| "colon"
		| "semicolon"
		| "comma"
		| "{"
		| "("
		| "["
		| "}"
		| ")"
		| "]"
		| "bad-url"
		| "bad-string";
	readonly value: string;
}

export interface CssNumericToken extends Span {
	readonly kind: "number" | "percentage" | "dimension";
	readonly value: number;
	/** Empty for a number, "%" for a percentage. */
	readonly unit: string;
}

/** Both code points belong to the range. */
export interface CssUnicodeRangeToken extends Span {
	readonly kind: "unicode-range";
	readonly firstCodePoint: number;
	readonly lastCodePoint: number;
}

export type CssToken = CssTextToken | CssNumericToken | CssUnicodeRangeToken;
