/*
 * Checks how values shared across a reader view reach those who listen, and how its options are
 * completed. The property store passes on new values and also keeps track of the text selection,
 * which is told to the host as events of the model. The tests use a fake model and count listener
 * calls and events. The options are tested apart from the store, as a plain function of new and
 * former values.
 */
import { afterEach, expect, it, vi } from "vitest";
import { SelectionChangedEngineEvent } from "../../../src/engine/events/documentEvents.ts";
import { ReaderViewEngineEvent } from "../../../src/engine/events/EngineEvent.ts";
import { completeReaderViewOptions } from "../../../src/engine/view/readerViewOptions.ts";
import { createFakeReaderViewModel } from "../../support/fakeReaderViewModel.ts";

afterEach(() => {
	vi.restoreAllMocks();
});

it("clears the selection of every document but the one that reports a new one", () => {
	const { events, model, propertyStore } = createFakeReaderViewModel();
	const readerView = model.getReaderView();
	const documents = [vi.fn(), vi.fn()].map((listener) => ({ onReaderViewPropertyChanged: listener }));
	const calls = () => documents.map((document) => document.onReaderViewPropertyChanged.mock.calls.length);
	for (const document of documents) {
		propertyStore.addListener("clearContentSelection", document);
	}
	const selection = { contentLocation: null, isRange: true, readerView, selectionText: "word" };
	// The document that reports the selection is named as the source and spared, or it would wipe
	// out what the reader has just selected.
	propertyStore.reportSelection(new SelectionChangedEngineEvent(selection), documents[0] ?? null);
	expect([calls(), events]).toEqual([[0, 1], ["selectionChanged"]]);

	// When other pages come into view the selection is lost: now both documents are told to clear
	// it, and the host hears of the change in a second event.
	model.emit(new ReaderViewEngineEvent("visiblePagesChanged", { readerView }));
	expect([calls(), events]).toEqual([
		[1, 2],
		["selectionChanged", "visiblePagesChanged", "selectionChanged"],
	]);
	propertyStore.reportSelection(null, null);
	// Both documents are told to clear again, but there was no selection left to lose, so the host
	// gets no fourth event.
	expect([calls(), events.length]).toEqual([[2, 3], 3]);
});

it("tells every listener of a new value, though one fails", () => {
	const logError = vi.spyOn(console, "error").mockImplementation(() => {});
	const { propertyStore } = createFakeReaderViewModel();
	const failing = {
		onReaderViewPropertyChanged: () => {
			throw new Error("broken");
		},
	};
	const listener = { onReaderViewPropertyChanged: vi.fn() };
	// The failing listener is added first, so an error that escaped would keep the second from
	// being called.
	propertyStore.addListener("contentSelectionEnabled", failing);
	propertyStore.addListener("contentSelectionEnabled", listener);
	propertyStore.set("contentSelectionEnabled", false);
	expect(listener.onReaderViewPropertyChanged).toHaveBeenCalledWith("contentSelectionEnabled", false);
	expect(logError).toHaveBeenCalledTimes(1);
	propertyStore.removeListener("contentSelectionEnabled", listener);
	propertyStore.set("contentSelectionEnabled", true);
	expect(listener.onReaderViewPropertyChanged).toHaveBeenCalledTimes(1);
	expect(propertyStore.get("contentSelectionEnabled")).toBe(true);
});

it("completes options with the current ones and the defaults", () => {
	const first = completeReaderViewOptions({
		refreshDelayMs: 5,
		publicationStyleOptions: { fontSizeScaleFactor: 2 },
	});
	// An option given as undefined returns to its default, here 150, and not to the former 5.
	// Options that aren't named keep their former value, and the style options are merged one by
	// one, so the font size of 2 survives.
	const second = completeReaderViewOptions({ refreshDelayMs: undefined, forcePageAspectRatio: 1 }, first);
	expect(second).toMatchObject({
		forcePageAspectRatio: 1,
		name: first.name,
		publicationStyleOptions: { defaultFontFamily: "serif", fontSizeScaleFactor: 2 },
		refreshDelayMs: 150,
	});
	expect(first.name).toMatch(/^view_\d+$/);
});
