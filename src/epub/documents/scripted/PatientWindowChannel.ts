import type { MessageListener } from "../../../containers/messaging/PostMessageChannel.ts";
import { WindowPostMessageChannel } from "../../../containers/messaging/WindowPostMessageChannel.ts";

/** Browsers unpack a message when it is read. After one that takes so long, the page gets to do its other work first. */
const longReadMs = 10;

/** The channel to a document whose scripts may send more than the page can read. */
export class PatientWindowChannel extends WindowPostMessageChannel {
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

	protected override addMessageListener(listener: MessageListener): void {
		this.#listener = listener;
		super.addMessageListener(this.#hear);
	}

	protected override removeMessageListener(): void {
		this.#listener = null;
		super.removeMessageListener(this.#hear);
	}
}
