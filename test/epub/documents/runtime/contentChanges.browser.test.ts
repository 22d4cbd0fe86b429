/*
 * Checks in a browser what a document reports about its content and how it marks media playback.
 * The frame follows the reported height, which fires resize in the document, so scripts that
 * change content on resize form a loop with the host. The tests drive that loop step by step and
 * make sure that it ends.
 */
import { afterEach, expect, it } from "vitest";
import { IFrameMessageType } from "../../../../src/epub/documents/scripted/iframeMessages.ts";
import { until } from "./frameTools.ts";
import { ScriptedFrame } from "./scriptedFrame.ts";

let frame: ScriptedFrame;

afterEach(() => frame.close());

const heights = () => frame.ofType("CONTENT_HEIGHT").map(({ height }) => height);

it("tells how high a chapter is, and what scripts add or take away", async () => {
	frame = await ScriptedFrame.open({
		body: `<p id="p" style="height: 100px; margin: 0">x</p>`,
		init: { needsReflowableLayoutFixes: true },
		scripts: [
			`document.body.style.margin = "10px 0";
			const steps = {
				120: () => { $("p").style.height = "700px"; $("p").title = "Attributes are no content" },
				720: () => { $("p").append("y"); $("p").append("z"); $("p").style.height = "500px" },
			};
			addEventListener("resize", () => steps[innerHeight]?.());`,
		],
	});
	await until(() => expect(heights().at(-1)).toBe(520));
	// At first 100 plus the body's default margins of 8 each, then 120 with the script's margins
	// of 10. The resize to 120 makes it 720, and that to 720 makes it 520.
	expect(heights()).toEqual([116, 120, 720, 520]);
	// Two appends in one step count as one change, and the new title and styles as none.
	expect(frame.ofType("DOCUMENT_CHANGED")).toHaveLength(1);
});

// At 100vh plus the body's margins, the content is higher than any frame it gets, so following it
// blindly would never end.
it("doesn't let a page grow for ever that measures by its frame", async () => {
	frame = await ScriptedFrame.open({
		body: `<p id="p" style="min-height: 100vh; margin: 0">x</p>`,
		init: { needsReflowableLayoutFixes: true },
		scripts: [
			// Ends only when a change of the document no longer changes the frame.
			`let timer;
			const change = () => { $("p").title += "x"; timer = setTimeout(() => tell("done"), 500) };
			const begin = () => { clearTimeout(timer); timer = setTimeout(change, 300) };
			addEventListener("resize", begin);
			begin();`,
		],
	});
	await until(() => expect(frame.told).toEqual([["done"]]));
});

it("marks what is read aloud", async () => {
	const type = IFrameMessageType;
	frame = await ScriptedFrame.open({
		body: `<p id="p">x</p>`,
		scripts: [
			`new MutationObserver(() => tell(document.documentElement.className, $("p").className))
				.observe(document, { attributes: true, attributeFilter: ["class"], subtree: true })`,
		],
	});
	frame.send({ type: type.SYNC_MEDIA_ACTIVE_ELEMENT, elemId: "p" });
	frame.send({ type: type.SYNC_MEDIA_PLAYING, playing: true });
	frame.send({ type: type.SYNC_MEDIA_ACTIVE_ELEMENT, elemId: null });
	await until(() => expect(frame.told.at(-1)).toEqual(["playing", ""]));
	// The element is marked before playback starts, and losing the mark leaves "playing" on the
	// root.
	expect(frame.told[0]).toEqual(["", "active"]);
});
