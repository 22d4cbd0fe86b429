/*
 * Exercises the URL class through parsing with and without a base, refusals, property setters,
 * origins and the link between a URL and its search parameters. Most tables end in a comparison of
 * href, so that reading and writing are checked together. The last table is for urlScheme, which
 * takes a plain text instead of a URL object.
 */
import { describe, expect, it } from "vitest";
import { URL } from "../../../src/core/url/URL.ts";
import { urlScheme } from "../../../src/core/url/urlScheme.ts";

describe("URL", () => {
	it.each([
		["http://h:80/a", undefined, "http://h/a"],
		[" http://h/a\tb c\n", undefined, "http://h/ab%20c"],
		["file:///C|/x", undefined, "file:///C:/x"],
		["http://h/a/./b/../c", undefined, "http://h/a/c"],
		["http://h/%2e%2E/x", undefined, "http://h/x"],
		["http://h/#a\0b", undefined, "http://h/#ab"],
		["http://a@b:c:d@h/", undefined, "http://a%40b:c%3Ad@h/"],
		["../Images/ä b.png", "https://h/OEBPS/Text/1.xhtml", "https://h/OEBPS/Images/%C3%A4%20b.png"],
		["#note'<", "https://h/1.xhtml?q='", "https://h/1.xhtml?q=%27#note'%3C"],
		["\\\\other/\\x", "https://h/1", "https://other//x"],
		["?q", "file:///a/b?r#f", "file:///a/b?q"],
		["/x", "file:///C:/a/b", "file:///C:/x"],
		["//host/x", "com.example.book:/a", "com.example.book://host/x"],
		["#f", "mailto:x", "mailto:x#f"],
	])("reads %j against %s as %s", (text, base, href) => {
		expect(new URL(text, base).href).toBe(href);
	});

	it.each([
		["a/b"],
		[""],
		["http://h:65536/"],
		["http://h:8x/"],
		["http://u@/"],
		["http:///"],
		["https://xn--/"],
		["https://\u00ad/"],
	])("refuses %j", (text) => {
		expect(() => new URL(text)).toThrow(TypeError);
		expect(URL.canParse(text)).toBe(false);
	});

	it("takes a million characters and no more", () => {
		// "data:," has 6 characters, so 6 + 999,994 makes exactly 1,000,000. One more letter gives
		// null.
		const text = `data:,${"a".repeat(999_994)}`;
		expect(new URL(text).href).toBe(text);
		expect(URL.parse(`${text}a`)).toBeNull();
	});

	it("treats an undefined base as none, and null as a text", () => {
		expect(new URL("urn:x", undefined).href).toBe("urn:x");
		// Reflect.construct gets null past the type checker. Read as the text "null" it is a
		// relative reference, which cannot serve as a base.
		expect(() => Reflect.construct(URL, ["urn:x", null])).toThrow(TypeError);
	});

	it.each([
		["http://h:443/", "protocol", "https", "https://h/"],
		["http://h/", "protocol", "foo", "http://h/"],
		["http://h/", "host", "i:99999", "http://i/"],
		["http://h:1/", "hostname", "i:2", "http://i:1/"],
		["http://h/", "port", "8080x", "http://h:8080/"],
		["http://h/a", "pathname", "b?#c", "http://h/b%3F%23c"],
		["http://h/?a#b", "search", "?", "http://h/?#b"],
		["http://h/#b", "hash", "", "http://h/"],
		["http://h/", "username", "a:b", "http://a%3Ab@h/"],
		["file:///a", "username", "u", "file:///a"],
		["mailto:x", "pathname", "y", "mailto:x"],
		["mailto:x", "host", "h", "mailto:x"],
	] as const)("changes %s by %s = %j to %s", (text, property, value, href) => {
		const url = new URL(text);
		// Setters do not throw on values they cannot use. For "i:99999" the host is taken and the
		// port, which is above 65535, is dropped.
		url[property] = value;
		expect(url.href).toBe(href);
	});

	it.each([
		["blob:https://h:8080/u", "https://h:8080"],
		["blob:blob:wss://h/", "wss://h"],
		["blob:x", "null"],
		["file:///a", "null"],
		["com.example.book://h/", "null"],
	])("gives %s the origin %s", (text, origin) => {
		expect(new URL(text).origin).toBe(origin);
	});

	it("shares changes with its search parameters", () => {
		const url = new URL("http://h/?x=1");
		const params = url.searchParams;
		params.append("y", "a b");
		expect(url.href).toBe("http://h/?x=1&y=a+b");
		params.delete("x");
		params.delete("y");
		// Removing the last parameter takes the question mark away too.
		expect(url.href).toBe("http://h/");
		url.search = "??z=2";
		// The first "?" is the delimiter, so the second one belongs to the name.
		expect([...params]).toEqual([["?z", "2"]]);
		url.href = "http://i/";
		// A new href refills the existing parameters object, so a reference taken earlier keeps
		// showing the URL's current query.
		expect([...params]).toEqual([]);
		expect(url.searchParams).toBe(params);
	});
});

it.each([
	["java\tscr\nipt:x", "javascript"],
	[" \u0001DATA:,", "data"],
	["a/b:c", null],
	["#a:b", null],
])("urlScheme reads the scheme of %j as %s", (text, scheme) => {
	expect(urlScheme(text)).toBe(scheme);
});
