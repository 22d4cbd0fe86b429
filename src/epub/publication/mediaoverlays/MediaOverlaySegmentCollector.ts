/*
 * Turns the tree of one fetched overlay into timeline segments, grouped by the document whose text
 * they name. The constructor indexes the overlay's documents by URL; collect() then walks the
 * nested sequences from the body and makes a segment for each "par" whose text leads to one of
 * those documents. References are resolved against the overlay's URL, with maps that hold the
 * answer for each src. Segments pile up in a map of the instance, so a second collect() would add
 * them all again.
 */
import type { EpubPublication } from "../../../containers/epub/EpubPublication.ts";
import type {
	IEpubMediaOverlayAudio,
	IEpubMediaOverlayPar,
	IEpubMediaOverlayRoot,
	IEpubMediaOverlaySeq,
} from "../../../containers/epub/mediaOverlayDocument.ts";
import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { SyncMediaObjectRefType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import { percentDecode } from "../../../core/url/percentEncoding.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { ISyncMediaAudioObjectRef } from "../../../engine/contracts/timelines.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";
import type { MediaOverlayAudioFiles } from "./MediaOverlayAudioFiles.ts";
import { EpubMediaOverlaySegment } from "./records.ts";

/** An overlay that was fetched. */
export interface MediaOverlaySource {
	readonly root: IEpubMediaOverlayRoot;
	/** Without query and fragment. */
	readonly url: string;
	readonly mediaObjectIndex: number;
	/** Those that name it as theirs. */
	readonly readerDocuments: readonly EpubReaderDocument[];
}

/**
 * Has no entry for a document without segments. The arrays keep the order of the overlay.
 */
export type SegmentsByDocument = ReadonlyMap<EpubReaderDocument, readonly EpubMediaOverlaySegment[]>;

/**
 * Reads the segments out of one overlay. An overlay may have a clip for every word of a chapter, which all name
 * the same few files, so each name is resolved (and complained about) once.
 */
export class MediaOverlaySegmentCollector {
	readonly #overlay: MediaOverlaySource;
	readonly #publication: EpubPublication;
	readonly #audioFiles: MediaOverlayAudioFiles;
	readonly #documentsByUrl = new Map<string, EpubReaderDocument>();
	/**
	 * Keyed by src without its fragment; null stands for one that leads to none of the overlay's
	 * documents.
	 */
	readonly #documentsBySrc = new Map<string, EpubReaderDocument | null>();
	readonly #audioIndexesBySrc = new Map<string, number | null>();
	readonly #segments = new Map<EpubReaderDocument, EpubMediaOverlaySegment[]>();

	constructor(overlay: MediaOverlaySource, publication: EpubPublication, audioFiles: MediaOverlayAudioFiles) {
		this.#overlay = overlay;
		this.#publication = publication;
		this.#audioFiles = audioFiles;
		for (const readerDocument of overlay.readerDocuments) {
			const url = URLUtils.getOriginAndPath(readerDocument.getSourceContentDocument().getContentUrl());
			// Of two documents with the same URL, the first one gets the segments.
			if (!this.#documentsByUrl.has(url)) {
				this.#documentsByUrl.set(url, readerDocument);
			}
		}
	}

	collect(): SegmentsByDocument {
		const { body } = this.#overlay.root;
		// The path begins with the body's place among the root's child nodes. With the body at 1,
		// a "par" that is the first child of the body's third child gets the path [1, 2] and the
		// node index 0.
		this.#walk(body, [this.#overlay.root.childNodes.indexOf(body)]);
		return this.#segments;
	}

	#walk(seq: IEpubMediaOverlaySeq, path: readonly number[]): void {
		for (const [index, child] of seq.children.entries()) {
			if ("children" in child) {
				this.#walk(child, [...path, index]);
			} else {
				this.#addSegment(child, path, index);
			}
		}
	}

	#addSegment(
		{ text, audio }: IEpubMediaOverlayPar,
		moContainerPath: readonly number[],
		moNodeIndex: number,
	): void {
		// Splits at the last "#": "c1.xhtml#p1" gives "c1.xhtml" and "p1". Without a "#" the group
		// is undefined, which the default turns into an empty fragment.
		const [src = "", fragment = ""] = /^(.*?)(?:#([^#]*))?$/s.exec(text.src)?.slice(1) ?? [];
		// The key lacks the fragment, so all the words of one chapter share a lookup. The callback
		// gets the full src, which is what a complaint then shows.
		const readerDocument = getOrCreate(this.#documentsBySrc, src, () => this.#findReaderDocument(text.src));
		if (!readerDocument) {
			return;
		}
		// A clip whose audio can't be resolved still yields a segment, with its text alone.
		// Without a document, text and audio are both dropped above.
		const segment = new EpubMediaOverlaySegment(
			{
				moContainerPath,
				moNodeIndex,
				objectIndex: this.#overlay.mediaObjectIndex,
				selector: fragment && `#${percentDecode(fragment)}`,
				type: SyncMediaObjectRefType.EPUB_MEDIA_OVERLAY_TEXT,
			},
			audio && this.#createAudioRef(audio),
			readerDocument.getIndexInSpine(),
		);
		getOrCreate(this.#segments, readerDocument, () => []).push(segment);
	}

	#findReaderDocument(src: string): EpubReaderDocument | null {
		const url = URLUtils.resolveOrNull(src, this.#overlay.url);
		if (!url) {
			logInvalid(`Invalid text node src: ${src}`);
			return null;
		}
		// Goes by way of the publication's content document, then looks among the documents of
		// this overlay. One that exists but names another overlay is refused as well.
		const contentUrl = this.#publication.getContentDocumentByUrl(url)?.getContentUrl();
		const readerDocument = contentUrl && this.#documentsByUrl.get(URLUtils.getOriginAndPath(contentUrl));
		if (!readerDocument) {
			logInvalid(
				`Media Overlay file "${this.#overlay.url}" has a <text> element that refers to document "${src}".` +
					` But no such document exists, or its manifest item has an incorrect "media-overlay" attribute.`,
			);
		}
		return readerDocument ?? null;
	}

	#createAudioRef({ src, clipBeginMs, clipEndMs }: IEpubMediaOverlayAudio): ISyncMediaAudioObjectRef | null {
		const objectIndex = getOrCreate(this.#audioIndexesBySrc, src, () => this.#findAudioIndex(src));
		if (objectIndex === null) {
			return null;
		}
		// Milliseconds are cut, not rounded: 1500.7 becomes 1500. A null end stays null, and the
		// segment then reports its duration as unknown.
		return {
			startMs: Math.trunc(clipBeginMs),
			endMs: clipEndMs === null ? null : Math.trunc(clipEndMs),
			objectIndex,
			type: SyncMediaObjectRefType.AUDIO,
		};
	}

	#findAudioIndex(src: string): number | null {
		const url = URLUtils.resolveOrNull(src, this.#overlay.url);
		if (!url) {
			logInvalid(`Invalid audio node src: ${src}`);
			return null;
		}
		const index = this.#audioFiles.getIndex(url);
		if (index === null) {
			logInvalid(`Invalid audio node. Resource URL not accepted by resource provider: ${src}`);
		}
		return index;
	}
}

function logInvalid(message: string): void {
	Logger.logError(new EpubFormatAdapterError(EpubFormatAdapterErrorType.INVALID_MEDIA_OVERLAY, message));
}
