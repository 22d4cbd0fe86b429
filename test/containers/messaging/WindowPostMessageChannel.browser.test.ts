/*
 * Sets up two frames in a real page, one as the channel's peer and one as a stranger that posts
 * the same kinds of messages to the same window. The channel has to tell them apart by the window
 * they come from, since the contents do not differ in form.
 */
import { expect, it } from "vitest";
import { WindowPostMessageChannel } from "../../../src/containers/messaging/WindowPostMessageChannel.ts";

/** Runs inside the frame, so that its messages come from the frame's window. */
function runInFrame(frame: HTMLIFrameElement, script: string): void {
	(frame.contentWindow as unknown as { eval(script: string): void }).eval(script);
}

it("takes frames from its peer window only", async () => {
	const [peer, stranger] = ["peer", "stranger"].map(() =>
		document.body.appendChild(document.createElement("iframe")),
	) as [HTMLIFrameElement, HTMLIFrameElement];
	// The peer answers the connect frame with its own number and sends a notification right after.
	runInFrame(
		peer,
		`addEventListener("message", ({ data, source }) => {
			source.postMessage({ type: 2, msgId: data.msgId, msg: null }, "*");
			source.postMessage({ type: 4, msgId: 1, msg: "true" }, "*");
		})`,
	);
	const heard: unknown[] = [];
	const channel = new WindowPostMessageChannel(window, peer.contentWindow as Window, "*", "own", 1000, {
		handleRequest: () => null,
		handleNotification: (message) => heard.push(message),
	});
	// Sent before connecting, with the numbers that the peer will use. If the channel took them,
	// the text "forged" would be heard.
	runInFrame(stranger, `parent.postMessage({ type: 2, msgId: 1, msg: null }, "*")`);
	runInFrame(stranger, `parent.postMessage({ type: 4, msgId: 1, msg: "forged" }, "*")`);
	await channel.connect();
	// Leaves time for messages still under way, so that a late one would be noticed.
	await new Promise((resolve) => setTimeout(resolve, 50));
	expect(heard).toEqual(["true"]);
	channel.destroy();
	peer.remove();
	stranger.remove();
});
