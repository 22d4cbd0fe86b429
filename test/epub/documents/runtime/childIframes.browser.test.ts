/*
 * Runs a scripted document with two iframes in a browser and checks what passes between child,
 * parent and host. The first child reads stored data, loads a file, sends a click and then writes
 * to storage. The messages collected on the way are compared once the parent has heard of the last
 * write.
 */
import { afterEach, expect, it } from "vitest";
import { IFrameMessageType } from "../../../../src/epub/documents/scripted/iframeMessages.ts";
import { until } from "./frameTools.ts";
import { createMarkup, createScript, helpers, ScriptedFrame } from "./scriptedFrame.ts";

let frame: ScriptedFrame;

afterEach(() => frame.close());

it("runs documents in frames, and passes on what they say", async () => {
	const childScript = `
		tell("child", localStorage.a, navigator.epubReadingSystem.name);
		addEventListener("storage", ({ key, newValue }) => tell("child", key, newValue));
		const request = new XMLHttpRequest();
		request.open("GET", "data.txt");
		request.onload = () => {
			tell("child", request.responseText);
			send($("c"), "click", { clientX: 100, clientY: 50 });
			localStorage.b = "1";
			localStorage.b = "2";
		};
		request.send();`;
	frame = await ScriptedFrame.open({
		body: `<iframe id="i" data-lumestra-iframe-id="0" style="border: 0; position: absolute; left: 20px; top: 10px; width: 200px; height: 100px; transform: scale(0.5); transform-origin: 0 0"/>
			<iframe data-lumestra-iframe-id="1" data-lumestra-iframe-src="https://web.test/" sandbox=""/>`,
		files: { "data.txt": "text" },
		init: {
			hasIframes: true,
			publicationLocalStorage: `{ "a": "1" }`,
			childIframes: ["0", "1"].map((iframeId) => ({
				baseUrl: "book:/frame.xhtml",
				iframeId,
				mediaType: "application/xhtml+xml",
				scripts: [helpers, childScript].map(createScript),
				styleDefs: [],
				transitionStylesheet: null,
				xml: createMarkup(`<p id="c">x</p>`),
			})),
		},
		scripts: [`addEventListener("storage", ({ key, newValue }) => tell("parent", key, newValue))`],
	});
	// Storing "2" is the child's last step, so its earlier ones are done once the parent hears of
	// this.
	await until(() => expect(frame.told).toContainEqual(["parent", "b", "2"]));
	expect(frame.told.slice(0, 2)).toEqual([
		["child", "1", "Lumestra"],
		["child", "text"],
	]);
	// What a script tells travels as a navigation intent, which here names the child that spoke.
	expect(frame.ofType("NAVIGATION_INTENT")[0]).toMatchObject({ iframeId: "0" });
	expect(frame.requests).toMatchObject([{ iframeId: "0" }, { iframeId: "0" }]);
	// Reported in the parent's coordinates: the child is scaled by 0.5 and shifted by 20 and 10,
	// so 100 becomes 70 and 50 becomes 35.
	expect(frame.ofType("MOUSE_EVENT")).toMatchObject([
		{ iframeId: "0", engineEventDef: { clientX: 70, clientY: 35, windowInnerWidth: 400 } },
	]);
	expect(frame.ofType("CONTENT_HEIGHT")).toHaveLength(1);
	// A change from outside must reach the child's storage listener too.
	frame.send({ type: IFrameMessageType.STORAGE_CHANGED, key: "a", value: "3" });
	await until(() => expect(frame.told).toContainEqual(["child", "a", "3"]));
	// Told of its own changes again, a document would lose what it stored since.
	expect(frame.told.filter(([teller, key]) => teller === "child" && key === "b")).toEqual([
		["child", "b", "1"],
		["child", "b", "2"],
	]);
});
