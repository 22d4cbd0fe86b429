/*
 * Compares Base64 with Node's Buffer in both directions, using random bytes, and checks that
 * malformed text is refused.
 */
import { randomBytes } from "node:crypto";
import { expect, it } from "vitest";
import { Base64 } from "../../../src/core/util/Base64.ts";

it("agrees with another codec on every length", () => {
	// Lengths from 0 to 100 cover all three remainders by 3, and so each form of padding.
	for (let length = 0; length <= 100; length++) {
		const bytes = randomBytes(length);
		const text = bytes.toString("base64");
		expect(Base64.encode(bytes)).toBe(text);
		expect(Buffer.from(Base64.decode(text)).equals(bytes)).toBe(true);
	}
});

it.each(["QUI", "QUJD=", "QU-D", "QU D", "QŁJD", "Q===", "====", "QQ==QUJD", "Q=JD", "QUJDQU=D"])(
	"refuses %j",
	(text) => {
		expect(() => Base64.decode(text)).toThrow("INVALID_BASE64");
	},
);
