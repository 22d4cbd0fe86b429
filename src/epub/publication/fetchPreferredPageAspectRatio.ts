import type { EpubPublication } from "../../containers/epub/EpubPublication.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { ImageUtils } from "../../core/media/ImageUtils.ts";
import { ContentDocumentLayout } from "../../core/publication/enumerations.ts";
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
		Logger.logWarning(error);
		return null;
	}
}

async function fetchCoverAspectRatio(
	publication: EpubPublication,
	resources: IPublicationResources,
): Promise<number | null> {
	const url = publication.getCoverImageResourceUrl();
	if (!url) {
		return null;
	}
	try {
		const response = await resources.getResourceProvider().fetch(url);
		const dimensions = ImageUtils.getImageDimensions(await response.asUint8Array());
		return dimensions && dimensions.width / dimensions.height;
	} catch (error) {
		Logger.logError(error);
		return null;
	}
}
