/*
 * Builds the timeline for recorded narration, which only EPUB publications offer. The class check
 * comes first because the method called at the end belongs to EpubReaderPublication and not to the
 * general contract. A wrong format or a bad document index rejects the promise before any timeline
 * is begun.
 */
import type { IReaderPublication } from "../engine/contracts/publication.ts";
import type { ISyncMediaTimeline, TimelineProgressCallback } from "../engine/contracts/timelines.ts";
import { EpubReaderPublication } from "../epub/publication/EpubReaderPublication.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { BridgePayload } from "./envelopes.ts";
import { readOptionalRecord } from "./payloadFields.ts";
import { readReaderDocuments } from "./readReaderDocuments.ts";

/** The narration that an EPUB brings along. */
export async function createMediaOverlayTimeline(
	publication: IReaderPublication,
	payload: BridgePayload,
	onProgress: TimelineProgressCallback,
): Promise<ISyncMediaTimeline> {
	if (!(publication instanceof EpubReaderPublication)) {
		const message = `Expected EPUB publication, got ${publication.getSourcePublication().getMediaType()}`;
		throw new NativeSdkError("INVALID_PUBLICATION_ID", message);
	}
	// Absent audio options, or ones that are not a record, are passed on as null.
	return publication.createMediaOverlaySyncMediaTimeline(
		readReaderDocuments(publication, payload),
		{ defaultAudioRendererOptions: readOptionalRecord(payload, "defaultAudioRendererOptions") },
		onProgress,
	);
}
