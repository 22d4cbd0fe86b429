/*
 * Links speech synthesizers on the host's side with their proxies here, by synthesizer id. A proxy
 * is given this channel when it is made, so it can send through it; reports from the host take the
 * way back through the map to the proxy's context, which is told of boundaries, ends, errors and
 * pauses.
 */
import { BridgeChannel } from "./BridgeChannel.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { readNumber } from "./payloadFields.ts";
import { TtsSynthesizerProxy } from "./TtsSynthesizerProxy.ts";
import { warnOfUnexpectedNotification } from "./unexpectedNames.ts";

/** Carries what is read aloud to the host, and hears from it how far it is. */
export class TtsSynthesizerChannel extends BridgeChannel {
	readonly #proxies = new Map<number, TtsSynthesizerProxy>();

	getChannelId(): ChannelId {
		return "TTS";
	}

	createTtsSynthesizerProxy(ttsSynthesizerId: number): TtsSynthesizerProxy {
		const proxy = new TtsSynthesizerProxy(ttsSynthesizerId, this);
		this.#proxies.set(ttsSynthesizerId, proxy);
		return proxy;
	}

	/**
	 * An unknown id does nothing. Once the entry is gone, late reports for that id are dropped.
	 */
	destroyTtsSynthesizerProxy(ttsSynthesizerId: number): void {
		this.#proxies.get(ttsSynthesizerId)?.doDestroy();
		this.#proxies.delete(ttsSynthesizerId);
	}

	/** Reports may still be on their way when nobody listens any more. */
	override handleIncomingNotification(payload: BridgePayload): void {
		const context = this.#proxies.get(readNumber(payload, "ttsSynthesizerId"))?.getContext();
		// Comes before the type is looked at, so without a context even an unknown type passes
		// without a warning.
		if (!context) {
			return;
		}
		const utteranceId = readNumber(payload, "utteranceId");
		switch (payload.type) {
			case "ITtsOnUtteranceBoundaryNotification": {
				// A length that is missing or no number becomes null, while 0 stays 0. Start 12
				// with length 5 is passed on as 12 and 5, and without a length as 12 and null.
				const { length } = payload;
				context.onUtteranceBoundary(
					utteranceId,
					readNumber(payload, "startOffset"),
					typeof length === "number" ? length : null,
				);
				break;
			}
			case "ITtsOnUtteranceEndNotification":
				context.onUtteranceEnd(utteranceId);
				break;
			case "ITtsOnUtteranceErrorNotification":
				context.onUtteranceError(utteranceId, payload.error);
				break;
			case "ITtsOnUtterancePausedNotification":
				context.onUtterancePaused(utteranceId);
				break;
			default:
				warnOfUnexpectedNotification(payload);
		}
	}

	override handleIncomingRequest(): Promise<never> {
		return Promise.reject("Unexpected call to TtsSynthesizerChannel.handleIncomingRequest");
	}

	sendTtsSynthesizerNotification(payload: BridgePayload): void {
		this.sendNotification(payload);
	}
}
