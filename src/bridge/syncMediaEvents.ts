/*
 * Subscribes to a player's events and sends each on as a message with the player's id. A small
 * generic helper ties each event type to its message name and to a function that picks the fields,
 * so the table of calls at the end is all that differs between events.
 */
import type { EngineEventType } from "../engine/events/EngineEvent.ts";
import type { EngineEventMap } from "../engine/events/EngineEventMap.ts";
import type { SyncMediaPlayer } from "../engine/syncmedia/SyncMediaPlayer.ts";
import type { BridgePayload } from "./envelopes.ts";

/** The host's side of a player. */
export interface SyncMediaPlayerState {
	/** The number that came with the host's last play or pause: it tells events before it from those after it. */
	pausedStateCounter: number;
	readonly player: SyncMediaPlayer;
	readonly playerId: number;
}

/** Tells the host what its player does, one message for each event. */
export function forwardSyncMediaEvents(
	state: SyncMediaPlayerState,
	send: (message: BridgePayload) => void,
): void {
	const forward = <Type extends EngineEventType>(
		eventType: Type,
		type: string,
		getFields: (event: EngineEventMap[Type]) => object = () => ({}),
	) => {
		// The fields are spread last, so one called "type" or "playerId" would replace those set
		// before it.
		state.player.addEngineEventListener(eventType, (event) =>
			send({ type, playerId: state.playerId, ...getFields(event) }),
		);
	};
	const getEvent = (event: { toJSON(): unknown }) => ({ event: event.toJSON() });
	// Reads the counter when the event fires, not when the listener is added. Whoever changes it
	// must do so on this same state object: if it goes from 3 to 4, the next paused event carries
	// 4.
	const getCounter = () => ({ pausedStateCounter: state.pausedStateCounter });

	forward("syncMediaError", "ISyncMediaErrorNotification", getEvent);
	forward("syncMediaPaused", "ISyncMediaPausedEventNotification", getCounter);
	forward("syncMediaPlay", "ISyncMediaPlayEventNotification", getCounter);
	// Without a field function the message holds only its type and the player's id.
	forward("syncMediaReady", "ISyncMediaReadyNotification");
	forward("syncMediaWaiting", "ISyncMediaWaitingNotification", getEvent);
	forward("syncMediaSeeking", "ISyncMediaSeekingNotification", getEvent);
	forward("syncMediaSeeked", "ISyncMediaSeekedNotification", getEvent);
	forward("syncMediaTimelinePositionChanged", "ISyncMediaTimelinePositionChangedNotification", getEvent);
	forward("syncMediaSegmentActive", "ISyncMediaSegmentActiveNotification", getEvent);
	forward("syncMediaSegmentDurationChanged", "ISyncMediaSegmentDurationChangedNotification", getEvent);
	forward(
		"syncMediaReaderViewSynchronizationStateChanged",
		"ISyncMediaReaderViewSynchronizationStateChangedNotification",
		(event) => ({ state: event.state.toJSON() }),
	);
}
