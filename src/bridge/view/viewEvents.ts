/*
 * Subscribes to the events of the view and sends the host a message for each, built at the moment
 * the event comes. Events of one kind share a message type, and most messages carry the event's
 * own JSON form. State changes are the exception: their message is made from the whole view by a
 * ModelStateReporter, which remembers the state sent before. Pictures in long data URLs are taken
 * out of pointer events on the way.
 */
import { publicationMediaElementEngineEventTypes } from "../../engine/events/documentEvents.ts";
import type { EngineEventData, EngineEventType } from "../../engine/events/EngineEvent.ts";
import type { EngineEventMap } from "../../engine/events/EngineEventMap.ts";
import type { ReaderView } from "../../engine/view/ReaderView.ts";
import type { BridgePayload } from "../envelopes.ts";
import { ModelStateReporter } from "./ModelStateReporter.ts";

/** A longer picture in a data URL costs more than it tells the host, at every move of a finger. */
const maxDataUrlLength = 1_000_000;

/** Tells the host what happens in the view, one message for each event. */
export function forwardViewEvents(view: ReaderView, send: (message: BridgePayload) => void): void {
	// Types listed together share one createMessage, which may use just what their events have in
	// common.
	const forward = <Type extends EngineEventType>(
		types: readonly Type[],
		createMessage: (event: EngineEventMap[Type]) => BridgePayload,
	) => {
		for (const type of types) {
			// Message and sending follow each other within the listener, so the host gets messages
			// in the order of the events.
			view.addEngineEventListener(type, (event) => send(createMessage(event)));
		}
	};
	// One reporter for the lifetime of the view, as its flags compare each state with the one sent
	// before.
	const state = new ModelStateReporter();

	// The event serves as a signal alone; the state is read from the view.
	forward(["readerViewStateDataChanged"], () => state.createMessage(view.toJSON()));
	forward(["navigationStarted"], (event) => ({
		type: "IViewNavigationStartedEngineEventNotification",
		navigationStartedEvent: event.toJSON(),
	}));
	forward(["navigationEnded"], (event) => ({
		type: "IViewNavigationEndedEngineEventNotification",
		navigationEndedEvent: event.toJSON(),
	}));
	// The default is prevented for each intent before the host is told, so following a link takes
	// a request of its own from the host.
	forward(["navigationIntent"], (event) => {
		// The host decides whether a link is followed.
		event.preventDefault();
		return { type: "IViewNavigationIntentNotification", navigationIntentEvent: event.toJSON() };
	});

	forward(["click"], (event) => ({
		type: "IViewMouseEngineEventNotification",
		mouseEngineEvent: event.toJSON(),
	}));
	forward(["pointerdown", "pointermove", "pointerup", "pointercancel"], (event) => ({
		type: "IViewPointerEngineEventNotification",
		pointerEngineEvent: withoutLargeMedia(event.toJSON()),
	}));
	forward(["keydown", "keyup"], (event) => ({
		type: "IViewKeyboardEngineEventNotification",
		event: event.toJSON(),
	}));
	forward(["activeGestureTypeChanged"], (event) => ({
		type: "IViewActiveGestureTypeChangedNotification",
		event: event.toJSON(),
	}));
	forward(["selectionChanged"], (event) => ({
		type: "IViewSelectionChangedNotification",
		selectionChangedEvent: event.toJSON(),
	}));

	forward(publicationMediaElementEngineEventTypes, (event) => ({
		type: "IViewMediaElementEventNotification",
		event: event.toJSON(),
	}));

	forward(["pageProgressionTimelineRecalculating"], ({ progress }) => ({
		type: "IViewPageProgressionTimelineRecalculatingNotification",
		progress,
	}));
	forward(["pageProgressionTimelineRecalculated"], ({ pageProgressionTimeline }) => ({
		type: "IViewPageProgressionTimelineRecalculatedNotification",
		pageProgressionTimeline: pageProgressionTimeline.toJSON(),
	}));
	// Sends the visible range alone, as the rest of the timeline went out when it was counted.
	forward(["pageProgressionTimelineVisibleRangeChanged"], ({ pageProgressionTimeline }) => ({
		type: "IViewPageProgressionTimelineVisibleRangeChangedNotification",
		visibleRange: pageProgressionTimeline.getVisibleTimelineRange(),
	}));

	// Both share a message type, so eventType is what tells a start from a cancellation.
	forward(["rendererScrollStarted", "rendererScrollCanceled"], ({ type }) => ({
		type: "IViewRendererScrollEventNotification",
		eventType: type,
	}));
	forward(["rendererScrollEnded"], (event) => ({
		type: "IViewRendererScrollEndedEventNotification",
		event: event.toJSON(),
	}));
}

export function withoutLargeMedia(event: EngineEventData): EngineEventData {
	const resource = event.mediaResource as { isDataUrl?: unknown; resourceUrl?: unknown } | null;
	// A URL of exactly 1,000,000 characters still passes; one more and it is dropped. Resources
	// that aren't data URLs pass at any length.
	const isLarge =
		resource?.isDataUrl === true &&
		typeof resource.resourceUrl === "string" &&
		resource.resourceUrl.length > maxDataUrlLength;
	// Changes a copy and leaves the given data as it was. The host then sees null, as for an event
	// without a resource.
	return isLarge ? { ...event, mediaResource: null } : event;
}
