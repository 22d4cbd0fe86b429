/*
 * Holds the refs and content blocks of the segments near the one being spoken, so that they can be
 * queued without waiting. `preload` sets the wanted range, drops entries outside it and starts
 * loads, with no more than one under way per document. A finished load fills in what its document
 * has in the range as it is then, not as it was at the start. `getEntry` only looks, while
 * `fetchEntry` waits for a running load, so it needs a `preload` around the segment first.
 */
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { IContentBlock } from "../../contracts/content.ts";
import type { ISyncMediaTimeline, SyncMediaObjectRendererOptions } from "../../contracts/timelines.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { getSegmentPreloadRange } from "../../timelines/getSegmentPreloadRange.ts";
import { isTtsContentBlockRef, type TtsContentBlockRef } from "./TtsSyncMediaSegment.ts";
import { fetchTimelineContentBlocks } from "./timelineContentBlocks.ts";

/** What is spoken for one segment, and where it stands. */
export interface TtsSegmentEntry {
	readonly segmentIndex: number;
	/** Null for a segment without speech. */
	readonly ref: TtsContentBlockRef | null;
	readonly contentBlock: IContentBlock | null;
}

/** Keeps the segments around the one that is spoken. */
export class SyncMediaTtsRuntimeSegmentCache {
	readonly #timeline: ISyncMediaTimeline;
	readonly #options: SyncMediaObjectRendererOptions;
	readonly #entries = new Map<number, TtsSegmentEntry>();
	/** By the document's index in the spine. */
	readonly #loads = new Map<number, Promise<void>>();
	/**
	 * The end is exclusive, and the range is empty until the first `preload`.
	 */
	#range: readonly [first: number, end: number] = [0, 0];
	#destroyed = false;

	constructor(timeline: ISyncMediaTimeline, options: SyncMediaObjectRendererOptions) {
		this.#timeline = timeline;
		this.#options = options;
	}

	destroy(): void {
		this.#destroyed = true;
		this.#entries.clear();
	}

	/** Null for a segment that isn't loaded. Loads nothing. */
	getEntry(segmentIndex: number): TtsSegmentEntry | null {
		return this.#entries.get(segmentIndex) ?? null;
	}

	/** Loads the segments around a position, and forgets the others. */
	preload(segmentIndex: number, offsetMs: number): void {
		if (this.#destroyed) {
			return;
		}
		this.#range = getSegmentPreloadRange(this.#timeline.getSegments(), this.#options, segmentIndex, offsetMs);
		const [first, end] = this.#range;
		for (const index of this.#entries.keys()) {
			if (index < first || index >= end) {
				// Deleting from a Map while going through its keys is allowed; the remaining keys
				// are still visited.
				this.#entries.delete(index);
			}
		}
		for (const { index, indexInSpine, ref } of this.#getMissingSegments()) {
			if (!ref) {
				// Without speech there is nothing to fetch, so the entry is complete at once.
				this.#entries.set(index, { contentBlock: null, ref, segmentIndex: index });
			} else if (!this.#loads.has(indexInSpine)) {
				// Missing segments of one document share a load: if 10, 11 and 12 lie in the same
				// document, 10 starts it and the others find it in the map.
				this.#loads.set(indexInSpine, this.#load(indexInSpine));
			}
		}
	}

	/** Waits for a segment that is being loaded. */
	async fetchEntry(segmentIndex: number): Promise<TtsSegmentEntry> {
		const segment = this.#timeline.getSegments()[segmentIndex];
		if (segment && !this.#entries.has(segmentIndex)) {
			// A failed load rejects here with its own error. With no load under way this awaits
			// undefined, and the check below throws.
			await this.#loads.get(segment.getReaderDocumentIndexInSpine());
		}
		const entry = this.#entries.get(segmentIndex);
		if (!entry) {
			throw new EngineError(
				EngineErrorType.INVALID_SYNC_MEDIA_SEGMENT_INDEX,
				`SyncMediaTtsRuntimeSegmentCache - Bad segmentIndex: ${segmentIndex}`,
			);
		}
		return entry;
	}

	*#getMissingSegments() {
		const segments = this.#timeline.getSegments();
		const [first, end] = this.#range;
		for (let index = first; index < end; index++) {
			const segment = segments[index];
			// An index beyond the last segment gives undefined and is skipped.
			if (segment && !this.#entries.has(index)) {
				const ref = segment.getMediaObjectRefs().find(isTtsContentBlockRef) ?? null;
				yield { index, indexInSpine: segment.getReaderDocumentIndexInSpine(), ref };
			}
		}
	}

	/** Brings in all segments of the document that are wanted by then. */
	#load(documentIndex: number): Promise<void> {
		const load = fetchTimelineContentBlocks(this.#timeline, documentIndex).then((tree) => {
			// Done before anything else, so that a later `preload` can load the document again
			// after its entries have been dropped.
			this.#loads.delete(documentIndex);
			if (this.#destroyed) {
				return;
			}
			for (const { index, indexInSpine, ref } of this.#getMissingSegments()) {
				if (ref && indexInSpine === documentIndex) {
					// The block of the first source is enough, because the highlighter reaches the
					// blocks of the other sources through its tree.
					const contentBlock = tree.getContentBlockById(ref.sources[0].contentBlockId);
					this.#entries.set(index, { contentBlock, ref, segmentIndex: index });
				}
			}
		});
		// Keeps a failure from becoming an unhandled rejection when nobody waits for the load.
		// `fetchEntry` still sees it, since the promise returned is the one before this handler.
		load.catch((error) => {
			this.#loads.delete(documentIndex);
			logFailure(error);
		});
		return load;
	}
}
