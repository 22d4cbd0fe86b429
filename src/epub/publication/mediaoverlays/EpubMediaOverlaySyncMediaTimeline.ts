/*
 * Holds the segments and media objects of one narration and answers questions about them.
 * Conversions between text and timeline go to the position mapper, those between time and timeline
 * to the time mapper; both are created with this timeline as their source. Durations are
 * approximate and can be replaced later, so the total, the time mapper and the segment itself have
 * to change together, which happens in one method. The segment list itself is fixed at
 * construction and is never empty.
 */
import type { EpubResourceProvider } from "../../../containers/epub/EpubResourceProvider.ts";
import type { OptionsPatch } from "../../../core/options/mergeOptions.ts";
import {
	SyncMediaFormat,
	SyncMediaObjectRefType,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { AnyLocation } from "../../../engine/contracts/content.ts";
import type { LocatorInput } from "../../../engine/contracts/publication.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaTimeline,
	ISyncMediaTimelineRange,
} from "../../../engine/contracts/timelines.ts";
import {
	type ISyncMediaAudioRendererOptions,
	SyncMediaAudioRenderer,
} from "../../../engine/syncmedia/audio/SyncMediaAudioRenderer.ts";
import type { SyncMediaTimelinePosition } from "../../../engine/timelines/SyncMediaTimelinePosition.ts";
import { SyncMediaTimelineTimeMapper } from "../../../engine/timelines/SyncMediaTimelineTimeMapper.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import type { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import { EpubMediaOverlayTextRenderer } from "./EpubMediaOverlayTextRenderer.ts";
import { MediaOverlayPositionMapper } from "./MediaOverlayPositionMapper.ts";
import type { EpubMediaOverlayMediaObject, EpubMediaOverlaySegment } from "./records.ts";

/** The narration of an EPUB: texts with the clips in which they are read. */
export class EpubMediaOverlaySyncMediaTimeline implements ISyncMediaTimeline {
	readonly #mediaObjects: readonly EpubMediaOverlayMediaObject[];
	readonly #segments: readonly EpubMediaOverlaySegment[];
	readonly #readerPublication: EpubReaderPublication;
	readonly #audioRendererOptions: OptionsPatch<ISyncMediaAudioRendererOptions> | null;
	readonly #positionMapper: MediaOverlayPositionMapper;
	readonly #timeMapper: SyncMediaTimelineTimeMapper;
	/**
	 * Sum of the segment durations, kept up to date by differences so that it needn't be added up
	 * again on each request.
	 */
	#approximateDurationMs: number;

	/** The segments of one document stand together, in spine order. */
	constructor(
		mediaObjects: readonly EpubMediaOverlayMediaObject[],
		segments: readonly EpubMediaOverlaySegment[],
		readerPublication: EpubReaderPublication,
		audioRendererOptions?: OptionsPatch<ISyncMediaAudioRendererOptions> | null,
	) {
		// At least one segment is required: the position mapper, for instance, turns the end of
		// the timeline into the end of the last segment.
		if (segments.length === 0) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INVALID_SYNC_MEDIA_TIMELINE,
				"The resulting SyncMediaTimeline have no segments.",
			);
		}
		this.#mediaObjects = mediaObjects;
		this.#segments = segments;
		this.#readerPublication = readerPublication;
		this.#audioRendererOptions = audioRendererOptions ?? null;
		// Has to come after the fields above. The position mapper's constructor calls back into
		// this half-built object for its publication and segments, and would get undefined if they
		// weren't set yet.
		this.#positionMapper = new MediaOverlayPositionMapper(this);
		this.#timeMapper = new SyncMediaTimelineTimeMapper(this);
		this.#approximateDurationMs = segments.reduce(
			(sum, segment) => sum + segment.getApproximateDurationMs(),
			0,
		);
	}

	/** New ones on every call. */
	createDefaultMediaObjectRenderers(): ISyncMediaObjectRenderer[] {
		// Audio first, then text, in the same order as the types that getMediaObjectRefTypes
		// lists.
		return [new SyncMediaAudioRenderer(this.#audioRendererOptions), new EpubMediaOverlayTextRenderer()];
	}

	fetchContentLocation(position: SyncMediaTimelinePosition): Promise<EpubContentLocation> {
		return this.#positionMapper.fetchContentLocation(position);
	}

	fetchTimelinePosition(location: AnyLocation | LocatorInput): Promise<SyncMediaTimelinePosition> {
		return this.#positionMapper.fetchTimelinePosition(location);
	}

	fetchTimelineRange(location: AnyLocation | LocatorInput): Promise<ISyncMediaTimelineRange> {
		return this.#positionMapper.fetchTimelineRange(location);
	}

	getApproximateDurationMs(): number {
		return this.#approximateDurationMs;
	}

	/**
	 * Counts from the start of the whole timeline, not from the start of the segment. The reverse
	 * is getTimelinePositionFromApproximateOffsetMs.
	 */
	getApproximateOffsetMs(position: SyncMediaTimelinePosition): number {
		return this.#timeMapper.getApproximateElapsedTimeMsForTimelinePosition(position);
	}

	getMediaObjectRefTypes(): SyncMediaObjectRefType[] {
		return [SyncMediaObjectRefType.AUDIO, SyncMediaObjectRefType.EPUB_MEDIA_OVERLAY_TEXT];
	}

	getMediaObjects(): readonly EpubMediaOverlayMediaObject[] {
		return this.#mediaObjects;
	}

	getReaderPublication(): EpubReaderPublication {
		return this.#readerPublication;
	}

	getResourceProvider(): EpubResourceProvider {
		return this.#readerPublication.getSourcePublication().getEpubResourceProvider();
	}

	/**
	 * Hands out the list itself, not a copy. Its segments are the objects whose durations
	 * updateSegmentDuration changes, so a holder of the list sees new durations without asking
	 * again.
	 */
	getSegments(): readonly EpubMediaOverlaySegment[] {
		return this.#segments;
	}

	getSyncMediaFormat(): SyncMediaFormat {
		return SyncMediaFormat.EPUB_MEDIA_OVERLAY;
	}

	getTimelinePositionFromApproximateOffsetMs(offsetMs: number): SyncMediaTimelinePosition {
		return this.#timeMapper.getTimelinePositionForApproximateTimeMs(offsetMs);
	}

	/**
	 * An index without a segment, such as the one that stands for the end of the timeline, is
	 * ignored.
	 */
	updateSegmentDuration(segmentIndex: number, newDurationMs: number): void {
		const segment = this.#segments[segmentIndex];
		if (segment) {
			// Read before setDuration, or the difference would come out as zero. If a segment goes
			// from 4000 to 4500 ms, the time mapper is told both values and the total grows by
			// 500. The position mapper needs no notice, as it asks the segment for its duration at
			// each conversion.
			const oldDurationMs = segment.getApproximateDurationMs();
			this.#timeMapper._onSegmentDurationChanged({ segmentIndex, newDurationMs, oldDurationMs });
			this.#approximateDurationMs += newDurationMs - oldDurationMs;
			segment.setDuration(newDurationMs);
		}
	}

	/**
	 * A plain snapshot: segments and media objects are turned into their own JSON forms, and the
	 * duration is the one known at the time of the call.
	 */
	toJSON() {
		return {
			approximateDurationMs: this.#approximateDurationMs,
			readerPublicationDefaultLocatorUrl: this.#readerPublication.getDefaultLocatorUrl(),
			segments: this.#segments.map((segment) => segment.toJSON()),
			syncMediaFormat: this.getSyncMediaFormat(),
			mediaObjectRefTypes: this.getMediaObjectRefTypes(),
			mediaObjects: this.#mediaObjects.map((mediaObject) => mediaObject.toJSON()),
		};
	}
}
