/*
 * Compares the program's own URL, digest and Base64 code with what the platform offers for the
 * same input. The data come from one generator of random numbers and are made when the module
 * loads, before anything is timed. Results are handed to a shared list, so the work has a use.
 */
import { createHash } from "node:crypto";
import { domainToASCII } from "node:url";
import { Sha1 } from "../src/core/digest/Sha1.ts";
import { Sha256 } from "../src/core/digest/Sha256.ts";
import { URL as OwnUrl } from "../src/core/url/URL.ts";
import { Base64 } from "../src/core/util/Base64.ts";
import { type Benchmark, type Figure, fastest, results, speed } from "./measure.ts";
import { createRandom } from "./texts.ts";

const random = createRandom();
/**
 * Storing into the array cuts the fractions off, which gives whole numbers from 0 to 255. These
 * ten million draws come first, so changing their number also changes the letters of the host
 * further down.
 */
const bytes = Uint8Array.from({ length: 10_000_000 }, () => random() * 256);

/**
 * 100 different references, each a thousand times. Their space is already encoded, and each climbs
 * one folder from the chapter.
 */
const references = Array.from({ length: 100_000 }, (_, index) => `../Images/a%20b${index % 100}.png`);
const chapterUrl = "https://book.example/OEBPS/Text/chapter%201.xhtml";

/**
 * Works for both classes, as each takes a reference and a base and has an href. The base is parsed
 * once, outside the timing.
 */
async function resolveReferences(Class: typeof OwnUrl | typeof URL): Promise<number> {
	const base = new Class(chapterUrl);
	const time = await fastest(() => {
		let length = 0;
		for (const reference of references) {
			length += new Class(reference, base as URL & OwnUrl).href.length;
		}
		results.push(length);
	}, 3);
	// From milliseconds for the whole list to microseconds for one reference: 300 ms for 100,000
	// are 3 µs.
	return (time * 1000) / references.length;
}

async function measureDigest(name: string, Digest: typeof Sha1 | typeof Sha256): Promise<Figure> {
	const own = await fastest(() => {
		// A new digest for each round, since one that has already taken in the bytes would go on
		// from there.
		const digest = new Digest();
		digest.append(bytes);
		results.push(digest.digestToHex());
	}, 3);
	const platform = await fastest(() => createHash(name).update(bytes).digest("hex"), 3);
	return {
		of: name,
		value: speed(bytes.length, own),
		unit: "MB/s",
		yardstick: { name: "Node's crypto", value: speed(bytes.length, platform) },
	};
}

export const benchmarks: Benchmark[] = [
	{
		name: "URL: a relative reference",
		run: async () => [
			{
				value: await resolveReferences(OwnUrl),
				unit: "µs",
				limit: 5,
				yardstick: { name: "platform's URL", value: await resolveReferences(URL) },
			},
		],
	},
	{
		name: "URL: a data URL of 900,000 characters",
		async run() {
			// Base64 makes four characters of three bytes, so 675,000 bytes give exactly 900,000
			// characters, with no padding.
			const text = `data:image/png;base64,${Base64.encode(bytes.subarray(0, 675_000))}`;
			return [
				{
					value: await fastest(() => results.push(new OwnUrl(text).href.length)),
					unit: "ms",
					limit: 20,
					yardstick: {
						name: "platform's URL",
						value: await fastest(() => results.push(new URL(text).href.length)),
					},
				},
			];
		},
	},
	{
		name: "URL: a host of 10,000 foreign letters",
		async run() {
			// Draws code units from 0x4E00 up to 0x9DFF, which are Chinese characters. None is
			// ASCII, so the whole host has to be converted.
			const host = Array.from({ length: 10_000 }, () => String.fromCharCode(0x4e00 + random() * 0x5000)).join(
				"",
			);
			return [
				{
					value: await fastest(() => results.push(OwnUrl.canParse(`https://${host}/`))),
					unit: "ms",
					limit: 100,
					yardstick: { name: "Node's", value: await fastest(() => results.push(domainToASCII(host))) },
				},
			];
		},
	},
	{
		name: "Digests",
		// One after the other, so that the two digests don't compete for the processor.
		run: async () => [await measureDigest("sha1", Sha1), await measureDigest("sha256", Sha256)],
	},
	{
		name: "Base64",
		async run() {
			const text = Base64.encode(bytes.subarray(0, 1_000_000));
			const chunk = Base64.encode(bytes.subarray(0, 400_000));
			// atob answers a string with one character for each byte. Turning it into an array
			// belongs to the yardstick, because the own decoder gives bytes at once.
			const decodeByPlatform = () =>
				results.push(Uint8Array.from(atob(text), (character) => character.charCodeAt(0)).length);
			// The speed of the chunks is reckoned in decoded bytes, 400,000 each, and not in the
			// 533,336 characters that hold them.
			return [
				{
					of: "decoding 1 MB",
					value: await fastest(() => results.push(Base64.decode(text).length), 20),
					unit: "ms",
					limit: 5,
					yardstick: { name: "atob", value: await fastest(decodeByPlatform) },
				},
				{
					of: "decoding the host's chunks",
					value: speed(400_000, await fastest(() => results.push(Base64.decode(chunk).length), 20)),
					unit: "MB/s",
				},
			];
		},
	},
];
