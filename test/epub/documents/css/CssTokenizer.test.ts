/*
 * Checks the CSS tokenizer and the reader that nests its tokens into component values. The fixed
 * cases write each token as a short string, next to the broken tokens and the text that would
 * close an unfinished input. If the public test list exists, its expected values and our own are
 * both brought into one reduced form and compared.
 */
import { existsSync, readFileSync } from "node:fs";
import { describe, expect, it } from "vitest";
import { CssTokenizer } from "../../../../src/epub/documents/css/CssTokenizer.ts";
import {
	type CssComponentValue,
	readComponentValues,
} from "../../../../src/epub/documents/css/componentValues.ts";

function tokenize(css: string) {
	const tokenizer = new CssTokenizer(css);
	const tokens: string[] = [];
	// next() gives nothing at the end of the input. The broken tokens and the missing end are read
	// only after that, when the whole input has been seen.
	for (let token = tokenizer.next(); token; token = tokenizer.next()) {
		tokens.push(
			token.kind === "unicode-range"
				? `unicode-range ${token.firstCodePoint}-${token.lastCodePoint}`
				: `${token.kind} ${token.value}${"unit" in token ? token.unit : ""}`,
		);
	}
	return { tokens, bad: tokenizer.badTokens.map(({ value }) => value), missingEnd: tokenizer.missingEnd };
}

describe("CssTokenizer", () => {
	// Some of these need working out: -.5e1 is -0.5 times 10, so -5. U+0?? spans 0x000 to 0x0ff,
	// so 0 to 255. In the string, a backslash before a line break joins the lines, and \41 is "A"
	// and swallows the space after it.
	it.each([
		["-->", ["CDC -->"]],
		["--a", ["ident --a"]],
		[
			"-.5e1px +3% 2n+1",
			["dimension -5px", "whitespace  ", "percentage 3%", "whitespace  ", "dimension 2n", "number 1"],
		],
		["u+26 U+0??-", ["unicode-range 38-38", "whitespace  ", "unicode-range 0-255", "delim -"]],
		["u+0025-00ff", ["unicode-range 37-255"]],
		["url( 'a b' )", ["url a b"]],
		["URL(a\\)b )", ["url a)b"]],
		["'a\\\nb\\41 c'", ["string abAc"]],
		["a/* b */c", ["ident a", "ident c"]],
		["a||b|=c", ["ident a", "column ||", "ident b", "dash-match |=", "ident c"]],
	])("reads %j", (css, tokens) => {
		expect(tokenize(css).tokens).toEqual(tokens);
	});

	it("keeps broken strings and URLs apart", () => {
		// The line break that ends the broken string isn't part of it, which is why the first
		// token is whitespace. After a broken URL, reading goes on behind its closing bracket.
		expect(tokenize("'a\nb url(c d)e url('f' g)h")).toMatchObject({
			tokens: ["whitespace  ", "ident b", "whitespace  ", "ident e", "whitespace  ", "ident h"],
			bad: ["a", "c", "Unexpected end of URL"],
		});
	});

	it.each(["'a", '"a\\', "url(a", "url('a", "url(", "url(a b", "a\\", "/* a"])(
		"says what would close %j",
		(css) => {
			const { missingEnd } = tokenize(css);
			expect(missingEnd).not.toBe("");
			expect(tokenize(css + missingEnd).missingEnd).toBe("");
			// The semicolon shows that the string, URL, escape or comment is really closed;
			// otherwise it would be swallowed.
			expect(tokenize(`${css + missingEnd};`).tokens.at(-1)).toBe("semicolon ;");
		},
	);

	it("survives brackets that are nested without end", () => {
		// The result is one block that holds all the others. A reader that called itself for each
		// bracket could run out of stack here.
		expect(readComponentValues(new CssTokenizer("(".repeat(100_000)))).toHaveLength(1);
	});
});

const publicTests = "samples/css/component_value_list.json";

/** The form in which the public tests write a component value. */
function toTestForm(value: CssComponentValue): unknown {
	switch (value.kind) {
		case "block":
			return [{ "{": "{}", "(": "()", "[": "[]" }[value.opening], ...value.values.map(toTestForm)];
		case "function-block":
			return ["function", value.name, ...value.values.map(toTestForm)];
		case "number":
		case "percentage":
			// The tests know no negative zero.
			return [value.kind, value.value + 0];
		case "dimension":
			// Adding zero turns -0 into 0, which toEqual tells apart, and changes no other number.
			return [value.kind, value.value + 0, value.unit];
		case "unicode-range":
			return [value.kind, value.firstCodePoint, value.lastCodePoint];
		case "ident":
		case "at-keyword":
		case "hash":
		case "string":
		case "url":
			return [value.kind, value.value];
		// What is left, such as whitespace, delimiters and punctuation, is a bare string in the
		// tests.
		default:
			return value.value;
	}
}

/** Leaves out what our tokens don't carry: how a number was written, whether a hash is an id. */
function simplify(expected: unknown): unknown {
	if (!Array.isArray(expected)) {
		return expected;
	}
	const [kind, ...rest] = expected;
	// An entry such as ["number", "3", 3, "integer"] has the written form first, so the value is
	// rest[1]. A dimension has its unit after that, in rest[3].
	if (kind === "number" || kind === "percentage") {
		return [kind, rest[1]];
	}
	if (kind === "dimension") {
		return [kind, rest[1], rest[3]];
	}
	return kind === "hash" ? [kind, rest[0]] : expected.map(simplify);
}

describe.skipIf(!existsSync(publicTests))("the public tests of component values", () => {
	const rows: [string, unknown[]][] = [];
	// A skipped describe still runs this callback to collect its tests, so a missing file has to
	// be caught here as well.
	const list = existsSync(publicTests) ? JSON.parse(readFileSync(publicTests, "utf8")) : [];
	for (let index = 0; index < list.length; index += 2) {
		rows.push([list[index], list[index + 1]]);
	}
	// Errors are no tokens here, a quoted URL is one token, and a zero character stays as it is.
	const comparable = rows.filter(
		([css, expected]) => !/"error"|"function","url"/.test(JSON.stringify(expected)) && !css.includes("\0"),
	);

	it.each(comparable)("%j", (css, expected) => {
		expect(readComponentValues(new CssTokenizer(css)).map(toTestForm)).toEqual(expected.map(simplify));
	});
});
