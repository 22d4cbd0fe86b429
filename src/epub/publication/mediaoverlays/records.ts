import type { IResourceMetadata } from "../../../core/io/resource.ts";
import {
	type SyncMediaObjectRefType,
	SyncMediaSegmentDurationType,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaAudioObjectRef,
	ISyncMediaObject,
	ISyncMediaObjectRef,
	ISyncMediaSegment,
} from "../../../engine/contracts/timelines.ts";

/** The text of a segment, and where in its overlay it is named. */
export interface MediaOverlayTextRef extends ISyncMediaObjectRef {
	/** Child indexes that lead from the overlay's root to the element that holds the "par". */
	moContainerPath: readonly number[];
	moNodeIndex: number;
	/** "#" and the element's id; empty for a whole document. */
	selector: string;
	type: typeof SyncMediaObjectRefType.EPUB_MEDIA_OVERLAY_TEXT;
}

/** A piece of text with the clip in which it is read. */
export class EpubMediaOverlaySegment implements ISyncMediaSegment {
	readonly #textRef: MediaOverlayTextRef;
	readonly #audioRef: ISyncMediaAudioObjectRef | null;
	readonly #readerDocumentIndexInSpine: number;
	#durationMs: number;
	#durationType: SyncMediaSegmentDurationType;

	constructor(
		textRef: MediaOverlayTextRef,
		audioRef: ISyncMediaAudioObjectRef | null,
		readerDocumentIndexInSpine: number,
	) {
		this.#textRef = textRef;
		this.#audioRef = audioRef;
		this.#readerDocumentIndexInSpine = readerDocumentIndexInSpine;
		// A clip that ends before it begins must not make the timeline run backwards.
		const durationMs = audioRef?.endMs ? audioRef.endMs - audioRef.startMs : -1;
		this.#durationMs = Math.max(durationMs, 0);
		this.#durationType =
			durationMs < 0 ? SyncMediaSegmentDurationType.UNKNOWN : SyncMediaSegmentDurationType.FIXED;
	}

	getApproximateDurationMs(): number {
		return this.#durationMs;
	}

	setDuration(durationMs: number): void {
		this.#durationMs = durationMs;
		this.#durationType = SyncMediaSegmentDurationType.FIXED;
	}

	getDurationType(): SyncMediaSegmentDurationType {
		return this.#durationType;
	}

	getTextRef(): MediaOverlayTextRef {
		return this.#textRef;
	}

	getMediaObjectRefs(): readonly ISyncMediaObjectRef[] {
		return this.#audioRef ? [this.#textRef, this.#audioRef] : [this.#textRef];
	}

	getReaderDocumentIndexInSpine(): number {
		return this.#readerDocumentIndexInSpine;
	}

	toJSON() {
		return {
			approximateDurationMs: this.#durationMs,
			durationType: this.#durationType,
			readerDocumentIndexInSpine: this.#readerDocumentIndexInSpine,
			refs: this.getMediaObjectRefs(),
		};
	}
}

/** An overlay or an audio file. */
export class EpubMediaOverlayMediaObject implements ISyncMediaObject {
	readonly #metadata: IResourceMetadata;

	constructor(metadata: IResourceMetadata) {
		this.#metadata = metadata;
	}

	getDuration(): null {
		return null;
	}

	getResourceMetadata(): IResourceMetadata {
		return this.#metadata;
	}

	toJSON() {
		// Strict decoders refuse fields that apps were never told of.
		return { durationMs: null, resourceMetadata: { ...this.#metadata, packedSize: undefined } };
	}
}
