/*
 * Describes happenings in a reader view as objects that a listener can read directly or have
 * serialised. Each constructor takes a record, hands it whole to the base class together with the
 * event type, and then copies its own fields from it. Where a class overrides toJSON(), it spreads
 * the data of the base class first and adds its own fields after that, so a value given here wins
 * over one of the same name from the base. Nothing is emitted here; that is left to whoever builds
 * the event.
 */
import { EngineEventDataObjectType } from "../../core/readingsystem/engineEventEnumerations.ts";
import type { NavigationAction, ReaderViewGestureType } from "../../core/readingsystem/viewEnumerations.ts";
import type { ActiveTransformData, IRenderer, ScrollInfo } from "../view/rendererTypes.ts";
import type { ViewPageProgressionTimeline } from "../view/ViewPageProgressionTimeline.ts";
import {
	type EngineEventData,
	ReaderViewEngineEvent,
	type ReaderViewEngineEventRecord,
} from "./EngineEvent.ts";

export interface NavigationStartedEngineEventRecord extends ReaderViewEngineEventRecord {
	readonly navigationAction: NavigationAction;
	readonly dueToRenderingConfigChanged: boolean;
	/** Another navigation was active when this one began. */
	readonly replacedOngoingNavigation: boolean;
}

export class NavigationStartedEngineEvent extends ReaderViewEngineEvent {
	readonly navigationAction: NavigationAction;
	readonly dueToRenderingConfigChanged: boolean;
	readonly replacedOngoingNavigation: boolean;

	constructor(record: NavigationStartedEngineEventRecord) {
		// The type is fixed here and not taken from the caller, so this record cannot go out under
		// another event name.
		super("navigationStarted", record);
		this.navigationAction = record.navigationAction;
		this.dueToRenderingConfigChanged = record.dueToRenderingConfigChanged;
		this.replacedOngoingNavigation = record.replacedOngoingNavigation;
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			dueToRenderingConfigChanged: this.dueToRenderingConfigChanged,
			navigationAction: this.navigationAction,
			objectType: EngineEventDataObjectType.NAVIGATION_STARTED_ENGINE_EVENT,
			replacedOngoingNavigation: this.replacedOngoingNavigation,
		};
	}
}

export class NavigationEndedEngineEvent extends ReaderViewEngineEvent {
	readonly navigationAction: NavigationAction;

	/**
	 * Only the action is repeated at the end. A listener that needs the two flags of the start has
	 * to keep them from "navigationStarted".
	 */
	constructor(record: ReaderViewEngineEventRecord & { readonly navigationAction: NavigationAction }) {
		super("navigationEnded", record);
		this.navigationAction = record.navigationAction;
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			navigationAction: this.navigationAction,
			objectType: EngineEventDataObjectType.NAVIGATION_ENDED_ENGINE_EVENT,
		};
	}
}

/** A scroll came to rest. A cancelled one is a plain "rendererScrollCanceled". */
export class RendererScrollEngineEvent extends ReaderViewEngineEvent {
	readonly scrollDistance: number;
	readonly scrollTop: number;
	readonly userGenerated: boolean;

	/**
	 * The scroll values lie flat beside the base fields, not in an object of their own, so a
	 * caller can spread a ScrollInfo into the record.
	 */
	constructor(record: ReaderViewEngineEventRecord & Readonly<ScrollInfo>) {
		super("rendererScrollEnded", record);
		this.scrollDistance = record.scrollDistance;
		this.scrollTop = record.scrollTop;
		this.userGenerated = record.userGenerated;
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			objectType: EngineEventDataObjectType.RENDERER_SCROLL_ENGINE_EVENT,
			scrollDistance: this.scrollDistance,
			scrollTop: this.scrollTop,
			userGenerated: this.userGenerated,
		};
	}
}

export interface ActiveGestureTypeChangedEngineEventRecord extends ReaderViewEngineEventRecord {
	/**
	 * Null means that no gesture is active. From null to a type a gesture begins, from a type to
	 * null it ends, and with two types one gesture has taken over from another.
	 */
	readonly newGestureType: ReaderViewGestureType | null;
	readonly oldGestureType: ReaderViewGestureType | null;
}

export class ActiveGestureTypeChangedEngineEvent extends ReaderViewEngineEvent {
	readonly newGestureType: ReaderViewGestureType | null;
	readonly oldGestureType: ReaderViewGestureType | null;

	constructor(record: ActiveGestureTypeChangedEngineEventRecord) {
		super("activeGestureTypeChanged", record);
		this.newGestureType = record.newGestureType;
		this.oldGestureType = record.oldGestureType;
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			newGestureType: this.newGestureType,
			objectType: EngineEventDataObjectType.ACTIVE_GESTURE_TYPE_CHANGED_ENGINE_EVENT,
			oldGestureType: this.oldGestureType,
		};
	}
}

export interface ActiveRendererChangedEngineEventRecord extends ReaderViewEngineEventRecord {
	readonly newActiveRenderer: IRenderer | null;
	readonly oldActiveRenderer: IRenderer | null;
}

/**
 * Hands out the renderers themselves, so what a listener reads from them is their state at the
 * time of reading, not at the time of the change. Either one may be null, and a listener has to
 * check before using it.
 */
export class ActiveRendererChangedEngineEvent extends ReaderViewEngineEvent {
	readonly newActiveRenderer: IRenderer | null;
	readonly oldActiveRenderer: IRenderer | null;

	constructor(record: ActiveRendererChangedEngineEventRecord) {
		super("activeRendererChanged", record);
		this.newActiveRenderer = record.newActiveRenderer;
		this.oldActiveRenderer = record.oldActiveRenderer;
	}
}

export class ReaderViewTransformEngineEvent extends ReaderViewEngineEvent {
	readonly transform: ActiveTransformData | null;

	constructor(record: ReaderViewEngineEventRecord & { readonly transform: ActiveTransformData | null }) {
		super("activeTransformChanged", record);
		this.transform = record.transform;
	}

	override toJSON(): EngineEventData {
		// The transform goes into the data as it stands, null included, whereas the timeline event
		// below asks its object for a serialised form.
		return {
			...super.toJSON(),
			objectType: EngineEventDataObjectType.READER_VIEW_TRANSFORM_ENGINE_EVENT,
			transform: this.transform,
		};
	}
}

/**
 * Both happenings carry the same data and share one class and one objectType. Only the event type
 * tells them apart, which is why that constructor takes it as an argument.
 */
export type PageProgressionTimelineEngineEventType =
	"pageProgressionTimelineRecalculated" | "pageProgressionTimelineVisibleRangeChanged";

export class PageProgressionTimelineEngineEvent extends ReaderViewEngineEvent {
	readonly pageProgressionTimeline: ViewPageProgressionTimeline;

	constructor(
		type: PageProgressionTimelineEngineEventType,
		record: ReaderViewEngineEventRecord & { readonly pageProgressionTimeline: ViewPageProgressionTimeline },
	) {
		super(type, record);
		this.pageProgressionTimeline = record.pageProgressionTimeline;
	}

	/**
	 * The event holds the timeline itself and converts it only when asked, so a listener that
	 * never serialises the event does not cause that work.
	 */
	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			objectType: EngineEventDataObjectType.PAGE_PROGRESSION_TIMELINE_ENGINE_EVENT,
			pageProgressionTimeline: this.pageProgressionTimeline.toJSON(),
		};
	}
}

export class PageProgressionTimelineRecalculatingEngineEvent extends ReaderViewEngineEvent {
	/** From 0 to 1. */
	readonly progress: number;

	/**
	 * The value is copied as given, so the caller has to supply a fraction and not a percentage: a
	 * recalculation that is a quarter done is reported as 0.25, not 25.
	 */
	constructor(record: ReaderViewEngineEventRecord & { readonly progress: number }) {
		super("pageProgressionTimelineRecalculating", record);
		this.progress = record.progress;
	}

	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			objectType: EngineEventDataObjectType.PAGE_PROGRESSION_TIMELINE_RECALCULATING_ENGINE_EVENT,
			progress: this.progress,
		};
	}
}
