/*
 * Takes the messages of the surrounding window and turns them into calls on one RuntimeDocument.
 * INIT creates and assembles that document, SHOWN only sets a flag, and the document starts when
 * both have happened, in either order. Reader view properties go into a store that the document
 * shares, and then on to the document itself. Geometry requests are answered without it.
 */
import type { IPostMessageHandler } from "../../../containers/messaging/PostMessageChannel.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import {
	type DocumentAnswer,
	IFrameMessageType,
	type InitMessage,
	type PageNotification,
	type PageRequest,
} from "../scripted/iframeMessages.ts";
import { answerGeometryRequest } from "./geometryRequests.ts";
import { HostChannel } from "./HostChannel.ts";
import { reportTaps } from "./input/reportTaps.ts";
import { RuntimeDocument } from "./RuntimeDocument.ts";
import { RuntimePropertyStore } from "./RuntimePropertyStore.ts";

/** Does what the reader page says, or the document around a frame. */
export class IframeRuntimeController implements IPostMessageHandler {
	/**
	 * Built first, while the private fields below don't exist yet: a message handled during this
	 * construction would throw a TypeError.
	 */
	readonly #host = new HostChannel(this);
	readonly #properties = new RuntimePropertyStore();
	#document: RuntimeDocument | null = null;
	#isAssembled = false;
	#isShown = false;
	#start: Promise<void> | null = null;

	acceptConnection(): Promise<void> {
		return this.#host.acceptConnection();
	}

	handleNotification(notification: unknown): void {
		const message = notification as PageNotification;
		if (message.type === IFrameMessageType.SHOWN) {
			// May come before INIT is done, so it is remembered. Nobody awaits the start here, but
			// its failures are caught inside.
			this.#isShown = true;
			this.#startWhenReady();
			return;
		}
		if (message.type === IFrameMessageType.READER_VIEW_PROPERTY) {
			this.#properties.set(message.key, message.value);
		}
		this.#document?.handleNotification(message);
	}

	async handleRequest(request: unknown): Promise<DocumentAnswer> {
		const message = request as PageRequest;
		switch (message.type) {
			case IFrameMessageType.INIT:
				await this.#initialize(message);
				// When SHOWN came first, this answer also waits until the start has ended;
				// otherwise it goes out right after the assembly.
				return { type: IFrameMessageType.INIT_DONE };
			case IFrameMessageType.FETCH_CONTENT_POSITION:
			case IFrameMessageType.FETCH_VISIBLE_CONTENT_RECTS:
			case IFrameMessageType.FETCH_OVERLAY_RECTS:
			case IFrameMessageType.FOCUS:
				return answerGeometryRequest(message);
			case IFrameMessageType.AWAIT_PICTURES:
				await this.#document?.waitForPictures();
				return { type: IFrameMessageType.PICTURES_SHOWN };
			default:
				throw "Not implemented";
		}
	}

	async #initialize(init: InitMessage): Promise<void> {
		this.#properties.set(
			"contentDocumentEventHandlersEnabled",
			init.scriptedContentDocumentEventHandlersEnabled,
		);
		if (init.inputKey) {
			reportTaps(this.#host, init.inputKey);
			// The rest is handed on, also to the frames inside.
			init.inputKey = "";
		}
		// Set before the assembly is awaited, so notifications that come meanwhile already reach
		// the document.
		this.#document = new RuntimeDocument(init, this.#host, this.#properties);
		await this.#document.assemble();
		this.#isAssembled = true;
		await this.#startWhenReady();
	}

	/** Once, when the document is both assembled and shown, whichever comes last. */
	async #startWhenReady(): Promise<void> {
		if (this.#document && this.#isAssembled && this.#isShown) {
			// Later calls get the same promise, so scripts don't run twice. A failed start is
			// logged and not tried again.
			this.#start ??= this.#document.start().catch(logFailureAsWarning);
			await this.#start;
		}
	}
}
