/*
 * Builds a view model around real listener, option, page tracking and property objects, with a
 * stub for the view. The setters for the rendering flags emit events, which are first listed and
 * then delivered to the registered listeners. The model and the view stub read the same flags, so
 * they agree at all times.
 */
import type { IReaderDocument } from "../../src/engine/contracts/publication.ts";
import type { EngineEvent, EngineEventType } from "../../src/engine/events/EngineEvent.ts";
import {
	deliverToListeners,
	type EngineEventListener,
	EngineEventListenerRegistry,
} from "../../src/engine/events/EngineEventListenerRegistry.ts";
import type { ReaderView } from "../../src/engine/view/ReaderView.ts";
import { ReaderViewPropertyStore } from "../../src/engine/view/ReaderViewPropertyStore.ts";
import type { IReaderViewModel } from "../../src/engine/view/readerViewModelTypes.ts";
import {
	completeReaderViewOptions,
	type PartialReaderViewOptions,
} from "../../src/engine/view/readerViewOptions.ts";
import { LoadedPageTracker } from "../../src/engine/view/runtime/LoadedPageTracker.ts";

export interface FakeReaderViewModelParts {
	direction?: "LTR" | "RTL";
	options?: PartialReaderViewOptions;
	readerDocuments?: readonly IReaderDocument[];
}

/** The part of a view's model that page streams and runtime hosts use. `events` lists what it emitted. */
export function createFakeReaderViewModel(parts: FakeReaderViewModelParts = {}) {
	const registry = new EngineEventListenerRegistry();
	const options = completeReaderViewOptions(parts.options ?? {});
	// Shared by `model` and `readerView`, and written only by `set`.
	const rendering = { visible: false, offscreen: false, transitioning: false };
	const events: string[] = [];
	const readerView = {
		getActiveGestureType: () => null,
		getName: () => options.name,
		// The engine knows this one view. The reference to itself is harmless, as it is read only
		// when called.
		getReadingSystemEngine: () => ({ getReaderViews: () => [readerView] }),
		isNavigating: () => false,
		isOffscreenContentRendering: () => rendering.offscreen,
		isRendererTransitioning: () => rendering.transitioning,
		isScrolling: () => false,
		isVisibleContentRendering: () => rendering.visible,
		refresh: () => {},
	} as unknown as ReaderView;
	const emit = (event: EngineEvent) => {
		// Listed before delivery, so events that a listener emits in turn follow the one that
		// caused them.
		events.push(event.type);
		deliverToListeners(event, registry.get(event.type));
	};
	const set = (flag: keyof typeof rendering, value: boolean, names: [EngineEventType, EngineEventType]) => {
		// Setting the same value again emits nothing: visible set to true, true and false gives
		// one "visibleContentRendering" and one "visibleContentRendered".
		if (rendering[flag] !== value) {
			// Changed before the event goes out, so a listener asking the model sees the new
			// value.
			rendering[flag] = value;
			emit({ type: value ? names[0] : names[1], immediatePropagationStopped: false } as EngineEvent);
		}
	};
	const model = {
		addEngineEventListener: (type: EngineEventType, listener: EngineEventListener) =>
			registry.add(type, listener),
		removeEngineEventListener: (type: EngineEventType, listener: EngineEventListener) =>
			registry.remove(type, listener),
		emit,
		getEngineEventDispatcher: () => ({}),
		// Refers to a constant assigned further down, which works only because nobody calls this
		// before then; the same holds for the property store.
		getLoadedPageTracker: () => tracker,
		getOptions: () => options,
		getPageProgressionDirection: () => parts.direction ?? "LTR",
		getPropertyStore: () => propertyStore,
		getReaderDocuments: () => parts.readerDocuments ?? [],
		getReaderPublications: () => [],
		getReaderView: () => readerView,
		isOffscreenContentRendering: () => rendering.offscreen,
		isRendererTransitioning: () => rendering.transitioning,
		isVisibleContentRendering: () => rendering.visible,
		setOffscreenContentRendering: (value: boolean) =>
			set("offscreen", value, ["offscreenContentRendering", "offscreenContentRendered"]),
		setRendererTransitioning: (value: boolean) =>
			set("transitioning", value, ["rendererTransitionStarted", "rendererTransitionEnded"]),
		setVisibleContentRendering: (value: boolean) =>
			set("visible", value, ["visibleContentRendering", "visibleContentRendered"]),
		updateCanPerform: () => {},
	} as unknown as IReaderViewModel;
	// The tracker and the store need the model, and the model hands them out, so they are made
	// after it. Calling getLoadedPageTracker before this line has finished would throw a
	// ReferenceError.
	const tracker = new LoadedPageTracker(model);
	const propertyStore = new ReaderViewPropertyStore(model, null);
	return { events, model, propertyStore, tracker };
}
