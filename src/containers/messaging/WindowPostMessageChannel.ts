import { type IPostMessageHandler, type MessageListener, PostMessageChannel } from "./PostMessageChannel.ts";
import { type IPostMessageFrame, isPostMessageFrame, type TransferList } from "./PostMessageFrame.ts";

/** Browsers unpack a message when it is read. After one that takes so long, a page gets to do its other work first. */
const longReadMs = 10;

/** The channel between two windows, such as the page and an iframe in it. */
export class WindowPostMessageChannel extends PostMessageChannel {
	readonly #ownWindow: Window;
	readonly #peerWindow: Window;
	readonly #targetOrigin: string;
	#listener: MessageListener | null = null;
	#rest: Promise<void> | null = null;
	readonly #hear = async (event: MessageEvent): Promise<void> => {
		while (this.#rest) {
			await this.#rest;
		}
		const start = performance.now();
		this.#listener?.(event);
		if (performance.now() - start > longReadMs) {
			this.#rest = new Promise((resolve) => setTimeout(resolve));
			await this.#rest;
			this.#rest = null;
		}
	};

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
			event.source === this.#peerWindow &&
			(this.#targetOrigin === "*" || event.origin === this.#targetOrigin) &&
			isPostMessageFrame(event.data)
		);
	}
}
