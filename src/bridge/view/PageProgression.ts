/*
 * Finds the timeline that page requests work on, or fails if there is none. A finished count
 * leaves its timeline here together with the first publication of that moment, and getTimeline
 * falls back on it while the view has none of its own.
 */
import type { IReaderPublication } from "../../engine/contracts/publication.ts";
import type { ReaderView } from "../../engine/view/ReaderView.ts";
import type { ViewPageProgressionTimeline } from "../../engine/view/ViewPageProgressionTimeline.ts";
import { NativeSdkError } from "../bridgeErrors.ts";

type CountedView = Pick<
	ReaderView,
	"addEngineEventListener" | "getPageProgressionTimeline" | "getReaderPublications"
>;

/** The page numbers of the view. While the pages of a book are counted anew, its last numbers hold until their layout is gone. */
export class PageProgression {
	readonly #view: CountedView;
	#lastPageProgressionTimeline: ViewPageProgressionTimeline | null = null;
	#lastPublication: IReaderPublication | undefined;

	constructor(view: CountedView) {
		this.#view = view;
		view.addEngineEventListener("pageProgressionTimelineRecalculated", (event) => {
			this.#lastPageProgressionTimeline = event.pageProgressionTimeline;
			[this.#lastPublication] = view.getReaderPublications();
		});
	}

	getTimeline(): ViewPageProgressionTimeline {
		const [publication] = this.#view.getReaderPublications();
		// Compared by identity: once the view shows another first publication, the kept timeline
		// no longer counts, as its page numbers belong to the book before.
		const lastTimeline = publication === this.#lastPublication ? this.#lastPageProgressionTimeline : null;
		// The view's own timeline goes first.
		const timeline = this.#view.getPageProgressionTimeline() ?? lastTimeline;
		if (!timeline) {
			throw new NativeSdkError("PAGE_PROGRESSION_TIMELINE_NOT_AVAILABLE");
		}
		return timeline;
	}
}
