import type { ReaderView } from "../../engine/view/ReaderView.ts";
import type { ViewPageProgressionTimeline } from "../../engine/view/ViewPageProgressionTimeline.ts";
import { NativeSdkError } from "../bridgeErrors.ts";

type CountedView = Pick<ReaderView, "addEngineEventListener" | "getPageProgressionTimeline">;

/** The page numbers of the view. While pages are counted anew, the last numbers hold. */
export class PageProgression {
	readonly #view: CountedView;
	#lastTimeline: ViewPageProgressionTimeline | null = null;

	constructor(view: CountedView) {
		this.#view = view;
		view.addEngineEventListener("pageProgressionTimelineRecalculated", (event) => {
			this.#lastTimeline = event.pageProgressionTimeline;
		});
	}

	getTimeline(): ViewPageProgressionTimeline {
		const timeline = this.#view.getPageProgressionTimeline() ?? this.#lastTimeline;
		if (!timeline) {
			throw new NativeSdkError("PAGE_PROGRESSION_TIMELINE_NOT_AVAILABLE");
		}
		return timeline;
	}
}
