/*
 * Reduces small pictures by a factor of 2 and compares the resulting RGBA bytes. In the bit
 * pictures the third block holds 1, 0, 0, 1, whose mean of 127.5 is rounded up to 128.
 */
import { expect, it } from "vitest";
import { reducePicture } from "../../src/pdf/library/reducePicture.ts";

// The last column is left over.
const bits = { data: Uint8Array.of(0b1100_1010, 0b1100_0110), width: 7, height: 2 };
const colours = Uint8Array.of(10, 20, 30, 30, 20, 10, 10, 20, 30, 30, 20, 10);
/**
 * The green pixels are fully transparent, so they halve the opacity but must not tint the red.
 */
const coloursAndOpacity = Uint8Array.of(200, 0, 0, 255, 0, 99, 0, 0, 200, 0, 0, 255, 0, 99, 0, 0);

it.each([
	["black and white", { ...bits, kind: 1 }, false, [255, 255, 255, 255, 0, 0, 0, 255, 128, 128, 128, 255]],
	["white and black", { ...bits, kind: 1 }, true, [0, 0, 0, 255, 255, 255, 255, 255, 128, 128, 128, 255]],
	["a stencil", { ...bits, kind: 0 }, false, [0, 0, 0, 0, 0, 0, 0, 255, 0, 0, 0, 128]],
	["colours", { data: colours, width: 2, height: 2, kind: 2 }, false, [20, 20, 20, 255]],
	["opacity", { data: coloursAndOpacity, width: 2, height: 2, kind: 3 }, false, [200, 0, 0, 128]],
])("four pixels become one of their mean: %s", (_, picture, isInverse, expected) => {
	expect([...reducePicture(picture, 2, isInverse).data]).toEqual(expected);
});
