/*
 * Runs the URL class and domainToAscii over JSON files of cases read from a samples folder. Each
 * case names the properties it expects, and only those are read from the URL and compared. The
 * platform's own class, reached through globalThis, locates the files, because the imported URL
 * hides the global name.
 */
import { existsSync, readFileSync } from "node:fs";
import { describe, expect, it } from "vitest";
import { domainToAscii } from "../../../src/core/url/idna.ts";
import { URL } from "../../../src/core/url/URL.ts";

// Public test data, which is not part of the repository.
const folder = new globalThis.URL("../../../samples/url/", import.meta.url);

interface ParsingCase {
	input: string;
	base: string;
	failure?: true;
	[property: string]: unknown;
}

interface SetterCase {
	href: string;
	new_value: string;
	expected: Record<string, string>;
}

function read<Cases>(name: string): Cases {
	return JSON.parse(readFileSync(new globalThis.URL(name, folder), "utf8"));
}

function properties(url: URL, names: string[]) {
	// Converts values to text, as the expected values are texts.
	return Object.fromEntries(names.map((name) => [name, String(Reflect.get(url, name))]));
}

// Without the folder the whole group is skipped, not failed.
describe.skipIf(!existsSync(folder))("public URL test data", () => {
	it("parses every URL", () => {
		// What remains after input, base and failure are the expected properties.
		for (const { input, base, failure, ...expected } of read<ParsingCase[]>("url-parsing-cases.json")) {
			const url = URL.parse(input, base);
			// A refused URL stays null here, which is what a failure case expects.
			const actual = url && properties(url, Object.keys(expected));
			expect(actual, `${input} against ${base}`).toEqual(failure ? null : expected);
		}
	});

	it("sets every property", () => {
		const groups = Object.entries(read<Record<string, SetterCase[]>>("url-setter-cases.json"));
		for (const [property, cases] of groups) {
			for (const { href, new_value: value, expected } of cases) {
				const url = new URL(href);
				// The property name comes from the file, so the type checker cannot know it.
				Reflect.set(url, property, value);
				const actual = properties(url, Object.keys(expected));
				expect(actual, `${property} of ${href} set to ${value}`).toEqual(expected);
			}
		}
	});

	it("converts every domain", () => {
		for (const [domain, ascii] of read<[string, string | null][]>("idna-to-ascii-cases.json")) {
			expect(domainToAscii(domain), JSON.stringify(domain)).toBe(ascii);
		}
	});
});
