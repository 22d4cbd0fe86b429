/*
 * Checks the CSS parser by writing its result out again and comparing texts, for stylesheets and
 * for style attributes. Besides normal rules, the cases cover broken, unfinished and deeply nested
 * input, where the damage must stay within one declaration or rule.
 */
import { describe, expect, it } from "vitest";
import { parseDeclarationList, parseStylesheet } from "../../../../src/epub/documents/worker/parseCss.ts";
import { writeDeclarations, writeRules } from "../../../../src/epub/documents/worker/writeCss.ts";

/**
 * Line breaks become spaces so that expectations fit on one line.
 */
const rewrite = (css: string) => writeRules(parseStylesheet(css)).replace(/\n/g, " ").trim();

describe("a stylesheet", () => {
	it.each([
		["a{color:red;;b:c ! IMPORTANT}", "a {color: red;b: c !important}"],
		["<!-- a{b:c} -->", "a {b: c}"],
		["li:nth-child(2n+1) , b{margin:-.5em +1px}", "li:nth-child(2n+1) , b {margin: -.5em +1px}"],
		["@media print{a{b:c}}d{e:f}", "@media print { a {b: c} } d {e: f}"],
		["@KEYFRAMES x{from{top:0}}", "@keyframes x { from {top: 0} }"],
		["@page :left{margin:0;@top-left{content:'x'}}", "@page :left {margin: 0;@top-left{content:'x'}}"],
		["@m\\65 dia print{a{b:c}}@x\\{{a{b:c}}", "@media print { a {b: c} }"],
		["@future x{y{z}}a{b:c}", "@future x{y{z}} a {b: c}"],
		["@layer a;@layer b{}", "@layer a; @layer b { }"],
		["@charset 'x';a{--B: {c:d};*zoom:1}", "a {--B: {c:d};*zoom:1}"],
		["a{&:hover {b:c} d:e}", "a {&:hover {b:c};d: e}"],
		["a{b:c}}d{e:f}g{h:i}", "a {b: c} g {h: i}"],
	])("%s", (css, rewritten) => {
		expect(rewrite(css)).toBe(rewritten);
	});

	it("drops what a broken string or URL spoils, and no more", () => {
		// The line break ends the string in `b`, which spoils that declaration up to its
		// semicolon; the space inside `url(h i)` spoils `g`. The stray quote after the first rule
		// becomes part of the next selector, so the rule for `m` goes and `p` stays.
		expect(rewrite("a{b:'c\nd;e:f;g:url(h i);j:k}'l\nm{n:o}p{q:r}")).toBe("a {e: f;j: k} p {q: r}");
	});

	it.each([
		"a{b:c",
		"@media x{a{b:'c",
		"a{b:url(c",
		"a{b:c/*",
		"a{b:(c[d",
		"@import 'x",
		"@future{a",
		"a{b:c\\",
		"a{b:c\\\n}",
		"a{b:c\\ }",
		"@future\\{;",
	])("closes %s, so that other rules can follow", (css) => {
		// Writes the unfinished input, appends a rule and parses again. If a string, comment,
		// bracket or escape were still open, it would swallow `x`.
		expect(parseStylesheet(`${writeRules(parseStylesheet(css))}\nx {y: z}`).at(-1)).toMatchObject({
			selector: "x",
			declarations: [{ name: "y", value: "z" }],
		});
	});

	it("drops what has too many brackets inside each other, and no more", () => {
		const nest = (opening: string, inner: string) => {
			// `&{` needs a brace to close it; the other openings end in a parenthesis.
			const closing = opening.endsWith("{") ? "}" : ")";
			return opening.repeat(100) + inner + closing.repeat(100);
		};
		const value = nest("var(--a,", "b");
		const selector = nest(":is(", "b");
		const rules = [
			`a{b:${value};c:d}`,
			`${selector}{b:c}`,
			`@media ${nest("(", "b")}{a{b:c}}`,
			`@x{a{b:${value}}}`,
		];
		// A value that is too deep costs its declaration, so `c: d` survives, while a selector or
		// condition that is too deep costs the whole rule.
		expect(rewrite(`${rules.join("")}e{f:g;${nest("&{", "b:c")}}`).trim()).toBe("a {c: d}  e {f: g}");
	});

	it("survives rules that are nested without end", () => {
		// A parser that called itself for each of the 50,000 levels could exhaust the stack.
		expect(parseStylesheet("@media x{".repeat(50_000))).toHaveLength(1);
	});
});

describe("a style attribute", () => {
	// A closing brace ends nothing in an attribute: it spoils the declaration it stands in, up to
	// the next semicolon.
	it.each([
		["color:red; Font:12px/1 a", "color: red;font: 12px/1 a"],
		["a:b}c:d;e:f", "e: f"],
		["a:'b", "a: 'b'"],
	])("%s", (css, rewritten) => {
		expect(writeDeclarations(parseDeclarationList(css))).toBe(rewritten);
	});
});
