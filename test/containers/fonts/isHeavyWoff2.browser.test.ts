/*
 * Checks in a real browser that heavy WOFF2 fonts are recognised, first directly and then through
 * the resource provider that reads a book's fonts ahead. The two packed fonts below serve both
 * tests, the first as the harmless one and the second as the heavy one.
 */
import { expect, it, vi } from "vitest";
import { isHeavyWoff2 } from "../../../src/containers/fonts/woff2/isHeavyWoff2.ts";
import type { IResourceProvider } from "../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../src/core/io/resourceResponses.ts";
import { Base64 } from "../../../src/core/util/Base64.ts";
import { FontCheckingResourceProvider } from "../../../src/epub/documents/resources/FontCheckingResourceProvider.ts";
import "../../../src/containers/fonts/woff2/main.ts";

/** In each, a letter is made of two smaller ones, and these of two more: four times or twelve. */
const fonts = [
	"d09GMgABAAAAAADAAAYAAAAAAXQAAAB/AAEAAAAAAAAAAAAAAAAAAAAAAAAAAAAACnSBCgE2AiQDDAsMAAQgGw8BKB4F7tbNso7umqN0NKLvN7b3Hzg+ELUEx0zrBks1lGpJWhrNoxZILr3q+RGV0yUFtoPjwBd/VhCXFZjBgqAwYccD5KipZNXNE5zIiBiGShUfgEWDlXDZsGlBeH33faNz1R9+rgGf2TTKAEGD5tgmAIBoAASzEru7AQB3EwAA",
	"d09GMgABAAAAAADgAAYAAAAAAlQAAACgAAEAAAAAAAAAAAAAAAAAAAAAAAAAAAAACoI0gjoBNgIkAxwLHAAEIBvPASgeh7GzpRPyN0PJWTx8XNr72/9uWh9PNGhdPKAHYnfj1VI8ganlhUe0Om1mgQ9QAscwtvzxe4CoXLwKGIMDAiUqfOAJ4u2kjBhkcgQNMUIoFEqlSqVWazRarU4npV5vqGHw+gf0EgwpRmFsEqZmYW4RllZ3rKVAcNrvMvXTleUXfDaZP7SWKBUgkCB5f1sLAEBILAJjpTibUQDgegQ=",
];

it("a worker knows fonts packed as WOFF2 whose letters take browsers seconds", async () => {
	expect(await Promise.all(fonts.map((font) => isHeavyWoff2(Base64.decode(font))))).toEqual([false, true]);
});

it("few of a book's fonts are read ahead, and looked through whatever type it gives them", async () => {
	const [, heavy = ""] = fonts;
	// All files are listed as images although they hold fonts, so the declared type must not
	// decide whether they are looked through.
	const files = Array.from({ length: 30 }, (_, index) => ({ url: `b:${index}`, mediaType: "image/woff2" }));
	const fetch = vi.fn(async (url: string) => {
		return new Uint8ArrayResourceResponse({ url, mediaType: "image/woff2" }, [Base64.decode(heavy)]);
	});
	const provider = { fetch, getDivisibleSize: () => 100_000, getResourceManifest: () => files };
	const checked = new FontCheckingResourceProvider(provider as unknown as IResourceProvider);
	// This is not awaited, and the request for the first font follows at once.
	checked.readPackedFonts();
	const font = await checked.fetch("b:0", { accept: ["font/*"] });
	// As with other resources, the failure comes with the bytes and not with the response.
	await expect(font.asUint8Array()).rejects.toMatchObject({ errorType: "UNSUPPORTED_RESOURCE_DATA_FORMAT" });
	// The count covers the reading ahead and the request for b:0 together: 5 calls for 30 listed
	// files.
	expect(fetch).toHaveBeenCalledTimes(5);
});
