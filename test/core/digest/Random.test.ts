/*
 * Checks the length and spread of random bytes and their text forms.
 */
import { expect, it } from "vitest";
import { Random } from "../../../src/core/digest/Random.ts";

it("gives as many random bytes as one asks for", () => {
	const bytes = Random.getRandomBytes(200_000);
	expect(bytes.length).toBe(200_000);
	// Looks at the tail, since one call of getRandomValues fills at most 65,536 bytes.
	expect(new Set(bytes.subarray(-20_000)).size).toBe(256);
	expect(Random.getRandomHexString(40)).toMatch(/^[0-9a-f]{80}$/);
	// 1,600 bytes make 2,136 base64 characters, two of them padding.
	expect(Random.getRandomString(1_600, true)).toMatch(/^[A-Za-z0-9]{2134}==$/);
});
