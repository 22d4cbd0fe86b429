import { findAllInDocument, getAttribute, setAttribute } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import {
	type ChildIframeEntry,
	IFrameMessageType,
	type InitMessage,
	type PageNotification,
	type StorageChangedMessage,
} from "../scripted/iframeMessages.ts";
import { ChildIframeHost } from "./ChildIframeHost.ts";
import { ChildIframeMessageForwarder } from "./ChildIframeMessageForwarder.ts";
import type { HostChannel } from "./HostChannel.ts";

const loadTimeoutMs = 20_000;

/** The frames inside the document. Those with documents of the book are filled here. */
export class ChildIframes {
	readonly #init: InitMessage;
	readonly #host: HostChannel;
	readonly #onStorageChanged: (message: StorageChangedMessage) => void;
	readonly #remoteIframes: Element[] = [];
	#loading: Promise<(ChildIframeHost | null)[]> = Promise.resolve([]);

	constructor(
		init: InitMessage,
		host: HostChannel,
		onStorageChanged: (message: StorageChangedMessage) => void,
	) {
		this.#init = init;
		this.#host = host;
		this.#onStorageChanged = onStorageChanged;
	}

	/** Settles when every document is loaded, or can't be. */
	async load(): Promise<void> {
		const loads: Promise<ChildIframeHost | null>[] = [];
		for (const iframe of findAllInDocument(document, "iframe") as HTMLIFrameElement[]) {
			const id = getAttribute(iframe, "data-lumestra-iframe-id");
			const entry = this.#init.childIframes?.find(({ iframeId }) => id && iframeId === id);
			if (entry && mayRunScripts(iframe)) {
				loads.push(this.#loadChild(iframe, entry));
			} else if (this.#init.allowRemoteResources) {
				this.#remoteIframes.push(iframe);
			}
		}
		this.#loading = Promise.all(loads);
		await this.#loading;
	}

	/** In order, and as soon as they are there. A document that told of something itself doesn't hear of it again. */
	async send(message: PageNotification, source: ChildIframeHost | null = null): Promise<void> {
		for (const child of await this.#loading) {
			if (child !== source) {
				child?.send(message);
			}
		}
	}

	/** The document was shown: its frames run their scripts, and those of the web get their pages. */
	show(): void {
		this.send({ type: IFrameMessageType.SHOWN });
		for (const iframe of this.#remoteIframes) {
			const src = getAttribute(iframe, "data-lumestra-iframe-src");
			if (src && isForeignPage(src)) {
				setAttribute(iframe, "src", src);
			}
		}
	}

	async #loadChild(iframe: HTMLIFrameElement, entry: ChildIframeEntry): Promise<ChildIframeHost | null> {
		try {
			await loadDocument(iframe, entry);
			if (!iframe.contentWindow) {
				return null;
			}
			const { iframeId } = entry;
			const forwarder = new ChildIframeMessageForwarder(iframe, iframeId, this.#host, (message) => {
				this.#onStorageChanged(message);
				this.send(message, child);
			});
			const child = new ChildIframeHost(iframe.contentWindow, entry, this.#init, forwarder);
			return child;
		} catch (error) {
			logFailure(error);
			return null;
		}
	}
}

function loadDocument(iframe: HTMLIFrameElement, { mediaType, xml }: ChildIframeEntry): Promise<void> {
	return new Promise((resolve, reject) => {
		const timer = setTimeout(() => reject("Timeout while loading child iframe"), loadTimeoutMs);
		const settle = (action: () => void) => () => {
			clearTimeout(timer);
			action();
		};
		iframe.addEventListener("load", settle(resolve), { once: true });
		iframe.addEventListener("error", settle(reject), { once: true });
		setAttribute(iframe, "src", `data:${mediaType};charset=UTF-8,${encodeURIComponent(xml)}`);
	});
}

function mayRunScripts(iframe: Element): boolean {
	const sandbox = getAttribute(iframe, "sandbox");
	return sandbox === null || sandbox.includes("allow-scripts");
}

/** Pages of the reader itself would find the way to the host app that is kept from the book. */
function isForeignPage(src: string): boolean {
	if (!/^https?:/i.test(src)) {
		return false;
	}
	// Firefox doesn't tell them.
	const ancestors = "ancestorOrigins" in location ? Array.from(location.ancestorOrigins) : [];
	const isOwn = ancestors.includes(new URL(src).origin);
	if (isOwn) {
		Logger.logWarning(`Skipped a frame that could reach into the reader: ${src}`);
	}
	return !isOwn;
}
