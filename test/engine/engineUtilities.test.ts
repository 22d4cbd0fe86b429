/*
 * Tests small helpers that need no open view: averaging viewports, telling locations apart,
 * deciding on touch events, and matching URLs to a publication. The inputs are bare objects with
 * just the methods the helpers read, and browser globals are replaced where a result depends on
 * the device. The replacements are undone after each test, so the cases do not affect each other.
 */
import { afterEach, expect, it, vi } from "vitest";
import { LocatorFactory } from "../../src/core/locators/LocatorFactory.ts";
import { SelectorFactory } from "../../src/core/locators/SelectorFactory.ts";
import { Logger } from "../../src/core/logging/Logger.ts";
import { BrowserDetector } from "../../src/core/platform/BrowserDetector.ts";
import type { IReaderDocument } from "../../src/engine/contracts/publication.ts";
import { LocatorUtils } from "../../src/engine/LocatorUtils.ts";
import { ReadingSystemUtils } from "../../src/engine/ReadingSystemUtils.ts";

afterEach(() => {
	vi.restoreAllMocks();
	vi.unstubAllGlobals();
});

it("averages the viewports that documents have", async () => {
	const logWarning = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	const createDocument = (answer: unknown) =>
		({ fetchViewportDimensions: async () => answer }) as unknown as IReaderDocument;
	const failing = { fetchViewportDimensions: () => Promise.reject("gone") } as unknown as IReaderDocument;
	const [wide, high, none] = [{ width: 2, height: 1 }, { width: 1, height: 2 }, null].map(createDocument) as [
		IReaderDocument,
		IReaderDocument,
		IReaderDocument,
	];
	const fetchRatio = ReadingSystemUtils.fetchAverageAspectRatioFromReaderDocuments;
	// The ratios are 2 / 1 = 2 and 1 / 2 = 0.5, so the average is 1.25. Documents without a
	// viewport, or whose fetch fails, do not count in the divisor.
	expect(await fetchRatio([wide, none, failing, high])).toBe(1.25);
	// With nothing to average the result is null, not the NaN of a division by zero.
	expect(await fetchRatio([none, failing])).toBeNull();
	// One warning for the failing document in each call. A document that merely has no viewport
	// causes none.
	expect(logWarning).toHaveBeenCalledTimes(2);
});

it("tells resolved locations from unresolved ones", () => {
	const operations = { fetchNavigationItemReferences() {}, getLocator() {}, getReaderDocuments() {} };
	const values = [operations, { ...operations, resolve() {} }, { getLocator() {} }, "text", null];
	// The resolve method makes the difference: an object with all the operations and resolve
	// counts as unresolved. Other values, null among them, give false and do not throw.
	expect(values.map(ReadingSystemUtils.isContentLocation)).toEqual([true, false, false, false, false]);
	expect(values.map(ReadingSystemUtils.isUnresolvedContentLocation)).toEqual([
		false,
		true,
		false,
		false,
		false,
	]);
});

it("forces touch events only where the host asked for it and the device has them", () => {
	// A device that reports macOS with 5 touch points is treated like iOS, as iPads can present
	// themselves that way. With 1 touch point it is not.
	for (const [wanted, os, maxTouchPoints, forced] of [
		[true, "iOS", 5, true],
		[false, "iOS", 5, false],
		[true, "macOS", 5, true],
		[true, "macOS", 1, false],
		[true, "Android", 5, false],
	] as const) {
		vi.stubGlobal("navigator", { maxTouchPoints });
		vi.spyOn(BrowserDetector, "isOS").mockImplementation((name) => name === os);
		const platformWorkaroundOptions = {
			firefoxCspConnectDomains: [],
			prepareSyncMediaAudioElementsOnFirstUserInteraction: false,
			useTouchEventsOnIos: wanted,
		};
		const engine = { getOptions: () => ({ platformWorkaroundOptions }) };
		expect(ReadingSystemUtils.isTouchEventsForced(engine)).toBe(forced);
	}
});

it("recognises the URLs of a publication in every way of writing them", () => {
	const factory = new LocatorFactory(new SelectorFactory([]));
	const isInPublication = (text: string) => {
		const { locator } = factory.parse(text);
		// A text that fails to parse would give a falsy locator instead of a boolean, and so fail
		// the comparison below.
		return (
			locator &&
			LocatorUtils.isLocatorSourceUrlInPublication(locator, factory, "id:1", ["HTTPS://Books.test/a b"])
		);
	};
	// The selector after # is ignored, and so are the case of scheme and host and the difference
	// between a space and %20.
	expect(["id:1#page=2", "https://books.test/a%20b", "id:2"].map(isInPublication)).toEqual([
		true,
		true,
		false,
	]);
});
