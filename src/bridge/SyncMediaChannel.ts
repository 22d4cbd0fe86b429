/*
 * Connects the host's numeric ids with timelines and players, and carries messages both ways.
 * Notifications drive a player and get no answer, while requests ask a timeline and are answered
 * with the fields it returns; two tables at the end of the module map message types to these
 * actions. Player events go back to the host until the player is removed. Each player has one
 * state object, shared between the event forwarding and the play and pause handling, which holds
 * the host's latest counter. Closing a book destroys its players but leaves their ids and
 * timelines registered here.
 */
import { logFailure } from "../core/logging/logFailure.ts";
import type {
	SyncMediaReaderViewSynchronizationMethod,
	SyncMediaReaderViewSynchronizationWaitBehavior,
} from "../core/readingsystem/syncMediaEnumerations.ts";
import type { IReaderPublication, LocatorInput } from "../engine/contracts/publication.ts";
import type { ISyncMediaTimeline } from "../engine/contracts/timelines.ts";
import type { SyncMediaPlayer } from "../engine/syncmedia/SyncMediaPlayer.ts";
import { toTimelineRangeData } from "../engine/syncmedia/timelineRange.ts";
import { SyncMediaTimelinePosition } from "../engine/timelines/SyncMediaTimelinePosition.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { OpenRequests } from "./OpenRequests.ts";
import { readFlag, readNumber, readOptionalRecord, readRecord, readText } from "./payloadFields.ts";
import { createResponse, rejectUnexpectedRequest } from "./responses.ts";
import { forwardSyncMediaEvents, type SyncMediaPlayerState } from "./syncMediaEvents.ts";
import { warnOfUnexpectedNotification } from "./unexpectedNames.ts";

/** Keeps the timelines and players that the host names by its own ids, and lets it drive them. */
export class SyncMediaChannel extends BridgeChannel {
	/**
	 * An entry stays when the player's book is closed, so that a later destroy from the host still
	 * finds the player. Only removeDestroyedSyncMediaPlayer deletes one.
	 */
	readonly #idToPlayerStateMap = new Map<number, SyncMediaPlayerState>();
	/** The host hears nothing more of them. */
	readonly #removedPlayers = new WeakSet<SyncMediaPlayer>();
	/**
	 * Closing a book doesn't clear its timelines from here. They go only through removeTimeline,
	 * so requests may still arrive for a timeline whose publication is destroyed.
	 */
	readonly #timelineIdMap = new Map<number, ISyncMediaTimeline>();
	/**
	 * Grouped by publication, so that handlePublicationUnloaded can end all those of one book in a
	 * single call.
	 */
	readonly #openRequests = new OpenRequests<IReaderPublication>();

	getChannelId(): ChannelId {
		return "SYNC_MEDIA_TIMELINE";
	}

	addTimeline(timeline: ISyncMediaTimeline, timelineId: number): void {
		this.#timelineIdMap.set(timelineId, timeline);
	}

	removeTimeline(timelineId: number): void {
		this.#timelineIdMap.delete(timelineId);
	}

	getTimeline(timelineId: number): ISyncMediaTimeline {
		const timeline = this.#timelineIdMap.get(timelineId);
		if (!timeline) {
			const message = `No SyncMediaTimeline with id ${timelineId}`;
			throw new NativeSdkError("INVALID_SYNC_MEDIA_TIMELINE_ID", message);
		}
		return timeline;
	}

	addSyncMediaPlayer(player: SyncMediaPlayer, playerId: number): void {
		// The event forwarding gets this very object, not a copy, so it has to be changed in
		// place: #setPaused writes new counters into it.
		const state = { pausedStateCounter: 0, player, playerId };
		this.#idToPlayerStateMap.set(playerId, state);
		forwardSyncMediaEvents(state, (message) => {
			// Checks the player and not its id, because the host may use an id again. If id 3 is
			// destroyed and then given to a new player, the old player's late events are dropped
			// and the new one's pass.
			if (!this.#removedPlayers.has(player)) {
				this.sendNotification(message);
			}
		});
	}

	getSyncMediaPlayer(playerId: number): SyncMediaPlayer {
		const state = this.#idToPlayerStateMap.get(playerId);
		if (!state) {
			throw new NativeSdkError("INVALID_SYNC_MEDIA_PLAYER_ID", `No SyncMediaPlayer with id ${playerId}`);
		}
		return state.player;
	}

	/**
	 * Expects a player that the engine has destroyed already. The weak set remembers it without
	 * keeping it in memory.
	 */
	removeDestroyedSyncMediaPlayer(player: SyncMediaPlayer, playerId: number): void {
		this.#idToPlayerStateMap.delete(playerId);
		this.#removedPlayers.add(player);
	}

	/**
	 * For a book that is closed: sound that is loaded already would outlast it. The host may still name its players,
	 * and destroy them later.
	 */
	handlePublicationUnloaded(publication: IReaderPublication): void {
		this.#openRequests.end(publication);
		for (const { pausedStateCounter, player, playerId } of this.#idToPlayerStateMap.values()) {
			if (player.getTimeline().getReaderPublication() === publication) {
				// Must be read before the player is destroyed, as it decides whether the host
				// still has to be told of the stop. If the host last sent play with counter 8, it
				// gets a paused event with counter 8; for a player that was paused already it gets
				// nothing.
				const isPaused = player.isPaused();
				player.getReadingSystemEngine().destroySyncMediaPlayer(player);
				if (!isPaused) {
					// A destroyed player tells nothing any more.
					this.sendNotification({
						type: "ISyncMediaPausedEventNotification",
						playerId,
						pausedStateCounter,
					});
				}
			}
		}
		// Those whose ids went to others: the host can't reach them any more.
		const engine = publication.getReadingSystemEngine();
		// Goes through the engine's own list, since the map holds one player per id. If players A
		// and B were both added under id 3, the map has only B, and A is found here.
		for (const player of engine.getSyncMediaPlayers()) {
			if (player.getTimeline().getReaderPublication() === publication) {
				engine.destroySyncMediaPlayer(player);
			}
		}
	}

	override handleIncomingNotification(payload: BridgePayload): void {
		// Read before the type is looked at, so every notification to this channel is expected to
		// name a player. An unknown player id is ignored for play and pause, logged for a
		// synchronization attempt, and throws for the commands in the table.
		const playerId = readNumber(payload, "playerId");
		switch (payload.type) {
			case "ISyncMediaPlayNotification":
				this.#setPaused(playerId, false, readNumber(payload, "pausedStateCounter"));
				break;
			case "ISyncMediaPauseNotification":
				this.#setPaused(playerId, true, readNumber(payload, "pausedStateCounter"));
				break;
			case "ISyncMediaAttemptReaderViewSynchronizationNotification":
				this.#attemptReaderViewSynchronization(playerId, payload).catch(logFailure);
				break;
			default: {
				const command = commands.get(payload.type);
				if (command) {
					command(this.getSyncMediaPlayer(playerId), payload);
				} else {
					warnOfUnexpectedNotification(payload);
				}
			}
		}
	}

	override async handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
		// The type is checked before the timeline id is read, so an unknown request is rejected as
		// such, whatever else its payload holds.
		const request = requests.get(payload.type);
		if (!request) {
			return rejectUnexpectedRequest(payload);
		}
		const timeline = this.getTimeline(readNumber(payload, "timelineId"));
		const publication = timeline.getReaderPublication();
		const answer = () => request(timeline, payload);
		// A narration outlives its book, which nothing would let go of any more.
		const fields = await (publication.isDestroyed() ? answer() : this.#openRequests.run(publication, answer));
		return createResponse(payload, fields);
	}

	/** The host may still send it for a player that it has destroyed. */
	#setPaused(playerId: number, paused: boolean, counter: number): void {
		const state = this.#idToPlayerStateMap.get(playerId);
		if (state) {
			// Stored before the player is called, so that whatever reads the shared state during
			// play or pause finds the new counter and not the one before.
			state.pausedStateCounter = counter;
			if (paused) {
				state.player.pause();
			} else {
				state.player.play();
			}
		}
	}

	async #attemptReaderViewSynchronization(playerId: number, payload: BridgePayload): Promise<void> {
		const player = this.getSyncMediaPlayer(playerId);
		const timeline = player.getTimeline();
		const { locator } = payload;
		const position = readOptionalRecord(payload, "timelinePosition");
		// Without a locator the player is called at once. With one, the call waits for the
		// location to be fetched, and notifications that arrive meanwhile, such as a pause, reach
		// the player first.
		player.attemptReaderViewSynchronization(
			readText(payload, "method") as SyncMediaReaderViewSynchronizationMethod,
			position && readTimelinePosition(position, timeline),
			locator ? await timeline.getReaderPublication().fetchContentLocation(locator as LocatorInput) : null,
		);
	}
}

/** What the host tells a player without waiting for an answer, by message type. */
const commands = new Map(
	Object.entries<(player: SyncMediaPlayer, payload: BridgePayload) => void>({
		ISyncMediaSeekToApproximateElapsedTimeNotification: (player, payload) =>
			player.seekToApproximateTimeMs(readNumber(payload, "approximateElapsedTimeMs")),
		ISyncMediaSeekToNextSegmentNotification: (player) => player.seekToNextSegment(),
		ISyncMediaSeekToPreviousSegmentNotification: (player) => player.seekToPreviousSegment(),
		ISyncMediaSeekToTimelinePositionNotification(player, payload) {
			const position = readRecord(payload, "timelinePositionData");
			player.seekToTimelinePosition({
				segmentIndex: readNumber(position, "segmentIndex"),
				offsetWithinSegmentMs: readNumber(position, "offsetWithinSegmentMs"),
			});
		},
		// Missing options switch the managed synchronization off instead of leaving the earlier
		// setting in force.
		ISyncMediaSetManagedReaderViewSynchronizationOptionsNotification: (player, payload) =>
			player.setManagedReaderViewSynchronizationOptions(
				readOptionalRecord(payload, "options") ?? { enabled: false },
			),
		ISyncMediaSetMutedNotification: (player, payload) => player.setMuted(readFlag(payload, "muted")),
		ISyncMediaSetPlaybackRateNotification: (player, payload) =>
			player.setPlaybackRate(readNumber(payload, "playbackRate")),
		ISyncMediaSetReaderViewSynchronizationWaitBehaviorNotification: (player, payload) =>
			player.setReaderViewSynchronizationWaitBehavior(
				readText(payload, "behavior") as SyncMediaReaderViewSynchronizationWaitBehavior,
			),
		ISyncMediaSetVolumeNotification: (player, payload) => player.setVolume(readNumber(payload, "volume")),
	}),
);

/** Questions that a timeline answers, by message type. */
const requests = new Map(
	Object.entries<(timeline: ISyncMediaTimeline, payload: BridgePayload) => Promise<object>>({
		async ISyncMediaFetchLocatorRequest(timeline, payload) {
			const position = readTimelinePosition(readRecord(payload, "timelinePositionData"), timeline);
			return { locator: (await timeline.fetchContentLocation(position)).toJSON() };
		},
		async ISyncMediaFetchTimelinePositionRequest(timeline, payload) {
			const position = await timeline.fetchTimelinePosition(payload.locator as LocatorInput);
			return { timelinePositionData: position.toJSON() };
		},
		async ISyncMediaFetchTimelineRangeRequest(timeline, payload) {
			const range = await timeline.fetchTimelineRange(payload.locator as LocatorInput);
			return { timelineRangeData: toTimelineRangeData(range) };
		},
	}),
);

/**
 * The host sends just two numbers, which mean something only on a given timeline. Segment 4 with
 * offset 1500 is 1500 ms into the segment with index 4 of this timeline, and another place on any
 * other, so callers pass the timeline of the player or request at hand.
 */
function readTimelinePosition(record: object, timeline: ISyncMediaTimeline): SyncMediaTimelinePosition {
	return new SyncMediaTimelinePosition(
		timeline,
		readNumber(record, "segmentIndex"),
		readNumber(record, "offsetWithinSegmentMs"),
	);
}
