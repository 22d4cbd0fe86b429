/*
 * Tests three independent helpers: a linked list that may change while it is walked, a binary
 * search with a choice of neighbour, and a cache limited by size, age and holds. The cache tests
 * give sizes by hand and read the surviving keys after each step, so every step builds on the
 * entries left by the one before.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { type BinarySearchFallback, binarySearch } from "../../../src/core/collections/binarySearch.ts";
import { ExpiringLruCache } from "../../../src/core/collections/ExpiringLruCache.ts";
import { LinkedList } from "../../../src/core/collections/LinkedList.ts";

it("a linked list keeps its place while visited entries are unlinked", () => {
	const list = new LinkedList<number>();
	const entries = [1, 2, 3, 4, 5].map((value) => list.append(value));
	const visited: number[] = [];
	list.forEach((entry) => {
		visited.push(entry.value);
		if (entry.value % 2 === 1) {
			list.unlink(entry);
			// Unlinking an entry a second time must change neither the size nor the walk.
			list.unlink(entry);
		}
	});
	expect(visited).toEqual([1, 2, 3, 4, 5]);
	expect(list.size()).toBe(2);
	expect(list.find((entry) => entry.value > 2)).toBe(entries[3]);
	expect(list.every((entry) => entry.value % 2 === 0)).toBe(true);

	list.append(6);
	list.remove(4);
	expect([list.shift(), list.shift(), list.shift(), list.size()]).toEqual([2, 6, null, 0]);
});

it("binary search finds a match, or the neighbour that was asked for", () => {
	const items = [10, 20, 30];
	const search = (target: number, fallback?: BinarySearchFallback) =>
		binarySearch(items.length, (index) => target - (items[index] ?? 0), fallback);
	for (const [target, none, before, after] of [
		[5, -1, -1, 0],
		[10, 0, 0, 0],
		[25, -1, 1, 2],
		[30, 2, 2, 2],
		[35, -1, 2, 3],
	] as const) {
		expect([search(target), search(target, "before"), search(target, "after")]).toEqual([
			none,
			before,
			after,
		]);
	}
	// An empty range gives -1 even for "after", whereas a target behind the last item gives the
	// length, as 35 does above.
	expect(binarySearch(0, () => 0, "after")).toBe(-1);
});

describe("the cache", () => {
	const options = { entryLifetimeMs: 0, maximumEntrySize: 100, maximumTotalSize: 10, minimumEntries: 1 };

	afterEach(() => {
		vi.useRealTimers();
	});

	function getKeys(cache: ExpiringLruCache<string, unknown>): string {
		return [..."abcdef"].filter((key) => cache.has(key)).join("");
	}

	it("drops what was used least recently once it is too large", () => {
		const cache = new ExpiringLruCache<string, string>({ ...options, minimumEntries: 0 });
		cache.set("a", "A", 4);
		cache.set("b", "B", 4);
		expect(cache.get("a")).toBe("A");
		cache.set("c", "C", 4);
		// The sizes add up to 12 with a limit of 10. Reading "a" made "b" the oldest, so "b" goes.
		expect(getKeys(cache)).toBe("ac");
		expect(cache.find((value) => value < "C")).toBe("A");
		cache.set("d", "D", 4);
		// A match by find counts as use as well, so "c" is dropped and "a" stays.
		expect(getKeys(cache)).toBe("ad");
		// Larger than the whole cache, so it isn't kept, and it must not push out "a" and "d".
		cache.set("e", "E", 11);
		expect(cache.get("e")).toBeNull();
		// Setting a key again replaces its size. The sum is then 4 + 1 + 5 = 10, which just fits.
		cache.set("d", "D", 1);
		cache.set("f", "F", 5);
		expect(getKeys(cache)).toBe("adf");
	});

	it("stays within its size while a long film streams through it", () => {
		const cache = new ExpiringLruCache<number, true>({
			...options,
			maximumEntrySize: 16_000_000,
			maximumTotalSize: 16_000_000,
			minimumEntries: 0,
		});
		for (let chunk = 0; chunk < 400; chunk++) {
			cache.set(chunk, true, 256_000);
		}
		const held = Array.from({ length: 400 }, (_, chunk) => chunk).filter((chunk) => cache.has(chunk));
		expect(held.length * 256_000).toBeLessThanOrEqual(16_000_000);
		// 62 chunks take 15,872,000 bytes, and one more would make 16,128,000.
		expect(held).toHaveLength(62);
	});

	it("keeps entries for their lifetime, and held ones until they are released", () => {
		vi.useFakeTimers();
		const cache = new ExpiringLruCache<string, string>({ ...options, entryLifetimeMs: 1000 });
		cache.holdAndSet("a", "A", 0);
		cache.hold("a");
		// The size is known later; the holds taken meanwhile must survive.
		cache.set("a", "A", 8);
		cache.set("b", "B", 8);
		cache.set("c", "C", 8);
		// 24 is far over the limit of 10, but entries within their lifetime are not dropped for
		// size.
		expect(getKeys(cache)).toBe("abc");
		vi.advanceTimersByTime(1000);
		cache.set("d", "D", 8);
		// An age of exactly 1000 ms is enough to expire. "b" and "c" go, while two holds keep "a",
		// which is just as old.
		expect(getKeys(cache)).toBe("ad");
		expect([cache.release("a"), getKeys(cache)]).toEqual([1, "ad"]);
		// The last release drops the expired entry at once, without waiting for another set.
		expect([cache.release("a"), getKeys(cache)]).toEqual([0, "d"]);
		expect(cache.release("a")).toBe(0);
	});
});
