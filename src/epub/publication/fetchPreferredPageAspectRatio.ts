import type { EpubPublication } from "../../containers/epub/EpubPublication.ts";
import { logFailure, logFailureAsWarning } from "../../core/logging/logFailure.ts";
import { ImageUtils } from "../../core/media/ImageUtils.ts";
import type { ImageDimensions } from "../../core/media/imageDimensions.ts";
import { ContentDocumentLayout } from "../../core/publication/enumerations.ts";
import { joinBytes } from "../../core/util/bytes.ts";
import { ReadingSystemUtils } from "../../engine/ReadingSystemUtils.ts";
import type { IEpubReaderDocument, IPublicationResources } from "../contracts.ts";

/** Enough to tell the shape of a book's pages. */
const sampleSize = 3;

/** Width by height of the fixed pages, or else of the cover; null when neither tells. */
export async function fetchPreferredPageAspectRatio(
	publication: EpubPublication,
	spine: readonly IEpubReaderDocument[],
	resources: IPublicationResources,
): Promise<number | null> {
	const fixedPages = spine.filter(
		(document) => document.getSourceContentDocument().getLayout() === ContentDocumentLayout.PRE_PAGINATED,
	);
	try {
		return (
			(await ReadingSystemUtils.fetchAverageAspectRatioFromReaderDocuments(
				fixedPages.slice(0, sampleSize),
			)) ?? (await fetchCoverAspectRatio(publication, resources))
		);
	} catch (error) {
		logFailureAsWarning(error);
		return null;
	}
}

async function fetchCoverAspectRatio(
	publication: EpubPublication,
	resources: IPublicationResources,
): Promise<number | null> {
	const url = publication.getCoverImageResourceUrl();
	// It may have been closed while its pages were looked at.
	if (!url || publication.isDestroyed()) {
		return null;
	}
	try {
		const response = await resources.getResourceProvider().fetch(url);
		const dimensions = await readImageDimensions(response.getReadableStream());
		return dimensions && dimensions.width / dimensions.height;
	} catch (error) {
		logFailure(error);
		return null;
	}
}

/** Reads no more of the picture than it takes: covers are large. */
async function readImageDimensions(picture: ReadableStream<Uint8Array>): Promise<ImageDimensions | null> {
	const reader = picture.getReader();
	const pieces: Uint8Array[] = [];
	let length = 0;
	let nextAttempt = 0;
	for (let result = await reader.read(); !result.done; result = await reader.read()) {
		pieces.push(result.value);
		length += result.value.length;
		// A photo may have a long preamble, which each attempt reads anew.
		if (length >= nextAttempt) {
			const dimensions = ImageUtils.getImageDimensions(joinBytes(pieces));
			if (dimensions) {
				reader.cancel().catch(() => {}); // The answer is known.
				return dimensions;
			}
			nextAttempt = length * 2;
		}
	}
	return ImageUtils.getImageDimensions(joinBytes(pieces));
}
