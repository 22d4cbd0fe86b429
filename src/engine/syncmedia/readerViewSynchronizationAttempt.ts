/*
 * Carries out one way of bringing player and view together: the player seeks to the view's
 * position, or the view goes or turns to the player's. A target that is passed in is used
 * directly; otherwise it is looked up in the timeline first. Such lookups take time, so the
 * attempt is checked again after each and ends quietly when it has been overtaken. The tracker is
 * told of every seek and navigation made here, so that it can tell them from the reader's own.
 */
import type { SyncMediaReaderViewSynchronizationMethod } from "../../core/readingsystem/syncMediaEnumerations.ts";
import { NavigationAction } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { SyncMediaTimelinePosition } from "../timelines/SyncMediaTimelinePosition.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { SyncMediaPlayer } from "./SyncMediaPlayer.ts";
import type { SyncMediaSynchronizationStateTracker } from "./view/SyncMediaSynchronizationStateTracker.ts";

/** One attempt to bring a player and its view together. */
export interface SynchronizationAttempt {
	player: SyncMediaPlayer;
	viewModel: IReaderViewModel;
	/** It must know that the reader is not behind the seek or the navigation. */
	tracker: SyncMediaSynchronizationStateTracker;
	/** False once there was another attempt, or the two have parted. */
	isCurrent(): boolean;
}

type StepAction = typeof NavigationAction.NEXT_CONTENT_RANGE | typeof NavigationAction.PREVIOUS_CONTENT_RANGE;

/** Without position and location, the one follows the other. Rejects when it fails, also when cancelled. */
export async function attemptSynchronization(
	attempt: SynchronizationAttempt,
	method: SyncMediaReaderViewSynchronizationMethod,
	position: SyncMediaTimelinePosition | null,
	location: IContentLocation | null,
): Promise<void> {
	switch (method) {
		case "SYNC_MEDIA_SEEK":
			return position ? seek(attempt, position) : seekToReadingPosition(attempt);
		case "READER_VIEW_GOTO":
			return location ? goTo(attempt, location) : goToPlayerPosition(attempt);
		case "READER_VIEW_NEXT":
			return step(attempt, NavigationAction.NEXT_CONTENT_RANGE, location);
		case "READER_VIEW_PREVIOUS":
			return step(attempt, NavigationAction.PREVIOUS_CONTENT_RANGE, location);
	}
}

function seek({ player, tracker }: SynchronizationAttempt, position: SyncMediaTimelinePosition): void {
	// Told before the seek, so that the tracker is prepared when its effects arrive.
	tracker.expectOwnSeek();
	player.seekToTimelinePosition(position);
}

async function seekToReadingPosition(attempt: SynchronizationAttempt): Promise<void> {
	const readingPosition = attempt.viewModel.getReadingPosition();
	// With no reading position there is nothing to follow, and the attempt resolves without a
	// seek.
	if (readingPosition) {
		const position = await attempt.player.getTimeline().fetchTimelinePosition(readingPosition);
		if (attempt.isCurrent()) {
			seek(attempt, position);
		}
	}
}

function goTo({ tracker, viewModel }: SynchronizationAttempt, location: IContentLocation): Promise<void> {
	const navigation = viewModel.goTo(location);
	// Marked once the navigation has begun but before anyone waits for it, so the tracker knows of
	// it while it runs.
	tracker.markOwnNavigation();
	return navigation;
}

async function goToPlayerPosition(attempt: SynchronizationAttempt): Promise<void> {
	const { player, viewModel } = attempt;
	// Compared after the fetch: if the view was navigated meanwhile, that navigation wins and the
	// fetched location is dropped.
	const counter = viewModel.getNavigationCounter();
	const location = await player.getTimeline().fetchContentLocation(player.getTimelinePosition());
	if (attempt.isCurrent() && counter === viewModel.getNavigationCounter()) {
		await goTo(attempt, location);
	}
}

async function step(
	attempt: SynchronizationAttempt,
	action: StepAction,
	location: IContentLocation | null,
): Promise<void> {
	const { player, tracker, viewModel } = attempt;
	// Only a step towards a location needs the range; without one, the view just turns.
	const segmentRange = location ? await player.fetchActiveSegmentContentRange() : undefined;
	// Asked after the fetch, as the view may have changed. If it can't turn, the attempt resolves
	// without a step.
	if (attempt.isCurrent() && viewModel.canPerform(action)) {
		const navigation = viewModel.navigate(action, location ?? undefined, segmentRange);
		tracker.markOwnNavigation();
		await navigation;
	}
}
