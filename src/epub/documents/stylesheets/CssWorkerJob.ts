/*
 * Gathers the styles of one document, has the worker process them and gives each result to the
 * callback that came with its input. The constructor opens a channel and begins the document.
 * Stylesheets go to the worker as they are added, while style attributes and plugin passes wait
 * here until `run`. `destroy` ends the document and closes the channel, and a `run` that is still
 * waiting then fails.
 */
import type { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { RuntimePlatform } from "../../../core/platform/RuntimePlatform.ts";
import type { URL } from "../../../core/url/URL.ts";
import { EpubFormatAdapterError } from "../EpubFormatAdapterError.ts";
import { allocateCssWorkerChannel, type CssWorkerHandle, type ICssWorkerChannelRef } from "./cssWorker.ts";
import {
	CssWorkerMessageType,
	type CssWorkerNotification,
	type ProcessedStylesheets,
	type ProcessStylesheetsMessage,
} from "./cssWorkerMessages.ts";
import type { IStylesheetPlugin } from "./IStylesheetPlugin.ts";
import { JobResourceRequestHandler } from "./resourceRequestHandlers.ts";

/** Receives a stylesheet: its URL when they are compiled to URLs, else its text. */
export type StylesheetReceiver = (result: string, compiledStylesheetsAsUrls: boolean) => void;

interface DeclarationItem {
	element: Element;
	declarations: string;
	receive: (declarations: string) => void;
}

/** Has the stylesheets and style attributes of one prepared document rewritten by the worker. */
export class CssWorkerJob {
	readonly #worker: CssWorkerHandle;
	readonly #channel: ICssWorkerChannelRef;
	/**
	 * The place in this array links an attribute to its entry in the worker's `declarationLists`,
	 * so items are only ever appended.
	 */
	readonly #declarationItems: DeclarationItem[] = [];
	/**
	 * `index` is the place in the worker's results. It can differ from the place in this array, as
	 * sheets may be added in another order than their indexes were taken.
	 */
	#stylesheets: { index: number; receive: StylesheetReceiver }[] = [];
	#passes: IStylesheetPlugin[][] = [];
	#nextStylesheetIndex = 0;
	#nextInlineStylesheetNumber = 0;
	#receiveExtraCssBefore: StylesheetReceiver | null = null;
	#receiveExtraCssAfter: StylesheetReceiver | null = null;
	#destroyed = false;

	constructor(
		worker: CssWorkerHandle,
		documentUrl: URL,
		resourceProviderChannelId: number,
		resources: ResourceCacheClient,
	) {
		this.#worker = worker;
		this.#channel = allocateCssWorkerChannel(worker);
		const { router, channelId } = this.#channel;
		// Registered before the worker hears of the channel, because the router rejects requests
		// for an id without a handler.
		router.addHandler(channelId, new JobResourceRequestHandler(resources));
		this.#notify({
			type: CssWorkerMessageType.OPEN_CHANNEL,
			blobUrlSupported: RuntimePlatform.isBlobUrlSupported(),
			channelId,
			resourceProviderChannelId,
		});
		this.#notify({
			type: CssWorkerMessageType.BEGIN_DOCUMENT,
			documentUrl: documentUrl.toString(),
			channelId,
		});
	}

	takeStylesheetIndex(): number {
		// Gives 0, then 1 and so on. Taking an index adds nothing yet, so a place can be reserved
		// before the sheet's text is at hand.
		return this.#nextStylesheetIndex++;
	}

	/** Stands in the URL that an inline stylesheet is known by. */
	takeInlineStylesheetNumber(): number {
		return this.#nextInlineStylesheetNumber++;
	}

	/** `css` is null for a linked stylesheet: the worker fetches it. */
	addStylesheet(index: number, css: string | null, url: string, receive: StylesheetReceiver): void {
		this.#stylesheets.push({ index, receive });
		const { channelId } = this.#channel;
		this.#notify({ type: CssWorkerMessageType.ADD_STYLESHEET, css, index, channelId, url });
	}

	/** Takes the text of a style attribute. */
	addDeclarationList(element: Element, declarations: string, receive: (declarations: string) => void): void {
		this.#declarationItems.push({ element, declarations, receive });
	}

	/** The element whose style attribute was added at this position. */
	getDeclarationElement(index: number): Element | null {
		return this.#declarationItems[index]?.element ?? null;
	}

	addPass(plugins: readonly IStylesheetPlugin[]): void {
		// Copied, so that later changes to the caller's array do not alter the pass.
		this.#passes.push([...plugins]);
	}

	setExtraCssBeforeHandler(receive: StylesheetReceiver): void {
		this.#receiveExtraCssBefore = receive;
	}

	setExtraCssAfterHandler(receive: StylesheetReceiver): void {
		this.#receiveExtraCssAfter = receive;
	}

	/** Once for each job. Every result has been handed back when the promise is fulfilled. */
	async run(compiledStylesheetsAsUrls: boolean): Promise<void> {
		this.#assertNotDestroyed();
		const { channel, channelId } = this.#channel;
		if (this.#declarationItems.length > 0) {
			const items = this.#declarationItems.map((item) => item.declarations);
			// Must go out before the request below, which has no field for the style attributes.
			this.#notify({ type: CssWorkerMessageType.SET_DECLARATION_LISTS, items, channelId });
		}
		// Counted as `pluginResults` is: with the passes `[a, b]` and `[c]`, the result of `c` has
		// index 2.
		const plugins = this.#passes.flat();
		// Building the request asks each plugin for its entry. A plugin that needs a channel of
		// its own can register there, before the worker can ask anything on it.
		const request: ProcessStylesheetsMessage = {
			type: CssWorkerMessageType.PROCESS_STYLESHEETS,
			compiledStylesheetsAsUrls,
			channelId,
			passes: this.#passes.map((pass) => ({
				pluginEntries: pass.map((plugin) => plugin.getPluginEntry(this.#worker)),
			})),
		};
		const results = (await channel.sendRequest(request)) as ProcessedStylesheets;
		// The job may have been destroyed during the wait. The results are then dropped and no
		// receiver is called.
		this.#assertNotDestroyed();
		this.#handBack(results, plugins, compiledStylesheetsAsUrls);
	}

	destroy(): void {
		// A second call does nothing, so the plugins are destroyed and the closing messages sent
		// only once.
		if (this.#destroyed) {
			return;
		}
		this.#destroyed = true;
		this.#receiveExtraCssBefore = null;
		this.#receiveExtraCssAfter = null;
		// Has to run before `#passes` is emptied, or plugins would keep what they hold, such as
		// handlers in the router.
		for (const plugin of this.#passes.flat()) {
			plugin.destroy?.();
		}
		this.#stylesheets = [];
		this.#passes = [];
		const { router, channelId } = this.#channel;
		this.#notify({ type: CssWorkerMessageType.END_DOCUMENT, channelId });
		this.#notify({ type: CssWorkerMessageType.CLOSE_CHANNEL, channelId });
		// Requests that the worker still sends for this id are rejected by the router from here
		// on.
		router.removeHandler(channelId);
	}

	#handBack(results: ProcessedStylesheets, plugins: readonly IStylesheetPlugin[], asUrls: boolean): void {
		const { pluginResults, declarationLists, extraCssBefore, extraCssAfter, stylesheets } = results;
		// Before the style attributes are written: a plugin may change them.
		for (const [index, plugin] of plugins.entries()) {
			// Plugins get the same array that the last loop reads, so setting
			// `declarationLists[2]` in place changes what the third style attribute receives.
			plugin.handlePluginResult?.(pluginResults[index], declarationLists, this);
		}
		this.#receiveExtraCssBefore?.(extraCssBefore, asUrls);
		for (const { index, receive } of this.#stylesheets) {
			// A place without a result gives an empty string, so the receiver is called all the
			// same.
			receive(stylesheets[index] ?? "", asUrls);
		}
		this.#receiveExtraCssAfter?.(extraCssAfter, asUrls);
		for (const [index, { receive }] of this.#declarationItems.entries()) {
			receive(declarationLists[index] ?? "");
		}
	}

	#notify(message: CssWorkerNotification): void {
		this.#channel.channel.sendNotification(message);
	}

	#assertNotDestroyed(): void {
		if (this.#destroyed) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
	}
}
