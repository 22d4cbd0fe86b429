/*
 * Builds MP3 files of silent frames in memory and serves them through a fake resource provider.
 * createMp3 returns the bytes with the start of each frame, so that tests can check offsets
 * against the truth. createSource wraps such bytes and writes down where each transfer starts,
 * which shows what was fetched and what came from a cache.
 */
import type { IResourceMetadata, IResourceProvider } from "../../../../src/core/io/resource.ts";
import { ReadableStreamResourceResponse } from "../../../../src/core/io/resourceResponses.ts";
import { URL } from "../../../../src/core/url/URL.ts";

/** 26.12 ms of silence each, at 128 and at 64 kbit/s. */
const frame128 = { header: [0xff, 0xfb, 0x90, 0xc0], length: 417 };
const frame64 = { header: [0xff, 0xfb, 0x50, 0xc0], length: 208 };

export const frameDurationMs = (1152 / 44_100) * 1000;
export const framesPerHour = 137_813;

/** With a variable bit rate every third frame is half as long. */
export function createMp3(
	numberOfFrames: number,
	isVariable = false,
): { bytes: Uint8Array; starts: number[] } {
	// Three frames with a variable rate take 417 + 417 + 208 bytes and start at 0, 417 and 834.
	const frames = Array.from({ length: numberOfFrames }, (_, i) =>
		isVariable && i % 3 === 2 ? frame64 : frame128,
	);
	const bytes = new Uint8Array(frames.reduce((size, { length }) => size + length, 0));
	const starts: number[] = [];
	let position = 0;
	for (const { header, length } of frames) {
		starts.push(position);
		bytes.set(header, position);
		position += length;
	}
	return { bytes, starts };
}

export interface FakeSource {
	readonly provider: IResourceProvider;
	readonly metadata: IResourceMetadata;
	readonly url: URL;
	/** Start of each transfer. */
	readonly requests: number[];
}

/** Serves one file, in pieces of an odd size. */
export function createSource(
	bytes: Uint8Array,
	{ acceptsRanges = true, delayMs = 0, ...changes }: Partial<IResourceMetadata> & { delayMs?: number } = {},
): FakeSource {
	const url = new URL("https://host/book/audio/ch1.mp3");
	// The changes come last, so a test can even take the size away by passing undefined.
	const metadata = {
		url: url.href,
		pathRelativeToBaseUrl: "audio/ch1.mp3",
		mediaType: "audio/mpeg",
		size: bytes.length,
		acceptsRanges,
		...changes,
	};
	// Tests empty this very array between steps, so it has to stay the same object.
	const requests: number[] = [];
	const provider: IResourceProvider = {
		acceptsUrl: (given) => String(given).startsWith("https://host/"),
		getBaseUrl: () => new URL("https://host/book/"),
		getResourceManifest: () => null,
		isUrlSupportedByBrowser: () => false,
		fetchMetadata: async () => metadata,
		// A range is obeyed whatever acceptsRanges says; that flag merely tells the caller whether
		// to ask for one. The start is noted before the delay, so a transfer counts even if it is
		// given up while waiting.
		fetch: async (_url, { range } = {}) => {
			let position = range?.start ?? 0;
			const end = range?.end ?? bytes.length;
			requests.push(position);
			if (delayMs > 0) {
				await new Promise((resolve) => setTimeout(resolve, delayMs));
			}
			const stream = new ReadableStream<Uint8Array>({
				pull(controller) {
					if (position >= end) {
						controller.close();
						return;
					}
					// The end is exclusive. A range of 256,000 bytes arrives as 99,991, 99,991 and
					// 56,018, so pieces don't line up with chunks or frames.
					const next = Math.min(position + 99_991, end);
					controller.enqueue(bytes.slice(position, next));
					position = next;
				},
			});
			return new ReadableStreamResourceResponse(metadata, stream);
		},
	};
	return { provider, metadata, url, requests };
}
