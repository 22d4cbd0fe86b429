/*
 * Describes what happens to a sync media player. The common base class asks the player for its
 * elapsed time and timeline position while the event is being built, and its subclasses add what
 * is special to errors, active segments, changed durations and waiting. On serialising, a subclass
 * spreads the data of the base class and then sets its own objectType, which replaces the one the
 * base has put there. The event about synchronization with the view stands outside this family and
 * carries a state instead of a place in the timeline.
 */
import {
	EngineEventDataObjectType,
	EngineEventTargetObjectType,
} from "../../core/readingsystem/engineEventEnumerations.ts";
import type { SyncMediaPlayerErrorType } from "../../core/readingsystem/syncMediaEnumerations.ts";
import type { SyncMediaReaderViewSynchronizationState } from "../syncmedia/view/SyncMediaReaderViewSynchronizationState.ts";
import type { SyncMediaTimelinePosition } from "../timelines/SyncMediaTimelinePosition.ts";
import {
	EngineEvent,
	type EngineEventData,
	type EngineEventRecord,
	type EngineEventType,
} from "./EngineEvent.ts";
import type { IEngineEventSource } from "./EngineEventListenerRegistry.ts";
import { type SyncMediaSegmentTarget, toEngineEventTargetData } from "./EngineEventTarget.ts";

/** What an event reads of the player it concerns. */
export interface IEngineEventSyncMediaPlayer extends IEngineEventSource {
	/**
	 * Kept to the few members that events call, so that they depend on this small interface and
	 * not on a whole player class.
	 */
	getApproximateElapsedTimeMs(): number;
	getName(): string;
	getTimelinePosition(): SyncMediaTimelinePosition;
}

export interface SyncMediaEngineEventRecord extends EngineEventRecord {
	readonly syncMediaPlayer: IEngineEventSyncMediaPlayer;
}

/**
 * Types of happenings that need no data beyond the base class. Errors, segments and waiting have
 * classes with types that are not in this list, so the constructor of SyncMediaEngineEvent accepts
 * the wider EngineEventType.
 */
export type SyncMediaEngineEventType =
	| "syncMediaEndReached"
	| "syncMediaPaused"
	| "syncMediaPlay"
	| "syncMediaReady"
	| "syncMediaSeeked"
	| "syncMediaSeeking"
	| "syncMediaTimelinePositionChanged";

/** An event of a player, with its place at that moment. */
export class SyncMediaEngineEvent extends EngineEvent {
	readonly syncMediaPlayer: IEngineEventSyncMediaPlayer;
	readonly approximateElapsedTimeMs: number;
	readonly timelinePosition: SyncMediaTimelinePosition;

	constructor(type: EngineEventType, record: SyncMediaEngineEventRecord) {
		super(type, record);
		this.syncMediaPlayer = record.syncMediaPlayer;
		// Read here once and not on demand, since the player may play on before a listener looks
		// at the event. Build the event at the moment it describes: one built later would report a
		// later time.
		this.approximateElapsedTimeMs = record.syncMediaPlayer.getApproximateElapsedTimeMs();
		this.timelinePosition = record.syncMediaPlayer.getTimelinePosition();
	}

	override toJSON(): EngineEventData {
		// The player itself stays out of the data and is represented by its name, which is asked
		// for at the time of this call, unlike the elapsed time stored above.
		return {
			...super.toJSON(),
			approximateElapsedTimeMs: this.approximateElapsedTimeMs,
			syncMediaPlayerName: this.syncMediaPlayer.getName(),
			syncMediaTimelinePosition: this.timelinePosition.toJSON(),
			objectType: EngineEventDataObjectType.SYNC_MEDIA_ENGINE_EVENT,
		};
	}
}

export interface SyncMediaErrorEngineEventRecord extends SyncMediaEngineEventRecord {
	/**
	 * Anything can be thrown in JavaScript, so nothing is assumed about the type, and the
	 * constructor has to sort out the cases.
	 */
	readonly error: unknown;
	readonly errorType: SyncMediaPlayerErrorType;
	/** The error paused the playback. */
	readonly paused: boolean;
	readonly segmentIndex: number;
}

export class SyncMediaErrorEngineEvent extends SyncMediaEngineEvent {
	readonly error: unknown;
	readonly errorMessage: string | null;
	readonly errorType: SyncMediaPlayerErrorType;
	readonly paused: boolean;
	readonly segmentIndex: number;

	constructor(record: SyncMediaErrorEngineEventRecord) {
		super("syncMediaError", record);
		const { error } = record;
		this.error = error;
		// An Error gives its message, a string is the message itself, and anything else gives
		// null. So new Error("gone") and "gone" both lead to "gone", while an object such as {
		// code: 4 } leads to null.
		this.errorMessage = error instanceof Error ? error.message : typeof error === "string" ? error : null;
		this.errorType = record.errorType;
		this.paused = record.paused;
		this.segmentIndex = record.segmentIndex;
	}

	override toJSON(): EngineEventData {
		// The error is turned into text, since its type is open and the message and stack of an
		// Error are not enumerable, so JSON would drop them. For new Error("gone") the data has
		// "Error: gone" as error and "gone" as errorMessage; for undefined it has "undefined" and
		// null.
		return {
			...super.toJSON(),
			error: String(this.error),
			errorMessage: this.errorMessage,
			errorType: this.errorType,
			objectType: EngineEventDataObjectType.SYNC_MEDIA_ERROR_ENGINE_EVENT,
			paused: this.paused,
			segmentIndex: this.segmentIndex,
		};
	}
}

export interface SyncMediaSegmentActiveEngineEventRecord extends SyncMediaEngineEventRecord {
	readonly segmentIndex: number;
	/**
	 * One segment can have several targets. The event keeps the given list without copying it, so
	 * the caller must not change the list afterwards.
	 */
	readonly targets: readonly SyncMediaSegmentTarget[];
}

export class SyncMediaSegmentActiveEngineEvent extends SyncMediaEngineEvent {
	readonly segmentIndex: number;
	readonly targets: readonly SyncMediaSegmentTarget[];

	constructor(record: SyncMediaSegmentActiveEngineEventRecord) {
		super("syncMediaSegmentActive", record);
		this.segmentIndex = record.segmentIndex;
		this.targets = record.targets;
	}

	/**
	 * Each target is converted on its own and marked as a segment target; the order stays the
	 * same, and an empty list stays empty.
	 */
	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			objectType: EngineEventDataObjectType.SYNC_MEDIA_SEGMENT_ACTIVE_ENGINE_EVENT,
			segmentIndex: this.segmentIndex,
			targets: this.targets.map((target) =>
				toEngineEventTargetData(target, EngineEventTargetObjectType.SYNC_MEDIA_SEGMENT_TARGET),
			),
		};
	}
}

/**
 * Separate from the event record, so that the change can be described without a player. The event
 * class implements it too and can be passed wherever such a change is expected.
 */
export interface SyncMediaSegmentDurationChange {
	readonly newDurationMs: number;
	readonly oldDurationMs: number;
	readonly segmentIndex: number;
}

export class SyncMediaSegmentDurationChangedEngineEvent
	extends SyncMediaEngineEvent
	implements SyncMediaSegmentDurationChange
{
	readonly newDurationMs: number;
	readonly oldDurationMs: number;
	readonly segmentIndex: number;

	constructor(record: SyncMediaEngineEventRecord & SyncMediaSegmentDurationChange) {
		super("syncMediaSegmentDurationChanged", record);
		this.newDurationMs = record.newDurationMs;
		this.oldDurationMs = record.oldDurationMs;
		this.segmentIndex = record.segmentIndex;
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			newDurationMs: this.newDurationMs,
			objectType: EngineEventDataObjectType.SYNC_MEDIA_SEGMENT_DURATION_CHANGED_EVENT,
			oldDurationMs: this.oldDurationMs,
			segmentIndex: this.segmentIndex,
		};
	}
}

/**
 * Two separate reasons to wait. They are separate flags and not one value because both can hold at
 * the same time.
 */
export interface SyncMediaWaitingEngineEventRecord extends SyncMediaEngineEventRecord {
	readonly waitingForMediaObjectRenderers: boolean;
	readonly waitingForReaderViewSynchronization: boolean;
}

export class SyncMediaWaitingEngineEvent extends SyncMediaEngineEvent {
	readonly waitingForMediaObjectRenderers: boolean;
	readonly waitingForReaderViewSynchronization: boolean;

	constructor(record: SyncMediaWaitingEngineEventRecord) {
		super("syncMediaWaiting", record);
		this.waitingForMediaObjectRenderers = record.waitingForMediaObjectRenderers;
		this.waitingForReaderViewSynchronization = record.waitingForReaderViewSynchronization;
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			objectType: EngineEventDataObjectType.SYNC_MEDIA_WAITING_ENGINE_EVENT,
			waitingForMediaObjectRenderers: this.waitingForMediaObjectRenderers,
			waitingForReaderViewSynchronization: this.waitingForReaderViewSynchronization,
		};
	}
}

export interface SyncMediaReaderViewSynchronizationStateChangedEngineEventRecord
	extends SyncMediaEngineEventRecord {
	readonly state: SyncMediaReaderViewSynchronizationState;
}

/** Player and view moved apart or came together. */
export class SyncMediaReaderViewSynchronizationStateChangedEngineEvent extends EngineEvent {
	/**
	 * This class extends EngineEvent directly, so it has no elapsed time or timeline position,
	 * although its record is based on that of the player events. A listener that needs them has to
	 * ask the player.
	 */
	readonly state: SyncMediaReaderViewSynchronizationState;
	readonly syncMediaPlayer: IEngineEventSyncMediaPlayer;

	constructor(record: SyncMediaReaderViewSynchronizationStateChangedEngineEventRecord) {
		super("syncMediaReaderViewSynchronizationStateChanged", record);
		this.state = record.state;
		this.syncMediaPlayer = record.syncMediaPlayer;
	}

	override toJSON(): EngineEventData {
		// The state is serialised by its own toJSON(), and the player again appears by name only.
		return {
			...super.toJSON(),
			syncMediaPlayerName: this.syncMediaPlayer.getName(),
			state: this.state.toJSON(),
			objectType: EngineEventDataObjectType.SYNC_MEDIA_VIEW_SYNCHRONIZATION_STATE_CHANGED_ENGINE_EVENT,
		};
	}
}
