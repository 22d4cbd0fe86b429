/*
 * Runs the parent's side of the messaging with a document in a nested frame. On construction it
 * connects a channel to the frame's window and sends the init request, made from the parent's own
 * init and the frame's entry; later messages wait until that is answered. What the frame says goes
 * to the given handler.
 */
import type { IPostMessageHandler } from "../../../containers/messaging/PostMessageChannel.ts";
import { WindowPostMessageChannel } from "../../../containers/messaging/WindowPostMessageChannel.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import {
	type ChildIframeEntry,
	IFrameMessageType,
	type InitMessage,
	type PageNotification,
} from "../scripted/iframeMessages.ts";

const namespace = "lumestra.readingsystem.formatadapter.epub.iframe.host";
const timeoutMs = 10_000;

/** The document around a frame is to the frame's document what the reader page is to itself. */
export class ChildIframeHost {
	readonly #channel: WindowPostMessageChannel;
	readonly #started: Promise<unknown>;

	constructor(
		frameWindow: Window,
		entry: ChildIframeEntry,
		parentInit: InitMessage,
		handler: IPostMessageHandler,
	) {
		// The frame's document comes from a data URL and so has an opaque origin, which can't be
		// named as a target; hence the star.
		this.#channel = new WindowPostMessageChannel(window, frameWindow, "*", namespace, timeoutMs, handler);
		this.#started = this.#channel
			.connect()
			.then(() => this.#channel.sendRequest(createChildInit(entry, parentInit)));
		this.#started.catch(logFailure);
	}

	/** Waits until the document is there. Failures to get there were told already. */
	send(message: PageNotification): void {
		this.#started.then(
			() => this.#channel.sendNotification(message),
			() => {},
		);
	}
}

function createChildInit(entry: ChildIframeEntry, parentInit: InitMessage): InitMessage {
	const { baseUrl, scripts, styleDefs, transitionStylesheet } = entry;
	// The fields after the spread replace the parent's; settings not named here are the same in
	// both.
	return {
		...parentInit,
		type: IFrameMessageType.INIT,
		baseUrl,
		scripts,
		styleDefs,
		transitionStylesheet,
		body: null,
		childIframes: null,
		hasIframes: false,
		needsReflowableLayoutFixes: false,
	};
}
