/*
 * Keeps up to two annotations in a highlight layer, one for the current segment and one for the
 * current word. They are derived from the entry, the word's range in the spoken text and the
 * options, and are made anew when the entry, the word or the layer changes. Offsets in the spoken
 * text are mapped to offsets in content blocks and then to a content location; where no location
 * is found, nothing is marked. A new entry clears the word, so `showEntry` has to come before
 * `showWord` for the same segment.
 */
import { isWhitespace } from "../../../core/text/whitespace.ts";
import type {
	IReaderViewAnnotation,
	IReaderViewAnnotationLayer,
	IReaderViewAnnotationOptions,
} from "../../contracts/annotations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { TtsSegmentEntry } from "./SyncMediaTtsRuntimeSegmentCache.ts";
import { findSpokenPoint } from "./TtsSyncMediaSegment.ts";
import type { ISyncMediaTtsContentBlockRendererOptions } from "./ttsRendererOptions.ts";

type InBlock = Readonly<{ contentBlockId: number }>;

/** Marks the sentence that is spoken, and the word in it. */
export class SyncMediaTtsHighlighter {
	#layer: IReaderViewAnnotationLayer | null;
	#options: ISyncMediaTtsContentBlockRendererOptions;
	#entry: TtsSegmentEntry | null = null;
	/** In the spoken text. */
	#word: { start: number; end: number } | null = null;
	#segmentAnnotation: IReaderViewAnnotation | null = null;
	#wordAnnotation: IReaderViewAnnotation | null = null;

	constructor(layer: IReaderViewAnnotationLayer | null, options: ISyncMediaTtsContentBlockRendererOptions) {
		this.#layer = layer;
		this.#options = options;
	}

	destroy(): void {
		this.#removeAnnotations();
		this.#layer = null;
	}

	/** No word is marked until the next one is spoken. */
	showEntry(entry: TtsSegmentEntry | null): void {
		this.#entry = entry;
		this.#word = null;
		this.#renewAnnotations();
	}

	/** Without a length the word goes on to the next white space. */
	showWord(start: number, length: number | null): void {
		const text = this.#entry?.ref?.text.value ?? "";
		let end = start + (length ?? 0);
		// Runs only for an unknown length. In "Hello world" with a start of 6, the end moves from
		// 6 to 11, where the text stops.
		while (length === null && end < text.length && !isWhitespace(text.charCodeAt(end))) {
			end++;
		}
		this.#word = { start, end };
		this.#renewWordAnnotation();
	}

	/** Whether anything is marked at all changes with the next sentence or word. */
	setOptions(options: ISyncMediaTtsContentBlockRendererOptions): void {
		this.#options = options;
		const { segmentHighlightAnnotationOptions, wordHighlightAnnotationOptions } = options;
		// An annotation that is on show is restyled in place, not made anew.
		if (segmentHighlightAnnotationOptions) {
			this.#segmentAnnotation?.setOptions(segmentHighlightAnnotationOptions);
		}
		if (wordHighlightAnnotationOptions) {
			this.#wordAnnotation?.setOptions(wordHighlightAnnotationOptions);
		}
	}

	setLayer(layer: IReaderViewAnnotationLayer | null): void {
		// The old annotations must go while `#layer` is still the layer that made them. After the
		// switch the new layer would be asked to destroy them.
		this.#removeAnnotations();
		this.#layer = layer;
		this.#renewAnnotations();
	}

	#renewAnnotations(): void {
		const { segmentHighlightAnnotationOptions, segmentHighlightEnabled } = this.#options;
		const location = this.#layer && segmentHighlightEnabled ? this.#locateSegment() : null;
		this.#segmentAnnotation = this.#replaceAnnotation(
			this.#segmentAnnotation,
			location,
			segmentHighlightAnnotationOptions,
		);
		this.#renewWordAnnotation();
	}

	#renewWordAnnotation(): void {
		const { wordHighlightAnnotationOptions, wordHighlightEnabled } = this.#options;
		const location = this.#layer && wordHighlightEnabled ? this.#locateWord() : null;
		this.#wordAnnotation = this.#replaceAnnotation(
			this.#wordAnnotation,
			location,
			wordHighlightAnnotationOptions,
		);
	}

	#removeAnnotations(): void {
		this.#segmentAnnotation = this.#replaceAnnotation(this.#segmentAnnotation, null, null);
		this.#wordAnnotation = this.#replaceAnnotation(this.#wordAnnotation, null, null);
	}

	#replaceAnnotation(
		old: IReaderViewAnnotation | null,
		location: IContentLocation | null,
		options: Partial<IReaderViewAnnotationOptions> | null,
	): IReaderViewAnnotation | null {
		const layer = this.#layer;
		// A destroyed layer isn't called any more. The caller gets null and so drops its reference
		// to the old annotation.
		if (!layer || layer.isDestroyed()) {
			return null;
		}
		if (old) {
			layer.destroyAnnotation(old);
		}
		// With a null location nothing new is created and the call only removes the old
		// annotation, which `#removeAnnotations` relies on.
		const annotation = location && layer.createAnnotation(location);
		if (options) {
			annotation?.setOptions(options);
		}
		return annotation;
	}

	#locateSegment(): IContentLocation | null {
		const { sources } = this.#entry?.ref ?? {};
		const last = sources?.[sources.length - 1];
		// Reaches from the start of the first source to the end of the last, so a sentence spread
		// over several blocks becomes one location.
		return sources && last ? this.#locate(sources[0], sources[0].startOffset, last, last.endOffset) : null;
	}

	#locateWord(): IContentLocation | null {
		const { ref } = this.#entry ?? {};
		if (!ref || !this.#word) {
			return null;
		}
		const first = findSpokenPoint(ref, this.#word.start);
		// By its last character: the place behind a sentence is that behind the white space that follows it.
		const last = findSpokenPoint(ref, Math.max(this.#word.end - 1, this.#word.start));
		// The end is exclusive, hence the added one. For a word from 6 to 11 the character at 10
		// is looked up; if that stands at offset 30 of its block, the location ends at 31. For an
		// empty word `Math.max` above keeps the lookup from going to the character before it.
		return this.#locate(first, first.offset, last, last.offset + 1);
	}

	/**
	 * Null when the entry has no content block, or when either block isn't found in its tree.
	 * Within one block the location is given by offset and length, across two blocks by a point in
	 * each.
	 */
	#locate(first: InBlock, start: number, last: InBlock, end: number): IContentLocation | null {
		const tree = this.#entry?.contentBlock?.getContentBlockTree();
		const block = tree?.getContentBlockById(first.contentBlockId);
		const lastBlock = tree?.getContentBlockById(last.contentBlockId);
		if (!tree || !block || !lastBlock) {
			return null;
		}
		return block === lastBlock
			? block.getContentLocation(start, end - start)
			: tree.createTextLocation({ block, offset: start }, { block: lastBlock, offset: end });
	}
}
