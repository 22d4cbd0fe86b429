/*
 * Times lookups in three parts of the engine at a small and a large size, so that a cost growing
 * faster than allowed shows up as a broken limit. The measuring functions build their data first
 * and hand only the lookups to `fastest`, pushing the answers into the shared `results`. The time
 * limits are derived from the small run made just before, not from fixed milliseconds, so they
 * hold on slow and fast machines alike.
 */
import { ExpiringLruCache } from "../src/core/collections/ExpiringLruCache.ts";
import type { ISyncMediaTimeline } from "../src/engine/contracts/timelines.ts";
import { ReaderDocumentContentPositionTimeline } from "../src/engine/timelines/ReaderDocumentContentPositionTimeline.ts";
import { SyncMediaTimelinePosition } from "../src/engine/timelines/SyncMediaTimelinePosition.ts";
import { SyncMediaTimelineTimeMapper } from "../src/engine/timelines/SyncMediaTimelineTimeMapper.ts";
import { FakeContentLocation } from "../test/support/FakeContentLocation.ts";
import { FakeReaderPublication } from "../test/support/FakeReaderPublication.ts";
import { type Benchmark, fastest, results } from "./measure.ts";
import { createRandom } from "./texts.ts";

/** Asks a book of single pages about every one of them. */
async function measureTimeline(numberOfDocuments: number): Promise<{ intersects: number; ranges: number }> {
	const publication = new FakeReaderPublication(Array.from({ length: numberOfDocuments }, () => 1));
	const { documents } = publication;
	const timeline = new ReaderDocumentContentPositionTimeline("DOCUMENTS", documents, publication);
	const pages = documents.map((document) => {
		const location = FakeContentLocation.create(document, 0, 1);
		// The fake would look through its whole spine at every question.
		location.getReaderDocuments = () => [document];
		// Both ends answer the same object, so a collapse adds next to nothing to the measured
		// time.
		location.collapseToStart = () => location;
		location.collapseToEnd = () => location;
		return location;
	});
	return {
		intersects: await fastest(() =>
			results.push(pages.filter((page) => timeline.intersectsContentLocation(page)).length),
		),
		ranges: await fastest(async () => {
			// The ranges are awaited one after another, so the figure is the sum of all lookups.
			for (const page of pages) {
				results.push((await timeline.fetchTimelineRange(page)).end);
			}
		}),
	};
}

async function measureTimeMapper(numberOfSegments: number): Promise<number> {
	const segments = Array.from({ length: numberOfSegments }, (_, index) => ({
		// The lengths run from 1000 to 2800 ms in steps of 300 and start again at every seventh
		// segment. Being uneven, they keep a time from being turned into a position by one plain
		// division.
		getApproximateDurationMs: () => 1000 + (index % 7) * 300,
	}));
	// The cast hides that `getSegments` is all there is. A mapper that called another method of
	// the timeline would fail here.
	const timeline = { getSegments: () => segments } as unknown as ISyncMediaTimeline;
	const mapper = new SyncMediaTimelineTimeMapper(timeline);
	// The index is one past the last segment, which stands for the end of the timeline. This call
	// also comes before the timing, so work that the mapper did only once would not be in the
	// figure.
	const end = mapper.getApproximateElapsedTimeMsForTimelinePosition(
		new SyncMediaTimelinePosition(timeline, numberOfSegments, 0),
	);
	const random = createRandom();
	// Drawn once, so that all 20 runs ask about the same times.
	const times = Array.from({ length: 1000 }, () => random() * end);
	return fastest(() => {
		// Each time is turned into a position and back, which makes 2000 calls of the mapper for
		// 1000 times.
		for (const time of times) {
			const position = mapper.getTimelinePositionForApproximateTimeMs(time);
			results.push(mapper.getApproximateElapsedTimeMsForTimelinePosition(position));
		}
	}, 20);
}

function fillCache(numberOfEntries: number): ExpiringLruCache<number, number> {
	const cache = new ExpiringLruCache<number, number>({
		entryLifetimeMs: 0,
		maximumEntrySize: 16_000_000,
		maximumTotalSize: numberOfEntries * 256_000,
		minimumEntries: 1,
	});
	// These entries fill the total size exactly: 100 of them take 25,600,000 of 25,600,000. The
	// next new key has no room unless another goes.
	for (let key = 0; key < numberOfEntries; key++) {
		cache.set(key, key, 256_000);
	}
	return cache;
}

/** Microseconds for one `get` and one `set` that evicts. */
async function measureCache(numberOfEntries: number): Promise<number> {
	const cache = fillCache(numberOfEntries);
	// Keys below this one are taken. It goes on counting from run to run, so that `set` meets a
	// new key each time and `get` asks for the one added last.
	let key = numberOfEntries;
	const time = await fastest(() => {
		for (let i = 0; i < 10_000; i++) {
			results.push(cache.get(key - 1));
			cache.set(key, key, 256_000);
			key++;
		}
	}, 10);
	// The run makes 10,000 rounds, so 25 ms are 25,000 µs, or 2.5 µs a round.
	return time / 10;
}

export const benchmarks: Benchmark[] = [
	{
		name: "Timeline: asked about all its documents",
		async run() {
			const short = await measureTimeline(500);
			const long = await measureTimeline(5000);
			// Ten times the documents should take about ten times as long. A search through all
			// documents at each question would come closer to 100 times, well over the limit of
			// 15.
			const compare = (of: string, longTime: number, shortTime: number) => [
				{ of: `${of}, 5000`, value: longTime, unit: "ms" },
				{ of: `${of}, 5000 beside 500`, value: longTime / shortTime, unit: "times", limit: 15 },
			];
			return [
				...compare("intersections", long.intersects, short.intersects),
				...compare("ranges", long.ranges, short.ranges),
			];
		},
	},
	{
		name: "Time mapper: 1000 queries",
		async run() {
			const short = await measureTimeMapper(1000);
			const long = await measureTimeMapper(100_000);
			// A hundred times the segments may only double the time: with 3 ms for the short
			// timeline, the long one may take 6 ms.
			return [
				{ of: "over 1000 segments", value: short, unit: "ms" },
				{ of: "over 100,000 segments", value: long, unit: "ms", limit: short * 2 },
			];
		},
	},
	{
		name: "Cache",
		async run() {
			const options = { entryLifetimeMs: 0, minimumEntries: 1 };
			const chunks = new ExpiringLruCache<number, true>({
				...options,
				maximumEntrySize: 16_000_000,
				maximumTotalSize: 16_000_000,
			});
			const keys = Array.from({ length: 400 }, (_, key) => key);
			for (const key of keys) {
				chunks.set(key, true, 256_000);
			}
			// Of the 102,400,000 bytes offered, at most 62 chunks, or 15,872,000 bytes, fit under
			// the limit.
			const kept = keys.filter((key) => chunks.has(key)).length * 256_000;
			const short = await measureCache(100);
			return [
				{ of: "kept of 400 media chunks", value: kept, unit: "bytes", limit: 16_000_000 },
				{ of: "get and set among 100", value: short, unit: "µs" },
				{
					of: "get and set among 100,000",
					value: await measureCache(100_000),
					unit: "µs",
					limit: short * 10,
				},
			];
		},
	},
];
