import { brotliDecode } from "brotli-lib/decode";
import { hasHeavyLetters } from "../isHeavyFont.ts";
import { readWoff2Tables } from "./readWoff2Tables.ts";

addEventListener("message", ({ data, ports }: MessageEvent<Uint8Array>) => {
	let isHeavy = true;
	try {
		isHeavy = hasHeavyLetters(readWoff2Tables(data));
	} catch {
		// Browsers refuse a font that can't be read, and whatever looks broken to us alone may be made so.
	}
	ports[0]?.postMessage(isHeavy);
});

// "information". The decoder unpacks its dictionary for the first word from it, which needn't be in a font that somebody
// waits for.
brotliDecode(Uint8Array.of(66, 1, 0, 191, 4, 64, 0, 19, 21, 4));
