/*
 * Checks that a view recovers when a file of its book fails to load for a while. `showBookWithout`
 * opens a two-chapter book at its second chapter and rejects requests for one file until `find` is
 * called. The tests first let the failure take effect, then call `find` and wait for the picture
 * or the page to turn up.
 */
import { expect, it, vi } from "vitest";
import { ChannelError } from "../../../src/containers/messaging/ChannelError.ts";
import { SinglePageSwipeRenderer } from "../../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { openBook, openView, writeBook } from "./openBook.ts";

const dot =
	"data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

/** The file gets lost until the function is called that comes with the view. */
async function showBookWithout(lostFile: string) {
	vi.spyOn(console, "warn").mockImplementation(() => {});
	vi.spyOn(console, "error").mockImplementation(() => {});
	const picture = new Uint8Array(await (await fetch(dot)).arrayBuffer());
	const parts = {
		manifest: '<item id="dot" href="dot.png" media-type="image/png"/>',
		files: { "OEBPS/dot.png": picture },
	};
	// Long enough for several pages, or the last page would have index 0 like the first.
	const long = `${"<p>Some text</p>".repeat(60)}<p>The end</p>`;
	const book = await openBook(writeBook({ "one.xhtml": long, "two.xhtml": '<img src="dot.png"/>' }, parts));
	book.backing.isUrlSupportedByBrowser = () => false;
	// Bound before the spy is set, since a later lookup would find the spy and call itself
	// endlessly.
	const load = book.backing.fetch.bind(book.backing);
	const fetchFile = vi
		.spyOn(book.backing, "fetch")
		.mockImplementation((url) =>
			String(url).endsWith(lostFile)
				? Promise.reject(new ChannelError("test", "REMOTE_ERROR", "Lost on the way"))
				: load(url),
		);
	const shown = openView(book, new SinglePageSwipeRenderer());
	await shown.view.goTo(book.readerPublication.getSpine()[1]?.getLocator() ?? "");
	return {
		...shown,
		getPages: () =>
			Array.from(shown.element.querySelectorAll("iframe"), ({ contentDocument }) => contentDocument?.body),
		find: () => fetchFile.mockImplementation(load),
	};
}

it("brings a picture that got lost as soon as it can be had", async () => {
	const { close, find, getPages } = await showBookWithout("dot.png");
	// An image that is broken or not yet loaded has a natural width of 0.
	const hasPicture = () => getPages().some((body) => body?.querySelector("img")?.naturalWidth === 1);
	// Waits for the element first, so that the next check means a missing picture and not a
	// missing page.
	await vi.waitFor(() => expect(getPages().some((body) => body?.querySelector("img"))).toBe(true));
	expect(hasPicture()).toBe(false);
	find();
	await vi.waitFor(() => expect(hasPicture()).toBe(true), 10_000);
	close();
});

it("shows the end of a chapter that couldn't be had when the reader turned back to it", async () => {
	const { close, find, view } = await showBookWithout("one.xhtml");
	await vi.waitFor(() => expect(view.canPerformPrevious()).toBe(true), 5000);
	await view.previous();
	find();
	// Has to follow `find`, or the chapter would be requested in vain again.
	view.refresh(true);
	const getPageIndex = () => view.getVisiblePages()[0]?.getPageIndexInReflowedDocument();
	// Turning back should land on the chapter's last page, even though its length was unknown at
	// that moment.
	await vi.waitFor(() => expect(getPageIndex()).toBeGreaterThan(0), 5000);
	close();
});
