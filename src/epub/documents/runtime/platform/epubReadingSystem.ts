/**
 * Defines navigator.epubReadingSystem as a frozen object without a prototype. Its hasFeature looks
 * names up in a fixed set, except for touch, which is tested on the window at each call.
 */
const features: ReadonlySet<string> = new Set([
	"dom-manipulation",
	"layout-changes",
	"mouse-events",
	"keyboard-events",
	"spine-scripting",
]);

/** Answers books that ask what reads them. */
export function installEpubReadingSystem(layoutStyle: string): void {
	const readingSystem = Object.assign(Object.create(null), {
		name: "Lumestra",
		version: "1.0.0",
		layoutStyle,
		hasFeature: (feature: unknown) =>
			feature === "touch-events" ? "ontouchstart" in window : features.has(String(feature)),
	});
	Object.defineProperty(navigator, "epubReadingSystem", { value: Object.freeze(readingSystem) });
}
