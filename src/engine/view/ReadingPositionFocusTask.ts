/*
 * Waits for a moment when a page can take the focus, then asks that page once and passes its
 * outcome on through a promise. The conditions are checked on construction and again after each
 * awaited event. Destroying the task while it waits rejects the promise, so callers must be ready
 * for an abort.
 */
import { LumestraErrorType } from "../../core/errors/LumestraError.ts";
import { RenderableState } from "../../core/readingsystem/viewEnumerations.ts";
import { EngineError } from "../EngineError.ts";
import type { IReaderViewModel } from "./readerViewModelTypes.ts";
import type { FocusOptions } from "./renderableTypes.ts";

const awaitedEvents = [
	"visibleContentRendered",
	"visiblePagesChanged",
	"navigationEnded",
	"readingPositionChanged",
	"activeNavigationTaskChanged",
] as const;

/** Moves the keyboard focus to the reading position, once the view is at rest and shows it. */
export class ReadingPositionFocusTask {
	readonly #model: IReaderViewModel;
	readonly #options: FocusOptions;
	readonly #promise: Promise<void>;
	/**
	 * Kept in a field because removal needs the very function that was added.
	 */
	readonly #check = () => this.#focusWhenReady();
	#fulfil!: () => void;
	#reject!: (error: unknown) => void;
	#started = false;
	#running = true;

	constructor(model: IReaderViewModel, options: FocusOptions) {
		this.#model = model;
		this.#options = options;
		this.#promise = new Promise((resolve, reject) => {
			this.#fulfil = resolve;
			this.#reject = reject;
		});
		for (const type of awaitedEvents) {
			model.addEngineEventListener(type, this.#check);
		}
		// The view may already be at rest, and then no awaited event need follow.
		this.#focusWhenReady();
	}

	getPromise(): Promise<void> {
		return this.#promise;
	}

	isRunning(): boolean {
		return this.#running;
	}

	destroy(): void {
		this.#end();
		this.#reject(new EngineError(LumestraErrorType.ABORTED));
	}

	#focusWhenReady(): void {
		const model = this.#model;
		const position = model.getReadingPosition();
		if (this.#started || model.isVisibleContentRendering() || model.isNavigating() || !position) {
			return;
		}
		const page = model.getVisiblePages().find((each) => each.getRangeContentLocation().contains(position));
		if (page?.isRenderingCompleted() && page.getState() === RenderableState.VISIBLE) {
			// Events can still arrive while the page is focusing; the flag keeps them from
			// starting a second attempt.
			this.#started = true;
			// The listeners go before the promise settles, whether focusing worked or failed, so
			// whoever awaits it finds isRunning false.
			page
				.focusOnContentLocation(position, this.#options)
				.finally(() => this.#end())
				.then(this.#fulfil, this.#reject);
		}
	}

	#end(): void {
		this.#running = false;
		for (const type of awaitedEvents) {
			this.#model.removeEngineEventListener(type, this.#check);
		}
	}
}
