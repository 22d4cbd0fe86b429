/*
 * Answers questions about one document of a book by joining its manifest item, its entry in the
 * spine and the defaults of the publication. Nothing is cached: the getters ask these objects at
 * each call. For layout and spread behavior the spine entry comes first, and the publication fills
 * the gap.
 */
import { MediaType } from "../../core/io/MediaType.ts";
import type {
	ContentDocumentLayout,
	PageSpreadSlot,
	SyntheticSpreadBehavior,
} from "../../core/publication/enumerations.ts";
import type { IContentDocument } from "../../core/publication/IPublication.ts";
import type { URL } from "../../core/url/URL.ts";
import type { EpubOpfManifestItem } from "./EpubOpfManifest.ts";
import type { EpubOpfPackage } from "./EpubOpfPackage.ts";
import type { EpubOpfSpineItemRef } from "./EpubOpfSpine.ts";
import type { EpubPublication } from "./EpubPublication.ts";
import { readDocumentLayout, readDocumentSlot, readDocumentSpreadBehavior } from "./renditionProperties.ts";

/** A chapter or page, in the spine or outside it. */
export class EpubContentDocument implements IContentDocument {
	readonly #publication: EpubPublication;
	readonly #package: EpubOpfPackage;
	readonly #item: EpubOpfManifestItem;
	readonly #itemRef: EpubOpfSpineItemRef | null;
	readonly #indexInSpine: number;

	/** Outside the spine there is no `itemRef`, and the index is -1. */
	constructor(
		publication: EpubPublication,
		opfPackage: EpubOpfPackage,
		item: EpubOpfManifestItem,
		itemRef: EpubOpfSpineItemRef | null,
		indexInSpine: number,
	) {
		this.#publication = publication;
		this.#package = opfPackage;
		this.#item = item;
		this.#itemRef = itemRef;
		this.#indexInSpine = indexInSpine;
	}

	getContentUrl(): URL {
		return this.#item.getContentUrl();
	}

	getIndexInSpine(): number {
		return this.#indexInSpine;
	}

	getMediaType(): string {
		return this.#item.mediaType;
	}

	/** For embedders. */
	getOpfManifestItemElement(): Element {
		return this.#item.element;
	}

	/** Every CFI of the document starts at this element. */
	getOpfSpineItemElement(): Element | null {
		return this.#itemRef?.element ?? null;
	}

	getPublication(): EpubPublication {
		return this.#publication;
	}

	getLayout(): ContentDocumentLayout {
		// Only a missing value falls through to the default, so the helper has to return null, and
		// no default of its own, when the spine entry doesn't say.
		return readDocumentLayout(this.#itemRef) ?? this.#publication.getDefaultLayout();
	}

	getPageSpreadSlot(): PageSpreadSlot {
		// Unlike the layout and the spread behavior, the slot doesn't fall back on the
		// publication.
		return readDocumentSlot(this.#itemRef);
	}

	getSyntheticSpreadBehavior(): SyntheticSpreadBehavior {
		return (
			readDocumentSpreadBehavior(this.#itemRef) ?? this.#publication.getPreferredSyntheticSpreadBehavior()
		);
	}

	/** Null for a document without narration. */
	getMediaOverlayUrl(): URL | null {
		const overlay = this.#package.getManifest().getItemById(this.#item.mediaOverlayId ?? "");
		// The id alone isn't enough: if it leads to an item that is no SMIL file, the document
		// counts as one without narration.
		return overlay?.mediaType === MediaType.APPLICATION_SMIL ? overlay.getContentUrl() : null;
	}

	hasRemoteResources(): boolean {
		return this.#item.properties.has("remote-resources");
	}

	isScripted(): boolean {
		return this.#item.properties.has("scripted");
	}

	isInLinearContent(): boolean {
		// A document outside the spine is never linear.
		return this.#itemRef?.linear ?? false;
	}

	toJSON() {
		// `JSON.stringify` calls this. The keys `inLinearContent` and `scripted` differ from the
		// names of their getters, so renaming a getter must not carry over to what readers of the
		// JSON expect. URLs and elements are left out.
		return {
			hasRemoteResources: this.hasRemoteResources(),
			indexInSpine: this.#indexInSpine,
			inLinearContent: this.isInLinearContent(),
			layout: this.getLayout(),
			mediaType: this.getMediaType(),
			pageSpreadSlot: this.getPageSpreadSlot(),
			syntheticSpreadBehavior: this.getSyntheticSpreadBehavior(),
			scripted: this.isScripted(),
		};
	}
}
