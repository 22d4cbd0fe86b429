import { XmlNamespace } from "../../core/dom/XmlNamespace.ts";
import { PublicationMetadataType } from "../../core/publication/enumerations.ts";
import type { EpubOpfMetadata, IEpubMetadataEntry } from "./EpubOpfMetadata.ts";
import { parseSmilClockValue } from "./smilClockValue.ts";

/** What a publication says about itself. */
export class EpubPublicationMetadata {
	readonly #metadata: EpubOpfMetadata;

	constructor(metadata: EpubOpfMetadata) {
		this.#metadata = metadata;
	}

	getAll(): IEpubMetadataEntry[] {
		return [...this.#metadata.getAll()];
	}

	/** For embedders. */
	getIdentifiers(): IEpubMetadataEntry[] {
		return this.#getIndexed("identifier");
	}

	getLanguages(): IEpubMetadataEntry[] {
		return this.#getIndexed("language");
	}

	/** For embedders. */
	getTitles(): IEpubMetadataEntry[] {
		return this.#getIndexed("title");
	}

	getUniqueIdentifier(): IEpubMetadataEntry | null {
		return this.#metadata.getUniqueIdentifier();
	}

	getMediaOverlayMetadata(): EpubMediaOverlayMetadata {
		return new EpubMediaOverlayMetadata(this.#metadata);
	}

	toJSON() {
		return {
			all: this.getAll(),
			identifierIndexes: [...this.#metadata.getIndexes("identifier")],
			languageIndexes: [...this.#metadata.getIndexes("language")],
			titleIndexes: [...this.#metadata.getIndexes("title")],
			type: PublicationMetadataType.EPUB_PUBLICATION_METADATA,
			uniqueIdentifier: { ...this.getUniqueIdentifier() },
		};
	}

	#getIndexed(element: "identifier" | "language" | "title"): IEpubMetadataEntry[] {
		const indexes = new Set(this.#metadata.getIndexes(element));
		return this.#metadata.getAll().filter((_, index) => indexes.has(index));
	}
}

/** What a publication says about its narration; null where it says nothing. */
export class EpubMediaOverlayMetadata {
	readonly #metadata: EpubOpfMetadata;

	constructor(metadata: EpubOpfMetadata) {
		this.#metadata = metadata;
	}

	/** The class of the element that is being read aloud. */
	getActiveClassName(): string | null {
		return this.#getValue("active-class");
	}

	/** The class of the document's root while it is read aloud. */
	getPlaybackActiveClassName(): string | null {
		return this.#getValue("playback-active-class");
	}

	/** For embedders. */
	getNarrator(): string | null {
		return this.#getValue("narrator");
	}

	/** For embedders. */
	getDurationMs(): number | null {
		const duration = this.#getValue("duration");
		return duration === null ? null : parseSmilClockValue(duration);
	}

	#getValue(name: string): string | null {
		return this.#metadata.getValue(XmlNamespace.MEDIA_OVERLAYS, name);
	}
}
