import { EpubPublication } from "../containers/epub/EpubPublication.ts";
import type { IReaderPublication } from "../engine/contracts/publication.ts";
import type { ISyncMediaTimeline, TimelineProgressCallback } from "../engine/contracts/timelines.ts";
import type { EpubReaderPublication } from "../epub/publication/EpubReaderPublication.ts";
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
	const source = publication.getSourcePublication();
	if (!(source instanceof EpubPublication)) {
		const message = `Expected EPUB publication, got ${source.getMediaType()}`;
		throw new NativeSdkError("INVALID_PUBLICATION_ID", message);
	}
	// Not to be imported here: the modules for EPUBs load with the first one.
	return (publication as EpubReaderPublication).createMediaOverlaySyncMediaTimeline(
		readReaderDocuments(publication, payload),
		{ defaultAudioRendererOptions: readOptionalRecord(payload, "defaultAudioRendererOptions") },
		onProgress,
	);
}
