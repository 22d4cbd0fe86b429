/*
 * Builds the helpers that share one player and one view model, and takes them down together. The
 * tracker announces how the two lie to each other, the wait controller holds or frees the player
 * accordingly, and the synchronizer, present only while enabled, moves one after the other. Calls
 * from outside are passed on to the helper concerned, and attempts to synchronize are numbered so
 * that only the latest one counts. When a segment's duration first becomes known, the helpers that
 * keep timeline ranges look them up again.
 */
import { logFailure } from "../../../core/logging/logFailure.ts";
import type {
	SyncMediaReaderViewSynchronizationMethod,
	SyncMediaReaderViewSynchronizationWaitBehavior,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { ISyncMediaTimelineRange } from "../../contracts/timelines.ts";
import type { SyncMediaSegmentDurationChangedEngineEvent } from "../../events/syncMediaEvents.ts";
import type { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import type { IReaderViewModel } from "../../view/readerViewModelTypes.ts";
import { attemptSynchronization } from "../readerViewSynchronizationAttempt.ts";
import type { SyncMediaPlayer } from "../SyncMediaPlayer.ts";
import type { SyncMediaPlayerCore } from "../SyncMediaPlayerCore.ts";
import { SyncMediaVisibleRange } from "../SyncMediaVisibleRange.ts";
import type { IManagedReaderViewSynchronizationOptions } from "../syncMediaOptions.ts";
import { ManagedReaderViewSynchronizer } from "./ManagedReaderViewSynchronizer.ts";
import { SyncMediaReaderViewWaitController } from "./SyncMediaReaderViewWaitController.ts";
import { SyncMediaReadingPositionFollower } from "./SyncMediaReadingPositionFollower.ts";
import { SyncMediaSynchronizationStateTracker } from "./SyncMediaSynchronizationStateTracker.ts";

/** All that keeps one player and one view in step, from their meeting to their parting. */
export class SyncMediaReaderViewBinding {
	readonly #player: SyncMediaPlayer;
	readonly #viewModel: IReaderViewModel;
	readonly #visibleRange: SyncMediaVisibleRange;
	readonly #tracker: SyncMediaSynchronizationStateTracker;
	readonly #follower: SyncMediaReadingPositionFollower;
	readonly #waitController: SyncMediaReaderViewWaitController;
	/**
	 * Null while the options are not enabled. States are still announced then and the player may
	 * still be held, but nothing here answers them with a move or a seek.
	 */
	#synchronizer: ManagedReaderViewSynchronizer | null = null;
	/**
	 * The number of the latest attempt.
	 */
	#attempts = 0;

	constructor(
		player: SyncMediaPlayer,
		core: SyncMediaPlayerCore,
		viewModel: IReaderViewModel,
		options: IManagedReaderViewSynchronizationOptions,
		waitBehavior: SyncMediaReaderViewSynchronizationWaitBehavior,
	) {
		this.#player = player;
		this.#viewModel = viewModel;
		this.#visibleRange = new SyncMediaVisibleRange(viewModel, player.getTimeline());
		this.#tracker = new SyncMediaSynchronizationStateTracker(viewModel, player);
		this.#follower = new SyncMediaReadingPositionFollower(player, viewModel);
		// The synchronizer may be made before the wait controller: its callback reads
		// `#waitController` only when called, and states are announced only after look-ups that
		// outlast this constructor.
		this.setOptions(options);
		this.#waitController = new SyncMediaReaderViewWaitController(core, viewModel, waitBehavior);
		viewModel.addEngineEventListener("syncMediaSegmentDurationChanged", this.#handleDuration);
	}

	destroy(): void {
		// Makes `isCurrent` false for an attempt that is still under way.
		this.#attempts++;
		this.#viewModel.removeEngineEventListener("syncMediaSegmentDurationChanged", this.#handleDuration);
		this.#visibleRange.destroy();
		this.#tracker.destroy();
		this.#follower.destroy();
		this.#synchronizer?.destroy();
		// Also releases the hold, so the player isn't left waiting for a view it has parted from.
		this.#waitController.destroy();
	}

	getViewModel(): IReaderViewModel {
		return this.#viewModel;
	}

	/** Null until it has been looked up. */
	getVisibleTimelineRange(): ISyncMediaTimelineRange | null {
		return this.#visibleRange.get();
	}

	/**
	 * Has to be called before the player's position changes, because the tracker settles here
	 * which trigger the coming state will name.
	 */
	handleSeek(target: SyncMediaTimelinePosition): void {
		this.#tracker.handleSeek(target);
	}

	/**
	 * An existing synchronizer keeps its last state and its timer when the options change. One
	 * that is switched off and on again is a new object and acts from the next state on.
	 */
	setOptions(options: IManagedReaderViewSynchronizationOptions): void {
		if (!options.enabled) {
			this.#synchronizer?.destroy();
			this.#synchronizer = null;
		} else if (this.#synchronizer) {
			this.#synchronizer.setOptions(options);
		} else {
			this.#synchronizer = new ManagedReaderViewSynchronizer(this.#player, this.#viewModel, options, () =>
				this.#waitController.release(),
			);
		}
	}

	setWaitBehavior(behavior: SyncMediaReaderViewSynchronizationWaitBehavior): void {
		this.#waitController.setReaderViewSynchronizationWaitBehavior(behavior);
	}

	/** A later attempt takes over from one that is still looking something up. */
	attemptSynchronization(
		method: SyncMediaReaderViewSynchronizationMethod,
		position: SyncMediaTimelinePosition | null,
		location: IContentLocation | null,
	): void {
		// If one attempt gets number 5 and the next gets 6 while the first still waits, the first
		// compares 5 with 6 and finds that it is no longer current.
		const number = ++this.#attempts;
		const attempt = {
			isCurrent: () => number === this.#attempts,
			player: this.#player,
			tracker: this.#tracker,
			viewModel: this.#viewModel,
		};
		// The caller doesn't wait for the outcome; a failure goes to the log.
		attemptSynchronization(attempt, method, position, location).catch(logFailure);
	}

	/** Until the length of a sound is known, all pages that it reads lie at its start. */
	readonly #handleDuration = ({ oldDurationMs }: SyncMediaSegmentDurationChangedEngineEvent) => {
		// Only the step from 0 to a known length counts: 0 to 4000 refreshes, 4000 to 4200
		// doesn't. Each of the three keeps a range of its own, so all have to be told.
		if (oldDurationMs === 0) {
			this.#visibleRange.refresh();
			this.#tracker.refreshRanges();
			this.#follower.refreshVisibleRange();
		}
	};
}
