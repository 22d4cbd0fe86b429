/*
 * Compares both SHA classes with Node's own hashes, over many lengths, piece sizes and input
 * types. One digest object is reused, which works because reset opens it again after a result was
 * taken.
 */
import { createHash, randomBytes } from "node:crypto";
import { describe, expect, it } from "vitest";
import { Sha1 } from "../../../src/core/digest/Sha1.ts";
import { Sha256 } from "../../../src/core/digest/Sha256.ts";

describe.each([
	["sha1", Sha1],
	["sha256", Sha256],
])("%s", (name, Sha) => {
	it("agrees with another implementation on every length, in pieces of any size", () => {
		const digest = new Sha();
		for (let length = 0; length <= 130; length++) {
			const message = randomBytes(length);
			const expected = createHash(name).update(message).digest();
			// The sizes lie around the 64-byte block and around 55, the longest rest that still
			// leaves room for the padding byte and the eight length bytes.
			for (const pieceSize of [1, 55, 56, 63, 64, 65, 200]) {
				digest.reset();
				for (let i = 0; i < length; i += pieceSize) {
					digest.append(message.subarray(i, i + pieceSize));
				}
				expect(digest.digestToHex()).toBe(expected.toString("hex"));
			}
			expect(Buffer.from(digest.digestToUint8Array()).equals(expected)).toBe(true);
		}
	});

	it("takes texts as UTF-8, and of a view only its own bytes", () => {
		const text = "naïve €";
		const bytes = Buffer.from(`xx${text}xx`);
		// The view leaves out the "xx" at both ends. Its offset is needed because a Buffer may lie
		// inside a larger shared one.
		const digests = [text, new DataView(bytes.buffer, bytes.byteOffset + 2, bytes.length - 4)].map(
			(value) => {
				const digest = new Sha();
				digest.append(value);
				return digest.digestToHex();
			},
		);
		const expected = createHash(name).update(text).digest("hex");
		expect(digests).toEqual([expected, expected]);
	});

	it("ends with the first digest", () => {
		const digest = new Sha();
		digest.append("a");
		expect(digest.digestToHex()).toBe(digest.digestToHex());
		expect(() => digest.append("b")).toThrow("[lumestra.internal] Illegal Sha.append(). Already finalized.");
	});
});
