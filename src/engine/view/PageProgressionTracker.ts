/*
 * Turns the page counts of the current renderer runtime into a timeline and tells the event bus
 * how far that has come. Two things must meet before a timeline exists: counts, which arrive
 * asynchronously, and at least one visible page. Whichever comes last leads to the timeline
 * through the same handler. A new runtime throws away counts and timeline, and work begun for the
 * earlier one finds its entry replaced and drops its result.
 */
import { logFailure } from "../../core/logging/logFailure.ts";
import type { EngineEventBus } from "../events/EngineEventBus.ts";
import {
	PageProgressionTimelineEngineEvent,
	type PageProgressionTimelineEngineEventType,
	PageProgressionTimelineRecalculatingEngineEvent,
} from "../events/readerViewEvents.ts";
import type { IReaderViewModel, RendererRuntimeEntry } from "./readerViewModelTypes.ts";
import { ViewPageProgressionTimeline } from "./ViewPageProgressionTimeline.ts";

/** Has the pages counted, once for each runtime, and keeps the timeline that numbers them. */
export class PageProgressionTracker {
	readonly #model: IReaderViewModel;
	readonly #bus: EngineEventBus;
	/**
	 * Doubles as a token: set before the first await, it keeps a second call from counting the
	 * same runtime again, and compared after each await it shows whether the result is still
	 * wanted.
	 */
	#countedEntry: RendererRuntimeEntry | null = null;
	#pageCounts: readonly number[] | null = null;
	#timeline: ViewPageProgressionTimeline | null = null;

	constructor(model: IReaderViewModel, bus: EngineEventBus) {
		this.#model = model;
		this.#bus = bus;
		// Reads the options at each call, so a changed setting counts from the next event on.
		const waitsForPages = () =>
			model.getOptions().pageProgressionTimelineOptions.delayRecalculationUntilPagesVisible;
		model.addEngineEventListener("activeRendererRuntimeConfigChanged", () => {
			this.#countedEntry = null;
			this.#pageCounts = null;
			this.#timeline = null;
			if (!waitsForPages()) {
				this.#count().catch(logFailure);
			}
		});
		model.addEngineEventListener("visibleContentRendered", () => {
			// The event also ends the work of a runtime that is about to go.
			if (waitsForPages() && model.getCurrentRuntimeEntry()?.host.hasRenderedVisibleContent()) {
				// This event can come repeatedly for one runtime; the check against the counted
				// entry lets only the first one start a count.
				this.#count().catch(logFailure);
			}
		});
		model.addEngineEventListener("visiblePagesChanged", () => this.#handleVisiblePages());
	}

	getTimeline(): ViewPageProgressionTimeline | null {
		return this.#timeline;
	}

	async #count(): Promise<void> {
		const model = this.#model;
		const entry = model.getCurrentRuntimeEntry();
		const { enabled, forceCompleteRendition } = model.getOptions().pageProgressionTimelineOptions;
		if (!enabled || !entry || entry === this.#countedEntry) {
			return;
		}
		// Stays set when the count fails, so the same runtime is not counted a second time.
		this.#countedEntry = entry;
		this.#tellProgress(0);
		// Even an estimate reads the whole book.
		await entry.host.waitUntilReaderHasPage();
		if (entry !== this.#countedEntry) {
			return;
		}
		const pageCounts = await entry.pageStream.fetchNumberOfPagesPerReaderDocument(
			!forceCompleteRendition,
			(progress) => {
				if (entry === this.#countedEntry) {
					this.#tellProgress(progress);
				}
			},
		);
		if (entry === this.#countedEntry) {
			this.#pageCounts = pageCounts;
			this.#handleVisiblePages();
		}
	}

	#handleVisiblePages(): void {
		const visiblePages = this.#model.getVisiblePages();
		// Without visible pages an existing timeline stays as it is, and finished counts wait for
		// the next change of the visible pages.
		if (visiblePages.length === 0) {
			return;
		}
		if (this.#timeline) {
			if (this.#timeline.updateVisibleTimelineRange(visiblePages)) {
				this.#tell("pageProgressionTimelineVisibleRangeChanged", this.#timeline);
			}
		} else if (this.#pageCounts && this.#countedEntry) {
			this.#tellProgress(1);
			// Stored before the two events go out, so that a listener asking for the timeline
			// already gets this one.
			this.#timeline = new ViewPageProgressionTimeline(
				this.#pageCounts,
				this.#countedEntry.pageStream,
				visiblePages,
				this.#model,
			);
			this.#tell("pageProgressionTimelineRecalculated", this.#timeline);
			this.#tell("pageProgressionTimelineVisibleRangeChanged", this.#timeline);
		}
	}

	#tellProgress(progress: number): void {
		const readerView = this.#model.getReaderView();
		this.#bus.emitAsync(new PageProgressionTimelineRecalculatingEngineEvent({ readerView, progress }));
	}

	#tell(
		type: PageProgressionTimelineEngineEventType,
		pageProgressionTimeline: ViewPageProgressionTimeline,
	): void {
		const readerView = this.#model.getReaderView();
		this.#bus.emitAsync(
			new PageProgressionTimelineEngineEvent(type, { readerView, pageProgressionTimeline }),
		);
	}
}
