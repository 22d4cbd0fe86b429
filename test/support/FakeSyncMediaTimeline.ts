/*
 * Divides each document's pages into equal segments and converts between timeline positions and
 * places in the book. Both directions use the same scale, segments per page, so a place survives
 * the round trip apart from rounding. Look-ups first wait for a hook, which lets a test hold them
 * back. Segment lengths can change later; the segments handed out read them afresh, and the time
 * mapper is told of each change.
 */
import type { IContentLocation } from "../../src/engine/contracts/content.ts";
import type { IReaderDocument } from "../../src/engine/contracts/publication.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaSegment,
	ISyncMediaTimeline,
} from "../../src/engine/contracts/timelines.ts";
import { SyncMediaTimelinePosition } from "../../src/engine/timelines/SyncMediaTimelinePosition.ts";
import { SyncMediaTimelineTimeMapper } from "../../src/engine/timelines/SyncMediaTimelineTimeMapper.ts";
import { FakeContentLocation } from "./FakeContentLocation.ts";
import type { FakeReaderPublication } from "./FakeReaderPublication.ts";

export interface FakeSyncMediaTimelineOptions {
	/** Each look-up waits for it. */
	beforeLookUp?: () => Promise<unknown>;
	/** Of each document; all of them by default. */
	narratedPages?: number;
	renderers?: ISyncMediaObjectRenderer[];
	segmentsPerPage?: number;
	segmentMs?: number;
}

/** Narrates every page of a fake book, in segments of equal length. */
export class FakeSyncMediaTimeline implements ISyncMediaTimeline {
	readonly #publication: FakeReaderPublication;
	readonly #options: Required<Omit<FakeSyncMediaTimelineOptions, "narratedPages">>;
	readonly #segments: { document: IReaderDocument; page: number; durationMs: number }[] = [];
	readonly #segmentList: ISyncMediaSegment[];
	readonly #timeMapper: SyncMediaTimelineTimeMapper;

	constructor(publication: FakeReaderPublication, options: FakeSyncMediaTimelineOptions = {}) {
		const { beforeLookUp = async () => {}, renderers = [], segmentMs = 2500, segmentsPerPage = 4 } = options;
		this.#publication = publication;
		this.#options = { beforeLookUp, renderers, segmentMs, segmentsPerPage };
		for (const document of publication.documents) {
			const numberOfSegments = (options.narratedPages ?? document.options.pages ?? 1) * segmentsPerPage;
			for (let index = 0; index < numberOfSegments; index++) {
				// The page is a fraction: with 4 segments per page, segment 5 of a document starts
				// at 5 / 4 = 1.25, a quarter into its second page.
				this.#segments.push({ document, page: index / segmentsPerPage, durationMs: segmentMs });
			}
		}
		this.#segmentList = this.#segments.map((segment) => ({
			getApproximateDurationMs: () => segment.durationMs,
			getDurationType: () => "FIXED",
			getMediaObjectRefs: () => [],
			getReaderDocumentIndexInSpine: () => segment.document.getIndexInSpine(),
			toJSON: () => ({}),
		}));
		// Comes last because the mapper is given the timeline itself, whose segments are complete
		// by now.
		this.#timeMapper = new SyncMediaTimelineTimeMapper(this);
	}

	at(segmentIndex: number, offsetMs = 0): SyncMediaTimelinePosition {
		return new SyncMediaTimelinePosition(this, segmentIndex, offsetMs);
	}

	async fetchContentLocation(position: SyncMediaTimelinePosition): Promise<IContentLocation> {
		await this.#options.beforeLookUp();
		// A position behind the last segment is looked up in the last one; only a timeline without
		// segments throws.
		const index = Math.min(position.getSegmentIndex(), this.#segments.length - 1);
		const segment = this.#segments[index];
		if (!segment) {
			throw new Error("The book is empty.");
		}
		const { durationMs } = segment;
		// A position without a segment counts as the full length of the one found, so it lands on
		// the end of the narration: for a last segment at 1.75 with 4 per page, that is 2.
		const offsetMs = position.getSegment()
			? Math.min(position.getOffsetWithinSegmentMs(), durationMs)
			: durationMs;
		// Halfway through segment 5 of 2500 ms, the place is 1.25 + 1250 / 2500 / 4 = 1.375. A
		// segment of zero length adds nothing, which avoids dividing zero by zero.
		return FakeContentLocation.create(
			segment.document,
			segment.page + (durationMs && offsetMs / durationMs / this.#options.segmentsPerPage),
		);
	}

	/**
	 * Reverses fetchContentLocation: place 1.375 times 4 is 5.5, hence segment 5 of the document
	 * and half its 2500 ms, 1250 ms. `first` shifts the index past the documents before it.
	 */
	async fetchTimelinePosition(location: Parameters<ISyncMediaTimeline["fetchTimelinePosition"]>[0]) {
		await this.#options.beforeLookUp();
		const place = location as FakeContentLocation;
		const [document] = place.getReaderDocuments();
		const first = this.#segments.findIndex((segment) => segment.document === document);
		const segments = (document ? place.getStartIn(document) : 0) * this.#options.segmentsPerPage;
		const index = Math.floor(segments);
		// The end of a fully narrated document gives the index just behind its segments, at offset
		// 0. That is the next document's first segment, or behind the last document no segment at
		// all, for which the length falls back to 0.
		return this.at(first + index, (segments - index) * (this.#segments[first + index]?.durationMs ?? 0));
	}

	/**
	 * The look-ups run one after the other, so the `beforeLookUp` hook is awaited twice for a
	 * range.
	 */
	async fetchTimelineRange(location: Parameters<ISyncMediaTimeline["fetchTimelinePosition"]>[0]) {
		const place = location as FakeContentLocation;
		return {
			start: await this.fetchTimelinePosition(place.collapseToStart()),
			end: await this.fetchTimelinePosition(place.collapseToEnd()),
		};
	}

	createDefaultMediaObjectRenderers = () => this.#options.renderers;
	getApproximateDurationMs = () => this.#segments.reduce((sum, { durationMs }) => sum + durationMs, 0);
	getApproximateOffsetMs = (position: SyncMediaTimelinePosition) =>
		this.#timeMapper.getApproximateElapsedTimeMsForTimelinePosition(position);
	getMediaObjectRefTypes = () => [];
	getMediaObjects = () => [];
	getReaderPublication = () => this.#publication;
	getResourceProvider = () => null;
	getSegments = () => this.#segmentList;
	getSyncMediaFormat = () => "EPUB_MEDIA_OVERLAY" as const;
	getTimelinePositionFromApproximateOffsetMs = (offsetMs: number) =>
		this.#timeMapper.getTimelinePositionForApproximateTimeMs(offsetMs);
	toJSON = () => ({});
	updateSegmentDuration = (segmentIndex: number, durationMs: number) => {
		const segment = this.#segments[segmentIndex];
		if (segment) {
			const oldDurationMs = segment.durationMs;
			// The mapper is told while the segment still has its old length, and receives both
			// lengths. An index without a segment is ignored.
			this.#timeMapper._onSegmentDurationChanged({ newDurationMs: durationMs, oldDurationMs, segmentIndex });
			segment.durationMs = durationMs;
		}
	};
}
