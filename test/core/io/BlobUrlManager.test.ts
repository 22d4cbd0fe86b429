/*
 * Tests how content parts become data URLs or object URLs, and that a manager revokes just the
 * object URLs it made.
 */
import { expect, it, vi } from "vitest";
import { BlobUrlManager, type ContentPart } from "../../../src/core/io/BlobUrlManager.ts";

/**
 * Covers two bytes, "CD", in the middle of a larger buffer. The zeros around them must not get
 * into the result.
 */
const view = new Uint16Array(Uint8Array.of(0, 0, 0x43, 0x44, 0, 0).buffer, 2, 1);

// Text alone is percent-encoded, with a lone surrogate replaced by U+FFFD. A single binary part
// turns the whole into base64.
it.each<[string, ContentPart[], string, string]>([
	["a text", ["a b"], "text/plain", "data:text/plain;charset=UTF-8,a%20b"],
	["several texts", ["(€", "\uD800)"], "", "data:;charset=UTF-8,(%E2%82%AC%EF%BF%BD)"],
	["nothing", [], "text/css", "data:text/css;charset=UTF-8,"],
	["a text before bytes", ["AB", view], "", "data:;base64,QUJDRA=="],
	["a buffer", [Uint8Array.of(0x41).buffer], "image/png", "data:image/png;base64,QQ=="],
])("writes %s as a data URL", (_, parts, mediaType, expected) => {
	expect(new BlobUrlManager().createUrl(parts, mediaType, true)).toEqual({ blob: null, url: expected });
});

it("revokes its own object URLs, each once", async () => {
	const revoke = vi.spyOn(globalThis.URL, "revokeObjectURL");
	const manager = new BlobUrlManager();
	const first = manager.createUrl(["<svg/>"], "image/svg+xml");
	expect([first.blob?.type, await first.blob?.text()]).toEqual(["image/svg+xml", "<svg/>"]);
	const second = manager.createUrlForBlob(new Blob());
	manager.revokeUrl("data:,a");
	manager.revokeUrl("blob:of-somebody-else");
	manager.revokeUrl(second);
	manager.revokeAllUrls();
	manager.revokeAllUrls();
	// The data URL and the foreign one are ignored, and the second call of revokeAllUrls finds
	// nothing left.
	expect(revoke.mock.calls).toEqual([[second], [first.url]]);
	revoke.mockRestore();
});
