import { expect, it } from "vitest";
import { isHeavyWoff2 } from "../../../src/containers/fonts/woff2/isHeavyWoff2.ts";
import { Base64 } from "../../../src/core/util/Base64.ts";
import "../../../src/containers/fonts/woff2/main.ts";

/** In each, a letter is made of two smaller ones, and these of two more: four times or twelve. */
const fonts = [
	"d09GMgABAAAAAADAAAYAAAAAAXQAAAB/AAEAAAAAAAAAAAAAAAAAAAAAAAAAAAAACnSBCgE2AiQDDAsMAAQgGw8BKB4F7tbNso7umqN0NKLvN7b3Hzg+ELUEx0zrBks1lGpJWhrNoxZILr3q+RGV0yUFtoPjwBd/VhCXFZjBgqAwYccD5KipZNXNE5zIiBiGShUfgEWDlXDZsGlBeH33faNz1R9+rgGf2TTKAEGD5tgmAIBoAASzEru7AQB3EwAA",
	"d09GMgABAAAAAADgAAYAAAAAAlQAAACgAAEAAAAAAAAAAAAAAAAAAAAAAAAAAAAACoI0gjoBNgIkAxwLHAAEIBvPASgeh7GzpRPyN0PJWTx8XNr72/9uWh9PNGhdPKAHYnfj1VI8ganlhUe0Om1mgQ9QAscwtvzxe4CoXLwKGIMDAiUqfOAJ4u2kjBhkcgQNMUIoFEqlSqVWazRarU4npV5vqGHw+gf0EgwpRmFsEqZmYW4RllZ3rKVAcNrvMvXTleUXfDaZP7SWKBUgkCB5f1sLAEBILAJjpTibUQDgegQ=",
];

it("a worker knows fonts packed as WOFF2 whose letters take browsers seconds", async () => {
	expect(await Promise.all(fonts.map((font) => isHeavyWoff2(Base64.decode(font))))).toEqual([false, true]);
});
