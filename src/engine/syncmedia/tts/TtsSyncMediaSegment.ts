import {
	SyncMediaObjectRefType,
	SyncMediaSegmentDurationType,
} from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { ISyncMediaObjectRef, ISyncMediaSegment } from "../../contracts/timelines.ts";
import { TextEditSourceMap } from "../../support/TextEditMap.ts";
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
	/** In the order of the spoken text. */
	sources: readonly [TtsContentBlockSource, ...TtsContentBlockSource[]];
	text: TtsUtterance["text"];
}

export function isTtsContentBlockRef(ref: ISyncMediaObjectRef): ref is TtsContentBlockRef {
	return ref.type === SyncMediaObjectRefType.TTS_CONTENT_BLOCK;
}

/** Where in its block a character of the spoken text stands. */
export function findSpokenPoint(
	{ sources }: TtsContentBlockRef,
	charIndex: number,
): { contentBlockId: number; offset: number } {
	const [first, ...others] = sources;
	const source = others.reduce((last, next) => (next.ttsOffset <= charIndex ? next : last), first);
	const { contentBlockId, srcMap, startOffset, ttsOffset } = source;
	const offset = startOffset + TextEditSourceMap.parse(srcMap).mapToSource(charIndex - ttsOffset);
	return { contentBlockId, offset };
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
