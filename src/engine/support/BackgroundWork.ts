import { longWorkMs } from "../../core/tasks/restAfterLongWork.ts";
import type { ReadingSystemEngine } from "../ReadingSystemEngine.ts";
import type { ReaderView } from "../view/ReaderView.ts";

/** Long work in small steps: it can rest wherever it yields. */
export type StepwiseWork<Result> = Generator<void, Result>;

/** What the reader may be busy with. Work behind the page stands still meanwhile. */
export interface BusyConditions {
	readonly pauseOnOffscreenContentRendering: boolean;
	readonly pauseOnReaderViewGesture: boolean;
	readonly pauseOnReaderViewNavigation: boolean;
	readonly pauseOnVisibleContentRendering: boolean;
}

export const allBusyConditions: BusyConditions = {
	pauseOnOffscreenContentRendering: true,
	pauseOnReaderViewGesture: true,
	pauseOnReaderViewNavigation: true,
	pauseOnVisibleContentRendering: true,
};

export function finishWork<Result>(work: StepwiseWork<Result>): Result {
	for (;;) {
		const step = work.next();
		if (step.done) {
			return step.value;
		}
	}
}

/** For work that the next page waits for. Background work takes its rests sooner. */
export async function finishUrgentWork<Result>(
	work: StepwiseWork<Result>,
	stretchMs = longWorkMs,
): Promise<Result> {
	for (;;) {
		const restTime = performance.now() + stretchMs;
		do {
			const step = work.next();
			if (step.done) {
				return step.value;
			}
		} while (performance.now() < restTime);
		await new Promise((resolve) => setTimeout(resolve));
	}
}

type EngineWithViews = Pick<ReadingSystemEngine, "getReaderViews">;

/** Fits into a frame beside its drawing, on phones too. */
const sliceMs = 10;

/** How soon a busy reader is looked at again. Not every way to rest has an event of its own. */
const lookAgainMs = 30;

/** The page has one thread, so all long work shares one slice. */
let sliceEnd = 0;

/** Whether the page got to do something else since the slice began. */
let hasRested = true;

function beginSlice(): void {
	sliceEnd = performance.now() + sliceMs;
	if (hasRested) {
		hasRested = false;
		void waitForTask(0).then(() => {
			hasRested = true;
		});
	}
}

/** Does long work bit by bit, so that the page can paint and answer in between. */
export class BackgroundWork {
	readonly #engine: EngineWithViews | null;
	readonly #conditions: BusyConditions;

	/** Without an engine it never stands still: for work that the reader himself waits for. */
	constructor(engine: EngineWithViews | null = null, conditions = allBusyConditions) {
		this.#engine = engine;
		this.#conditions = conditions;
	}

	/**
	 * Awaited between the steps of work that can't be a generator. There is nothing to await while the slice lasts. Of urgent work
	 * the reader sees nothing until it is done, so that no time may be lost.
	 */
	rest(isUrgent = false): Promise<void> | undefined {
		if (performance.now() < sliceEnd && !this.#isReaderBusy()) {
			return undefined;
		}
		if (this.#engine || !hasRested) {
			return this.#waitForSlice(isUrgent);
		}
		beginSlice();
		return undefined;
	}

	/** Fails with what the work throws. Who no longer wants the result ends the work from inside. */
	async run<Result>(work: StepwiseWork<Result>): Promise<Result> {
		for (;;) {
			await this.rest();
			do {
				const step = work.next();
				if (step.done) {
					return step.value;
				}
			} while (performance.now() < sliceEnd);
		}
	}

	async #waitForSlice(isUrgent: boolean): Promise<void> {
		let waitMs = 0;
		do {
			await (isUrgent && waitMs === 0 ? waitForMessage() : waitForTask(waitMs));
			waitMs = lookAgainMs;
		} while (this.#isReaderBusy());
		beginSlice();
	}

	#isReaderBusy(): boolean {
		const views = this.#engine?.getReaderViews() ?? [];
		return views.some(
			(view) => isViewBusy(view, this.#conditions) || view.isRendererTransitioning() || view.isScrolling(),
		);
	}
}

function isPageHidden(): boolean {
	return typeof document !== "undefined" && document.hidden;
}

/** The timers of a hidden page run once a second or less. */
function waitForTask(delayMs: number): Promise<void> {
	return delayMs === 0 && isPageHidden()
		? waitForMessage()
		: new Promise((resolve) => setTimeout(resolve, delayMs));
}

/** Comes at once, while timers that follow each other wait 4 ms each. */
function waitForMessage(): Promise<void> {
	return new Promise((resolve) => {
		const { port1, port2 } = new MessageChannel();
		port1.onmessage = () => {
			port1.close();
			resolve();
		};
		port2.postMessage(null);
	});
}

export function isViewBusy(view: ReaderView, conditions: BusyConditions): boolean {
	const isBusy =
		(conditions.pauseOnOffscreenContentRendering && view.isOffscreenContentRendering()) ||
		(conditions.pauseOnReaderViewGesture && view.getActiveGestureType() !== null) ||
		(conditions.pauseOnReaderViewNavigation && view.isNavigating()) ||
		(conditions.pauseOnVisibleContentRendering && view.isVisibleContentRendering());
	// Browsers hold back the frames and timers of a hidden page, so that it may stay busy until the app shows it again.
	return isBusy && !isPageHidden();
}
