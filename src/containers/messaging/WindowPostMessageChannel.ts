import { PacedMessages } from "./PacedMessages.ts";
import { type IPostMessageHandler, type MessageListener, PostMessageChannel } from "./PostMessageChannel.ts";
import { type IPostMessageFrame, isPostMessageFrame, type TransferList } from "./PostMessageFrame.ts";

/** The channel between two windows, such as the page and an iframe in it. */
export class WindowPostMessageChannel extends PostMessageChannel {
	readonly #ownWindow: Window;
	readonly #peerWindow: Window;
	readonly #targetOrigin: string;
	readonly #messages = new PacedMessages((event) => this.#listener?.(event));
	readonly #hear = (event: MessageEvent): void => {
		if (event.source === this.#peerWindow) {
			this.#messages.add(event);
		}
	};
	#listener: MessageListener | null = null;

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
		this.#listener = listener;
		this.#ownWindow.addEventListener("message", this.#hear);
	}

	protected override removeMessageListener(): void {
		this.#listener = null;
		this.#ownWindow.removeEventListener("message", this.#hear);
	}

	protected override postFrame(frame: IPostMessageFrame, transfer: TransferList = []): void {
		this.#peerWindow.postMessage(frame, this.#targetOrigin, transfer as Transferable[]);
	}

	protected override isAcceptedMessage(event: MessageEvent): boolean {
		return (
			(this.#targetOrigin === "*" || event.origin === this.#targetOrigin) && isPostMessageFrame(event.data)
		);
	}
}
