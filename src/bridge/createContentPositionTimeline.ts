/*
 * Checks that the book has the format which the request's type implies, has the publication build
 * the timeline, and hands it over only if the book is still open afterwards. Every failure reaches
 * the caller as a rejection, since the function is async.
 */
import { LumestraErrorType } from "../core/errors/LumestraError.ts";
import { MediaType } from "../core/io/MediaType.ts";
import type { IReaderPublication } from "../engine/contracts/publication.ts";
import type { IContentPositionTimeline, TimelineProgressCallback } from "../engine/contracts/timelines.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { BridgePayload } from "./envelopes.ts";
import { readOptionalRecord } from "./payloadFields.ts";
import { readReaderDocuments } from "./readReaderDocuments.ts";

/** Numbers the positions in some documents of a book. Each format has a request of its own. */
export async function createContentPositionTimeline(
	publication: IReaderPublication,
	payload: BridgePayload,
	onProgress: TimelineProgressCallback,
): Promise<IContentPositionTimeline> {
	// Any type other than the PDF request counts as one for EPUB, so a further format needs a case
	// here.
	const [format, expectedType] =
		payload.type === "IReaderPublicationCreatePdfContentPositionTimelineRequest"
			? ["PDF", MediaType.APPLICATION_PDF]
			: ["EPUB", MediaType.APPLICATION_EPUB_ZIP];
	const mediaType = publication.getSourcePublication().getMediaType();
	if (mediaType !== expectedType) {
		throw new NativeSdkError("INVALID_PUBLICATION_ID", `Expected ${format} publication, got ${mediaType}`);
	}
	const timeline = await publication.createContentPositionTimeline(
		readReaderDocuments(publication, payload),
		(readOptionalRecord(payload, "options") as Record<string, unknown> | null) ?? undefined,
		onProgress,
	);
	// The book may have been closed during the await above, so this check has to come after it.
	if (publication.isDestroyed()) {
		// Nobody would ever remove it.
		throw new NativeSdkError(LumestraErrorType.ABORTED);
	}
	return timeline;
}
