/*
 * Covers what becomes of the host: domains converted to ASCII, numbers read as IPv4, addresses in
 * brackets as IPv6, and Punycode in both directions. Most cases go through the URL class, the
 * finer rules directly through domainToAscii. The last group removes the platform's normalisation
 * to reach the fallback.
 */
import { afterEach, describe, expect, it } from "vitest";
import { domainToAscii } from "../../../src/core/url/idna.ts";
import { decodePunycode, encodePunycode } from "../../../src/core/url/punycode.ts";
import { URL } from "../../../src/core/url/URL.ts";

describe("hosts", () => {
	// The last number of an IPv4 address fills all remaining bytes. In "1.256" it covers three of
	// them, and 256 is 0.1.0 there, which gives 1.0.1.0. In IPv6 the longest run of zeros is
	// shortened, and the first one if two are equally long.
	it.each([
		["BÜCHER", "xn--bcher-kva"],
		["xn--bcher-kva", "xn--bcher-kva"],
		["faß。de", "xn--fa-hia.de"],
		["xn--a-", "a"],
		["0x7f.1", "127.0.0.1"],
		["1.256", "1.0.1.0"],
		["1.2.3.", "1.2.0.3"],
		["4294967295", "255.255.255.255"],
		["%31%2e1", "1.0.0.1"],
		["1.2.3.4.5", "1.2.3.4.5"],
		["08.1", "08.1"],
		["1.2.3.a", "1.2.3.a"],
		["a^b|c", "a^b|c"],
		["[1:0:0:2:0:0:0:3]", "[1:0:0:2::3]"],
		["[1:0:0:2:0:0:3:4]", "[1::2:0:0:3:4]"],
		["[::1.2.3.4]", "[::102:304]"],
		["[1:2:3:4:5:6:7::]", "[1:2:3:4:5:6:7:0]"],
	])("reads %s as %s", (text, host) => {
		expect(new URL(`http://${text}/`).host).toBe(host);
	});

	// 256.1 fails because a number before the last must fit one byte, and 4294967296 is 2 to the
	// power of 32, one more than four bytes hold.
	it.each([
		["256.1"],
		["4294967296"],
		["a b"],
		["a%20b"],
		["a%"],
		["[::1]x]"],
		["[1:2:3:4:5:6:7:8::]"],
		["[1::2::3]"],
		["[::01.2.3.4]"],
		["[1:2:3:4:5:6:7:1.2.3.4]"],
		["xn--9"],
		["\u0301a"],
		["a\u200db"],
		["\u0627\u0661" + "1"],
		["\ud800"],
	])("refuses %j", (text) => {
		expect(URL.parse(`http://${text}/`)).toBeNull();
	});

	it("keeps the hosts of other schemes as they are", () => {
		expect(new URL("foo://Ä%20/").host).toBe("%C3%84%20");
		expect(URL.parse("foo://a b/")).toBeNull();
	});

	it("accepts joiners where they shape letters, and domains of both directions", () => {
		expect(domainToAscii("\u0915\u094d\u200d\u0937")).toBe("xn--11b2ezcw70k");
		expect(domainToAscii("\u0628\u200c\u0628")).toBe("xn--ngba799q");
		expect(domainToAscii("\u0627\u0628.com")).toBe("xn--mgbc.com");
		expect(domainToAscii("\u0627\u0628.1a")).toBeNull();
	});
});

describe("Punycode", () => {
	it("decodes what it encodes", () => {
		// 7919 and 20,000 have no common factor, so each of the 20,000 code points occurs once, in
		// scattered order.
		const long = Array.from({ length: 20_000 }, (_, index) => 0x4e00 + ((index * 7919) % 20_000));
		for (const label of ["3年b組金八先生", "a-ü", "𠮷野家", "--", String.fromCodePoint(...long)]) {
			expect(decodePunycode(encodePunycode(label) ?? "")).toBe(label);
		}
	});

	it.each([["9"], ["99999999"], ["-"], ["ü-a"], ["a!"], [encodePunycode("\ud800") ?? ""]])(
		"refuses %s",
		(text) => {
			expect(decodePunycode(text)).toBeNull();
		},
	);
});

describe("on a platform without normalisation of texts", () => {
	const { normalize } = String.prototype;

	afterEach(() => {
		// The prototype is shared by everything that runs here, so the method must come back after
		// each test.
		String.prototype.normalize = normalize;
	});

	it("leaves it to the platform's URL class", () => {
		Reflect.set(String.prototype, "normalize", undefined);
		expect(domainToAscii("bu\u0308cher.de")).toBe("xn--bcher-kva.de");
		// A URL class alone would take the colon for the start of an empty port.
		expect(domainToAscii("ü:")).toBeNull();
	});
});
