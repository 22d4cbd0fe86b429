/*
 * Caches the timeline range of the visible pages, and drops and fetches it anew whenever those
 * pages change. The fetch is asynchronous, so readers get null meanwhile, and also when no page is
 * visible or the fetch fails.
 */
import { logFailure } from "../../core/logging/logFailure.ts";
import type { ISyncMediaTimeline, ISyncMediaTimelineRange } from "../contracts/timelines.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import { fetchRangeInTimeline } from "./timelineRange.ts";

/** Knows which part of a timeline lies on the pages that a view shows. */
export class SyncMediaVisibleRange {
	readonly #viewModel: IReaderViewModel;
	readonly #timeline: ISyncMediaTimeline;
	#range: ISyncMediaTimelineRange | null = null;
	/** Of the look-ups, only the last one counts. */
	#lookUps = 0;

	constructor(viewModel: IReaderViewModel, timeline: ISyncMediaTimeline) {
		this.#viewModel = viewModel;
		this.#timeline = timeline;
		viewModel.addEngineEventListener("visiblePagesChanged", this.refresh);
		this.refresh();
	}

	/** Null until it has been looked up. */
	get(): ISyncMediaTimelineRange | null {
		return this.#range;
	}

	destroy(): void {
		this.#viewModel.removeEngineEventListener("visiblePagesChanged", this.refresh);
		// Makes a look-up still under way outdated, so it can't store its range after this.
		this.#lookUps++;
	}

	readonly refresh = () => {
		this.#range = null;
		// If look-up 1 answers after look-up 2 has begun, 1 no longer equals the counter and its
		// range is discarded.
		const lookUp = ++this.#lookUps;
		this.#fetch().then((range) => {
			if (lookUp === this.#lookUps) {
				this.#range = range;
			}
		}, logFailure);
	};

	/**
	 * Being async, it turns an error thrown here into a rejection, which refresh logs.
	 */
	async #fetch(): Promise<ISyncMediaTimelineRange | null> {
		const pages = this.#viewModel.getVisiblePages();
		const [first] = pages;
		const last = pages[pages.length - 1];
		if (!first || !last) {
			return null;
		}
		const start = first.getRangeContentLocation();
		return fetchRangeInTimeline(
			this.#timeline,
			first === last ? start : start.createRangeTo(last.getRangeContentLocation()),
		);
	}
}
