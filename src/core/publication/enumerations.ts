/** How the content of a document flows. */
export const ContentDocumentFlowMode = {
	PAGINATED: "PAGINATED",
	SCROLLED_CONTINUOUS: "SCROLLED_CONTINUOUS",
	SCROLLED_DOC: "SCROLLED_DOC",
	AUTO: "AUTO",
} as const;
/**
 * The union of the values above, taken from the object so that a mode added there widens the type
 * by itself. Type and constant can share a name because TypeScript keeps types and values apart.
 */
export type ContentDocumentFlowMode = (typeof ContentDocumentFlowMode)[keyof typeof ContentDocumentFlowMode];

/**
 * There is no AUTO here, unlike in most neighbouring sets: whoever implements
 * IContentDocument.getLayout() has to settle on one of the two.
 */
export const ContentDocumentLayout = {
	REFLOWABLE: "REFLOWABLE",
	PRE_PAGINATED: "PRE_PAGINATED",
} as const;
export type ContentDocumentLayout = (typeof ContentDocumentLayout)[keyof typeof ContentDocumentLayout];

/** AUTO when the publication does not say. */
export const PageProgressionDirection = {
	LTR: "LTR",
	RTL: "RTL",
	AUTO: "AUTO",
} as const;
export type PageProgressionDirection =
	(typeof PageProgressionDirection)[keyof typeof PageProgressionDirection];

/** The place a page asks for in a spread; AUTO when it asks for none. */
export const PageSpreadSlot = {
	LEFT: "LEFT",
	RIGHT: "RIGHT",
	CENTER: "CENTER",
	AUTO: "AUTO",
} as const;
export type PageSpreadSlot = (typeof PageSpreadSlot)[keyof typeof PageSpreadSlot];

/**
 * Without `as const` the values would widen to string, and the type derived below would then
 * accept any text.
 */
export const PublicationMetadataType = {
	EPUB_PUBLICATION_METADATA: "EPUB_PUBLICATION_METADATA",
	PUBLICATION_METADATA: "PUBLICATION_METADATA",
	PDF_PUBLICATION_METADATA: "PDF_PUBLICATION_METADATA",
	WP_PUBLICATION_METADATA: "WP_PUBLICATION_METADATA",
} as const;
export type PublicationMetadataType = (typeof PublicationMetadataType)[keyof typeof PublicationMetadataType];

export const PublicationOrientation = {
	LANDSCAPE: "LANDSCAPE",
	PORTRAIT: "PORTRAIT",
	AUTO: "AUTO",
} as const;
export type PublicationOrientation = (typeof PublicationOrientation)[keyof typeof PublicationOrientation];

/**
 * IPublication.getType() answers with one of these. Each value repeats its key, so a rename has to
 * change both, and with them whatever compares the plain strings.
 */
export const PublicationType = {
	EPUB: "EPUB",
	PDF: "PDF",
	WP: "WP",
} as const;
export type PublicationType = (typeof PublicationType)[keyof typeof PublicationType];

/** When two pages are shown side by side. */
export const SyntheticSpreadBehavior = {
	NONE: "NONE",
	LANDSCAPE: "LANDSCAPE",
	BOTH: "BOTH",
	AUTO: "AUTO",
} as const;
export type SyntheticSpreadBehavior = (typeof SyntheticSpreadBehavior)[keyof typeof SyntheticSpreadBehavior];
