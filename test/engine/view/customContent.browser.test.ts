/*
 * Puts custom content into DOM elements, first directly and then as a page, and checks what is
 * left after each removal. One content object may sit in several elements at once, and two pages
 * may share it while they take turns in a slot. The last test loads a page for a failing document
 * through a stream and moves a mocked clock between rendering the page and showing it.
 */
import { expect, it, vi } from "vitest";
import {
	CustomReaderViewContent,
	createDefaultLoader,
} from "../../../src/engine/view/CustomReaderViewContent.ts";
import { CustomContentPage } from "../../../src/engine/view/pages/CustomContentPage.ts";
import { createPageStream } from "../../support/createPageStream.ts";
import { FakeReaderPublication } from "../../support/FakeReaderPublication.ts";

it("shows a content in several elements, once in each", () => {
	const removed: HTMLElement[] = [];
	const content = new CustomReaderViewContent({
		layout: "BLOCK",
		onRemoved: (box) => removed.push(box),
		renderTo: (box) => box.append("Retry"),
	});
	const parent = document.createElement("div");
	const [first, second] = [document.createElement("div"), document.createElement("div")];
	parent.append(first);
	content.renderTo(first);
	// The second call for the same element replaces the box of the first, which is the one removal
	// counted below.
	content.renderTo(first);
	content.renderTo(second);
	const html = '<div class="lumestra-custom-page-content">Retry</div>';
	expect([first.innerHTML, second.innerHTML, removed.length]).toEqual([html, html, 1]);
	// Clears just the boxes under the given ancestor. The second element is not in this parent, so
	// it keeps its box until removeFromAll().
	content.removeFromInside(parent);
	expect([first.innerHTML, second.innerHTML, removed.length]).toEqual(["", html, 2]);
	content.removeFromAll();
	expect([second.innerHTML, removed.length]).toEqual(["", 3]);

	new CustomReaderViewContent("<b>No page</b>").renderTo(first);
	expect(first.innerHTML).toBe(
		'<div class="lumestra-custom-page-content lumestra-custom-page-content--center"><b>No page</b></div>',
	);
	createDefaultLoader().renderTo(second);
	expect([...second.querySelectorAll("*")].map((element) => element.className)).toEqual([
		"lumestra-custom-page-content lumestra-custom-page-content--center",
		"lumestra-loader",
		"lumestra-loader__picture",
		"lumestra-loader__spinner",
	]);
});

it("fills a page with custom content, under the page's overlays", () => {
	const [readerDocument] = new FakeReaderPublication([1]).documents;
	if (!readerDocument) {
		throw new Error("no document");
	}
	const content = new CustomReaderViewContent("Sorry");
	const parts = {
		content,
		pageIndex: 0,
		readerDocument,
		spreadSlot: "AUTO",
		startContentLocation: readerDocument.getContentLocation(),
	} as const;
	const [page, other] = [new CustomContentPage(parts), new CustomContentPage(parts)];
	const target = document.createElement("div");
	const listener = vi.fn();
	expect(() => page.setVisible(true)).toThrow("setVisible() called before renderTo()");
	// Made before the page has a target, yet the overlay must end up as the last child, above the
	// content.
	const overlay = page.createOverlayElement({ opacity: "0.5" });
	page.addStateChangeListener(listener);
	page.renderTo(target);
	expect([page.getState(), page.isRenderingCompleted(), target.lastChild]).toEqual([
		"ATTACHED_TO_DOM",
		true,
		overlay,
	]);
	page.setRenderingPaused(true);
	page.setRenderingPaused(true);
	expect(listener.mock.calls).toEqual([[page], [page]]);

	// A slot may get its next page before the last one leaves it.
	other.renderTo(target);
	// Both pages share the slot and the content here, so the page that leaves must not take away
	// what its successor has put there.
	page.remove();
	expect(target.textContent).toBe("Sorry");
	other.destroy();
	// A destroyed page ignores the call instead of throwing, and the slot stays empty.
	other.renderTo(target);
	expect([target.innerHTML, other.getState()]).toEqual(["", "DESTROYED"]);
});

it("loads a document once more that failed long before the reader got to it", async () => {
	vi.spyOn(console, "error").mockImplementation(() => {});
	const clock = vi.spyOn(performance, "now");
	const { createStream, model } = createPageStream([{ error: new Error("Lost on the way") }]);
	const refresh = vi.spyOn(model.getReaderView(), "refresh");
	const refreshes: number[] = [];
	// Each round has a new stream over the same model, so the one retry has to be remembered
	// outside the stream.
	for (const waitMs of [0, 5000, 5000]) {
		clock.mockReturnValue(0);
		const page = await createStream().loadFirstPage();
		page.renderTo(document.createElement("div"));
		clock.mockReturnValue(waitMs);
		page.setVisible(true);
		// The count is a running total: 0, 1, 1 means that the second round refreshed and the
		// third did not.
		refreshes.push(refresh.mock.calls.length);
	}
	// Restored before the check, so that a failure here can't leave later tests with a frozen
	// clock.
	vi.restoreAllMocks();
	expect(refreshes).toEqual([0, 1, 1]);
});
