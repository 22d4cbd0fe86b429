import type { CssTokenizer } from "./CssTokenizer.ts";
import type { CssToken } from "./cssTokens.ts";

export interface CssSimpleBlock {
	readonly kind: "block";
	readonly opening: "{" | "(" | "[";
	readonly values: readonly CssComponentValue[];
	readonly start: number;
	readonly end: number;
}

export interface CssFunction {
	readonly kind: "function-block";
	/** In lower case. */
	readonly name: string;
	readonly values: readonly CssComponentValue[];
	readonly start: number;
	readonly end: number;
}

/** A token, or what stands between brackets. */
export type CssComponentValue = CssToken | CssSimpleBlock | CssFunction;

// Deeper brackets stay single tokens, so that no stylesheet can exhaust the stack.
const maxDepth = 200;

const closings = { "{": "}", "(": ")", "[": "]" } as const;

/** Reads to the end of the input, or to a closing bracket that nothing opened. */
export function readComponentValues(tokenizer: CssTokenizer): CssComponentValue[] {
	const values: CssComponentValue[] = [];
	for (let token = tokenizer.next(); token && !isClosing(token); token = tokenizer.next()) {
		values.push(completeComponentValue(tokenizer, token));
	}
	return values;
}

/** The component value that the token, just read, begins. */
export function completeComponentValue(
	tokenizer: CssTokenizer,
	token: CssToken,
	depth = 0,
): CssComponentValue {
	if (depth > maxDepth) {
		return token;
	}
	switch (token.kind) {
		case "{":
		case "(":
		case "[": {
			const { values, end } = readUntil(tokenizer, closings[token.kind], token.end, depth);
			return { kind: "block", opening: token.kind, values, start: token.start, end };
		}
		case "function": {
			const { values, end } = readUntil(tokenizer, ")", token.end, depth);
			return { kind: "function-block", name: token.value.toLowerCase(), values, start: token.start, end };
		}
		default:
			return token;
	}
}

function readUntil(tokenizer: CssTokenizer, closing: string, contentStart: number, depth: number) {
	const values: CssComponentValue[] = [];
	let end = contentStart;
	for (let token = tokenizer.next(); token; token = tokenizer.next()) {
		end = token.end;
		if (token.kind === closing) {
			break;
		}
		const value = completeComponentValue(tokenizer, token, depth + 1);
		end = value.end;
		values.push(value);
	}
	return { values, end };
}

function isClosing(token: CssToken): boolean {
	return token.kind === "}" || token.kind === ")" || token.kind === "]";
}
