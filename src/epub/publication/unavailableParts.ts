import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../documents/EpubFormatAdapterError.ts";

/** Content blocks are not read yet. */
export function rejectContentBlocks(): Promise<never> {
	return reject(EpubFormatAdapterErrorType.FAILED_TO_RESOLVE_CONTENT_BLOCK, "Content blocks");
}

/** Nothing can be read aloud yet. */
export function rejectSyncMediaTimeline(): Promise<never> {
	return reject(EpubFormatAdapterErrorType.INVALID_SYNC_MEDIA_TIMELINE, "Synchronized media");
}

function reject(errorType: EpubFormatAdapterErrorType, part: string): Promise<never> {
	return Promise.reject(new EpubFormatAdapterError(errorType, `${part} of EPUBs are not supported`));
}
