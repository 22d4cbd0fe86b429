import { SyncMediaObjectRefType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaAudioObjectRef,
	ISyncMediaObject,
	ISyncMediaObjectRef,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaSegment,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../../contracts/timelines.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { getSegmentPreloadRange } from "../../timelines/getSegmentPreloadRange.ts";
import { type AudioLoaderOptions, SyncMediaAudioElementLoader } from "./SyncMediaAudioElementLoader.ts";

/** Hosts aren't told of a duration that is off by less. */
const durationToleranceMs = 100;

/** A segment whose sound can be played. The times are those of its file. */
export interface AudioSegmentEntry {
	readonly segmentIndex: number;
	/** Shared by the clips of one file; null for a segment without sound. */
	readonly element: HTMLAudioElement | null;
	readonly startMs: number;
	endMs: number;
	/** The clip ends with its file, whose length may be an estimate. */
	readonly openEnded: boolean;
}

interface SegmentLoad {
	readonly promise: Promise<AudioSegmentEntry>;
	entry: AudioSegmentEntry | null;
}

/** Holds the sound of the segments around the play position. */
export class SyncMediaAudioRuntimeSegmentCache {
	readonly #callbacks: ISyncMediaObjectRendererRuntimeCallbacks;
	readonly #options: SyncMediaObjectRendererOptions;
	readonly #segments: readonly ISyncMediaSegment[];
	readonly #mediaObjects: readonly ISyncMediaObject[];
	readonly #loader: SyncMediaAudioElementLoader;
	readonly #loads = new Map<number, SegmentLoad>();
	/** Media objects that the device can't play. Each try reads the whole file, so none is made ahead of the position. */
	readonly #refused = new Set<number>();
	/** What the window was last laid around. */
	#segmentIndex = -1;
	#offsetMs = 0;
	#isDestroyed = false;

	/** The function is told of elements that break after they were loaded. */
	constructor(
		timeline: ISyncMediaTimeline,
		callbacks: ISyncMediaObjectRendererRuntimeCallbacks,
		rendererOptions: AudioLoaderOptions,
		options: SyncMediaObjectRendererOptions,
		onElementFailed: (element: HTMLAudioElement, error: unknown) => void,
	) {
		const provider = timeline.getResourceProvider();
		if (!provider) {
			throw new EngineError(
				EngineErrorType.SYNC_MEDIA_RESOURCE_PROVIDER_MISSING,
				"SyncMediaAudioRenderer requires a ResourceProvider, but none was found in the SyncMediaTimeline.",
			);
		}
		this.#callbacks = callbacks;
		this.#options = options;
		this.#segments = timeline.getSegments();
		this.#mediaObjects = timeline.getMediaObjects();
		const pool = timeline.getReaderPublication().getReadingSystemEngine().getAudioElementPool();
		this.#loader = new SyncMediaAudioElementLoader(provider, rendererOptions, pool, (element, error) => {
			this.#forgetElement(element);
			onElementFailed(element, error);
		});
	}

	destroy(): void {
		this.#isDestroyed = true;
		this.#loads.clear();
		this.#loader.destroy();
	}

	/** Null while it isn't loaded. */
	getEntry(segmentIndex: number): AudioSegmentEntry | null {
		return this.#loads.get(segmentIndex)?.entry ?? null;
	}

	/** For segments of the window only. */
	async fetchEntry(segmentIndex: number): Promise<AudioSegmentEntry> {
		const load = this.#loads.get(segmentIndex);
		if (!load) {
			throw new EngineError(
				EngineErrorType.INVALID_SYNC_MEDIA_SEGMENT_INDEX,
				`SyncMediaAudioRuntimeSegmentCache - Bad segmentIndex: ${segmentIndex}`,
			);
		}
		return load.promise;
	}

	/** Loads the segments around the position and lets go of all others. */
	moveWindow(segmentIndex: number, offsetMs: number): void {
		if (this.#isDestroyed) {
			return;
		}
		this.#segmentIndex = segmentIndex;
		this.#offsetMs = offsetMs;
		const [first, last] = this.#getWindow();
		// The position itself comes first: a new element begins to read where it is first wanted.
		this.#load(segmentIndex, offsetMs);
		for (let index = segmentIndex + 1; index <= last; index++) {
			this.#load(index);
		}
		for (let index = segmentIndex - 1; index >= first; index--) {
			this.#load(index);
		}
		for (const index of this.#loads.keys()) {
			if (index < first || index > last) {
				this.#loads.delete(index);
			}
		}
		const refs = this.#segments.slice(first, last + 1).map(findAudioRef);
		this.#loader.keepOnly(new Set(refs.flatMap((ref) => ref?.objectIndex ?? [])));
	}

	/** Moves it when playback has come far enough in the segment that it lies around. */
	followPlayback(segmentIndex: number, offsetMs: number): void {
		const hasMoved = Math.abs(offsetMs - this.#offsetMs) > this.#options.preloadAheadMs / 4;
		if (segmentIndex === this.#segmentIndex && hasMoved) {
			this.moveWindow(segmentIndex, offsetMs);
		}
	}

	/** Tells the player when a clip that ends with its file is longer or shorter than its segment says. */
	correctDuration(entry: AudioSegmentEntry): void {
		const lengthMs = entry.element ? getLengthMs(entry.element) : 0;
		if (!entry.openEnded && lengthMs >= entry.endMs) {
			return;
		}
		const durationMs = Math.max(lengthMs - entry.startMs, 0);
		const expectedMs = this.#segments[entry.segmentIndex]?.getApproximateDurationMs() ?? 0;
		if (Math.abs(durationMs - expectedMs) > durationToleranceMs) {
			entry.endMs = lengthMs;
			this.#callbacks.onSegmentDurationChanged(entry.segmentIndex, durationMs);
		}
	}

	/** Both indexes lie inside. A clip of unknown length may last for hours: what lies behind it can wait. */
	#getWindow(): [first: number, last: number] {
		const center = this.#segmentIndex;
		const [start, end] = getSegmentPreloadRange(this.#segments, this.#options, center, this.#offsetMs);
		const hasKnownLength = (index: number) =>
			findAudioRef(this.#segments[index])?.endMs !== null || this.getEntry(index) !== null;
		let first = center;
		while (first > start && hasKnownLength(first)) {
			first--;
		}
		let last = center;
		while (last < end - 1 && hasKnownLength(last)) {
			last++;
		}
		return [first, last];
	}

	#load(segmentIndex: number, offsetMs = 0): void {
		const segment = this.#segments[segmentIndex];
		if (!segment || this.#loads.has(segmentIndex)) {
			return;
		}
		const ref = findAudioRef(segment);
		const element = ref && this.#loader.getElement(ref.objectIndex);
		if (!ref || element) {
			const entry = createEntry(segmentIndex, ref, element ?? null);
			this.#loads.set(segmentIndex, { entry, promise: Promise.resolve(entry) });
			this.#learnLength(entry);
			return;
		}
		if (segmentIndex !== this.#segmentIndex && this.#refused.has(ref.objectIndex)) {
			return;
		}
		const load: SegmentLoad = { entry: null, promise: this.#loadClip(segmentIndex, ref, offsetMs) };
		this.#loads.set(segmentIndex, load);
		load.promise.then(
			(entry) => {
				this.#refused.delete(ref.objectIndex);
				if (this.#loads.get(segmentIndex) === load) {
					load.entry = entry;
					this.#learnLength(entry);
				}
			},
			(error) => {
				if (error?.errorType === EngineErrorType.SYNC_MEDIA_AUDIO_ELEMENT_ERROR) {
					this.#refused.add(ref.objectIndex);
				}
				// The next one who wants it tries again.
				if (this.#loads.get(segmentIndex) === load) {
					this.#loads.delete(segmentIndex);
				}
			},
		);
	}

	async #loadClip(
		segmentIndex: number,
		ref: ISyncMediaAudioObjectRef,
		offsetMs: number,
	): Promise<AudioSegmentEntry> {
		const url = this.#mediaObjects[ref.objectIndex]?.getResourceMetadata().url ?? "";
		const element = await this.#loader.load(ref.objectIndex, url, ref.startMs + offsetMs);
		return createEntry(segmentIndex, ref, element);
	}

	async #learnLength(entry: AudioSegmentEntry): Promise<void> {
		if (entry.openEnded) {
			this.correctDuration(entry);
			// The player passes the duration on in a microtask.
			await null;
			this.moveWindow(this.#segmentIndex, this.#offsetMs);
		}
	}

	#forgetElement(element: HTMLAudioElement): void {
		for (const [index, { entry }] of this.#loads) {
			if (entry?.element === element) {
				this.#loads.delete(index);
			}
		}
	}
}

function createEntry(
	segmentIndex: number,
	ref: ISyncMediaAudioObjectRef | undefined,
	element: HTMLAudioElement | null,
): AudioSegmentEntry {
	return {
		segmentIndex,
		element,
		startMs: ref?.startMs ?? 0,
		endMs: ref?.endMs ?? (element ? getLengthMs(element) : 0),
		openEnded: ref?.endMs === null,
	};
}

function findAudioRef(segment: ISyncMediaSegment | undefined): ISyncMediaAudioObjectRef | undefined {
	return segment?.getMediaObjectRefs().find(isAudioRef);
}

function isAudioRef(ref: ISyncMediaObjectRef): ref is ISyncMediaAudioObjectRef {
	return ref.type === SyncMediaObjectRefType.AUDIO;
}

/** The length of a stream may not be known before its end. */
function getLengthMs({ duration, currentTime }: HTMLAudioElement): number {
	return Math.trunc(Math.max(Number.isFinite(duration) ? duration : 0, currentTime) * 1000);
}
