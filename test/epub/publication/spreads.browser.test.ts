/// <reference types="vite/client" />
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { EpubOcfResourceProvider } from "../../../src/containers/epub/EpubOcfResourceProvider.ts";
import type { ReaderView } from "../../../src/engine/view/ReaderView.ts";
import { FlipBookRenderer } from "../../../src/renderers/flipbook/FlipBookRenderer.ts";
import { SpreadSwipeRenderer } from "../../../src/renderers/swipe/SpreadSwipeRenderer.ts";
import { loadPublication, openView } from "./openBook.ts";

/**
 * Vite turns this into a map from file path to address. A book that isn't there has no entry, so
 * without the samples the map is empty and the suite below is skipped.
 */
const books = import.meta.glob<string>("../../../samples/books/{haruko-html-jpeg,page-blanche}.epub", {
	query: "?url",
	import: "default",
	eager: true,
});

beforeEach(() => {
	for (const level of ["info", "warn", "error"] as const) {
		vi.spyOn(console, level).mockImplementation(() => {});
	}
});
/**
 * Does nothing until a book is open, so that the clean-up also works for a test that fails
 * earlier.
 */
let close = () => {};
afterEach(() => {
	close();
	close = () => {};
	vi.restoreAllMocks();
});

async function openSample(name: string, renderer: FlipBookRenderer | SpreadSwipeRenderer) {
	const address = Object.entries(books).find(([path]) => path.endsWith(`/${name}.epub`))?.[1] ?? "";
	const container = await EpubOcfResourceProvider.createFromBlob(await (await fetch(address)).blob());
	const publication = container.getDefaultPublication();
	if (!publication) {
		throw new Error("no publication");
	}
	const shown = openView(await loadPublication(publication), renderer);
	// The view goes first, since its pages come from the container.
	close = () => {
		shown.close();
		container.destroy();
	};
	return shown;
}

/** Such as "0 RIGHT": the document, and the half of the view that it lies in. */
function readSides(view: ReaderView, centre: number): string[] {
	return view.getVisiblePages().map((page) => {
		// A page without a rectangle counts as one of no width at 0. A page from 100 to 300 has
		// its middle at 200, so with a centre of 300 it lies LEFT.
		const { left = 0, right = 0 } = page.getBoundingClientRect() ?? {};
		const side = (left + right) / 2 < centre ? "LEFT" : "RIGHT";
		return `${page.getReaderDocument().getIndexInSpine()} ${side}`;
	});
}

describe.skipIf(Object.keys(books).length === 0)("the fixed pages of a real book", () => {
	it.each([
		["haruko-html-jpeg", "RTL", new FlipBookRenderer({ disableAnimations: true })],
		["page-blanche", "LTR", new SpreadSwipeRenderer({ disableAnimations: true })],
	] as const)("lie on the sides that they ask for: %s (%s)", async (name, direction, renderer) => {
		const { element, view } = await openSample(name, renderer);
		const { left, width } = element.getBoundingClientRect();
		const isAtRest = () => !view.isVisibleContentRendering() && !view.isOffscreenContentRendering();
		const sides: string[] = [];
		await view.goToStart();
		await vi.waitUntil(isAtRest, 10_000);
		// One view may add more than one page, so the list can end up longer than seven. The
		// comparison takes as many documents as there are entries.
		while (sides.length < 7) {
			sides.push(...readSides(view, left + width / 2));
			await view.next();
			await vi.waitUntil(isAtRest, 10_000);
		}
		expect(view.getPageProgressionDirection()).toBe(direction);
		const documents = view.getReaderDocuments().slice(0, sides.length);
		// The index comes from the order of the documents, so a page that is skipped or shown
		// twice fails here as well as one on the wrong side.
		expect(sides).toEqual(
			documents.map(
				(document, index) => `${index} ${document.getSourceContentDocument().getPageSpreadSlot()}`,
			),
		);
	});
});
