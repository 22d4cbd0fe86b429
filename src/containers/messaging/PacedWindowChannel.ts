/*
 * Window messages pass through a queue on their way to the listener, so that a fast peer leaves
 * the page time for other work.
 */
import { PacedMessages } from "./PacedMessages.ts";
import type { MessageListener } from "./PostMessageChannel.ts";
import { WindowPostMessageChannel } from "./WindowPostMessageChannel.ts";

/** The channel to a window that may send more than the page can read. */
export class PacedWindowChannel extends WindowPostMessageChannel {
	/**
	 * Looked up for each event: after a removal, what still waits is dropped.
	 */
	readonly #messages = new PacedMessages((event) => this.#listener?.(event));
	readonly #hear: MessageListener = (event) => {
		if (this.isFromPeer(event)) {
			this.#messages.add(event);
		}
	};
	#listener: MessageListener | null = null;

	protected override addMessageListener(listener: MessageListener): void {
		this.#listener = listener;
		super.addMessageListener(this.#hear);
	}

	protected override removeMessageListener(): void {
		this.#listener = null;
		super.removeMessageListener(this.#hear);
	}
}
