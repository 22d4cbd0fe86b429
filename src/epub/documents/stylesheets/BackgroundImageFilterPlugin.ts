/*
 * Answers, from the page, the worker's question which selectors find an element in one document.
 * `getPluginEntry` takes a channel id, registers the plugin with the router under it and passes it
 * on as `jobId`. Requests with that id then come to `handleWorkerRequest`, until `destroy` removes
 * the handler.
 */
import { InternalError } from "../../../core/errors/InternalError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { IContentDocument } from "../../../core/publication/IPublication.ts";
import type { ICssWorkerRequestHandler } from "./CssWorkerRequestRouter.ts";
import { allocateCssWorkerChannel, type CssWorkerHandle, type ICssWorkerChannelRef } from "./cssWorker.ts";
import {
	CssWorkerMessageType,
	type CssWorkerRequest,
	type MatchSelectorsMessage,
	type SelectorMatchesMessage,
} from "./cssWorkerMessages.ts";
import type { IStylesheetPlugin } from "./IStylesheetPlugin.ts";
import type { IStylesheetPluginDescriptor } from "./stylesheetPluginTypes.ts";

/** Tells the worker which rules apply to the document, so that it loads no background image in vain. */
export class BackgroundImageFilterPlugin implements IStylesheetPlugin, ICssWorkerRequestHandler {
	readonly #contentDocument: IContentDocument;
	readonly #document: Document;
	#channel: ICssWorkerChannelRef | null = null;

	/** `document` is the one parsed from the publication; for SVG, the page that wraps it. */
	constructor(contentDocument: IContentDocument, document: Document) {
		this.#contentDocument = contentDocument;
		this.#document = document;
	}

	getPluginEntry(worker: CssWorkerHandle): IStylesheetPluginDescriptor {
		// Gives up the channel of an earlier call, so that no handler is left in the router under
		// an old id.
		this.destroy();
		this.#channel = allocateCssWorkerChannel(worker);
		this.#channel.router.addHandler(this.#channel.channelId, this);
		return { name: "backgroundImageFilter", options: { jobId: this.#channel.channelId } };
	}

	async handleWorkerRequest(message: CssWorkerRequest): Promise<SelectorMatchesMessage> {
		if (!this.#channel) {
			throw new InternalError("_workerJob was null");
		}
		const { channelId } = this.#channel;
		const { selectors } = message as MatchSelectorsMessage;
		// Answers by position: in a document with a `p`, the list `["p", "p >"]` gives `[true,
		// false]`.
		const selectorsEnabled = selectors.map((selector) => this.#matchesAny(selector));
		return { type: CssWorkerMessageType.SELECTOR_MATCHES, channelId, selectorsEnabled };
	}

	destroy(): void {
		this.#channel?.router.removeHandler(this.#channel.channelId);
		this.#channel = null;
	}

	#matchesAny(selector: string): boolean {
		try {
			// Taken from the prototype, because in an HTML document an `img` named `querySelector`
			// would hide the method.
			return Document.prototype.querySelector.call(this.#document, selector) !== null;
		} catch {
			// An invalid selector counts as one without a match, so the others in the request
			// still get their answers.
			Logger.logWarning(`Invalid CSS selector found for document: ${this.#contentDocument.getContentUrl()}`);
			return false;
		}
	}
}
