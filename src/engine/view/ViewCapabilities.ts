/*
 * Remembers which navigation actions are possible and emits an event when going to a place, to the
 * next page or to the previous page becomes possible or stops being so. Apart from CURRENT, the
 * answers are a snapshot that changes only when update is called.
 */
import { NavigationAction } from "../../core/readingsystem/viewEnumerations.ts";
import { type PlainReaderViewEngineEventType, ReaderViewEngineEvent } from "../events/EngineEvent.ts";
import type { IReaderViewModel } from "./readerViewModelTypes.ts";

/**
 * CURRENT is left out because canPerform works it out on the spot.
 */
type CountedAction = Exclude<NavigationAction, "CURRENT">;

/** What a view can do next. Between navigations that is what its runtime reports. */
export class ViewCapabilities {
	readonly #model: IReaderViewModel;
	#possible: Record<CountedAction, boolean> = {
		GOTO: false,
		NEXT_CONTENT_RANGE: false,
		NEXT_RENDERABLE_PAGE: false,
		PREVIOUS_CONTENT_RANGE: false,
		PREVIOUS_RENDERABLE_PAGE: false,
	};

	constructor(model: IReaderViewModel) {
		this.#model = model;
	}

	canPerform(action: NavigationAction): boolean {
		return action === NavigationAction.CURRENT
			? this.#model.getCurrentRuntimeEntry() !== null && !this.#model.isRendererTransitioning()
			: this.#possible[action];
	}

	update(canGoTo: boolean): void {
		const model = this.#model;
		// During a navigation the runtime isn't asked, so the next and previous entries turn false
		// while GOTO follows canGoTo. If NEXT_RENDERABLE_PAGE was true before,
		// canPerformNextChanged goes out.
		const reported =
			canGoTo && !model.isNavigating()
				? model.getCurrentRuntimeEntry()?.host.getPossibleNavigationActions()
				: undefined;
		const previous = this.#possible;
		const possible = {
			GOTO: canGoTo,
			NEXT_CONTENT_RANGE: reported?.nextContentRange ?? false,
			NEXT_RENDERABLE_PAGE: reported?.nextRenderablePage ?? false,
			PREVIOUS_CONTENT_RANGE: reported?.previousContentRange ?? false,
			PREVIOUS_RENDERABLE_PAGE: reported?.previousRenderablePage ?? false,
		};
		// Stored before the first event, so that a listener calling canPerform gets the new
		// answers.
		this.#possible = possible;
		const tell = (type: PlainReaderViewEngineEventType, action: CountedAction) => {
			if (possible[action] !== previous[action]) {
				model.emit(new ReaderViewEngineEvent(type, { readerView: model.getReaderView() }));
			}
		};
		tell("canPerformGoToChanged", NavigationAction.GOTO);
		tell("canPerformNextChanged", NavigationAction.NEXT_RENDERABLE_PAGE);
		tell("canPerformPreviousChanged", NavigationAction.PREVIOUS_RENDERABLE_PAGE);
	}
}
