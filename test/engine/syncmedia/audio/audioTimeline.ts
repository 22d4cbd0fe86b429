/*
 * Builds the small part of a timeline that the audio renderer needs from a plain list of clips,
 * and runs a real renderer and element pool on it. The runtime asks the timeline for segments,
 * files and the provider, and answers through callbacks that append to `calls`. Durations live in
 * one array that the segments read and the callbacks update, so a length learned during playback
 * takes effect for later questions.
 */
import type { IResourceProvider } from "../../../../src/core/io/resource.ts";
import type {
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
} from "../../../../src/engine/contracts/timelines.ts";
import { AudioElementPool } from "../../../../src/engine/syncmedia/audio/AudioElementPool.ts";
import {
	type ISyncMediaAudioRendererOptions,
	SyncMediaAudioRenderer,
} from "../../../../src/engine/syncmedia/audio/SyncMediaAudioRenderer.ts";
import { SyncMediaTimelinePosition } from "../../../../src/engine/timelines/SyncMediaTimelinePosition.ts";

/** File, start and end of a clip in ms; null for a segment without sound. */
export type Clip = readonly [file: string, startMs: number, endMs: number | null] | null;

export interface AudioTimelineOptions {
	rendererOptions?: Partial<ISyncMediaAudioRendererOptions>;
	preloadAheadMs?: number;
	preloadBehindMs?: number;
}

/** A runtime for these clips that writes down what it tells the player, each call as one short text. */
export function openAudioRuntime(
	clips: readonly Clip[],
	provider: IResourceProvider,
	{ rendererOptions, preloadAheadMs = 20_000, preloadBehindMs = 5000 }: AudioTimelineOptions = {},
) {
	// Each file is listed once, in order of first use. The clips a, null, b, a give [a, b] and the
	// object indexes 0, 1 and 0, with no reference for the null.
	const files = [...new Set(clips.flatMap((clip) => clip?.[0] ?? []))];
	// An open clip counts as 0 ms until the runtime reports its real length.
	const durations = clips.map((clip) => (clip?.[2] ? clip[2] - clip[1] : 0));
	const segments = clips.map((clip, index) => ({
		getApproximateDurationMs: () => durations[index] ?? 0,
		getMediaObjectRefs: () =>
			clip ? [{ type: "AUDIO", objectIndex: files.indexOf(clip[0]), startMs: clip[1], endMs: clip[2] }] : [],
	}));
	// With false the elements exist at once, so no test has to send a touch event first.
	const pool = new AudioElementPool(false);
	const engine = { getAudioElementPool: () => pool };
	const timeline = {
		getMediaObjects: () => files.map((url) => ({ getResourceMetadata: () => ({ url }) })),
		getReaderPublication: () => ({ getReadingSystemEngine: () => engine }),
		getResourceProvider: () => provider,
		// The cast hides that only these four methods exist: a renderer that calls another one
		// fails at run time, not in the type check.
		getSegments: () => segments,
	} as unknown as ISyncMediaTimeline;
	const calls: string[] = [];
	const callbacks: ISyncMediaObjectRendererRuntimeCallbacks = {
		onActiveSegmentFinished: (index) => calls.push(`finished ${index}`),
		onPlaybackPositionUpdated: (index, offsetMs) => calls.push(`position ${index} ${Math.round(offsetMs)}`),
		onPlayRequest: () => calls.push("play"),
		onRuntimePaused: () => calls.push("paused"),
		onRuntimeReady: () => calls.push("ready"),
		onRuntimeWaiting: () => calls.push("waiting"),
		onSegmentDurationChanged: (index, durationMs) => {
			durations[index] = durationMs;
			calls.push(`duration ${index} ${durationMs}`);
		},
		onSegmentError: (index, errorType, _error, fatal) => calls.push(`error ${index} ${errorType} ${fatal}`),
	};
	const renderer = new SyncMediaAudioRenderer(rendererOptions);
	const runtime = renderer.createRuntime(timeline, callbacks, { preloadAheadMs, preloadBehindMs });
	return {
		calls,
		callbacks,
		pool,
		runtime,
		seek: (index: number, offsetMs = 0) =>
			runtime.seekToTimelinePosition(new SyncMediaTimelinePosition(timeline, index, offsetMs)),
		close() {
			// The runtime goes first, while the pool can still take back its elements.
			renderer.destroyRuntime(runtime);
			pool.destroy();
		},
	};
}
