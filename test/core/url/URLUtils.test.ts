/*
 * Tests the helpers that compare, split, copy, normalise and resolve URLs. Two of them, getSubpath
 * and isSubpath, must agree on every pair, with null as the sign for "not below".
 */
import { describe, expect, it } from "vitest";
import { URL } from "../../../src/core/url/URL.ts";
import { URLUtils } from "../../../src/core/url/URLUtils.ts";

describe("URLUtils", () => {
	it.each([
		["http://h/a/c/d", "http://h/a/b", "c/d"],
		["http://u:p@h/a/c%20d?q#f", "http://h/a/", "c%20d"],
		["http://h/a/", "http://h/a/", ""],
		["http://h/a", "http://h/a/", null],
		["http://h/ab/c", "http://h/a/", null],
		["https://h/a", "http://h/", null],
		["http://h:8080/a", "http://h/", null],
		["mailto:x", "mailto:x", null],
		["zip:/a/b", "zip:/", "a/b"],
	])("finds %s below %s at %j", (url, base, subpath) => {
		expect(URLUtils.getSubpath(new URL(url), new URL(base))).toBe(subpath);
		expect(URLUtils.isSubpath(new URL(url), new URL(base))).toBe(subpath !== null);
	});

	it.each([
		["http://u:p@h:8080/x?q#f", "http://u:p@h:8080", "/x", "?q"],
		["mailto:x", "mailto:", "x", ""],
		["file:///a", "file://", "/a", ""],
	])("takes %s apart", (text, origin, path, query) => {
		const url = new URL(text);
		// Unlike the origin property, this keeps the user name and password.
		expect(URLUtils.getOrigin(url)).toBe(origin);
		expect(URLUtils.getOriginAndPath(url)).toBe(origin + path);
		expect(URLUtils.getUrlWithoutHash(url)).toBe(origin + path + query);
	});

	it.each([
		["http://h/a%7eb/c d/%E2%82%AC", "/a~b/c%20d/%E2%82%AC"],
		["http://h/x:y/a%2fb/%FF/100%/", "/x%3Ay/a%2Fb/%EF%BF%BD/100%25/"],
	])("gives %s the path %s", (text, pathname) => {
		const url = new URL(text);
		const copy = URLUtils.cloneUrl(url);
		// Changes the URL in place. The clone is taken before, so its unchanged href shows that
		// the two share no state.
		URLUtils.normalizePathnamePercentEncoding(url);
		// An escaped slash stays escaped, as a plain one would split the segment.
		expect(url.pathname).toBe(pathname);
		expect(copy.href).toBe(new URL(text).href);
	});

	it.each([
		["..\\i\\a.png", "zip://x/i/a.png"],
		["data:text/css,a\\b", "data:text/css,a\\b"],
	])("takes %s for the address %s", (text, href) => {
		expect(URLUtils.resolve(text, "zip://x/t/a.xhtml").href).toBe(href);
	});

	it("tells valid URLs", () => {
		expect(["urn:x", "a/b", "", null].map(URLUtils.isValidUrl)).toEqual([true, false, false, false]);
	});
});
