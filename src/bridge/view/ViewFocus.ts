import type { ReaderView } from "../../engine/view/ReaderView.ts";
import type { FocusOptions } from "../../engine/view/renderableTypes.ts";
import { FocusTask } from "./FocusTask.ts";
import { isAtRest, restEventTypes } from "./viewRest.ts";

type FocusableView = Pick<
	ReaderView,
	"addEngineEventListener" | "focusOnReadingPosition" | "isNavigating" | "isVisibleContentRendering"
>;

/** Moves the keyboard focus for the host as soon as the page that it shall go to is there. */
export class ViewFocus {
	readonly #view: FocusableView;
	#focusTask: FocusTask | null = null;

	constructor(view: FocusableView) {
		this.#view = view;
		for (const type of restEventTypes) {
			view.addEngineEventListener(type, () => this.maybeExecuteFocusTask());
		}
	}

	/** Requests that come before the focus has moved share one outcome; the last one's options hold. */
	async focusOnReadingPosition(options: FocusOptions): Promise<void> {
		let task = this.#focusTask;
		if (task && !task.isDestroyed()) {
			task.setOptions(options);
		} else {
			task = new FocusTask(options);
			this.#focusTask = task;
		}
		this.maybeExecuteFocusTask();
		await task.getPromise();
		if (this.#focusTask === task) {
			this.#focusTask = null;
		}
	}

	maybeExecuteFocusTask(): void {
		if (isAtRest(this.#view)) {
			this.#focusTask?.execute(this.#view);
		}
	}
}
