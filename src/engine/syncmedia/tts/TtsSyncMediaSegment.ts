import {
	SyncMediaObjectRefType,
	SyncMediaSegmentDurationType,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { ISyncMediaObjectRef, ISyncMediaSegment } from "../../contracts/timelines.ts";
import type { TtsUtterance } from "./ITtsSynthesizer.ts";

/** Where a spoken text comes from. */
export interface TtsContentBlockSource {
	contentBlockId: number;
	/** In the text of the block; both offsets are 0 for what isn't text itself. */
	startOffset: number;
	endOffset: number;
	/** The edits that made the spoken text of it. */
	srcMap: string;
	/** Where it begins in the spoken text. */
	ttsOffset: number;
}

export interface TtsContentBlockRef extends ISyncMediaObjectRef {
	type: typeof SyncMediaObjectRefType.TTS_CONTENT_BLOCK;
	sources: readonly [TtsContentBlockSource];
	text: TtsUtterance["text"];
}

export function isTtsContentBlockRef(ref: ISyncMediaObjectRef): ref is TtsContentBlockRef {
	return ref.type === SyncMediaObjectRefType.TTS_CONTENT_BLOCK;
}

/** One sentence, or the description of one picture. */
export class TtsSyncMediaSegment implements ISyncMediaSegment {
	readonly ref: TtsContentBlockRef;
	readonly #readerDocumentIndexInSpine: number;
	#approximateDurationMs: number;

	constructor(ref: TtsContentBlockRef, approximateDurationMs: number, readerDocumentIndexInSpine: number) {
		this.ref = ref;
		this.#approximateDurationMs = approximateDurationMs;
		this.#readerDocumentIndexInSpine = readerDocumentIndexInSpine;
	}

	getApproximateDurationMs(): number {
		return this.#approximateDurationMs;
	}

	/** Called by the timeline, which has to know of every change. */
	setDuration(durationMs: number): void {
		this.#approximateDurationMs = durationMs;
	}

	getDurationType(): SyncMediaSegmentDurationType {
		return SyncMediaSegmentDurationType.FIXED;
	}

	getMediaObjectRefs(): readonly TtsContentBlockRef[] {
		return [this.ref];
	}

	getReaderDocumentIndexInSpine(): number {
		return this.#readerDocumentIndexInSpine;
	}

	toJSON() {
		return {
			approximateDurationMs: this.#approximateDurationMs,
			durationType: this.getDurationType(),
			readerDocumentIndexInSpine: this.#readerDocumentIndexInSpine,
			refs: this.getMediaObjectRefs(),
		};
	}
}
