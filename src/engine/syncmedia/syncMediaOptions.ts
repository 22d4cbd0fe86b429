import { mergeOptions, type OptionsPatch } from "../../core/options/mergeOptions.ts";
import type { SyncMediaObjectRendererOptions } from "../contracts/timelines.ts";

export interface ISyncMediaPlayerOptions extends SyncMediaObjectRendererOptions {
	/** Adds the renderers that the timeline proposes. */
	addDefaultMediaObjectRenderers: boolean;
	name: string;
}

/** How a player and the view it is bound to follow each other. */
export interface IManagedReaderViewSynchronizationOptions {
	/** A turned page moves the player to the start of a sentence, not into its middle. */
	alwaysSeekToSegmentStart: boolean;
	enabled: boolean;
	minimumTimeToDisplayPagesWithSyncMedia: number;
	/** Playback that leaves the visible pages turns them. */
	navigateOnVisibleRangeEndReached: boolean;
	/** Goes from pages without media straight to what plays, instead of turning page by page. */
	skipPagesWithoutSyncMedia: boolean;
	timeToDisplayPagesWithoutSyncMedia: number;
}

/** Kept for the host; nothing skips by it. */
export interface ISyncMediaSkippabilityOptions {
	selector: unknown[];
}

let lastPlayerNumber = 0;

export function completeSyncMediaPlayerOptions(
	given?: OptionsPatch<ISyncMediaPlayerOptions> | null,
): ISyncMediaPlayerOptions {
	lastPlayerNumber++;
	return mergeOptions<ISyncMediaPlayerOptions>(given, {
		addDefaultMediaObjectRenderers: true,
		name: `syncMediaPlayer_${lastPlayerNumber}`,
		preloadAheadMs: 20000,
		preloadBehindMs: 5000,
	});
}

/** Keys that are left out have their defaults, whatever held before. */
export function completeManagedSynchronizationOptions(
	given?: OptionsPatch<IManagedReaderViewSynchronizationOptions> | null,
): IManagedReaderViewSynchronizationOptions {
	return mergeOptions<IManagedReaderViewSynchronizationOptions>(given, {
		alwaysSeekToSegmentStart: false,
		enabled: true,
		minimumTimeToDisplayPagesWithSyncMedia: 0,
		navigateOnVisibleRangeEndReached: true,
		skipPagesWithoutSyncMedia: false,
		timeToDisplayPagesWithoutSyncMedia: 2000,
	});
}
