/*
 * Answers a request for a synchronized media timeline with an already rejected promise, so the
 * caller meets the failure on awaiting it, not as a synchronous throw.
 */
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../documents/EpubFormatAdapterError.ts";

/** Nothing can be read aloud yet. */
export function rejectSyncMediaTimeline(): Promise<never> {
	return reject(EpubFormatAdapterErrorType.INVALID_SYNC_MEDIA_TIMELINE, "Synchronized media");
}

function reject(errorType: EpubFormatAdapterErrorType, part: string): Promise<never> {
	return Promise.reject(new EpubFormatAdapterError(errorType, `${part} of EPUBs are not supported`));
}
