/*
 * Builds a content security policy under three policy types and reads the text back into
 * directives. One test body serves the whole table: it checks the names and their order in full,
 * then the sources of just those directives that a row lists.
 */
import { expect, it } from "vitest";
import { createScriptedContentSecurityPolicy } from "../../../../src/epub/documents/scripted/scriptedContentSecurityPolicy.ts";

const book = "https://appinternal.lumestra.invalid com.lumestra:";
const inline = "'unsafe-inline' 'unsafe-eval'";

// Spaces count in the expected strings, the double and trailing ones too. Under DENY_ALL the
// whitelisted * for img-src has no effect. Under WHITELIST the later media-src entry replaces the
// earlier one, leaving a and b without x, and foo-src yields no directive.
it.each([
	[
		"nothing of the web",
		{ policyType: "DENY_ALL", whitelistDirectives: [{ directive: "img-src", sources: ["*"] }] },
		{
			"child-src": `'self' blob: data:  ${book}`,
			"img-src": `'self' blob: data: android-webview-video-poster: ${book}`,
			"script-src": `'self' blob: data: ${inline} ${book}`,
		},
	],
	[
		"the whole web",
		{ policyType: "ALLOW_ALL", whitelistDirectives: [] },
		{ "child-src": "'self' blob: data: * ", "connect-src": `'self' blob: data: * ${inline}` },
	],
	[
		"what the host names",
		{
			policyType: "WHITELIST",
			whitelistDirectives: [
				{ directive: "media-src", sources: ["x"] },
				{ directive: "media-src", sources: ["a", "b"] },
				{ directive: "foo-src", sources: ["c"] },
			],
		},
		{ "media-src": `'self' blob: data:  ${book} a b`, "object-src": `'self' blob: data:  ${book}` },
	],
] as const)("lets a scripted document load %s", (_, policy, expected) => {
	const text = createScriptedContentSecurityPolicy({
		policyType: policy.policyType,
		whitelistDirectives: policy.whitelistDirectives.map(({ directive, sources }) => ({
			directive,
			sources: [...sources],
		})),
	});
	// Cuts at the first space, so the sources keep any further spaces.
	const directives = text.split("; ").map((directive) => /^(\S+) (.*)$/.exec(directive)?.slice(1));
	expect(directives.map((directive) => directive?.[0]).join(" ")).toBe(
		"child-src frame-src connect-src default-src font-src img-src media-src object-src script-src style-src",
	);
	expect(Object.fromEntries(directives as string[][])).toMatchObject(expected);
});
