/*
 * Decides which content documents to hold for the segments near the play position, and builds the
 * targets that tell a highlighter what to mark. Loads are kept by spine index, so segments of one
 * document share a single fetch. moveWindow must run before a target is requested, since neither
 * getter starts a load: getTarget answers at once or with null, and fetchTarget waits for a load
 * that is under way.
 */
import { logFailure } from "../../../core/logging/logFailure.ts";
import { SyncMediaObjectRefType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaObjectRef,
	ISyncMediaSegment,
	SyncMediaObjectRendererOptions,
} from "../../../engine/contracts/timelines.ts";
import { getSegmentPreloadRange } from "../../../engine/timelines/getSegmentPreloadRange.ts";
import type { IEpubReaderDocument, MediaOverlayTextTarget } from "../../contracts.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { MediaOverlayTextRef } from "./records.ts";

interface DocumentLoad {
	readonly promise: Promise<Document | null>;
	/**
	 * True after a failed load as well. This tells a document that is still to come from one that
	 * won't, so getTarget stops returning null in both outcomes.
	 */
	isLoaded: boolean;
	/** Null while it is loading, and when that failed. */
	document: Document | null;
}

/** Keeps the documents around the play position at hand, so that each text is known when its turn comes. */
export class EpubSyncMediaOverlaySegmentCache {
	readonly #segments: readonly ISyncMediaSegment[];
	readonly #spine: readonly IEpubReaderDocument[];
	readonly #options: SyncMediaObjectRendererOptions;
	readonly #loads = new Map<number, DocumentLoad>();

	constructor(
		segments: readonly ISyncMediaSegment[],
		spine: readonly IEpubReaderDocument[],
		options: SyncMediaObjectRendererOptions,
	) {
		this.#segments = segments;
		this.#spine = spine;
		this.#options = options;
	}

	clear(): void {
		this.#loads.clear();
	}

	/** Loads the documents around the position and forgets all others. */
	moveWindow(segmentIndex: number, offsetMs: number): void {
		const [start, end] = getSegmentPreloadRange(this.#segments, this.#options, segmentIndex, offsetMs);
		const wanted = new Set<number>();
		// The end is exclusive. Segments without a text reference ask for no document.
		for (const segment of this.#segments.slice(start, end)) {
			if (findTextRef(segment)) {
				wanted.add(segment.getReaderDocumentIndexInSpine());
			}
		}
		for (const index of this.#loads.keys()) {
			if (!wanted.has(index)) {
				// A fetch under way isn't cancelled, only forgotten. If the document is wanted
				// again later, a new fetch begins.
				this.#loads.delete(index);
			}
		}
		for (const index of wanted) {
			// Documents that stay in the window keep their load, also a failed one, which is
			// therefore not tried again until it has left the window.
			if (!this.#loads.has(index)) {
				this.#loads.set(index, createDocumentLoad(this.#spine[index]));
			}
		}
	}

	/** Null while its document is loading. */
	getTarget(segmentIndex: number): MediaOverlayTextTarget | null {
		const segment = this.#segments[segmentIndex];
		const ref = segment && findTextRef(segment);
		const load = ref && this.#loads.get(segment.getReaderDocumentIndexInSpine());
		// A segment without a text reference has nothing to wait for and gets its target at once.
		// One with a reference needs a finished load, and after a failure its document is null.
		return segment && (!ref || load?.isLoaded)
			? createTarget(segmentIndex, segment, load?.document ?? null)
			: null;
	}

	/** For segments of the window only. A document that can't be loaded is done without. */
	async fetchTarget(segmentIndex: number): Promise<MediaOverlayTextTarget> {
		const segment = this.#segments[segmentIndex];
		if (!segment) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INVALID_SYNC_MEDIA_SEGMENT_INDEX,
				`EpubSyncMediaOverlaySegmentCache - Bad segmentIndex: ${segmentIndex}`,
			);
		}
		const load = this.#loads.get(segment.getReaderDocumentIndexInSpine());
		// Without a load for the document this doesn't wait, and the target has a null document.
		return createTarget(segmentIndex, segment, (await load?.promise) ?? null);
	}
}

function createDocumentLoad(readerDocument: IEpubReaderDocument | undefined): DocumentLoad {
	// The callbacks refer to `load` before its assignment is done, which works because promise
	// callbacks run later. The catch stands before the then, so that a failure, turned into null,
	// also sets isLoaded.
	const load: DocumentLoad = {
		promise: (readerDocument?.fetchDomDocument() ?? Promise.resolve(null))
			.catch((error) => {
				logFailure(error);
				return null;
			})
			.then((document) => {
				load.isLoaded = true;
				load.document = document;
				return document;
			}),
		isLoaded: false,
		document: null,
	};
	return load;
}

function createTarget(
	segmentIndex: number,
	segment: ISyncMediaSegment,
	document: Document | null,
): MediaOverlayTextTarget {
	// Without a text reference the target still carries its segment and spine index, with an empty
	// path, node index 0 and no selector.
	const ref = findTextRef(segment);
	return {
		document,
		readerDocumentIndexInSpine: segment.getReaderDocumentIndexInSpine(),
		moContainerPath: ref?.moContainerPath ?? [],
		moNodeIndex: ref?.moNodeIndex ?? 0,
		segmentIndex,
		selector: ref?.selector ?? null,
	};
}

/**
 * If a segment has several text references, the first one counts.
 */
function findTextRef(segment: ISyncMediaSegment): MediaOverlayTextRef | undefined {
	return segment.getMediaObjectRefs().find(isTextRef);
}

function isTextRef(ref: ISyncMediaObjectRef): ref is MediaOverlayTextRef {
	return ref.type === SyncMediaObjectRefType.EPUB_MEDIA_OVERLAY_TEXT;
}
