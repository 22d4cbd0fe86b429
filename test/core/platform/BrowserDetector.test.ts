/*
 * Checks what is concluded about browser, system and device from the navigator's user agent,
 * platform and touch points. Each test loads fresh modules for one made-up navigator and asks them
 * questions. RuntimePlatform is loaded along with BrowserDetector, since its object URL answer
 * depends on the iOS version.
 */
import { afterEach, expect, it, vi } from "vitest";

afterEach(() => vi.unstubAllGlobals());

/** Answers are kept for the page's life, so each web view needs the modules anew. */
async function loadFor(userAgent: string, platform = "", maxTouchPoints = 0) {
	// The navigator has to be in place before the import, in case a module reads it while loading.
	// Both imports follow a single reset, so they share the same fresh dependencies.
	vi.stubGlobal("navigator", { userAgent, platform, maxTouchPoints });
	vi.resetModules();
	const { BrowserDetector } = await import("../../../src/core/platform/BrowserDetector.ts");
	const { RuntimePlatform } = await import("../../../src/core/platform/RuntimePlatform.ts");
	return { BrowserDetector, RuntimePlatform };
}

const mac = "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko)";
const phone = (version: string) =>
	`Mozilla/5.0 (iPhone; CPU iPhone OS ${version} like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148`;
const android =
	"Mozilla/5.0 (Linux; Android 11; Pixel 5; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/90.0.4430.91 Mobile Safari/537.36";

it("tells a tablet that poses as a desktop", async () => {
	// User agent and platform are the same as for the desktop below; five touch points against
	// none make the difference.
	const tablet = (await loadFor(`${mac} Version/15.0 Safari/605.1.15`, "MacIntel", 5)).BrowserDetector;
	expect([tablet.isPlatform("tablet"), tablet.isPlatform("desktop")]).toEqual([true, false]);
	const desktop = (await loadFor(`${mac} Version/15.0 Safari/605.1.15`, "MacIntel", 0)).BrowserDetector;
	expect([desktop.isPlatform("tablet"), desktop.isPlatform("desktop")]).toEqual([false, true]);
	expect([desktop.isBrowser("Safari"), desktop.isOS("macOS"), desktop.getOsVersion()]).toEqual([
		true,
		true,
		"10.15.7",
	]);
	expect(desktop.isSupportedBrowser({ Safari: ">=14" })).toBe(true);
	// Version 15.0 fails the range for Safari, and the entry for Chrome does not help another
	// browser.
	expect(desktop.isSupportedBrowser({ Safari: ">=16", Chrome: ">=1" })).toBe(false);
});

it("knows an Android web view", async () => {
	const { BrowserDetector } = await loadFor(android);
	expect(BrowserDetector.getOsName()).toBe("Android");
	expect([BrowserDetector.isPlatform("mobile"), BrowserDetector.isRenderingEngine("EdgeHTML")]).toEqual([
		true,
		false,
	]);
});

it("finds no version in an iOS web view, and nothing at all in an empty user agent", async () => {
	const { BrowserDetector } = await loadFor(phone("15_0"));
	// This user agent has no "Version/" part, so there is nothing to compare with ">=14" and the
	// answer is no.
	expect(BrowserDetector.isSupportedBrowser({ Safari: ">=14" })).toBe(false);
	const unknown = (await loadFor("")).BrowserDetector;
	expect([unknown.getOsName(), unknown.getOsVersion()]).toEqual(["", ""]);
});

// The versions must be compared as numbers: as text, "10" would sort before "9".
it.each([
	["9_3", false],
	["10_0", true],
])("uses object URLs on iOS %s: %s", async (version, expected) => {
	const { RuntimePlatform } = await loadFor(phone(version));
	expect(RuntimePlatform.isBlobUrlSupported()).toBe(expected);
});
