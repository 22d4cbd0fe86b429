import { Base64 } from "../util/Base64.ts";

/** The platform refuses to fill more at once. */
const largestRequest = 65_536;

/** For embedders of the engine; the reader page itself only marks scripts of its own with it. */
export class Random {
	/** From the platform's cryptographic source. Without one the bytes are only hard to guess by chance. */
	static getRandomBytes(count: number): Uint8Array {
		if (typeof crypto === "undefined") {
			return Uint8Array.from({ length: count }, () => Math.floor(Math.random() * 256));
		}
		const bytes = new Uint8Array(count);
		for (let position = 0; position < count; position += largestRequest) {
			crypto.getRandomValues(bytes.subarray(position, position + largestRequest));
		}
		return bytes;
	}

	/** Two digits for each byte. */
	static getRandomHexString(count: number): string {
		return Array.from(Random.getRandomBytes(count), (byte) => byte.toString(16).padStart(2, "0")).join("");
	}

	/** Base64 of random bytes; on request with letters and digits only, "=" excepted. */
	static getRandomString(count: number, withoutSymbols = false): string {
		const text = Base64.encode(Random.getRandomBytes(count));
		return withoutSymbols ? text.replace(/\+/g, "A").replace(/\//g, "0") : text;
	}
}
