/*
 * Checks what a shown document reports to the reader when the user clicks, points, types, selects
 * or copies in its frame. show opens a document, keeps the frame's document and window in shared
 * variables and empties the event list, so it has to be awaited before find and send are used.
 * Tests then act inside the frame and compare the reported events, the prevented defaults or the
 * clipboard. The document is closed after each test.
 */
import { afterEach, describe, expect, it } from "vitest";
import type {
	NavigationIntentEngineEvent,
	SelectionChangedEngineEvent,
} from "../../../../src/engine/events/documentEvents.ts";
import type { KeyboardEngineEvent, PointerEngineEvent } from "../../../../src/engine/events/inputEvents.ts";
import { createShownDocument, type ShownDocument, type ShownDocumentParts } from "../view/showDocument.ts";

let shown: ShownDocument;
let frameDocument: Document;
let frameWindow: Window & typeof globalThis;

afterEach(() => shown.close());

async function show(parts: ShownDocumentParts): Promise<void> {
	shown = createShownDocument(parts);
	frameDocument = await shown.show();
	frameWindow = shown.page.getIframeElement()?.contentWindow as typeof frameWindow;
	shown.events.length = 0;
}

const find = (selector: string) => frameDocument.querySelector(selector) as HTMLElement;

/** The event of the frame itself; true when its default was prevented. */
function send(target: EventTarget, type: string, init: object = {}, Kind = "MouseEvent"): boolean {
	// The classes come from the frame's own window, since each window has its own, and an event of
	// the test page would fail an instanceof check against those of the frame.
	const constructors = frameWindow as unknown as Record<string, new (type: string, init: object) => Event>;
	const Constructor = constructors[Kind] as new (type: string, init: object) => Event;
	return !target.dispatchEvent(new Constructor(type, { bubbles: true, cancelable: true, ...init }));
}

/**
 * Browsers send selectionchange in a later task, so a selection is only reported after a wait.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve, 30));

describe("clicks and links", () => {
	const links = `<p id="p">Text</p>
		<a id="near" href="two.xhtml#part%202">near</a><a id="far" href="https://web.test/a b">far</a>
		<a id="mail" href="mailto:me@web.test">mail</a><a id="empty" href="">empty</a>
		<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"><a xlink:href="two.xhtml"><text id="old">svg</text></a><image id="cover" xlink:href="data:,"/></svg>`;

	it("arrive with the place on the reader page, also when the page is scaled", async () => {
		// The page appears at half its size, 100 pixels from the left: 100 + 40 / 2 = 120 and 10 /
		// 2 = 5.
		await show({ body: links, viewport: { width: 800, height: 1200 } });
		shown.target.style.cssText += "; position: absolute; left: 100px; top: 0";
		send(find("#p"), "click", { clientX: 40, clientY: 10 });
		expect(shown.events).toMatchObject([
			{
				type: "click",
				clientX: 120,
				clientY: 5,
				target: { nodeData: { nodeName: "p" }, frameworkComponent: "READER_DOCUMENT" },
				readerDocumentEventState: "NOT_PROCESSED",
			},
		]);
		expect(String((shown.events[0] as PointerEngineEvent).target?.contentLocation)).toBe(":0");
	});

	it("never leave the page; where a link leads is told as a wish", async () => {
		await show({ body: links });
		// A link's default is prevented even where no wish follows, as for the empty href; the
		// picture has an xlink:href too but is no link. Only the wish for the file of the book
		// comes with a document, and the fragment is not part of its source URL.
		const cases: [id: string, prevented: boolean, locator: string | null, inBook: boolean][] = [
			["p", false, null, false],
			["near", true, "https://book.test/text/two.xhtml", true],
			["far", true, "https://web.test/a%20b", false],
			["mail", true, "mailto:me@web.test", false],
			["empty", true, null, false],
			["old", true, null, false],
			["cover", false, null, false],
		];
		for (const [id, prevented, locator, inBook] of cases) {
			shown.events.length = 0;
			expect(send(find(`#${id}`), "click"), id).toBe(prevented);
			const [click, intent] = shown.events as [PointerEngineEvent, NavigationIntentEngineEvent?];
			expect(click.readerDocumentEventState, id).toBe(prevented ? "DEFAULT_PREVENTED" : "NOT_PROCESSED");
			expect(intent?.locator.getSourceUrl() ?? null, id).toBe(locator);
			expect(Boolean(intent?.readerDocument), id).toBe(inBook);
		}
		// With the handlers disabled the click is still reported and its default prevented, but no
		// wish follows it.
		shown.properties.set("contentDocumentEventHandlersEnabled", false);
		shown.events.length = 0;
		expect(send(find("#near"), "click")).toBe(true);
		expect(shown.events.map(({ type }) => type)).toEqual(["click"]);
		// The link of a hidden page is held back too, and its click adds one event, so the list
		// grows from 1 to 2.
		shown.page.setVisible(false);
		expect(send(find("#near"), "click"), "a page that is coming in").toBe(true);
		expect(shown.events).toHaveLength(2);
	});
});

it("reports pointers until the page is removed", async () => {
	await show({ body: `<p id="p">Text</p>` });
	const pointer = (type: string, pointerId: number) =>
		send(find("#p"), type, { pointerId, pointerType: "touch", isPrimary: pointerId === 1 }, "PointerEvent");
	// A touch that moves before it is down is not reported: this call has no entry in the list
	// below.
	pointer("pointermove", 1);
	expect(pointer("pointerdown", 1)).toBe(false);
	expect(pointer("pointerdown", 2), "two fingers must not zoom the frame").toBe(true);
	pointer("pointermove", 2);
	// Hiding the page does not stop the reports, but removing it ends them with a cancel for each
	// pointer still down.
	shown.page.setVisible(false);
	pointer("pointermove", 2);
	shown.page.remove();
	const events = shown.events as PointerEngineEvent[];
	// Only the pointerdown events carry a place here; "null" instead of "undefined" shows that the
	// others have a target whose place is null.
	expect(
		events.map(({ type, pointerId, target }) => [type, pointerId, String(target?.contentLocation)]),
	).toEqual([
		["pointerdown", 1, ":0"],
		["pointerdown", 2, ":0"],
		["pointermove", 2, "null"],
		["pointermove", 2, "null"],
		["pointercancel", 1, "null"],
		["pointercancel", 2, "null"],
	]);
});

it("reports keys of hidden pages too", async () => {
	await show({ body: `<p id="p">Text</p>` });
	shown.page.setVisible(false);
	send(find("#p"), "keydown", { key: "ArrowRight" }, "KeyboardEvent");
	const [event] = shown.events as KeyboardEngineEvent[];
	expect([event?.type, event?.key, event?.target?.nodeData?.nodeName]).toEqual([
		"keydown",
		"ArrowRight",
		"p",
	]);
});

describe("selection", () => {
	const select = (id: string, start: number, end: number) => {
		const text = find(`#${id}`).firstChild as Text;
		frameDocument.getSelection()?.setBaseAndExtent(text, start, text, end);
	};
	const selections = () =>
		(shown.events as SelectionChangedEngineEvent[]).map(
			({ selectionText, contentLocation }) => `${selectionText} at ${contentLocation}`,
		);

	it("is reported with its text and place", async () => {
		await show({ body: `<p id="p">One two three</p>` });
		select("p", 4, 7);
		await nextTask();
		expect(selections()).toEqual(["two at 0/0:4 to 0/0:7"]);
	});

	it("is cleared silently for that of another document, and a new one right after is reported", async () => {
		await show({ body: `<p id="p">One two three</p>` });
		select("p", 0, 3);
		await nextTask();
		shown.events.length = 0;
		// The selection goes, yet no event tells of it, not even one with empty text.
		shown.properties.set("clearContentSelection", null);
		await nextTask();
		expect([frameDocument.getSelection()?.rangeCount, selections()]).toEqual([0, []]);
		select("p", 0, 3);
		await nextTask();
		shown.events.length = 0;
		// No wait comes between the clearing and the new selection, so the silence meant for the
		// first must not swallow the second.
		shown.properties.set("clearContentSelection", null);
		select("p", 4, 7);
		await nextTask();
		expect(selections()).toEqual(["two at 0/0:4 to 0/0:7"]);
	});

	it("neither starts nor stays while it is disabled", async () => {
		await show({ body: `<p id="p">One two three</p>` });
		select("p", 0, 3);
		await nextTask();
		shown.events.length = 0;
		shown.properties.set("contentSelectionEnabled", false);
		expect(send(find("#p"), "selectstart", {}, "Event")).toBe(true);
		// A selection set by a script does not depend on selectstart, so it has to be removed
		// afterwards. The removal causes a selectionchange of its own, which the second wait
		// leaves time for.
		select("p", 4, 7);
		await nextTask();
		await nextTask();
		expect([frameDocument.getSelection()?.rangeCount, selections()]).toEqual([0, []]);
	});

	// In HTML documents an image's name becomes a property of the document and hides the member of
	// that name, so frameDocument.body would be a picture here. That is why the selection below is
	// taken from the window.
	it("works in HTML documents whose pictures take the names of document members", async () => {
		const names = ["body", "documentElement", "getSelection", "defaultView", "addEventListener"];
		const pictures = names.map((name) => `<img name="${name}" alt=""/>`).join("");
		await show({ body: `${pictures}<p id="p">One two three</p>`, mediaType: "text/html" });
		const text = Document.prototype.querySelector.call(frameDocument, "#p")?.firstChild as Text;
		frameWindow.getSelection()?.setBaseAndExtent(text, 4, text, 7);
		await nextTask();
		// Five pictures stand before the paragraph, which makes it child 5.
		expect(selections()).toEqual(["two at 5/0:4 to 5/0:7"]);
	});
});

describe("copying", () => {
	const allowAll = { allowCopy: true, textToAppendOnCopy: null, textToPrependOnCopy: null };
	// Each row holds the clipboard options, whether text is selected, whether the default is
	// prevented, and what the clipboard gets.
	const cases: [string, typeof allowAll | object, boolean, boolean, string][] = [
		["gives the plain text", {}, true, true, "One two"],
		[
			"adds the texts of the publication",
			{ textToPrependOnCopy: "« ", textToAppendOnCopy: " »" },
			true,
			true,
			"« One two »",
		],
		["gives nothing when it is forbidden", { allowCopy: false }, true, true, ""],
		["leaves the clipboard alone when nothing is selected", {}, false, false, ""],
	];
	it.each(cases)("%s", async (_name, clipboard, isSelected, isPrevented, expected) => {
		await show({
			body: `<p id="p">One two three</p>`,
			options: { clipboardOptions: { ...allowAll, ...clipboard } },
		});
		const text = find("#p").firstChild as Text;
		frameDocument.getSelection()?.setBaseAndExtent(text, 0, text, isSelected ? 7 : 0);
		const clipboardData = new frameWindow.DataTransfer();
		// The forbidden copy is prevented as well, since otherwise the browser would copy the text
		// itself.
		expect(send(find("#p"), "copy", { clipboardData }, "ClipboardEvent")).toBe(isPrevented);
		expect(clipboardData.getData("text/plain")).toBe(expected);
	});

	// Selecting the whole body drops the text of rt and rp, but a selection inside one rt keeps
	// it.
	it.each([
		["leaves out the readings over words", "body", "海は静か"],
		["gives a reading that is selected alone", "rt", "うみ"],
	])("%s", async (_, selector, expected) => {
		await show({
			body: "<p><ruby>海<rp>(</rp><rt>うみ</rt><rp>)</rp></ruby>は\n<ruby>静<rt>しず</rt></ruby>か</p>",
		});
		frameDocument.getSelection()?.selectAllChildren(find(selector));
		const clipboardData = new frameWindow.DataTransfer();
		send(find("p"), "copy", { clipboardData }, "ClipboardEvent");
		// Blanks are dropped before comparing, because the source has a line break between the two
		// words.
		expect(clipboardData.getData("text/plain").replace(/\s/g, "")).toBe(expected);
	});
});
