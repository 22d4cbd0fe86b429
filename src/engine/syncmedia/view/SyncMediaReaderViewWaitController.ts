import {
	SyncMediaPositionRelativeToVisibleRange,
	SyncMediaReaderViewSynchronizationWaitBehavior,
	SyncMediaSyncEventTrigger,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { SyncMediaReaderViewSynchronizationStateChangedEngineEvent } from "../../events/syncMediaEvents.ts";
import type { IReaderViewModel } from "../../view/readerViewModelTypes.ts";
import type { SyncMediaPlayerCore } from "../SyncMediaPlayerCore.ts";
import type { SyncMediaReaderViewSynchronizationState } from "./SyncMediaReaderViewSynchronizationState.ts";

const { NEXT, NO_MATCHING_DOCUMENT, PREVIOUS, VISIBLE } = SyncMediaPositionRelativeToVisibleRange;
const { DONT_WAIT, WAIT_OUTSIDE_VISIBLE } = SyncMediaReaderViewSynchronizationWaitBehavior;

/** Holds a player while its view doesn't show what would play. */
export class SyncMediaReaderViewWaitController {
	readonly #core: SyncMediaPlayerCore;
	readonly #viewModel: IReaderViewModel;
	#behavior: SyncMediaReaderViewSynchronizationWaitBehavior;

	constructor(
		core: SyncMediaPlayerCore,
		viewModel: IReaderViewModel,
		behavior: SyncMediaReaderViewSynchronizationWaitBehavior,
	) {
		this.#core = core;
		this.#viewModel = viewModel;
		this.#behavior = behavior;
		viewModel.addEngineEventListener(
			"syncMediaReaderViewSynchronizationStateChanged",
			this.#handleStateChange,
		);
		// Until the first state tells where the two stand.
		core.setHeld(behavior !== DONT_WAIT);
	}

	destroy(): void {
		this.#viewModel.removeEngineEventListener(
			"syncMediaReaderViewSynchronizationStateChanged",
			this.#handleStateChange,
		);
		this.release();
	}

	/** Until the next state. Listeners of the view may call it: they hear of a state after this controller. */
	release(): void {
		this.#core.setHeld(false);
	}

	/** Takes effect at the next state, unless it is not to wait. */
	setReaderViewSynchronizationWaitBehavior(behavior: SyncMediaReaderViewSynchronizationWaitBehavior): void {
		this.#behavior = behavior;
		if (behavior === DONT_WAIT) {
			this.release();
		}
	}

	readonly #handleStateChange = ({
		state,
	}: SyncMediaReaderViewSynchronizationStateChangedEngineEvent): void => {
		const held = isPlayerToWait(state, this.#behavior);
		if (held !== null) {
			this.#core.setHeld(held);
		}
	};
}

/** Null leaves it as it is. */
function isPlayerToWait(
	state: SyncMediaReaderViewSynchronizationState,
	behavior: SyncMediaReaderViewSynchronizationWaitBehavior,
): boolean | null {
	const relativePosition = state.mediaPlayerPositionRelativeToVisibleRange;
	if (relativePosition === VISIBLE) {
		return false;
	}
	if (relativePosition === NO_MATCHING_DOCUMENT) {
		return behavior === WAIT_OUTSIDE_VISIBLE && hasNeighbourTowards(state);
	}
	if (behavior === DONT_WAIT) {
		return null;
	}
	const isFollowed = state.triggeredBy === SyncMediaSyncEventTrigger.SYNC_MEDIA_PLAYBACK;
	const isAdjacent = relativePosition === NEXT || relativePosition === PREVIOUS;
	return isAdjacent && isFollowed && behavior !== WAIT_OUTSIDE_VISIBLE ? null : true;
}

/** Whether the view could get to the player's position, or beyond it, with one step. */
function hasNeighbourTowards({
	nextTimelineRange: next,
	previousTimelineRange: previous,
	resolvedMediaPlayerPosition: { syncMediaTimelinePosition: position },
}: SyncMediaReaderViewSynchronizationState): boolean {
	return (
		(next !== null && !position.isBefore(next.start)) ||
		(previous !== null && position.isBefore(previous.end))
	);
}
