/**
 * Holds the vocabulary for media that plays in step with the reader view: formats, references,
 * player errors, and how view and playback are brought together. Each constant object is paired
 * with a union type of the same name, derived from its values. The sets have no behaviour of their
 * own, and some share equal strings, so a value tells its meaning only together with its type.
 */
export const SyncMediaFormat = {
	CONTENT_BLOCK_TTS: "CONTENT_BLOCK_TTS",
	EPUB_MEDIA_OVERLAY: "EPUB_MEDIA_OVERLAY",
	WP_AUDIOBOOK: "WP_AUDIOBOOK",
} as const;
export type SyncMediaFormat = (typeof SyncMediaFormat)[keyof typeof SyncMediaFormat];

/**
 * The key EPUB_MEDIA_OVERLAY_TEXT has the shorter value "MO_TEXT". Serialized data holds the
 * value, so looking it up as a key of this object finds nothing.
 */
export const SyncMediaObjectRefType = {
	AUDIO: "AUDIO",
	EPUB_MEDIA_OVERLAY_TEXT: "MO_TEXT",
	TTS_CONTENT_BLOCK: "TTS_CONTENT_BLOCK",
} as const;
export type SyncMediaObjectRefType = (typeof SyncMediaObjectRefType)[keyof typeof SyncMediaObjectRefType];

export const SyncMediaPlayerErrorType = {
	MEDIA_NOT_SUPPORTED: "MEDIA_NOT_SUPPORTED",
	PLAYBACK_NOT_ALLOWED: "PLAYBACK_NOT_ALLOWED",
	MEDIA_LOAD_ERROR: "MEDIA_LOAD_ERROR",
	UNKNOWN_ERROR: "UNKNOWN_ERROR",
} as const;
export type SyncMediaPlayerErrorType =
	(typeof SyncMediaPlayerErrorType)[keyof typeof SyncMediaPlayerErrorType];

/** Where the playing segment lies relative to what the view shows. */
export const SyncMediaPositionRelativeToVisibleRange = {
	VISIBLE: "VISIBLE",
	NEXT: "NEXT",
	PREVIOUS: "PREVIOUS",
	AFTER_NEXT: "AFTER_NEXT",
	BEFORE_PREVIOUS: "BEFORE_PREVIOUS",
	NO_MATCHING_DOCUMENT: "NO_MATCHING_DOCUMENT",
} as const;
/**
 * VISIBLE, NEXT and the others are plain strings without an order, so distance from the visible
 * range can't be had by comparing them with < or >.
 */
export type SyncMediaPositionRelativeToVisibleRange =
	(typeof SyncMediaPositionRelativeToVisibleRange)[keyof typeof SyncMediaPositionRelativeToVisibleRange];

/** When playback waits for the view to follow. */
export const SyncMediaReaderViewSynchronizationWaitBehavior = {
	WAIT_OUTSIDE_ADJACENT: "WAIT_OUTSIDE_ADJACENT",
	WAIT_OUTSIDE_VISIBLE: "WAIT_OUTSIDE_VISIBLE",
	DONT_WAIT: "DONT_WAIT",
} as const;
export type SyncMediaReaderViewSynchronizationWaitBehavior =
	(typeof SyncMediaReaderViewSynchronizationWaitBehavior)[keyof typeof SyncMediaReaderViewSynchronizationWaitBehavior];

/**
 * The methods cover both directions: three names move the reader view, and SYNC_MEDIA_SEEK moves
 * the media instead.
 */
export const SyncMediaReaderViewSynchronizationMethod = {
	READER_VIEW_GOTO: "READER_VIEW_GOTO",
	READER_VIEW_NEXT: "READER_VIEW_NEXT",
	READER_VIEW_PREVIOUS: "READER_VIEW_PREVIOUS",
	SYNC_MEDIA_SEEK: "SYNC_MEDIA_SEEK",
} as const;
export type SyncMediaReaderViewSynchronizationMethod =
	(typeof SyncMediaReaderViewSynchronizationMethod)[keyof typeof SyncMediaReaderViewSynchronizationMethod];

export const SyncMediaSegmentDurationType = {
	FIXED: "FIXED",
	UNKNOWN: "UNKNOWN",
} as const;
export type SyncMediaSegmentDurationType =
	(typeof SyncMediaSegmentDurationType)[keyof typeof SyncMediaSegmentDurationType];

/**
 * SYNC_MEDIA_SEEK is also a value of SyncMediaReaderViewSynchronizationMethod. There it is a means
 * of synchronizing, here the cause of an event, and the compiler accepts either string for both.
 */
export const SyncMediaSyncEventTrigger = {
	READER_VIEW_SCROLL: "READER_VIEW_SCROLL",
	READER_VIEW_NAVIGATION: "READER_VIEW_NAVIGATION",
	SYNC_MEDIA_SEEK: "SYNC_MEDIA_SEEK",
	SYNC_MEDIA_PLAYBACK: "SYNC_MEDIA_PLAYBACK",
} as const;
export type SyncMediaSyncEventTrigger =
	(typeof SyncMediaSyncEventTrigger)[keyof typeof SyncMediaSyncEventTrigger];
