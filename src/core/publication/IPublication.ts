import type { URL } from "../url/URL.ts";
import type {
	ContentDocumentLayout,
	PageProgressionDirection,
	PageSpreadSlot,
	PublicationType,
} from "./enumerations.ts";

/** A publication as its file describes it, before anything shows it. */
export interface IPublication {
	destroy(): void;
	/** Identifies the publication's content. */
	getHashSignature(): string;
	getMediaType(): string;
	getPageProgressionDirection(): PageProgressionDirection;
	/** A new list on every call. */
	getSpine(): IContentDocument[];
	getType(): PublicationType;
	isDestroyed(): boolean;
	toJSON(): unknown;
}

export interface IContentDocument {
	getContentUrl(): URL;
	/** -1 outside the spine. */
	getIndexInSpine(): number;
	getLayout(): ContentDocumentLayout;
	getPageSpreadSlot(): PageSpreadSlot;
	getPublication(): IPublication;
	toJSON(): unknown;
}
