/*
 * Opens small books in a real view to check the reader page's side of the talk with scripted
 * documents. In place of the runtime, each document holds a short script that accepts the
 * connection, repeats what it hears, answers from a table and says what the test hands it.
 * `openScriptedBook` waits until the first document is shown and sorts what is heard by the window
 * it came from. Tests then call the page or let the document speak, and look at messages, events
 * or the iframe. Each book has to be closed, which also takes the listener off the window.
 */
import { expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import type { EngineEventType } from "../../../../src/engine/events/EngineEvent.ts";
import type { IEpubContentLocation, MediaOverlayTextTarget } from "../../../../src/epub/contracts.ts";
import { IFrameMessageType as Type } from "../../../../src/epub/documents/scripted/iframeMessages.ts";
import type { EpubRenderableDocument } from "../../../../src/epub/documents/view/EpubRenderableDocument.ts";
import { SingleDocumentScrollRenderer } from "../../../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import { openBook, openView, writeBook } from "../../publication/openBook.ts";

/** Stands in for the script in the document: passes on what it hears, and says and answers what it is told to. */
vi.mock("../../../../src/epub/documents/runtime/main.ts?embeddedScript", () => ({
	default: `
		let answers = {};
		let nextId = 1;
		addEventListener("message", ({ data }) => {
			if (data.answers) {
				answers = data.answers;
			} else if (data.goTo) {
				location.href = URL.createObjectURL(new Blob([data.goTo], { type: "text/html" }));
			} else if (data.say) {
				parent.postMessage({ type: data.frameType, msgId: nextId++, msg: data.say }, "*");
			} else if (data.type === 1) {
				parent.postMessage({ type: 2, msgId: data.msgId }, "*");
			} else {
				parent.postMessage({ heard: data }, "*");
				if (data.type === 3) {
					parent.postMessage({ type: 5, msgId: data.msgId, msg: answers[data.msg.type] ?? {} }, "*");
				}
			}
		});
	`,
}));

/** Other programs may keep the machine busy. */
const waiting = { timeout: 15_000 };
const poll = <Value>(read: () => Value) => expect.poll(read, waiting);

/**
 * `type` belongs to the envelope: 3 is a request, 4 a notification, 5 an answer and 6 a refusal.
 * The message type of the reader stands in `msg`.
 */
interface HeardFrame {
	source: MessageEventSource | null;
	type: number;
	msg: Record<string, unknown>;
}

/** In a scrolled view of 400 by 600 pixels. */
async function openScriptedBook(chapters: Record<string, string>, parts: object = {}) {
	const heard: HeardFrame[] = [];
	const listen = ({ data, source }: MessageEvent) => {
		// The page's own channels use the same window, so only messages that the script marked
		// with `heard` are kept.
		if (data.heard) {
			heard.push({ ...data.heard, source });
		}
	};
	window.addEventListener("message", listen);
	const book = await openBook(writeBook(chapters, parts));
	const [readerDocument] = book.readerPublication.getSpine();
	// Has to be in place before the view opens, because the page is made on the way to the start.
	// The real method still runs; the spy only keeps its result.
	const createPage = vi.spyOn(
		readerDocument as NonNullable<typeof readerDocument>,
		"createRenderableDocument",
	);
	const { element, view, close } = openView(book, new SingleDocumentScrollRenderer());
	await view.goToStart();
	const page = (await createPage.mock.results[0]?.value) as EpubRenderableDocument;
	const iframe = page.getIframeElement() as HTMLIFrameElement;
	const frameWindow = iframe.contentWindow as Window;
	// Tells documents apart by their window. One that is loaded anew in another iframe counts
	// among the others, even if it is the same chapter.
	const filter = (type: number, isOwn: boolean) =>
		heard
			.filter(({ msg, source }) => msg?.type === type && (source === frameWindow) === isOwn)
			.map(({ msg }) => msg);
	const hears = (type: number) => filter(type, true);
	// SHOWN ends the start of a document, so tests can read INIT and the properties without
	// waiting.
	await poll(() => hears(Type.SHOWN).length).toBe(1);
	const events: { type: string }[] = [];
	// Events of other types are not gathered, and a test that counts `events` won't see them.
	for (const type of ["click", "pointermove", "keydown", "navigationIntent"] satisfies EngineEventType[]) {
		view.addEngineEventListener(type, (event) => void events.push(event));
	}
	return {
		...book,
		element,
		events,
		hears,
		/** Documents that were loaded beside the first one, or after it. */
		othersHear: (type: number) => filter(type, false),
		iframe,
		page,
		view,
		// Messages to one window arrive in order, so answers set here are in the table before any
		// request the test causes afterwards.
		answer: (answers: object) => frameWindow.postMessage({ answers }, "*"),
		goTo: (markup: string) => frameWindow.postMessage({ goTo: markup }, "*"),
		/** What the page answers. */
		ask(say: object): Promise<HeardFrame> {
			// Remembers how much was heard before, so that the answer to an earlier question isn't
			// taken. Two questions at once would both get the first answer, so each has to be
			// awaited.
			const before = heard.length;
			frameWindow.postMessage({ say, frameType: 3 }, "*");
			return vi.waitFor(() => {
				const answer = heard.slice(before).find(({ type }) => type === 5 || type === 6);
				expect(answer).toBeDefined();
				return answer as HeardFrame;
			}, waiting);
		},
		tell: (...messages: object[]) => {
			for (const say of messages) {
				// Sent as notifications, which get no answer; a test has to poll for their effect.
				frameWindow.postMessage({ say, frameType: 4 }, "*");
			}
		},
		close() {
			window.removeEventListener("message", listen);
			close();
		},
	};
}

const script = "<script>run()</script>";

it("starts a document in its order, and finds the places it names in the book's own", async () => {
	const book = await openScriptedBook({ "one.xhtml": `${script}<p>One</p><p>Two</p><p>Three</p>` });
	const { hears, page } = book;
	// The script is no longer in the markup but comes as a node in INIT, for the runtime to run
	// when the time has come.
	expect(hears(Type.INIT)).toMatchObject([
		{
			baseUrl: expect.stringMatching(/one\.xhtml$/),
			layoutStyle: "scrolling",
			scripts: [{ nodeName: "script", childNodes: [{ data: "run()" }] }],
		},
	]);
	expect(hears(Type.READER_VIEW_PROPERTY).map(({ key, value }) => [key, value])).toEqual([
		["contentSelectionEnabled", true],
		["contentDocumentEventHandlersEnabled", true],
	]);

	// The script in front of the texts was taken out.
	const place = { containerPath: [0, 0], offset: 2 };
	book.answer({ [Type.FETCH_CONTENT_POSITION]: place });
	const location = (await page.fetchContentLocationByTopOffset(10)) as IEpubContentLocation;
	// The document counts without the script, so its first paragraph is [0]. In the book the
	// script is child 0 and the paragraph child 1, hence [1, 0].
	expect(location.getPositions().start).toEqual({ path: [1, 0], offset: 2 });
	// Where both ends fall on one place, the range reaches to the next text.
	const { visible } = await page.fetchContentRangesByTopOffsets([0, 10, 20, 30]);
	// All four offsets get the same answer. The end moves to offset 2 in the body, right before
	// the second paragraph.
	expect((visible as IEpubContentLocation).getPositions()).toMatchObject({
		start: { path: [1, 0], offset: 2 },
		end: { path: [], offset: 2 },
	});
	// Text where a list of rectangles belongs has to count as no rectangles.
	book.answer({ [Type.FETCH_OVERLAY_RECTS]: { data: "none" } });
	expect((await page.fetchOverlayRectsForContentLocation(location)).rects).toEqual([]);
	// On the way out the path is turned back from [1, 0] to [0, 0]. The location is a single
	// point, so it has no end to send.
	expect(hears(Type.FETCH_OVERLAY_RECTS).pop()).toMatchObject({
		startContainerPath: [0, 0],
		startOffset: 2,
		endContainerPath: null,
		endContainerOffset: null,
	});

	// Scripts that changed the text leave no place to be sure of.
	book.tell({ type: Type.DOCUMENT_CHANGED });
	// Tried again until it fits, because the call may overtake the message sent just before. The
	// range is then the whole body with its four children, the script included.
	await vi.waitFor(async () => {
		const range = (await page.fetchContentRangeByTopOffsets(0, 10)) as IEpubContentLocation;
		expect(range.getPositions()).toMatchObject({ start: { offset: 0 }, end: { path: [], offset: 4 } });
	}, waiting);
	book.close();
});

it("turns what the document tells into events of the reader page", async () => {
	// A page of 800 by 1200 in a view of 400 by 600 is shown at a scale of 0.5.
	const viewport = '<head><title/><meta name="viewport" content="width=800, height=1200"/></head>';
	const namespace = 'xmlns="http://www.w3.org/1999/xhtml"';
	const book = await openScriptedBook(
		{ "one.xhtml": `<html ${namespace}>${viewport}<body><p>One</p>${script}</body></html>` },
		{ metadata: '<meta property="rendition:layout">pre-paginated</meta>' },
	);
	const { events, view } = book;
	const { left, top } = book.iframe.getBoundingClientRect();
	const fields = { clientX: 40, clientY: 10, containerPath: [0], nodeOffset: 0, isTrusted: true };
	const click = (href: string, iframeId?: string) => ({
		type: Type.MOUSE_EVENT,
		engineEventType: "click",
		engineEventDef: { ...fields, href, processedByDocument: true },
		iframeId,
	});
	const loop = { nodeType: 1, attributes: [], nodeName: "p", parent: null as unknown };
	// A node that is its own parent survives `postMessage`, and code that simply walks up the
	// parents would never end.
	loop.parent = loop;
	book.tell(
		click("one.xhtml"),
		click("java\nscript:run()"),
		// Apps would open it outside, which takes a real tap.
		{ type: Type.NAVIGATION_INTENT, href: "picture.png" },
		{ type: Type.POINTER_EVENT, engineEventType: "pointermove", engineEventDef: { nodeData: loop } },
		{ type: Type.POINTER_EVENT, engineEventType: "destroy", engineEventDef: {} },
		{
			type: Type.KEYBOARD_EVENT,
			engineEventType: "keydown",
			engineEventDef: { key: "ArrowRight", keyCode: 39, modifiers: { shift: true }, defaultPrevented: true },
		},
	);
	// Six messages make five events. The first click also gives a navigation, the script address
	// gives a click alone, and neither the picture's address nor the made-up type "destroy" gives
	// any.
	await poll(() => events.length).toBe(5);
	// Passing through JSON leaves plain data, the locator included, which can be compared with
	// object literals.
	const written = events.map((event) => JSON.parse(JSON.stringify(event)));
	expect(written).toMatchObject([
		// The page is shown at half its size.
		{
			type: "click",
			clientX: expect.closeTo(left + 20, 0),
			clientY: expect.closeTo(top + 5, 0),
			readerDocumentEventState: "PROCESSED",
		},
		{ type: "navigationIntent", locator: { selectors: ["epubcfi(/6/2!/0)"] } },
		{ type: "click" },
		{ type: "pointermove", clientX: left },
		{
			type: "keydown",
			key: "ArrowRight",
			keyCode: 39,
			modifiers: { shift: true, alt: false },
			readerDocumentEventState: "DEFAULT_PREVENTED",
		},
	]);

	// With the document's handlers switched off, its clicks still have to reach the app.
	view.setScriptedContentDocumentEventHandlersEnabled(false);
	book.tell(click("one.xhtml"));
	await poll(() => events.length).toBe(6);
	expect(events[5]?.type).toBe("click");

	book.close();
});

it("gives a document the resources of its own book only, and survives what scripts make up", async () => {
	// Refusals are logged, which would only clutter the output; the spies are taken back at the
	// end.
	const quiet = [vi.spyOn(Logger, "logError"), vi.spyOn(Logger, "logWarning"), vi.spyOn(console, "error")];
	for (const spy of quiet) {
		spy.mockImplementation(() => {});
	}
	const book = await openScriptedBook(
		{ "one.xhtml": `<p>One</p>${script}` },
		{ files: { "OEBPS/notes.txt": "a note" } },
	);
	const fetchText = (src: unknown) => book.ask({ type: Type.FETCH_RESOURCE_TEXT, src });
	expect((await fetchText("notes.txt")).msg).toEqual({ type: Type.RESOURCE_TEXT, data: "a note" });
	// The origin of the reader page itself, an address on the web and a file that the book lacks
	// are all refused alike.
	for (const src of [`${location.origin}/`, "https://web.test/a.txt", "missing.txt"]) {
		expect(await fetchText(src)).toMatchObject({ type: 6 });
	}
	// No stream was opened under this number, and a document must not get at anything by guessing
	// one.
	expect(await book.ask({ type: Type.READ_STREAM, streamId: 7000 })).toMatchObject({
		msg: { errorType: "INVALID_MESSAGE_FROM_SCRIPTED_IFRAME" },
	});
	expect(await book.ask({ type: 99 })).toMatchObject({ msg: "IFrameMessageType not implemented!" });

	const opened = await book.ask({ type: Type.OPEN_STREAM, path: "notes.txt" });
	const read = () => book.ask({ type: Type.READ_STREAM, streamId: opened.msg.streamId });
	// The note is short enough to come whole in the first piece; the end is told by a second
	// reading, with no data.
	const { data } = (await read()).msg;
	expect(new TextDecoder().decode(data as ArrayBuffer)).toBe("a note");
	expect((await read()).msg).toEqual({ type: Type.STREAM_CHUNK, data: null, done: true });

	// The last message is the only proper one. As they are handled in order, its height shows that
	// the page got past the others, and that "1px;x" didn't stay in the style.
	book.tell(
		{ type: Type.CONTENT_HEIGHT, height: "1px;x" },
		{ type: Type.SELECTION_CHANGED, startContainerPath: "0", startOffset: {} },
		{ type: Type.MEDIA_ELEMENT_EVENT, engineEventType: "constructor", nodeData: { nodeType: 1 } },
		{ type: Type.STORAGE_CHANGED, key: {}, value: 1 },
		{ type: Type.CONTENT_HEIGHT, height: 1234 },
	);
	await poll(() => book.iframe.style.height).toBe("1234px");
	book.close();
	for (const spy of quiet) {
		spy.mockRestore();
	}
});

it("loads a document anew that went elsewhere, and tells nothing to what came in its place", async () => {
	const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	const book = await openScriptedBook({ "one.xhtml": `<p>One</p>${script}` });
	// Accepts every connection and repeats all it hears, so anything the page told it would show
	// up in the test.
	const thief = `<script>addEventListener("message", ({ data }) => {
		parent.postMessage({ type: 2, msgId: data.msgId }, "*");
		parent.postMessage({ heard: data }, "*");
	})</script>`;
	// Goes on while the document is on its way back, and would be taken for it.
	book.goTo(`<script>
		const next = URL.createObjectURL(new Blob([${JSON.stringify(thief).replace("</", "<\\/")}], { type: "text/html" }));
		addEventListener("load", () => {
			for (const delay of [0, 1, 3, 8, 20]) setTimeout(() => { location.href = next; }, delay);
		});
	</script>`);
	await poll(() => book.othersHear(Type.SHOWN).length).toBe(1);
	// The one INIT is that of the first start. A second would mean that the page had taken the
	// intruder for the returning document.
	expect(book.hears(Type.INIT).length).toBe(1);
	book.close();
	warn.mockRestore();
});

it("keeps one storage for the documents of a book, within its limit", async () => {
	const logWarning = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	const book = await openScriptedBook({
		"one.xhtml": `<p>One</p>${script}`,
		"two.xhtml": `<p>Two</p>${script}`,
	});
	// Two properties have to reach the second document first, so that it is listening when the
	// storage changes.
	await poll(() => book.othersHear(Type.READER_VIEW_PROPERTY).length).toBeGreaterThan(1);
	const storage = book.readerPublication.getReaderPublicationStorage();
	storage.setStorageSizeLimit(10);
	const set = (key: string | null, value: string | null) => ({ type: Type.STORAGE_CHANGED, key, value });
	// The 5 characters of "a" fit into 10. "b" with 6 more would go over, even without counting
	// the keys, and is refused. Then "a" is removed and the storage cleared.
	book.tell(set("a", "12345"), set("b", "123456"), set("a", null), set(null, null));
	const changes = () => book.othersHear(Type.STORAGE_CHANGED).map(({ key, value }) => [key, value]);
	// Only changes that took effect are passed on to the other document.
	await poll(changes).toEqual([
		["a", "12345"],
		["a", null],
		[null, null],
	]);
	storage.setItem("c", "by the host");
	// The first document hears of the host's item but never of its own changes, so this is the
	// only one in its list.
	await poll(() => book.hears(Type.STORAGE_CHANGED)).toMatchObject([{ key: "c" }]);
	// The one warning is for the refused item.
	expect(logWarning).toHaveBeenCalledOnce();
	book.close();
	logWarning.mockRestore();
});

it("has the document mark what is read aloud, also when that began before it was loaded", async () => {
	const book = await openScriptedBook({ "one.xhtml": `<p id="a">One</p>${script}` });
	const highlighter = book.page.getMediaOverlayHighlighter();
	const setTarget = (selector: string) =>
		highlighter?.setActiveSegment({ selector } as MediaOverlayTextTarget);
	// Playing is set before a segment is active; the document has to learn of both.
	highlighter?.setPaused(false);
	setTarget("#a");
	await poll(() => book.hears(Type.SYNC_MEDIA_ACTIVE_ELEMENT)).toMatchObject([{ elemId: "a" }]);
	expect(book.hears(Type.SYNC_MEDIA_PLAYING)).toMatchObject([{ playing: true }]);
	const target = book.page.getTargetElement() as HTMLElement;
	// Loads the document into a new window, which missed the earlier messages and has to be told
	// the present state. That is why the checks below look at what others hear.
	book.page.renderTo(target);
	book.page.setVisible(true);
	await poll(() => book.othersHear(Type.SYNC_MEDIA_ACTIVE_ELEMENT)).toMatchObject([{ elemId: "a" }]);
	expect(book.othersHear(Type.SYNC_MEDIA_PLAYING)).toMatchObject([{ playing: true }]);
	book.close();
});

it("makes a fixed page smaller that needs more room than there is, and its marks with it", async () => {
	const book = await openScriptedBook(
		{ "one.xhtml": `<p>One</p>${script}` },
		{ metadata: '<meta property="rendition:layout">pre-paginated</meta>' },
	);
	const { iframe, page } = book;
	// The sizes before any height is told; `offsetHeight` ignores transforms and can be compared
	// afterwards as well.
	const { offsetHeight: room, offsetWidth: width } = iframe;
	book.tell({ type: Type.CONTENT_HEIGHT, height: room * 2 }, { type: Type.CONTENT_HEIGHT, height: room * 3 });
	await poll(() => iframe.offsetHeight).toBe(room * 3);
	// The first height, twice the room, sets the scale to 1 / 2. The second makes the iframe
	// higher but leaves the scale alone.
	expect(iframe.style.transform).toBe("scale(0.5)");
	const rect = { left: 100, top: 10, width: 20, height: 20 };
	book.answer({ [Type.FETCH_OVERLAY_RECTS]: { data: [rect] } });
	const { rects } = await page.fetchOverlayRectsForContentLocation(page.getRangeContentLocation());
	// At half its width the page leaves a quarter of it free on the left, as it stays in the
	// middle. 100 becomes 50 and is added to that; top, width and height are simply halved.
	expect(rects).toMatchObject([{ left: width / 4 + 50, top: 5, width: 10, height: 10 }]);
	book.close();
});
