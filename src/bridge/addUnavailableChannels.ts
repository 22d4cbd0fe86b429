import { BridgeChannel } from "./BridgeChannel.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { rejectUnexpectedRequest } from "./responses.ts";

/** Whoever builds one of these channels takes its id out of the list. */
const unavailableChannelIds: readonly ChannelId[] = [
	"ANNOTATION_LAYER",
	"CONTENT_POSITION_TIMELINE",
	"READER_DOCUMENT_SEARCH",
	"TTS",
];

/**
 * Refuses the requests for parts of the system that don't exist yet, and ignores their notifications: envelopes
 * for a channel that nobody adds would wait for ever.
 */
export function addUnavailableChannels(): void {
	for (const id of unavailableChannelIds) {
		new (class extends BridgeChannel {
			getChannelId(): ChannelId {
				return id;
			}

			override handleIncomingNotification(): void {}

			override handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
				return rejectUnexpectedRequest(payload);
			}
		})();
	}
}
