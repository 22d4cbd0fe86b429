/*
 * Checks how the runtime puts a document together and starts it: the order of scripts, modules and
 * events, waiting for pictures, broken data, scripts that overwrite the platform, and the refusal
 * to run without a sandbox. INIT prepares the document and SHOWN starts its scripts; tests with
 * `isHidden` look at the state between the two. All but the last test go through `open`, which
 * sets the shared `frame` that `afterEach` closes.
 */
import { afterEach, expect, it } from "vitest";
import { server } from "vitest/browser";
import { URL } from "../../../../src/core/url/URL.ts";
import { linkModules } from "../../../../src/epub/documents/preparation/scripts/linkModules.ts";
import runtimeScript from "../../../../src/epub/documents/runtime/main.ts?embeddedScript";
import { IFrameMessageType } from "../../../../src/epub/documents/scripted/iframeMessages.ts";
import { until } from "./frameTools.ts";
import { createScript, type FrameParts, helpers, ScriptedFrame } from "./scriptedFrame.ts";

let frame: ScriptedFrame;

afterEach(() => frame.close());

async function open(parts: FrameParts): Promise<void> {
	frame = await ScriptedFrame.open(parts);
}

/**
 * A short name for use in messages, where `type: type.SHOWN` sets the field from the enum.
 */
const type = IFrameMessageType;

const picture = (src: string) =>
	`data-lumestra-image-src='${JSON.stringify({ isDataUrl: false, remote: false, src, type: null })}'`;
const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>';

it("runs the scripts in their order when the document is shown, as if it were still loading", async () => {
	// The second script throws and the third tries to write over the document. Neither may keep
	// the rest from running or the text from staying.
	await open({
		isHidden: true,
		body: `<p id="p" data-lumestra-inline-script-onclick="tell('inline')">Text</p>`,
		scripts: [
			`tell("first", document.readyState, $("p").textContent, document.scripts.length);
			for (const type of ["readystatechange", "DOMContentLoaded"]) {
				document.addEventListener(type, () => tell(type, document.readyState));
			}
			window.onload = ({ type }) => tell(type, document.body.hasAttribute("aria-hidden"));`,
			`throw new Error("A faulty script")`,
			`document.write("Instead of everything"); tell("last", getComputedStyle($("p")).color); $("p").click()`,
		],
		init: { styleDefs: [{ ...createScript("p { color: rgb(1, 2, 3) }"), nodeName: "style" }] },
	});
	// INIT alone already makes the document report its height, which is that of the frame, 400,
	// though the text is shorter. No script has run so far.
	expect(frame.ofType("CONTENT_HEIGHT")).toMatchObject([{ height: 400 }]);
	expect(frame.told).toEqual([]);
	frame.send({ type: type.SHOWN });
	// A second SHOWN must not start the scripts again; the exact list below would show each entry
	// twice.
	frame.send({ type: type.SHOWN });
	await until(() => expect(frame.told.at(-1)?.[0]).toBe("load"));
	// The frame has long been loaded, yet the first script reads "loading" and finds 2 scripts, so
	// the later ones aren't in the document yet. "inline" follows "last" because `click()` runs
	// its handler at once. The body still has its `aria-hidden` when the load event comes.
	expect(frame.told).toEqual([
		["first", "loading", "Text", 2],
		["last", "rgb(1, 2, 3)"],
		["inline"],
		["readystatechange", "complete"],
		["DOMContentLoaded", "complete"],
		["load", true],
	]);
});

it.each([
	["", "export const one = 1; export const two = () => 2;"],
	[
		" in a circle",
		`import { three } from './b.js'; export const one = 1; export const two = () => three() - 1;`,
	],
])("runs modules in their order, with what they import from the book%s", async (circle, text) => {
	// Import maps, which close a circle, do nothing there in XHTML.
	if (circle && server.browser === "webkit") {
		return;
	}
	// A module with an address resolves its imports from there: "./b.js" in lib/main.js is
	// book:/text/lib/b.js. One without starts at the document and has to write "./lib/a.js".
	const createModule = (module: string, src?: string) => ({
		...createScript(module),
		attributes: [
			{ name: "type", value: "module" },
			...(src ? [{ name: "data-lumestra-org-src", value: src }] : []),
		],
	});
	// In the second case a.js and b.js import each other. `two()` is then `three() - 1`, so (1 +
	// 2) - 1 = 2, the same as in the first case, and both share one expectation.
	const files: Record<string, string> = {
		"book:/text/lib/a.js": text,
		"book:/text/lib/b.js": `import{one}from"./a.js";export const three = () => one + 2;`,
	};
	const scripts = [
		createScript(`${helpers} onload = () => tell("load")`),
		createModule(`import { three } from "./b.js"; tell("linked", three())`, "lib/main.js"),
		createModule(`const { two } = await import("./lib/a.js"); tell("inline", two())`),
		createModule(text, "lib/a.js"),
		createScript(`tell("last")`),
	];
	// Null tells the linker that the book has no such file.
	const linked = await linkModules(
		scripts,
		new URL("book:/text/one.xhtml"),
		async ({ href }) => files[href] ?? null,
	);
	await open({ body: "", init: { scripts: linked } });
	// In a page that is parsed as usual, modules wait for the end of parsing and the classic
	// script "last" would come first. Here the order of the list holds, even across the `await` in
	// the inline module.
	await until(() => expect(frame.told).toEqual([["linked", 3], ["inline", 2], ["last"], ["load"]]));
});

it("tells when its pictures are there, or won't come", async () => {
	// One picture loads, one is missing from the files, and one stands in `defs`, where it is
	// never drawn.
	await open({
		body: `<img id="i" ${picture("a.svg")}/><img ${picture("missing.svg")}/>
			<svg xmlns="http://www.w3.org/2000/svg"><defs><image ${picture("a.svg")}/></defs></svg>`,
		files: { "a.svg": drawing },
		scripts: [`$("i").complete && tell($("i").naturalWidth)`],
		isHidden: true,
	});
	// Must be answered in spite of the missing picture and the undrawn one; a runtime that waits
	// for each to load would hang here.
	await frame.request({ type: type.AWAIT_PICTURES });
	frame.send({ type: type.SHOWN });
	// The script looks only once, as it starts. If the picture weren't complete by then, it would
	// tell nothing and the poll would run out.
	await until(() => expect(frame.told).toEqual([[30]]));
});

it("has its pictures when scripts hear that it is loaded", async () => {
	await open({
		body: `<img id="i" ${picture("a.svg")}/>`,
		files: { "a.svg": drawing },
		scripts: [`onload = () => tell($("i").naturalWidth)`],
	});
	// Nothing asks to wait for pictures here, so the load event itself has to hold back. Coming
	// too early it would tell 0, and polling couldn't mend that.
	await until(() => expect(frame.told).toEqual([[30]]));
});

it("shows a document that can't be put together, without its scripts when they are switched off", async () => {
	// The first value isn't JSON at all, the second is, but holds a number where a source should
	// be.
	const broken = `<img data-lumestra-image-src="no json"/><audio data-lumestra-media-sources="[1]"/>`;
	await open({
		body: `${broken}<p id="p" data-lumestra-inline-script-onclick="tell('never')">Text</p>`,
		scripts: ["tell('never')"],
		init: { disableScripts: true, publicationLocalStorage: "broken" },
	});
	// Path [2] is the paragraph behind the image and the audio element, and offsets 0 to 1 hold
	// its text.
	const answer = await frame.request({
		type: type.FETCH_OVERLAY_RECTS,
		startContainerPath: [2],
		startOffset: 0,
		endContainerPath: [2],
		endContainerOffset: 1,
	});
	// A rectangle exists only if the document is really displayed, as hidden content has none.
	expect(answer.data).toHaveLength(1);
	expect(frame.told).toEqual([]);
	// An unknown type has to be refused; left unanswered, it would keep the asking side waiting.
	await expect(frame.request({ type: 99 })).rejects.toThrow("Not implemented");
});

it("keeps working when scripts take the names and methods that it uses", async () => {
	// Overwrites the globals with a capital letter and the timers, apart from five names, and
	// breaks array and node methods. The event and `dispatchEvent` are taken beforehand, since the
	// script needs them afterwards. The runtime can only pass if it, too, holds what it uses from
	// before.
	await open({
		body: `<p id="p">Some <b>text</b></p>`,
		scripts: [
			`const native = Object.getOwnPropertyNames(window).filter((name) => /^[A-Z]|^(?:set|clear)T/.test(name));
			const kept = ["Object", "Reflect", "Error", "TypeError", "EventTarget"];
			const { dispatchEvent } = EventTarget.prototype, click = new MouseEvent("click", { bubbles: true });
			Array.prototype.entries = function () { return this };
			Array.prototype.reduce = function () { return this[0] };
			Array.from = (item) => [item];
			Array.prototype.toJSON = () => "json";
			for (const name of ["parentNode", "firstChild", "nextSibling"]) {
				Object.defineProperty(Node.prototype, name, { get: () => null });
			}
			Element.prototype.getAttribute = Element.prototype.setAttribute = Node.prototype.insertBefore = () => null;
			for (const name of native) {
				if (!kept.includes(name)) try { window[name] = "mine" } catch {}
			}
			dispatchEvent.call($("p"), click);`,
		],
	});
	await until(() => expect(frame.ofType("MOUSE_EVENT")).toHaveLength(1));
	// The parent is reported although `parentNode` now gives null to everybody who reads it the
	// usual way.
	expect(frame.ofType("MOUSE_EVENT")[0]).toMatchObject({
		engineEventDef: {
			containerPath: [],
			nodeOffset: 0,
			nodeData: { nodeName: "p", parent: { nodeName: "body" } },
		},
	});
	// Covers the text and the bold element in the paragraph. Both requests below use it but name
	// their end differently, `endContainerOffset` and `endOffset`, and one gets two rectangles
	// where the other gets one.
	const range = { startContainerPath: [0], startOffset: 0, endContainerPath: [0] };
	const overlay = { ...range, type: type.FETCH_OVERLAY_RECTS, endContainerOffset: 2 };
	expect((await frame.request(overlay)).data).toHaveLength(2);
	const visible = { ...range, type: type.FETCH_VISIBLE_CONTENT_RECTS, endOffset: 2, includeNodeData: false };
	expect((await frame.request(visible)).rects).toHaveLength(1);
	// 1000 lies below the frame of 400 pixels, so the place is behind the last element: offset 1
	// in the body, after the only paragraph.
	const top = { y: 1000, chooseLocationAfterElement: true, findShallowestContentLocation: true };
	expect(await frame.request({ type: type.FETCH_CONTENT_POSITION, ...top })).toMatchObject({
		containerPath: [],
		offset: 1,
	});
});

it("takes the ways to the host app and past the policy out of the window, however web views put it there", async () => {
	// The head runs before the runtime, as in an app that puts its bridge there early: once as a
	// plain property, once as a getter. The document deletes `webkit` before it looks, so hiding
	// the bridge behind something that can be deleted wouldn't do.
	await open({
		body: "",
		head: `<script>
			window.__lumestraAndroid = { handleMessage: () => {} };
			Object.defineProperty(window, "webkit", { configurable: true, get: () => ({ messageHandlers: {} }) });
		</script>`,
		scripts: [
			"delete window.webkit",
			"tell(typeof __lumestraAndroid, typeof webkit, typeof RTCPeerConnection, typeof SharedWorker)",
		],
	});
	await until(() => expect(frame.told).toEqual([Array(4).fill("undefined")]));
});

it("does nothing outside of a sandbox", async () => {
	// Without a sandbox the frame shares the origin of the test, which can therefore read `told`
	// straight from its window. The first script replaces `console.error` before the runtime gets
	// to call it.
	const iframe = document.createElement("iframe");
	iframe.srcdoc = `<script>console.error = (text) => { window.told = text }</script><script>${runtimeScript}</script>`;
	document.body.append(iframe);
	const readTold = () => (iframe.contentWindow as unknown as { told: string }).told;
	await until(() => expect(readTold()).toBe("Non-sandbox mode! Scripted document loading aborted."));
	// The runtime has to stop before it adds anything to the window.
	expect(iframe.contentWindow?.navigator).not.toHaveProperty("epubReadingSystem");
	// This frame isn't kept in `frame`, so `afterEach` wouldn't remove it.
	iframe.remove();
});
