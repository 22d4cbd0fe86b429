/*
 * Passes the text of the active segment to the highlighters of the bound pages. A new segment
 * index first moves the cache's window; if the document is there, the target is set at once,
 * otherwise a seek reports waiting, fetches it and then reports ready. Pages may be bound at any
 * time: the current target and pause state are kept here and given to a page as soon as it has
 * rendered. As text has no duration, a segment is reported finished right after its target is set.
 */
import { SyncMediaPlayerErrorType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaObjectRendererRuntime,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../../../engine/contracts/timelines.ts";
import type { SyncMediaSegmentTarget } from "../../../engine/events/EngineEventTarget.ts";
import type { SyncMediaTimelinePosition } from "../../../engine/timelines/SyncMediaTimelinePosition.ts";
import type { IRenderableDocumentPage } from "../../../engine/view/renderableTypes.ts";
import type { IEpubReaderDocument, MediaOverlayTextTarget } from "../../contracts.ts";
import { EpubRenderableDocument } from "../../documents/view/EpubRenderableDocument.ts";
import { EpubSyncMediaOverlaySegmentCache } from "./EpubSyncMediaOverlaySegmentCache.ts";

/** Tells the pages of a view which text is read. It takes no time of its own: the sound sets the pace. */
export class EpubMediaOverlayTextRuntime implements ISyncMediaObjectRendererRuntime {
	readonly #callbacks: ISyncMediaObjectRendererRuntimeCallbacks;
	readonly #numberOfSegments: number;
	readonly #cache: EpubSyncMediaOverlaySegmentCache;
	readonly #pages = new Set<EpubRenderableDocument>();
	/**
	 * Null while a seek is waiting for its document and at the end of the timeline; pages then
	 * show no active segment.
	 */
	#target: MediaOverlayTextTarget | null = null;
	#isPaused = true;
	/** Only the latest seek counts. */
	#seekNumber = 1;

	/** The timeline must be one of an EPUB. */
	constructor(
		timeline: ISyncMediaTimeline,
		callbacks: ISyncMediaObjectRendererRuntimeCallbacks,
		options: SyncMediaObjectRendererOptions,
	) {
		const segments = timeline.getSegments();
		const spine = timeline.getReaderPublication().getSpine() as IEpubReaderDocument[];
		this.#callbacks = callbacks;
		// Also the index that stands for the end of the timeline, one past the last segment.
		this.#numberOfSegments = segments.length;
		this.#cache = new EpubSyncMediaOverlaySegmentCache(segments, spine, options);
	}

	destroy(): void {
		// Makes the number held by a pending fetch outdated, so that its result triggers no
		// callbacks after this point.
		this.#seekNumber++;
		this.#cache.clear();
		// Unbinding deletes from the set during the loop, which a Set's iterator allows.
		for (const page of this.#pages) {
			this.unbindRenderableDocumentPage(page);
		}
	}

	bindRenderableDocumentPage(page: IRenderableDocumentPage): void {
		if (!(page instanceof EpubRenderableDocument)) {
			return;
		}
		// Added even when rendering isn't complete, so that pause and target changes already reach
		// its highlighter if it has one.
		this.#pages.add(page);
		if (page.isRenderingCompleted()) {
			this.#prepare(page);
		} else {
			page.addStateChangeListener(this.#handleStateChange);
		}
	}

	unbindRenderableDocumentPage(page: IRenderableDocumentPage): void {
		if (page instanceof EpubRenderableDocument) {
			this.#pages.delete(page);
			page.removeStateChangeListener(this.#handleStateChange);
			const highlighter = page.getMediaOverlayHighlighter();
			// Leaves the page without a highlight, since this runtime won't update it any more.
			highlighter?.setActiveSegment(null);
			highlighter?.setPaused(true);
		}
	}

	getSegmentTargets(): SyncMediaSegmentTarget[] {
		return [];
	}

	onSyncMediaPlayerPauseStateChanged(paused: boolean): void {
		this.#isPaused = paused;
		for (const page of this.#pages) {
			page.getMediaOverlayHighlighter()?.setPaused(paused);
		}
	}

	play(): void {}

	pause(): void {}

	seekToTimelinePosition(position: SyncMediaTimelinePosition): void {
		this.#seek(position.getSegmentIndex(), position.getOffsetWithinSegmentMs());
	}

	setActiveSegmentIndex(segmentIndex: number): void {
		// The window moves first, because getTarget finds only documents that the cache holds.
		this.#cache.moveWindow(segmentIndex, 0);
		const target = this.#cache.getTarget(segmentIndex);
		if (target) {
			this.#setTarget(target);
			this.#callbacks.onActiveSegmentFinished(segmentIndex);
		} else {
			this.#seek(segmentIndex, 0);
		}
	}

	setMuted(): void {}

	setPlaybackRate(): void {}

	setVolume(): void {}

	willCallPlaybackPositionUpdated(): boolean {
		return false;
	}

	#seek(segmentIndex: number, offsetMs: number): void {
		const seekNumber = ++this.#seekNumber;
		this.#callbacks.onRuntimeWaiting();
		this.#setTarget(null);
		this.#cache.moveWindow(segmentIndex, offsetMs);
		// There is no text behind the last segment, and fetchTarget would reject this index. The
		// runtime is ready without a target, and no segment is reported as finished.
		if (segmentIndex === this.#numberOfSegments) {
			this.#callbacks.onRuntimeReady();
			return;
		}
		this.#cache.fetchTarget(segmentIndex).then(
			(target) => {
				// A later seek or destroy has raised the number in the meantime, in which case
				// this result is dropped.
				if (seekNumber === this.#seekNumber) {
					this.#setTarget(target);
					this.#callbacks.onRuntimeReady();
					this.#callbacks.onActiveSegmentFinished(segmentIndex);
				}
			},
			(error) => {
				// Reached for an index without a segment, for example. A document that fails to
				// load doesn't end up here: the cache delivers a target with a null document for
				// it.
				if (seekNumber === this.#seekNumber) {
					const type = SyncMediaPlayerErrorType.MEDIA_LOAD_ERROR;
					this.#callbacks.onSegmentError(segmentIndex, type, error, false);
				}
			},
		);
	}

	#setTarget(target: MediaOverlayTextTarget | null): void {
		// Compares objects, not contents. The cache builds a new target on each request, so the
		// same segment set again still updates the pages; null after null doesn't.
		if (target !== this.#target) {
			this.#target = target;
			for (const page of this.#pages) {
				this.#update(page);
			}
		}
	}

	#update(page: EpubRenderableDocument): void {
		// Without a target the left side is undefined and matches no page. Pages of other
		// documents get null, which removes what they showed before.
		const isRead = this.#target?.readerDocumentIndexInSpine === page.getReaderDocument().getIndexInSpine();
		page.getMediaOverlayHighlighter()?.setActiveSegment(isRead ? this.#target : null);
	}

	#prepare(page: EpubRenderableDocument): void {
		page.getMediaOverlayHighlighter()?.setPaused(this.#isPaused);
		this.#update(page);
	}

	/**
	 * An arrow function in a field keeps its `this` and stays one and the same object, which
	 * removeStateChangeListener needs to find it. It takes itself off once rendering is complete.
	 */
	readonly #handleStateChange = (page: IRenderableDocumentPage) => {
		if (page instanceof EpubRenderableDocument && page.isRenderingCompleted()) {
			page.removeStateChangeListener(this.#handleStateChange);
			this.#prepare(page);
		}
	};
}
