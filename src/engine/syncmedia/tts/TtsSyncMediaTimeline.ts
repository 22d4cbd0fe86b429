/*
 * Presents the text of a publication as an ordered list of spoken segments, and converts between
 * content locations, timeline positions and approximate times. Locations and positions are looked
 * up by shared functions that get the timeline as an argument. Times go through one mapper, which
 * has to hear of every changed duration; that is why durations are changed through
 * `updateSegmentDuration` and not on a segment directly. Renderers are made on demand from the
 * defaults in the options.
 */
import {
	SyncMediaFormat,
	SyncMediaObjectRefType,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { IReaderViewAnnotationLayer } from "../../contracts/annotations.ts";
import type { AnyLocation, IContentLocation } from "../../contracts/content.ts";
import type { IReaderPublication, LocatorInput } from "../../contracts/publication.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaTimeline,
	ISyncMediaTimelineRange,
} from "../../contracts/timelines.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import type { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import { SyncMediaTimelineTimeMapper } from "../../timelines/SyncMediaTimelineTimeMapper.ts";
import { toContentLocation } from "../../toContentLocation.ts";
import type { ITtsSynthesizer } from "./ITtsSynthesizer.ts";
import { SyncMediaTtsContentBlockRenderer } from "./SyncMediaTtsContentBlockRenderer.ts";
import type { TtsSyncMediaSegment } from "./TtsSyncMediaSegment.ts";
import type { PartialTtsRendererOptions } from "./ttsRendererOptions.ts";
import { fetchLocationOfPosition, fetchPositionOfLocation } from "./ttsTimelinePositions.ts";
import { WebSpeechTtsSynthesizer } from "./WebSpeechTtsSynthesizer.ts";

/**
 * The timeline class reads only the three defaults, and not before renderers are created.
 */
export interface ITtsSyncMediaTimelineOptions {
	contentTransformationOptions?: {
		/** Spoken before the alternative text of every picture. */
		imageAltTextPrefix?: string | undefined;
	} | null;
	/** For progress events. */
	name?: string | null;
	/** The synthesizer of the web view when absent. */
	defaultTtsSynthesizer?: ITtsSynthesizer | null;
	/**
	 * When absent, nothing is highlighted until the renderer is given a layer.
	 */
	defaultTtsHighlightLayer?: IReaderViewAnnotationLayer | null;
	/**
	 * The renderer fills in what is left out, so a few keys are enough.
	 */
	defaultTtsRendererOptions?: PartialTtsRendererOptions | null;
}

/** The text of a publication, sentence by sentence. How long each one takes is estimated by its length. */
export class TtsSyncMediaTimeline implements ISyncMediaTimeline {
	readonly #readerPublication: IReaderPublication;
	readonly #segments: readonly TtsSyncMediaSegment[];
	readonly #approximateDurationMs: number;
	readonly #options: ITtsSyncMediaTimelineOptions;
	readonly #timeMapper: SyncMediaTimelineTimeMapper;

	/** Takes the segments in reading order. */
	constructor(
		readerPublication: IReaderPublication,
		segments: readonly TtsSyncMediaSegment[],
		options: ITtsSyncMediaTimelineOptions,
	) {
		// An empty list is refused before any field is set, so a timeline starts out with at least
		// one segment.
		if (segments.length === 0) {
			throw new EngineError(
				EngineErrorType.INVALID_SYNC_MEDIA_TIMELINE,
				"The resulting SyncMediaTimeline have no segments.",
			);
		}
		this.#readerPublication = readerPublication;
		this.#segments = segments;
		// Summed once: segments of 2000, 3000 and 1500 ms give 6500. Later changes of a segment's
		// duration leave this total as it is.
		this.#approximateDurationMs = segments.reduce(
			(sum, segment) => sum + segment.getApproximateDurationMs(),
			0,
		);
		this.#options = options;
		// The mapper receives the timeline itself, so it is made last, when the segments and the
		// total can already be read through the getters.
		this.#timeMapper = new SyncMediaTimelineTimeMapper(this);
	}

	/** A new renderer on every call; with a given synthesizer only one of them can speak at a time. */
	createDefaultMediaObjectRenderers(): ISyncMediaObjectRenderer[] {
		// Without a given synthesizer each call makes a new one, so renderers from separate calls
		// don't share it.
		const { defaultTtsHighlightLayer, defaultTtsRendererOptions, defaultTtsSynthesizer } = this.#options;
		return [
			new SyncMediaTtsContentBlockRenderer(
				defaultTtsSynthesizer ?? new WebSpeechTtsSynthesizer(),
				defaultTtsHighlightLayer ?? null,
				defaultTtsRendererOptions ?? null,
			),
		];
	}

	fetchContentLocation(position: SyncMediaTimelinePosition): Promise<IContentLocation> {
		return fetchLocationOfPosition(position, this);
	}

	async fetchTimelinePosition(location: AnyLocation | LocatorInput): Promise<SyncMediaTimelinePosition> {
		// Whatever kind of location comes in is first resolved against the publication. If that
		// fails, the promise rejects before a position is looked up.
		return fetchPositionOfLocation(await toContentLocation(location, this.#readerPublication), this);
	}

	async fetchTimelineRange(location: AnyLocation | LocatorInput): Promise<ISyncMediaTimelineRange> {
		const range = await toContentLocation(location, this.#readerPublication);
		const start = fetchPositionOfLocation(range, this);
		// A location that isn't a range reuses the promise of its start. Both ends then resolve to
		// the same position object, without a second lookup.
		const end = range.isRange() ? fetchPositionOfLocation(range.collapseToEnd(), this) : start;
		// Both lookups are running already and are awaited together; if either fails, the whole
		// call rejects.
		const [startPosition, endPosition] = await Promise.all([start, end]);
		return { start: startPosition, end: endPosition };
	}

	/** As estimated when the timeline was made. */
	getApproximateDurationMs(): number {
		return this.#approximateDurationMs;
	}

	/**
	 * Answered by the mapper, which is told of changed durations, unlike the fixed total above.
	 */
	getApproximateOffsetMs(position: SyncMediaTimelinePosition): number {
		return this.#timeMapper.getApproximateElapsedTimeMsForTimelinePosition(position);
	}

	getMediaObjectRefTypes(): SyncMediaObjectRefType[] {
		return [SyncMediaObjectRefType.TTS_CONTENT_BLOCK];
	}

	/** None: the segments carry their text. */
	getMediaObjects(): readonly [] {
		return [];
	}

	getReaderPublication(): IReaderPublication {
		return this.#readerPublication;
	}

	getResourceProvider(): null {
		return null;
	}

	getSegments(): readonly TtsSyncMediaSegment[] {
		return this.#segments;
	}

	getSyncMediaFormat(): SyncMediaFormat {
		return SyncMediaFormat.CONTENT_BLOCK_TTS;
	}

	/**
	 * The way back from `getApproximateOffsetMs`. Both ask the same mapper, so they work from the
	 * same durations.
	 */
	getTimelinePositionFromApproximateOffsetMs(offsetMs: number): SyncMediaTimelinePosition {
		return this.#timeMapper.getTimelinePositionForApproximateTimeMs(offsetMs);
	}

	/**
	 * The publication is represented by its default locator URL alone, and the options are left
	 * out.
	 */
	toJSON() {
		return {
			approximateDurationMs: this.#approximateDurationMs,
			mediaObjectRefTypes: this.getMediaObjectRefTypes(),
			mediaObjects: this.getMediaObjects(),
			readerPublicationDefaultLocatorUrl: this.#readerPublication.getDefaultLocatorUrl(),
			segments: this.#segments.map((segment) => segment.toJSON()),
			syncMediaFormat: this.getSyncMediaFormat(),
		};
	}

	updateSegmentDuration(segmentIndex: number, durationMs: number): void {
		// An index without a segment gives undefined, and the call then changes nothing.
		const segment = this.#segments[segmentIndex];
		if (segment) {
			// Has to be read before `setDuration` overwrites it, because the mapper is given both
			// values. When a segment estimated at 2000 ms turns out to take 2600, the mapper hears
			// of 2000 and 2600 while the segment itself still says 2000.
			const oldDurationMs = segment.getApproximateDurationMs();
			this.#timeMapper._onSegmentDurationChanged({
				newDurationMs: durationMs,
				oldDurationMs,
				segmentIndex,
			});
			segment.setDuration(durationMs);
		}
	}
}
