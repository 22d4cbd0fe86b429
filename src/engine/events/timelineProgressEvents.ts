/*
 * Reports how far the making of a timeline has come. A base class that is not exported stores the
 * values, and its two subclasses fix the event type and the objectType.
 */
import { EngineEventDataObjectType } from "../../core/readingsystem/engineEventEnumerations.ts";
import {
	EngineEvent,
	type EngineEventData,
	type EngineEventRecord,
	type EngineEventType,
} from "./EngineEvent.ts";

export interface TimelineProgressEngineEventRecord extends EngineEventRecord {
	readonly timelineName: string;
	/** From 0 to 1. */
	readonly progress: number;
	/**
	 * Stated separately, so that a listener need not conclude the end from a progress of 1.
	 */
	readonly done: boolean;
}

/**
 * Has no toJSON() of its own, so each subclass has to add these three fields to its data; a new
 * subclass that left this out would serialise without them.
 */
class TimelineProgressEngineEvent extends EngineEvent {
	readonly timelineName: string;
	readonly progress: number;
	readonly done: boolean;

	constructor(type: EngineEventType, record: TimelineProgressEngineEventRecord) {
		super(type, record);
		this.timelineName = record.timelineName;
		this.progress = record.progress;
		this.done = record.done;
	}
}

export class ContentPositionTimelineCreateProgressEngineEvent extends TimelineProgressEngineEvent {
	constructor(record: TimelineProgressEngineEventRecord) {
		super("contentPositionTimelineCreateProgress", record);
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			timelineName: this.timelineName,
			done: this.done,
			objectType: EngineEventDataObjectType.CONTENT_POSITION_TIMELINE_CREATE_PROGRESS_ENGINE_EVENT,
			progress: this.progress,
		};
	}
}

/**
 * Differs from the class above only in its event type and objectType; the order of the keys has no
 * meaning.
 */
export class SyncMediaTimelineCreateProgressEngineEvent extends TimelineProgressEngineEvent {
	constructor(record: TimelineProgressEngineEventRecord) {
		super("syncMediaTimelineCreateProgress", record);
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			done: this.done,
			objectType: EngineEventDataObjectType.SYNC_MEDIA_TIMELINE_CREATE_PROGRESS_ENGINE_EVENT,
			progress: this.progress,
			timelineName: this.timelineName,
		};
	}
}
