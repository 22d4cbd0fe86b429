import type { IPostMessageHandler } from "../../../containers/messaging/PostMessageChannel.ts";
import { WindowPostMessageChannel } from "../../../containers/messaging/WindowPostMessageChannel.ts";
import type {
	DocumentNotification,
	DocumentRequest,
	IFrameMessageType,
	ResourceBlobMessage,
	ResourceBufferMessage,
	ResourceMetadataMessage,
	ResourceTextMessage,
	StreamChunkMessage,
	StreamOpenedMessage,
} from "../scripted/iframeMessages.ts";

const namespace = "lumestra.readingsystem.formatadapter.epub.iframe";
const timeoutMs = 30_000;
const maxConcurrentRequests = 4;

interface Answers {
	[IFrameMessageType.OPEN_STREAM]: StreamOpenedMessage;
	[IFrameMessageType.READ_STREAM]: StreamChunkMessage;
	[IFrameMessageType.FETCH_RESOURCE_BUFFER]: ResourceBufferMessage;
	[IFrameMessageType.FETCH_RESOURCE_BLOB]: ResourceBlobMessage;
	[IFrameMessageType.FETCH_RESOURCE_METADATA]: ResourceMetadataMessage;
	[IFrameMessageType.FETCH_RESOURCE_TEXT]: ResourceTextMessage;
}

/** The way to the window around the document: the reader page, or the document that holds this one in a frame. */
export class HostChannel {
	readonly #channel: WindowPostMessageChannel;
	#freeRequests = maxConcurrentRequests;
	/** Let the requests that wait go on, in their order. */
	readonly #waiting: (() => void)[] = [];

	constructor(handler: IPostMessageHandler) {
		this.#channel = new WindowPostMessageChannel(window, window.parent, "*", namespace, timeoutMs, handler);
	}

	acceptConnection(): Promise<void> {
		return this.#channel.acceptConnection();
	}

	/** The host knows the answers' form, and is trusted. A `timeout` of 0 milliseconds means the usual one. */
	async request<Request extends DocumentRequest>(
		message: Request,
		timeout = 0,
	): Promise<Answers[Request["type"]]> {
		if (this.#freeRequests === 0) {
			await new Promise<void>((resolve) => this.#waiting.push(resolve));
		} else {
			this.#freeRequests--;
		}
		try {
			return (await this.#channel.sendRequest(message, undefined, timeout)) as Answers[Request["type"]];
		} finally {
			const next = this.#waiting.shift();
			if (next) {
				next();
			} else {
				this.#freeRequests++;
			}
		}
	}

	notify(message: DocumentNotification): void {
		this.#channel.sendNotification(message);
	}
}
