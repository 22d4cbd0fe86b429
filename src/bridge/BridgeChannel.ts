import type { BridgePayload, ChannelId } from "./envelopes.ts";
import type { IBridgeChannel, NativeBridge } from "./NativeBridge.ts";
import { NativeBridgeHolder } from "./nativeHosts.ts";

/**
 * The base of every channel. Its constructor registers the channel, so `getChannelId` is called before any
 * field of a subclass exists: it must answer with a literal.
 */
export abstract class BridgeChannel implements IBridgeChannel {
	readonly #bridge: NativeBridge;

	constructor() {
		this.#bridge = NativeBridgeHolder.getInstance();
		this.#bridge.addChannel(this);
	}

	abstract getChannelId(): ChannelId;

	handleIncomingNotification?(payload: BridgePayload): void;
	handleIncomingRequest?(payload: BridgePayload): Promise<BridgePayload>;

	sendNotification(payload: BridgePayload): void {
		this.#bridge.sendNotification(payload, this);
	}

	sendListNotification(payload: BridgePayload, isWanted: () => boolean): Promise<void> {
		return this.#bridge.sendListNotification(payload, this, isWanted);
	}

	sendRequest(payload: BridgePayload, timeout?: number): Promise<unknown> {
		return this.#bridge.sendRequest(payload, this, timeout);
	}
}
