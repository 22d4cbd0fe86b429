import { logFailure } from "../../core/logging/logFailure.ts";
import { publicationMediaElementEngineEventTypes } from "../events/documentEvents.ts";
import { ReaderViewEngineEvent } from "../events/EngineEvent.ts";
import type { EngineEventBus } from "../events/EngineEventBus.ts";
import type { ReaderView } from "./ReaderView.ts";
import type { ReaderViewState } from "./ReaderViewState.ts";
import type { IReaderViewModel } from "./readerViewModelTypes.ts";

/** Changes of the state that hosts read. */
const stateEvents = [
	"activeGestureTypeChanged",
	"activeRendererChanged",
	"activeTransformChanged",
	"canPerformGoToChanged",
	"canPerformNextChanged",
	"canPerformPreviousChanged",
	"navigationStarted",
	"navigationEnded",
	"offscreenContentRendered",
	"offscreenContentRendering",
	"rendererScrollCanceled",
	"rendererScrollEnded",
	"rendererScrollHeightChanged",
	"rendererScrollStarted",
	"rendererTransitionEnded",
	"rendererTransitionStarted",
	"visibleContentRendering",
	"visibleContentRendered",
] as const;

const contentEvents = [
	...publicationMediaElementEngineEventTypes,
	"readerDocumentLoaded",
	"readerDocumentUnloaded",
	"selectionChanged",
	"syncMediaEndReached",
	"syncMediaError",
	"syncMediaPlay",
	"syncMediaPaused",
	"syncMediaSeeking",
	"syncMediaSeeked",
	"syncMediaReaderViewSynchronizationStateChanged",
	"syncMediaTimelinePositionChanged",
	"syncMediaSegmentActive",
	"syncMediaSegmentDurationChanged",
	"syncMediaWaiting",
	"syncMediaReady",
] as const;

/** Changes of what the state keeps, since it is costly to write. */
const costlyPieceEvents = [
	["readingPositionChanged", "readingPosition"],
	["visibleRangeChanged", "visibleRange"],
	["visiblePagesChanged", "visiblePages"],
] as const;

/** Passes the events inside a view on to the engine's listeners. */
export function forwardReaderViewEvents(
	model: IReaderViewModel,
	state: ReaderViewState,
	bus: EngineEventBus,
	notice: StateNotice,
): void {
	for (const [type, costlyPiece] of costlyPieceEvents) {
		model.addEngineEventListener(type, (event) => {
			state.forget(costlyPiece);
			bus.emitAsync(event);
			notice.request();
		});
	}
	for (const type of stateEvents) {
		model.addEngineEventListener(type, (event) => {
			bus.emitAsync(event);
			notice.request();
		});
	}
	for (const type of contentEvents) {
		model.addEngineEventListener(type, (event) => bus.emitAsync(event));
	}
	// At once, so that a listener can still prevent what the key does.
	for (const type of ["keydown", "keyup"] as const) {
		model.addEngineEventListener(type, (event) => bus.emit(event));
	}
	// A navigation that ends before it was announced has no other event, but task schedulers wait for one. For all others
	// hosts hear of the end first, and then of what the view can do next.
	model.addEngineEventListener("activeNavigationTaskChanged", () => {
		if (!model.isNavigating() && !model.getReaderView().getActiveNavigationAction()) {
			notice.request();
		}
	});
}

/** Tells once after a burst of changes that the view's state is another. */
export class StateNotice {
	readonly #readerView: ReaderView;
	readonly #bus: EngineEventBus;
	#pending = false;

	constructor(readerView: ReaderView, bus: EngineEventBus) {
		this.#readerView = readerView;
		this.#bus = bus;
	}

	request(): void {
		if (this.#pending) {
			return;
		}
		this.#pending = true;
		Promise.resolve()
			.then(() => {
				this.#pending = false;
				this.#bus.emit(
					new ReaderViewEngineEvent("readerViewStateDataChanged", { readerView: this.#readerView }),
				);
			})
			.catch(logFailure);
	}
}
