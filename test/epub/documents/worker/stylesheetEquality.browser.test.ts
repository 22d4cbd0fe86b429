/// <reference types="vite/client" />
import { describe, expect, it } from "vitest";
import { ZipResourceProvider } from "../../../../src/containers/zip/ZipResourceProvider.ts";
import { parseStylesheet } from "../../../../src/epub/documents/worker/parseCss.ts";
import { writeRules } from "../../../../src/epub/documents/worker/writeCss.ts";

/** What the browser makes of a stylesheet, rules without declarations left out. */
function readByBrowser(css: string): string[] {
	const style = document.createElement("style");
	// The media query never matches, so the browser parses the rules without applying them to the
	// test page.
	style.media = "not all";
	style.textContent = css;
	document.head.append(style);
	// The sheet exists only while the element is in the document, so the texts are copied out
	// before it is removed.
	const rules = Array.from(style.sheet?.cssRules ?? [], ({ cssText }) => cssText);
	style.remove();
	return rules.map((rule) => rule.replace(/[^{};]*\{\s*\}/g, "").trim()).filter(Boolean);
}

function expectSameRules(css: string): void {
	const rules = readByBrowser(css);
	// Without this, two empty lists would count as equal.
	expect(rules).not.toEqual([]);
	expect(readByBrowser(writeRules(parseStylesheet(css)))).toEqual(rules);
}

describe("a stylesheet that no plugin touched", () => {
	// Many of these are malformed, so the parser must recover just as the browser does. In the
	// second one the stray brace becomes part of the next selector, which drops the `b` rule and
	// keeps `c`.
	it.each([
		"a{color:red;*zoom:1;filter:progid:x(a='b');color:blue !ie}b{color:green}",
		"a{color:red}}b{color:blue}c{color:green}",
		"a{color:red;'broken\n}b{color:blue}c{color:green}",
		"a{background:url(x y);color:red}b{color:url(x'y)}c{color:green}",
		"@media print{a{color:red}@supports (top:0){b{color:blue}}",
		"a{color:red;&:hover{color:blue}top:0}b{--x:{a:b};--Y: c ;--z:}",
		"@font-face{font-family:x;src:url(y);unicode-range:U+26,U+0-7F,u+4??}",
		"a::before{content:'\\201C\\A \\'';font:12px/1.5 \"A B\",c}",
		"a /* } */b , c>d{margin:/**/1px/**/2px;color:re/**/d}",
	])("reads the same: %s", expectSameRules);

	// Only the URLs are gathered here. With no sample books the object is empty and the test below
	// is skipped.
	const books = import.meta.glob<string>("../../../../samples/books/*.epub", {
		query: "?url",
		import: "default",
		eager: true,
	});

	it.skipIf(Object.keys(books).length === 0)("reads the same in every sample book", async () => {
		let compared = 0;
		for (const url of Object.values(books)) {
			const archive = await (await fetch(url)).arrayBuffer();
			const provider = await ZipResourceProvider.createFromArrayBuffer(archive, true);
			for (const { url: file } of provider.getResourceManifest() ?? []) {
				if (file.endsWith(".css")) {
					// A stylesheet in which the browser finds no filled rule fails here as well.
					expectSameRules(await (await provider.fetch(file)).asText());
					compared++;
				}
			}
			provider.destroy();
		}
		// Keeps the test from passing when the loops found little or nothing to compare.
		expect(compared).toBeGreaterThan(20);
	});
});
