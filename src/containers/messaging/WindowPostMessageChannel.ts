import { type IPostMessageHandler, type MessageListener, PostMessageChannel } from "./PostMessageChannel.ts";
import { type IPostMessageFrame, isPostMessageFrame, type TransferList } from "./PostMessageFrame.ts";

/** The channel between two windows, such as the page and an iframe in it. */
export class WindowPostMessageChannel extends PostMessageChannel {
	readonly #ownWindow: Window;
	readonly #peerWindow: Window;
	readonly #targetOrigin: string;

	/** With the target origin "*" the peer may have any origin; its window is checked all the same. */
	constructor(
		ownWindow: Window,
		peerWindow: Window,
		targetOrigin: string,
		namespace: string,
		timeout: number,
		handler: IPostMessageHandler,
	) {
		super(namespace, timeout, handler);
		this.#ownWindow = ownWindow;
		this.#peerWindow = peerWindow;
		this.#targetOrigin = targetOrigin;
	}

	protected override addMessageListener(listener: MessageListener): void {
		this.#ownWindow.addEventListener("message", listener);
	}

	protected override removeMessageListener(listener: MessageListener): void {
		this.#ownWindow.removeEventListener("message", listener);
	}

	protected override postFrame(frame: IPostMessageFrame, transfer: TransferList = []): void {
		this.#peerWindow.postMessage(frame, this.#targetOrigin, transfer as Transferable[]);
	}

	protected override isAcceptedMessage(event: MessageEvent): boolean {
		return (
			event.source === this.#peerWindow &&
			(this.#targetOrigin === "*" || event.origin === this.#targetOrigin) &&
			isPostMessageFrame(event.data)
		);
	}
}
