import { getOrCreate } from "../core/collections/getOrCreate.ts";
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

	/** Timelines that name the same synthesizer share it: the host's reports don't tell for whom it speaks. */
	createTtsSynthesizerProxy(ttsSynthesizerId: number): TtsSynthesizerProxy {
		return getOrCreate(
			this.#proxies,
			ttsSynthesizerId,
			() => new TtsSynthesizerProxy(ttsSynthesizerId, this),
		);
	}

	destroyTtsSynthesizerProxy(ttsSynthesizerId: number): void {
		this.#proxies.get(ttsSynthesizerId)?.doDestroy();
		this.#proxies.delete(ttsSynthesizerId);
	}

	/** Reports may still be on their way when nobody listens any more. */
	override handleIncomingNotification(payload: BridgePayload): void {
		const context = this.#proxies.get(readNumber(payload, "ttsSynthesizerId"))?.getContext();
		if (!context) {
			return;
		}
		const utteranceId = readNumber(payload, "utteranceId");
		switch (payload.type) {
			case "ITtsOnUtteranceBoundaryNotification": {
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
