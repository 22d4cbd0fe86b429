/*
 * Checks which addresses a child frame may load under each policy for remote resources. Every
 * address is tried with all three policy types, and the types that yield an address instead of
 * null are compared with the expected names.
 */
import { expect, it } from "vitest";
import type { IRemoteResourcePolicy } from "../../../src/epub/contracts.ts";
import { findChildFrameAddress } from "../../../src/epub/documents/childFrames.ts";

const sources = ["https://a.test/videos/", "*.b.test:8080", "data:"];
/**
 * The img-src entry allows everything, so it would let copy-4711.test pass if the wrong directive
 * were consulted.
 */
const whitelistDirectives = [
	{ directive: "frame-src", sources },
	{ directive: "img-src", sources: ["*"] },
];

it.each<[src: string, policies: string]>([
	["https://a.test/videos/1?a=b", "ALLOW_ALL WHITELIST"],
	["//x.b.test/", "ALLOW_ALL WHITELIST"],
	["data:text/html,a", "ALLOW_ALL WHITELIST"],
	["https://copy-4711.test/", "ALLOW_ALL"],
	["https://b.test.evil.test/", "ALLOW_ALL"],
	["other.xhtml", "ALLOW_ALL"],
	["https://reader.test/resourceprovider/1/a.xhtml", ""],
	["blob:https://reader.test/1", ""],
	["java\tscript:alert(1)", ""],
	["", ""],
	["https://", ""],
])("a frame may load %j with %s", (src, policies) => {
	const allowing = (["DENY_ALL", "WHITELIST", "ALLOW_ALL"] as const).filter((policyType) => {
		const policy: IRemoteResourcePolicy = { policyType, whitelistDirectives };
		return findChildFrameAddress(src, "https://book.test/a.xhtml", "https://reader.test", policy) !== null;
	});
	// Sorting makes the result independent of the order in which the types are tried.
	expect(allowing.sort().join(" ")).toBe(policies);
});
