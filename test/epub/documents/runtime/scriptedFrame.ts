/*
 * Loads a document with the runtime into a sandboxed iframe and answers it from a plain record of
 * files, so that tests see the runtime without a whole reader. `ScriptedFrame.open` writes the
 * markup to a blob address, waits for it to load, connects the channel, sends INIT and, unless
 * told otherwise, SHOWN. From then on all that the document says lands in `notifications` and
 * `requests`, which tests read directly or through `ofType` and `told`. A frame stays in the page
 * until `close` is called.
 */
import type { IPostMessageHandler } from "../../../../src/containers/messaging/PostMessageChannel.ts";
import { WindowPostMessageChannel } from "../../../../src/containers/messaging/WindowPostMessageChannel.ts";
import type { SerializedDomNode } from "../../../../src/epub/documents/preparation/scripts/serializedDomNodes.ts";
import runtimeScript from "../../../../src/epub/documents/runtime/main.ts?embeddedScript";
import {
	IFrameMessageType,
	type InitMessage,
} from "../../../../src/epub/documents/scripted/iframeMessages.ts";

export interface FrameParts {
	/**
	 * Read as XHTML, so it has to be well-formed: even an image needs its closing slash.
	 */
	body: string;
	/** Stands before everything that the reader adds. */
	head?: string;
	/** Texts of scripts, run one after the other. */
	scripts?: string[];
	/**
	 * Wins over the defaults field by field. A `scripts` list in here also replaces the helpers,
	 * and `tell` is then missing unless the test adds it.
	 */
	init?: Partial<InitMessage>;
	/** Files of the book by their relative addresses; others can't be found. */
	files?: Record<string, string | Uint8Array<ArrayBuffer>>;
	/** Leaves out that the document is shown. */
	isHidden?: boolean;
	/**
	 * In pixels, 400 when left out. With `needsReflowableLayoutFixes` the heights that the
	 * document reports take its place.
	 */
	height?: number;
}

type Message = Record<string, unknown> & { type: number };

const encoder = new TextEncoder();

/** Any way out of the sandbox will do: scripts tell the test what they found by "opening" it. */
export const helpers = `
function tell(...values) { window.open(JSON.stringify(values)); }
function $(id) { return document.getElementById(id); }
function send(target, type, init, Kind) {
	return target.dispatchEvent(new (Kind || MouseEvent)(type, { bubbles: true, cancelable: true, ...init }));
}`;

/**
 * The base address decides how relative ones resolve: "data.json" becomes "book:/text/data.json".
 */
const defaultInit: InitMessage = {
	type: IFrameMessageType.INIT,
	allowCopy: true,
	isMouseSwipeNavigationAllowed: false,
	allowRemoteResources: false,
	baseUrl: "book:/text/one.xhtml",
	body: null,
	childIframes: null,
	disableScripts: false,
	forceTouchEvents: false,
	hasIframes: false,
	includeContentLocationInPointerMoveEvents: false,
	inkGround: null,
	inputKey: "",
	layoutStyle: "scrolling",
	mediaOverlayActiveElementClass: "active",
	mediaOverlayAncestorElementClass: "",
	mediaOverlayPlaybackActiveClass: "playing",
	needsReflowableLayoutFixes: false,
	preventDefaultContextMenuOnMediaElements: false,
	preventDefaultContextMenu: false,
	preventDragAndDropActions: false,
	publicationLocalStorage: "{}",
	publicationStorageSizeLimit: 100,
	scaleFactor: 1,
	scriptedContentDocumentEventHandlersEnabled: true,
	scripts: [],
	styleDefs: [],
	textToAppendOnCopy: "",
	textToPrependOnCopy: "",
	transitionStylesheet: null,
};

/** A document with the runtime in it, as the reader page prepares it. */
export function createMarkup(body: string, head = ""): string {
	// The root starts hidden and the body with `aria-hidden`, as the runtime expects to find them.
	// CDATA keeps each `<` and `&` of the runtime from being read as markup. `head` comes before
	// the runtime, so its scripts run first.
	return `<html xmlns="http://www.w3.org/1999/xhtml" style="display: none !important" data-lumestra-org-style=""><head><title>T</title>${head}
<script data-lumestra-iframe-runtime=""><![CDATA[${runtimeScript}]]></script></head><body aria-hidden="true">${body}</body></html>`;
}

/**
 * Gives the serialized form of a script element with one text node. There are no attributes; tests
 * add them, or another `nodeName`, by spreading the result.
 */
export function createScript(text: string): SerializedDomNode {
	const child = { nodeType: 3, nodeName: "#text", data: text, childNodes: [] };
	return { nodeType: 1, nodeName: "script", childNodes: [child] };
}

/** Plays the reader page for one scripted document, and keeps what the document says. */
export class ScriptedFrame implements IPostMessageHandler {
	readonly notifications: Message[] = [];
	/**
	 * Filled before a file is looked up, so requests that fail are counted too.
	 */
	readonly requests: Message[] = [];
	readonly iframe = document.createElement("iframe");
	readonly #files: NonNullable<FrameParts["files"]>;
	/** What is still to be read of each stream. */
	readonly #streams: Uint8Array<ArrayBuffer>[] = [];
	/**
	 * Null until `#load` has made the channel. Before that `send` does nothing and `request` gives
	 * undefined.
	 */
	#channel: WindowPostMessageChannel | null = null;
	#isAsHighAsContent = false;

	constructor(files: NonNullable<FrameParts["files"]> = {}) {
		this.#files = files;
	}

	/**
	 * Resolves once INIT is answered and SHOWN is sent. The scripts may still be running then, so
	 * tests have to poll for what they tell.
	 */
	static async open(parts: FrameParts): Promise<ScriptedFrame> {
		const frame = new ScriptedFrame(parts.files);
		await frame.#load(parts);
		return frame;
	}

	send(message: Message): void {
		this.#channel?.sendNotification(message);
	}

	async request(message: Message): Promise<Message> {
		return (await this.#channel?.sendRequest(message)) as Message;
	}

	/** What the documents' scripts call `tell` with. */
	get told(): unknown[][] {
		// The values travel as JSON in the address of a navigation, so an undefined value arrives
		// as null.
		return this.ofType("NAVIGATION_INTENT").map(({ href }) => JSON.parse(String(href)));
	}

	ofType(name: keyof typeof IFrameMessageType): Message[] {
		return this.notifications.filter(({ type }) => type === IFrameMessageType[name]);
	}

	handleNotification(message: unknown): void {
		this.notifications.push(message as Message);
		const { type, height } = message as Message;
		// Gives the frame the height of its content, as a reader page does for reflowable text;
		// otherwise the height stays as the test set it.
		if (type === IFrameMessageType.CONTENT_HEIGHT && this.#isAsHighAsContent) {
			this.iframe.style.height = `${height}px`;
		}
	}

	handleRequest(message: unknown): unknown {
		const request = message as Message;
		this.requests.push(request);
		// Comes before the search for a file because it names a stream by its number and has no
		// address.
		if (request.type === IFrameMessageType.READ_STREAM) {
			return this.#readStream(Number(request.streamId));
		}
		// Streams are opened by `path`, other resources are asked for by `src`.
		const file = this.#files[String(request.src ?? request.path)];
		if (file === undefined) {
			throw "[core.io] RESOURCE_NOT_FOUND :: ";
		}
		const bytes = typeof file === "string" ? encoder.encode(file) : file;
		const metadata = { mediaType: "image/svg+xml" };
		switch (request.type) {
			case IFrameMessageType.OPEN_STREAM:
				this.#streams.push(bytes);
				// The number is the index in `#streams`. Entries are never removed, so it stays
				// valid as long as the frame.
				return { type: IFrameMessageType.STREAM_OPENED, streamId: this.#streams.length - 1, metadata: {} };
			case IFrameMessageType.FETCH_RESOURCE_TEXT:
				return { type: IFrameMessageType.RESOURCE_TEXT, data: file };
			case IFrameMessageType.FETCH_RESOURCE_METADATA:
				return { type: IFrameMessageType.RESOURCE_METADATA, mediaType: "text/plain", size: bytes.length };
			case IFrameMessageType.FETCH_RESOURCE_BLOB: {
				const blob = new Blob([bytes], { type: metadata.mediaType });
				return { type: IFrameMessageType.RESOURCE_BLOB, blob };
			}
			case IFrameMessageType.FETCH_RESOURCE_BUFFER:
				return { type: IFrameMessageType.RESOURCE_BUFFER, buffer: bytes.buffer, metadata };
			default:
				throw "IFrameMessageType not implemented!";
		}
	}

	close(): void {
		this.#channel?.destroy();
		this.iframe.remove();
	}

	/** In pieces, as files come from an archive. */
	#readStream(id: number): unknown {
		// A stream that was never opened reads as an empty one that is done at once.
		const rest = this.#streams[id] ?? new Uint8Array();
		// `slice` copies, so the buffer holds these bytes alone, where a `subarray` would hand
		// over the whole file. A file of 4044 bytes comes in four pieces of 1000 and a last one of
		// 44.
		const data = rest.slice(0, 1000).buffer;
		this.#streams[id] = rest.slice(1000);
		// Judged by what was left before this piece: with exactly 1000 bytes left, the piece that
		// takes them is already marked as the last.
		return { type: IFrameMessageType.STREAM_CHUNK, done: rest.length <= 1000, data };
	}

	async #load({ body, head, scripts = [], init, isHidden, height = 400 }: FrameParts): Promise<void> {
		const url = URL.createObjectURL(new Blob([createMarkup(body, head)], { type: "application/xhtml+xml" }));
		this.#isAsHighAsContent = init?.needsReflowableLayoutFixes === true;
		// Has to be set before the address, as a sandbox only applies to what is loaded after it.
		// Scripts run, but in an origin of their own, which is why the channel below has to accept
		// "*".
		this.iframe.setAttribute("sandbox", "allow-scripts");
		this.iframe.style.cssText = `border: 0; width: 400px; height: ${height}px`;
		// The listener is in place before loading starts, so the event can't be missed.
		const loaded = new Promise((resolve) => this.iframe.addEventListener("load", resolve, { once: true }));
		this.iframe.src = url;
		document.body.append(this.iframe);
		await loaded;
		URL.revokeObjectURL(url);
		const frameWindow = this.iframe.contentWindow as Window;
		this.#channel = new WindowPostMessageChannel(window, frameWindow, "*", "test", 10_000, this);
		await this.#channel.connect();
		// `init` is spread last so that it can replace every default, the list of scripts
		// included.
		await this.request({ ...defaultInit, scripts: [helpers, ...scripts].map(createScript), ...init });
		if (!isHidden) {
			this.send({ type: IFrameMessageType.SHOWN });
		}
	}
}
