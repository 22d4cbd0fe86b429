/*
 * Carries frames over a worker's own message events, with the same code on the page and inside the
 * worker, since both ends offer the three methods of the endpoint. Numbering, timeouts and answers
 * are left to the base class.
 */
import { type IPostMessageHandler, type MessageListener, PostMessageChannel } from "./PostMessageChannel.ts";
import { type IPostMessageFrame, isPostMessageFrame, type TransferList } from "./PostMessageFrame.ts";

/** A worker seen from the page, or the worker's own global scope. */
export interface WorkerEndpoint {
	addEventListener(type: "message", listener: MessageListener): void;
	removeEventListener(type: "message", listener: MessageListener): void;
	postMessage(message: unknown, transfer: Transferable[]): void;
}

/** The channel between the page and a dedicated worker, for either side. */
export class WorkerPostMessageChannel extends PostMessageChannel {
	readonly #endpoint: WorkerEndpoint;

	constructor(endpoint: WorkerEndpoint, namespace: string, timeout: number, handler: IPostMessageHandler) {
		super(namespace, timeout, handler);
		this.#endpoint = endpoint;
	}

	protected override addMessageListener(listener: MessageListener): void {
		this.#endpoint.addEventListener("message", listener);
	}

	protected override removeMessageListener(listener: MessageListener): void {
		this.#endpoint.removeEventListener("message", listener);
	}

	protected override postFrame(frame: IPostMessageFrame, transfer: TransferList = []): void {
		// Throws when the message cannot be cloned; for requests and notifications the base class
		// then takes the frame's number back.
		this.#endpoint.postMessage(frame, transfer as Transferable[]);
	}

	protected override isAcceptedMessage(event: MessageEvent): boolean {
		// There is no window or origin to compare here, so the frame's shape decides alone.
		return isPostMessageFrame(event.data);
	}
}
