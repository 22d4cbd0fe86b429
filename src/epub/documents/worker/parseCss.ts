import { CssTokenizer } from "../css/CssTokenizer.ts";
import type { CssToken } from "../css/cssTokens.ts";
import type { CssDeclaration, CssRule } from "./cssRules.ts";

const groupRule = /^(?:-\w+-)?(?:media|supports|layer|container|document|scope|starting-style)$/;
const keyframesRule = /^(?:-\w+-)?keyframes$/;
const descriptorRule = /^(?:font-face|page|counter-style|property|font-palette-values)$/;
/** Declarations of others stay unread. */
const plainName = /^[-\w]+$/;
// Rules deeper than this are copied as text, so that no stylesheet can exhaust the stack.
const maxDepth = 50;
// Browsers crash at some thousand brackets inside each other. What has more than these is dropped.
const maxBrackets = 50;

const closings: Partial<Record<CssToken["kind"], string>> = { "{": "}", "(": ")", "[": "]", function: ")" };

/** Reads what browsers would read. Rules and declarations that they drop may be missing. */
export function parseStylesheet(css: string): CssRule[] {
	return parseComplete(css, (parser) => parser.readRules(0, false));
}

/** Reads the text of a style attribute. */
export function parseDeclarationList(css: string): CssDeclaration[] {
	return parseComplete(css, (parser) => parser.readDeclarations(false));
}

/**
 * At the end of a stylesheet everything open counts as closed. Its rules are written in front of others
 * though, so whatever is missing is added first.
 */
function parseComplete<Result>(css: string, read: (parser: CssParser) => Result): Result {
	const parser = new CssParser(css);
	const result = read(parser);
	const missingEnd = parser.getMissingEnd();
	return missingEnd ? read(new CssParser(css + missingEnd)) : result;
}

interface Prelude {
	text: string;
	hasBlock: boolean;
	valid: boolean;
}

class CssParser {
	readonly #tokenizer: CssTokenizer;
	#missingBrackets = "";
	/** Where the current rule or declaration may begin. */
	#itemStart = 0;
	/** Where brackets were nested too deep last. */
	#tooDeep = -1;

	constructor(css: string) {
		// As browsers read it.
		this.#tokenizer = new CssTokenizer(css.replaceAll("\0", "\uFFFD"));
	}

	getMissingEnd(): string {
		return this.#tokenizer.missingEnd + this.#missingBrackets;
	}

	/** Up to the end of the input, or of the rule around them. */
	readRules(depth: number, areKeyframes: boolean): CssRule[] {
		const rules: CssRule[] = [];
		for (;;) {
			const token = this.#tokenizer.peek();
			if (!token) {
				this.#missingBrackets += depth > 0 ? "}" : "";
				return rules;
			}
			if (token.kind === "}" && depth > 0) {
				this.#endItem();
				return rules;
			}
			const isMarkupComment = token.kind === "CDO" || token.kind === "CDC";
			if (token.kind === "whitespace" || (isMarkupComment && depth === 0)) {
				this.#tokenizer.next();
				continue;
			}
			const rule =
				token.kind === "at-keyword" ? this.#readAtRule(depth) : this.#readStyleRule(depth, areKeyframes);
			if (rule) {
				rules.push(rule);
			}
		}
	}

	readDeclarations(isInBlock: boolean): CssDeclaration[] {
		const declarations: CssDeclaration[] = [];
		for (;;) {
			const token = this.#tokenizer.peek();
			if (!token) {
				this.#missingBrackets += isInBlock ? "}" : "";
				return declarations;
			}
			if (token.kind === "}" && isInBlock) {
				this.#endItem();
				return declarations;
			}
			if (token.kind === "semicolon") {
				this.#endItem();
			} else if (token.kind === "whitespace") {
				this.#tokenizer.next();
			} else {
				const declaration = this.#readDeclaration(isInBlock);
				if (declaration) {
					declarations.push(declaration);
				}
			}
		}
	}

	#readStyleRule(depth: number, isKeyframe: boolean): CssRule | null {
		const { text: selector, hasBlock, valid } = this.#readPrelude(depth, false);
		if (!hasBlock) {
			return null;
		}
		const declarations = this.readDeclarations(true);
		return valid && selector ? { kind: isKeyframe ? "keyframe" : "style", selector, declarations } : null;
	}

	#readAtRule(depth: number): CssRule | null {
		const keyword = this.#tokenizer.next();
		// Without its escapes, or browsers would know rules that the plugins don't.
		const name = keyword?.kind === "at-keyword" ? keyword.value.toLowerCase() : "";
		const { text: prelude, hasBlock, valid } = this.#readPrelude(depth, true);
		let rule: CssRule;
		if (!hasBlock) {
			rule = { kind: "statement", name, prelude };
		} else if (depth < maxDepth && (groupRule.test(name) || keyframesRule.test(name))) {
			rule = { kind: "group", name, prelude, rules: this.readRules(depth + 1, keyframesRule.test(name)) };
		} else if (descriptorRule.test(name)) {
			rule = { kind: "descriptors", name, prelude, declarations: this.readDeclarations(true) };
		} else {
			const start = this.#itemStart;
			this.#itemStart = this.#skipBrackets("}");
			const text = this.#tooDeep < start ? this.#tokenizer.text.slice(keyword?.start, this.#itemStart) : "";
			rule = { kind: "unknown", text };
		}
		// The texts that leave the worker are Unicode, whatever the stylesheet was written in.
		return valid && plainName.test(name) && name !== "charset" ? rule : null;
	}

	/** What stands before a rule's block, or before the end of a statement. */
	#readPrelude(depth: number, isStatementAllowed: boolean): Prelude {
		const from = this.#itemStart;
		let start = -1;
		let end = -1;
		let isClean = true;
		for (;;) {
			const token = this.#tokenizer.peek();
			const isStatementEnd = isStatementAllowed && token?.kind === "semicolon";
			if (!token || token.kind === "{" || isStatementEnd || (token.kind === "}" && depth > 0)) {
				const text = start < 0 ? "" : this.#tokenizer.text.slice(start, end);
				const valid = isClean && this.#tooDeep < from && !this.#hasBadToken(from, token?.start);
				if (!token) {
					this.#missingBrackets += isStatementAllowed ? ";" : "";
				}
				if (token?.kind === "{" || isStatementEnd) {
					this.#endItem();
				}
				return { text, hasBlock: token?.kind === "{", valid };
			}
			this.#tokenizer.next();
			if (token.kind !== "whitespace") {
				start = start < 0 ? token.start : start;
				end = this.#skipComponent(token);
				isClean &&= !isStray(token);
			}
		}
	}

	/** One piece of a block, up to the semicolon or the end of the block. */
	#readDeclaration(isInBlock: boolean): CssDeclaration | null {
		const { text } = this.#tokenizer;
		const from = this.#itemStart;
		const first = this.#tokenizer.peek();
		const start = first?.start ?? 0;
		const name = first?.kind === "ident" ? first.value : "";
		const isCustom = name.startsWith("--");
		let position = 0;
		let valueStart = -1;
		let end = start;
		/** Where the value ended before a "!". */
		let markedEnd = -1;
		let important = false;
		let isClean = true;
		for (;;) {
			const token = this.#tokenizer.peek();
			if (!token || token.kind === "semicolon" || (token.kind === "}" && isInBlock)) {
				break;
			}
			this.#tokenizer.next();
			if (token.kind === "whitespace") {
				continue;
			}
			const previousEnd = end;
			end = this.#skipComponent(token);
			isClean &&= !isStray(token);
			if (token.kind === "{" && !isCustom) {
				// A rule inside the rule: it ends without a semicolon.
				this.#itemStart = end;
				const valid = isClean && this.#tooDeep < from && !this.#hasBadToken(from, start);
				return valid ? createText(text.slice(start, end)) : null;
			}
			if (position === 1 && token.kind === "colon") {
				valueStart = end;
			} else if (token.kind === "delim" && token.value === "!") {
				markedEnd = previousEnd;
				important = false;
			} else {
				important =
					markedEnd >= 0 && !important && token.kind === "ident" && /^important$/i.test(token.value);
				markedEnd = important ? markedEnd : -1;
			}
			position++;
		}
		if (!isClean || this.#tooDeep >= from || this.#hasBadToken(from, this.#tokenizer.peek()?.start)) {
			return null;
		}
		if (valueStart < 0 || !plainName.test(name)) {
			return createText(text.slice(start, end));
		}
		const value = text.slice(valueStart, important ? markedEnd : end).trimStart();
		return { name: isCustom ? name : name.toLowerCase(), value, important };
	}

	/** The end of what the token, just read, begins: brackets with all they hold, or itself. */
	#skipComponent(token: CssToken): number {
		const closing = closings[token.kind];
		return closing ? this.#skipBrackets(closing) : token.end;
	}

	#skipBrackets(closing: string): number {
		const open = [closing];
		for (;;) {
			const token = this.#tokenizer.next();
			if (!token) {
				this.#missingBrackets += open.reverse().join("");
				return this.#tokenizer.text.length;
			}
			const inner = closings[token.kind];
			if (inner) {
				open.push(inner);
				this.#tooDeep = open.length > maxBrackets ? token.start : this.#tooDeep;
			} else if (token.kind === open[open.length - 1]) {
				open.pop();
				if (open.length === 0) {
					return token.end;
				}
			}
		}
	}

	/** Reads the token that separates two rules or declarations. */
	#endItem(): void {
		this.#itemStart = this.#tokenizer.next()?.end ?? this.#itemStart;
	}

	/** A broken string or URL makes its rule or declaration invalid, and would swallow what is written next. */
	#hasBadToken(from: number, to = Number.POSITIVE_INFINITY): boolean {
		const { badTokens } = this.#tokenizer;
		for (let index = badTokens.length - 1; index >= 0; index--) {
			const start = badTokens[index]?.start ?? 0;
			if (start < from) {
				return false;
			}
			if (start < to) {
				return true;
			}
		}
		return false;
	}
}

/** Nothing valid has these. Written anew, one could end the rule around it and the other escape what follows. */
function isStray(token: CssToken): boolean {
	return token.kind === "}" || (token.kind === "delim" && token.value === "\\");
}

function createText(value: string): CssDeclaration {
	return { name: "", value, important: false };
}
