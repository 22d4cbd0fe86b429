import { mergeOptions, type OptionsPatch } from "../../../core/options/mergeOptions.ts";
import { SyncMediaObjectRefType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaObjectRendererRuntime,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../../contracts/timelines.ts";
import { SyncMediaAudioRuntime } from "./SyncMediaAudioRuntime.ts";

export interface ISyncMediaAudioRendererOptions {
	/** Clips of one file that lie no further apart are played on without a seek. */
	alignedSegmentSeekThresholdMs: number;
	/** Without effect: the engine's pool has one size. */
	audioElementPoolSize: number;
	/** False for data URLs; null lets the platform decide. */
	enableBlobUrls: boolean | null;
	/** Long MP3 files are read as they are played. */
	enableMediaStreaming: boolean;
}

const defaultOptions: ISyncMediaAudioRendererOptions = {
	alignedSegmentSeekThresholdMs: 500,
	audioElementPoolSize: 10,
	enableBlobUrls: null,
	enableMediaStreaming: false,
};

/** Plays the audio clips of a timeline. */
export class SyncMediaAudioRenderer implements ISyncMediaObjectRenderer {
	readonly #options: ISyncMediaAudioRendererOptions;

	constructor(options?: OptionsPatch<ISyncMediaAudioRendererOptions> | null) {
		this.#options = mergeOptions(options, defaultOptions);
	}

	/** Throws for a timeline without a source for its files. */
	createRuntime(
		timeline: ISyncMediaTimeline,
		callbacks: ISyncMediaObjectRendererRuntimeCallbacks,
		options: SyncMediaObjectRendererOptions,
	): SyncMediaAudioRuntime {
		return new SyncMediaAudioRuntime(timeline, callbacks, this.#options, options);
	}

	destroyRuntime(runtime: ISyncMediaObjectRendererRuntime): void {
		if (runtime instanceof SyncMediaAudioRuntime) {
			runtime.destroy();
		}
	}

	getSupportedMediaObjectRefType(): SyncMediaObjectRefType {
		return SyncMediaObjectRefType.AUDIO;
	}
}
