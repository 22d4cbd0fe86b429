/*
 * Checks in a browser how a scripted document handles input: what it reports to the host, what it
 * keeps from happening, and what the book's own listeners get to see. Each test opens a document
 * into the shared frame variable, which is closed afterwards, so a test must assign it. The book's
 * scripts mostly make up the events themselves and tell what they saw; the host side then compares
 * these words with the messages collected by type. Where trust matters, a real click is made
 * instead.
 */
import { afterEach, expect, it } from "vitest";
import { IFrameMessageType } from "../../../../src/epub/documents/scripted/iframeMessages.ts";
import { click, until } from "./frameTools.ts";
import { type FrameParts, ScriptedFrame } from "./scriptedFrame.ts";

let frame: ScriptedFrame;

afterEach(() => frame.close());

type Fields = Record<string, unknown>;

/** Opens a document whose last script ends with "done", and waits for it. */
async function run(parts: FrameParts): Promise<void> {
	// The timer fires after the scripts have run, and after timers of no delay that they set
	// before it. So "done" closes the list of what was told, and a missing entry can be noticed.
	frame = await ScriptedFrame.open({
		...parts,
		scripts: [...(parts.scripts ?? []), `setTimeout(() => tell("done"))`],
	});
	await until(() => expect(frame.told.at(-1)).toEqual(["done"]));
}

const clicks = () => frame.ofType("MOUSE_EVENT").map(({ engineEventDef }) => engineEventDef as Fields);

it("reports every click, whatever the book does with it", async () => {
	await run({
		body: `<p id="plain">Text</p><p id="inline" data-lumestra-inline-script-onclick="void 0"><i id="in">x</i></p>
			<p id="stopped">x</p><p id="removed"><b id="gone">x</b></p><p id="bubble">x</p>`,
		scripts: [
			`$("stopped").addEventListener("click", (event) => {
				event.stopPropagation();
				tell(event._processed, event._propagationStopped, event._immediatePropagationStopped);
			});
			$("removed").onclick = () => $("gone").remove();
			$("bubble").addEventListener("click", (event) => { event.cancelBubble = true; event.preventDefault() });
			for (const id of ["plain", "in", "gone", "stopped", "bubble"]) send($(id), "click", { clientX: 7 });`,
		],
	});
	// The path leads from the body through child indexes, and the offset is the index in the last
	// parent. Text between elements counts: the line break is child 2, which makes "stopped" child
	// 3. The node "gone" was removed by the book's listener before the report, so it has no path
	// and offset -1.
	expect(
		clicks().map(
			({ nodeData, processedByDocument, defaultPrevented, containerPath, nodeOffset, clientX }) => [
				(nodeData as { attributes: { value: string }[] }).attributes[0]?.value,
				processedByDocument,
				defaultPrevented,
				containerPath,
				nodeOffset,
				clientX,
			],
		),
	).toEqual([
		["plain", false, false, [], 0, 7],
		["in", true, false, [1], 0, 7],
		["gone", true, false, null, -1, 7],
		["stopped", true, false, [], 3, 7],
		["bubble", true, true, [], 5, 7],
	]);
	expect(frame.told[0]).toEqual([true, true, false]);
});

it("vouches for the reader's taps, and for nothing that the book's scripts make up", async () => {
	await run({
		body: `<p id="text">Text</p>`,
		init: { inputKey: "secret" },
		scripts: [
			`for (const type of ["pointerup", "keydown", "click"]) send($("text"), type);
			$("text").click();`,
		],
	});
	// Neither dispatched events nor a call of click() may yield a tap, or a book could pass its
	// own actions off as the reader's.
	expect(frame.ofType("TAP")).toEqual([]);
	await click(frame);
	const tap = { inputKey: "secret", isClick: false };
	// One real click gives two taps, the first not yet flagged as a click. Both carry the key that
	// the host handed over at the start.
	await until(() => expect(frame.ofType("TAP")).toMatchObject([tap, { ...tap, isClick: true }]));
});

it("keeps links from leaving the document, and runs those that are scripts", async () => {
	const xlink = `xmlns:xlink="http://www.w3.org/1999/xlink"`;
	await run({
		body: `<a id="a" href="two.xhtml#x"><b id="near">x</b></a><a id="js" data-lumestra-inline-script-href="javascript:tell('ran 100%')">x</a>
			<svg xmlns="http://www.w3.org/2000/svg" ${xlink}><a xlink:href="two.xhtml"><text id="svg">x</text></a></svg>
			<a id="taken" href="three.xhtml">x</a><p id="host"></p>`,
		scripts: [
			`$("taken").onclick = () => false;
			const inside = $("host").attachShadow({ mode: "open" }).appendChild($("near").parentNode.cloneNode());
			for (const link of [$("near"), $("svg"), $("taken"), $("js"), inside]) send(link, "click", { composed: true });
			tell(send($("near"), "auxclick"), send($("host"), "auxclick"));`,
		],
	});
	// All five are prevented, so the frame stays where it is. A target is reported for the plain
	// links, even from a nested element or a shadow tree, but not where the book's handler
	// returned false or the link was a script.
	expect(clicks().map(({ href, defaultPrevented }) => [href, defaultPrevented])).toEqual([
		["two.xhtml#x", true],
		["", true],
		["", true],
		["", true],
		["two.xhtml#x", true],
	]);
	// The bare percent sign is no valid escape, so decoding the script strictly would throw. The
	// middle entry shows that a middle click is stopped on a link and let through on a plain
	// element.
	expect(frame.told).toEqual([["ran 100%"], [false, true], ["done"]]);
});

it("goes to the parts of the document that scripts name by its address", async () => {
	frame = await ScriptedFrame.open({
		body: `<p id="part" style="position: fixed; inset: 0">x</p>`,
		scripts: [
			`let changes = "";
			onhashchange = () => { changes += location.hash };
			onclick = () => {
				const own = { hash: "" };
				lumestraLocation(own).hash = "own";
				lumestraLocation(location).hash = "nowhere";
				lumestraLocation(window.location).href = "#part";
				tell(own.hash, changes);
			};`,
		],
	});
	await click(frame);
	const links = () => frame.ofType("NAVIGATION_INTENT").map(({ href }) => href);
	// An object that is not the document's location gets a plain assignment. Both changes of the
	// real one call onhashchange before the next statement runs, which yields "#nowhere#part", but
	// just the name of an existing element asks the host to navigate. The second entry is what the
	// script told, as text.
	await until(() => expect(links()).toEqual(["#part", '["own","#nowhere#part"]']));
});

it("takes a link's click also when its listener ends the event", async () => {
	await run({
		body: `<a id="a" href="https://web.test/" style="position: fixed; inset: 0">link</a>`,
		scripts: [`$("a").addEventListener("click", (event) => event.stopImmediatePropagation())`],
	});
	await click(frame);
	await until(() => expect(clicks()).toMatchObject([{ href: "https://web.test/", isTrusted: true }]));
	// An answer shows that the document is still there and was not replaced by the link's target.
	await frame.request({ type: IFrameMessageType.FOCUS, containerPath: [], offset: 0 });
});

it("calls the book's listeners as the platform does", async () => {
	await run({
		body: `<p id="p">x</p>`,
		scripts: [
			`const log = [], note = (name) => () => { log.push(name) };
			const twice = note("twice"), object = { handleEvent() { log.push(this === object) } }, gone = note("gone");
			addEventListener("click", note("window capture"), true);
			window.addEventListener("click", note("window once"), { once: true });
			window.onclick = function () { log.push("property"); return false };
			document.addEventListener("click", twice);
			document.addEventListener("click", twice, { passive: true });
			document.addEventListener("click", object);
			document.addEventListener("click", gone);
			document.removeEventListener("click", gone);
			const controller = new AbortController();
			document.addEventListener("click", note("aborted"), { signal: controller.signal });
			controller.abort();
			$("p").addEventListener("click", function () { log.push(this.id) });
			document.addEventListener("touchmove", (event) => event.preventDefault(), { passive: true });
			tell(send($("p"), "click"), send($("p"), "click"), log, send($("p"), "touchmove", {}, Event));`,
		],
	});
	// Adding "twice" again with another passive flag adds nothing, since the platform compares
	// type, function and capture alone. The true comes from the listener object, called with
	// itself as this. In the second click "window once" is missing, and the removed and aborted
	// listeners show up in neither.
	const once = ["window capture", "p", "twice", true];
	expect(frame.told[0]).toEqual([
		false,
		false,
		[...once, "window once", "property", ...once, "property"],
		false,
	]);
	// Returning false from window.onclick prevents the default, and the report must say so.
	expect(clicks().map(({ defaultPrevented }) => defaultPrevented)).toEqual([true, true]);
});

it("keeps input from the book's listeners when they are switched off, and reports it all the same", async () => {
	await run({
		body: `<p id="p">Some text</p><a id="a" href="two.xhtml">x</a>`,
		init: { scriptedContentDocumentEventHandlersEnabled: false },
		scripts: [
			`addEventListener("click", () => tell("never"), true);
			$("p").onclick = document.onselectionchange = () => tell("never");
			send($("p"), "click");
			send($("a"), "click");
			getSelection().selectAllChildren($("p"));`,
		],
	});
	// With the book's listeners off, the link is still held back, and its empty href gives the
	// host nothing to follow.
	expect(clicks()).toMatchObject([{ defaultPrevented: true }, { defaultPrevented: true, href: "" }]);
	// Selection changes are announced later, not during the call. Waiting for the report gives the
	// book's onselectionchange its chance to speak before the list of what was told is compared.
	await until(() => expect(frame.ofType("SELECTION_CHANGED")).toHaveLength(1));
	expect(frame.ofType("SELECTION_CHANGED")).toMatchObject([{ selectionText: "Some text" }]);
	expect(frame.told).toEqual([["done"]]);
});

it("reports pointers, from the first finger to the last, and keys", async () => {
	// There is no semicolon at the end, because one of these calls stands as an argument of tell.
	const pointer = (type: string, id: number) =>
		`send($("p"), "${type}", { pointerId: ${id}, pointerType: "touch", isPrimary: ${id === 1} }, PointerEvent)`;
	await run({
		body: `<p id="p">x</p>`,
		scripts: [
			`${pointer("pointermove", 1)}; ${pointer("pointerdown", 1)}; ${pointer("pointermove", 1)};
			tell("second", ${pointer("pointerdown", 2)}); ${pointer("pointerup", 1)}; ${pointer("pointercancel", 2)};
			send($("p"), "keydown", { key: "a", keyCode: 65, shiftKey: true }, KeyboardEvent);`,
		],
	});
	// The first move is missing, since no finger was down yet. Moves and cancels come without a
	// content location, hence -1, and the second finger is reported as not primary.
	expect(
		frame.ofType("POINTER_EVENT").map(({ engineEventType, engineEventDef }) => {
			const { pointerId, nodeOffset, isPrimary } = engineEventDef as Fields;
			return [engineEventType, pointerId, nodeOffset, isPrimary];
		}),
	).toEqual([
		["pointerdown", 1, 0, true],
		["pointermove", 1, -1, true],
		["pointerdown", 2, 0, false],
		["pointerup", 1, 0, true],
		["pointercancel", 2, -1, false],
	]);
	expect(frame.told[0], "two fingers must not zoom the frame").toEqual(["second", false]);
	expect(frame.ofType("KEYBOARD_EVENT")).toMatchObject([
		{
			engineEventType: "keydown",
			engineEventDef: { key: "a", modifiers: { shift: true, alt: false }, nodeOffset: 0 },
		},
	]);
});

it("tells which drags the book keeps to itself", async () => {
	// Follows the order of a browser, where each touch event comes after its pointer event. A
	// listener that prevents a touch event can therefore affect no pointer event before the next
	// one.
	const drag = (id: string) =>
		`for (const [type, Kind] of [["pointerdown", PointerEvent], ["touchstart", Event], ["pointermove", PointerEvent],
			["touchmove", Event], ["pointermove", PointerEvent], ["pointerup", PointerEvent]]) send($("${id}"), type, {}, Kind);`;
	await run({
		body: `<p id="started">x</p><p id="moved">x</p><input id="slider" type="range"/><p id="free">x</p>
			<p id="captured">x</p><canvas id="drawn" style="touch-action: none"/>`,
		scripts: [
			`$("started").addEventListener("touchstart", (event) => event.preventDefault());
			$("moved").addEventListener("touchmove", (event) => event.preventDefault());
			$("captured").addEventListener("pointerdown", ({ target, pointerId }) => target.setPointerCapture(pointerId));
			$("drawn").onpointerdown = () => {};
			${["started", "moved", "slider", "free", "captured", "drawn"].map(drag).join("")}`,
		],
	});
	const prevented = frame
		.ofType("POINTER_EVENT")
		.map(({ engineEventDef }) => (engineEventDef as Fields).defaultPrevented);
	// Each drag reports four pointer events, of which the first three are compared: down, move,
	// move. Preventing touchstart shows from the first move on, and preventing touchmove from the
	// second. The slider, the captured pointer and the canvas without touch actions belong to the
	// book from the start.
	expect([0, 4, 8, 12, 16, 20].map((start) => prevented.slice(start, start + 3))).toEqual([
		[false, true, true],
		[false, false, true],
		[true, true, true],
		[false, false, false],
		[true, true, true],
		[true, true, true],
	]);
});

it("takes the click from a mouse that was dragged, and from nothing else", async () => {
	// The mouse goes down at 0, moves to 9 and is released there, which is far enough to count as
	// a drag.
	const drag = [0, 9, 9].map((screenX, step) => {
		const type = ["pointerdown", "pointermove", "pointerup"][step];
		return `send($("a"), "${type}", { buttons: 1, pointerType: "mouse", screenX: ${screenX} }, PointerEvent);`;
	});
	await run({
		body: `<a id="a" href="two.xhtml">x</a>`,
		init: { isMouseSwipeNavigationAllowed: true },
		scripts: [
			`Element.prototype.setPointerCapture = () => {}; // Of a pointer that is only made up.
			$("a").onclick = () => tell("clicked");
			${drag.join("\n")}
			send($("a"), "click");
			setTimeout(() => send($("a"), "click"));`,
		],
	});
	// The click right after the drag reaches neither the book nor the host. The one from the timer
	// gets through, so the drag must not swallow clicks for longer than that.
	expect(frame.told).toEqual([["clicked"], ["done"]]);
	expect(clicks()).toMatchObject([{ href: "two.xhtml" }]);
});

it("makes pointers of the mouse where the app wants no pointer events", async () => {
	await run({
		body: `<p id="p">x</p>`,
		init: { forceTouchEvents: true, includeContentLocationInPointerMoveEvents: true },
		scripts: [
			`for (const type of ["mousemove", "mousedown", "mousemove", "mouseup", "mousemove"]) send($("p"), type)`,
		],
	});
	// Of the five mouse events, the moves before the press and after the release are left out. The
	// move in between has offset 0 and not -1, because the document was opened with locations for
	// moves switched on.
	expect(
		frame.ofType("POINTER_EVENT").map(({ engineEventType, engineEventDef }) => {
			const { pointerId, pointerType, nodeOffset } = engineEventDef as Fields;
			return [engineEventType, pointerId, pointerType, nodeOffset];
		}),
	).toEqual(["pointerdown", "pointermove", "pointerup"].map((type) => [type, -1, "mouse", 0]));
});

it("reports selections, save those that it takes away itself", async () => {
	const select = (id: string) => `getSelection().selectAllChildren($("${id}"))`;
	await run({
		body: `<p id="p"><ruby>one<rt>eins</rt></ruby> two</p><p id="q">three</p>`,
		scripts: [
			select("p"),
			`onkeydown = () => { ${select("q")} }; ontoggle = () => tell(getSelection().rangeCount)`,
		],
	});
	const selections = () => frame.ofType("SELECTION_CHANGED");
	await until(() => expect(selections()).toHaveLength(1));
	// The offsets 0 and 2 enclose both children of the paragraph, the ruby and the text after it.
	// The reading "eins" is not part of the text.
	expect(selections()[0]).toMatchObject({
		startContainerPath: [0],
		startOffset: 0,
		endContainerPath: [0],
		endOffset: 2,
		selectionText: "one two",
	});
	const type = IFrameMessageType.READER_VIEW_PROPERTY;
	frame.send({ type, key: "clearContentSelection", value: null });
	frame.send({ type, key: "contentSelectionEnabled", value: false });
	// The answer comes after the two messages before it were handled, so a report caused by them
	// would have had time to arrive. The count must still be 1.
	await frame.request({ type: IFrameMessageType.FOCUS, containerPath: [], offset: 0 });
	expect(selections()).toHaveLength(1);
});

it("lets text out, or menus open, only as the publication allows", async () => {
	await run({
		body: `<p id="p"><ruby>one<rp>(</rp><rt>eins</rt><rp>)</rp></ruby> two</p><img id="i" alt=""/>`,
		init: { textToAppendOnCopy: "!", preventDefaultContextMenuOnMediaElements: true },
		scripts: [
			`const clipboardData = new DataTransfer(), copy = () => send($("p"), "copy", { clipboardData }, ClipboardEvent);
			document.addEventListener("copy", () => tell("never"));
			const empty = copy();
			getSelection().selectAllChildren($("p"));
			tell(empty, copy(), clipboardData.getData("text/plain"));
			tell(send($("p"), "contextmenu"), send($("i"), "contextmenu"), send($("p"), "dragstart"));`,
		],
	});
	// Both copies are prevented, and the text is supplied instead: without the ruby's reading and
	// parentheses, and with the publication's addition. The book's own copy listener is not heard.
	// The menu is kept shut on the image alone.
	expect(frame.told.slice(0, 2)).toEqual([
		[false, false, "one two!"],
		[true, false, true],
	]);
});

it("asks the book's scripts when an answer is submitted", async () => {
	await run({
		body: `<form id="f"><input id="i" required="required"/><button id="b">Check</button></form>`,
		scripts: [
			`$("f").onsubmit = ({ submitter }) => { tell("submitted", $("i").value, submitter?.id); return false };
			$("b").click();
			$("i").value = "42";
			$("b").click();
			$("f").requestSubmit();`,
		],
	});
	// The first click submits nothing, as the required field is still empty. The last entry comes
	// from requestSubmit, which names no submitter, so undefined arrives as null.
	expect(frame.told.slice(0, 2)).toEqual([
		["submitted", "42", "b"],
		["submitted", "42", null],
	]);
	// Both button clicks are reported as prevented, yet the second did reach onsubmit.
	expect(clicks().map(({ defaultPrevented }) => defaultPrevented)).toEqual([true, true]);
});
