/*
 * Ties the name of an event to the class of the object that its listeners receive, at compile time
 * alone: the imports are types, so nothing of this remains at run time. Families of names that
 * share one class come in as a Record over their union, and the remaining names are written out as
 * members. The listener registry and the event sources index the map with the type they are given,
 * so a listener for "click" is checked against MouseEngineEvent and one for "keydown" against
 * KeyboardEngineEvent. The registry then stores listeners under the general listener type, so a
 * wrong pairing here shows up only when a listener reads a property that its event lacks.
 */
import type {
	ReaderViewAnnotationEngineEvent,
	ReaderViewAnnotationEngineEventType,
	ReaderViewAnnotationMouseEngineEvent,
	ReaderViewAnnotationMouseEngineEventType,
	ReaderViewAnnotationPointerEngineEvent,
	ReaderViewAnnotationPointerEngineEventType,
} from "./annotationEvents.ts";
import type {
	NavigationIntentEngineEvent,
	PublicationMediaElementEngineEvent,
	PublicationMediaElementEngineEventType,
	ReaderDocumentEngineEvent,
	ReaderDocumentEngineEventType,
	SelectionChangedEngineEvent,
} from "./documentEvents.ts";
import type { PlainReaderViewEngineEventType, ReaderViewEngineEvent } from "./EngineEvent.ts";
import type {
	KeyboardEngineEvent,
	KeyboardEngineEventType,
	MouseEngineEvent,
	MouseEngineEventType,
	PointerEngineEvent,
	PointerEngineEventType,
} from "./inputEvents.ts";
import type {
	InternalReaderViewEvent,
	InternalReaderViewEventType,
	RenderablePageInternalEvent,
	RenderablePageInternalEventType,
} from "./internalReaderViewEvents.ts";
import type {
	ActiveGestureTypeChangedEngineEvent,
	ActiveRendererChangedEngineEvent,
	NavigationEndedEngineEvent,
	NavigationStartedEngineEvent,
	PageProgressionTimelineEngineEvent,
	PageProgressionTimelineEngineEventType,
	PageProgressionTimelineRecalculatingEngineEvent,
	ReaderViewTransformEngineEvent,
	RendererScrollEngineEvent,
} from "./readerViewEvents.ts";
import type {
	SyncMediaEngineEvent,
	SyncMediaEngineEventType,
	SyncMediaErrorEngineEvent,
	SyncMediaReaderViewSynchronizationStateChangedEngineEvent,
	SyncMediaSegmentActiveEngineEvent,
	SyncMediaSegmentDurationChangedEngineEvent,
	SyncMediaWaitingEngineEvent,
} from "./syncMediaEvents.ts";
import type {
	ContentPositionTimelineCreateProgressEngineEvent,
	SyncMediaTimelineCreateProgressEngineEvent,
} from "./timelineProgressEvents.ts";

/** The class of event that each event type is sent with. */
export interface EngineEventMap
	extends Record<PlainReaderViewEngineEventType, ReaderViewEngineEvent>,
		Record<MouseEngineEventType, MouseEngineEvent>,
		Record<PointerEngineEventType, PointerEngineEvent>,
		Record<KeyboardEngineEventType, KeyboardEngineEvent>,
		Record<PublicationMediaElementEngineEventType, PublicationMediaElementEngineEvent>,
		Record<ReaderDocumentEngineEventType, ReaderDocumentEngineEvent>,
		Record<PageProgressionTimelineEngineEventType, PageProgressionTimelineEngineEvent>,
		Record<ReaderViewAnnotationEngineEventType, ReaderViewAnnotationEngineEvent>,
		Record<ReaderViewAnnotationMouseEngineEventType, ReaderViewAnnotationMouseEngineEvent>,
		Record<ReaderViewAnnotationPointerEngineEventType, ReaderViewAnnotationPointerEngineEvent>,
		Record<SyncMediaEngineEventType, SyncMediaEngineEvent>,
		Record<InternalReaderViewEventType, InternalReaderViewEvent>,
		Record<RenderablePageInternalEventType, RenderablePageInternalEvent> {
	/**
	 * A member written here must be assignable to what a Record above gives for the same name,
	 * because an interface may narrow an inherited property but not contradict it. Putting one
	 * name into two of the unions with different classes fails to compile unless it is declared
	 * again here with a type that fits both.
	 */
	activeGestureTypeChanged: ActiveGestureTypeChangedEngineEvent;
	activeRendererChanged: ActiveRendererChangedEngineEvent;
	activeTransformChanged: ReaderViewTransformEngineEvent;
	contentPositionTimelineCreateProgress: ContentPositionTimelineCreateProgressEngineEvent;
	navigationEnded: NavigationEndedEngineEvent;
	/**
	 * The default action tests for this very class with instanceof. An event of this name built
	 * from another class would still reach its listeners, but the default action would not turn
	 * the view.
	 */
	navigationIntent: NavigationIntentEngineEvent;
	navigationStarted: NavigationStartedEngineEvent;
	pageProgressionTimelineRecalculating: PageProgressionTimelineRecalculatingEngineEvent;
	rendererScrollEnded: RendererScrollEngineEvent;
	/**
	 * The class sets this name in its own constructor, so no caller can send it under another one.
	 */
	selectionChanged: SelectionChangedEngineEvent;
	syncMediaError: SyncMediaErrorEngineEvent;
	syncMediaReaderViewSynchronizationStateChanged: SyncMediaReaderViewSynchronizationStateChangedEngineEvent;
	syncMediaSegmentActive: SyncMediaSegmentActiveEngineEvent;
	syncMediaSegmentDurationChanged: SyncMediaSegmentDurationChangedEngineEvent;
	syncMediaTimelineCreateProgress: SyncMediaTimelineCreateProgressEngineEvent;
	syncMediaWaiting: SyncMediaWaitingEngineEvent;
}
