import type { EpubPublication } from "../../../containers/epub/EpubPublication.ts";
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import type { IEpubLocatorContext, IEpubReaderDocument } from "../../contracts.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { EpubNavigationDocumentParser } from "./EpubNavigationDocumentParser.ts";
import { EpubNcxParser } from "./EpubNcxParser.ts";
import { type EpubNavigationCollection, EpubPublicationNavigation } from "./EpubPublicationNavigation.ts";
import { NavigationTargetResolver } from "./NavigationTargetResolver.ts";

export async function fetchPublicationNavigation(
	publication: EpubPublication,
	readerDocuments: readonly IEpubReaderDocument[],
	locatorContext: IEpubLocatorContext,
): Promise<EpubPublicationNavigation> {
	const navigation = await publication.fetchNavigationDocument();
	const targets = new NavigationTargetResolver(navigation.getUrl(), locatorContext, readerDocuments);
	const start = performance.now();
	const collections = await parseCollections(navigation.getType(), navigation.getDocument(), targets);
	await restAfterLongWork(start);
	return new EpubPublicationNavigation(collections, getSpineElementIndex(publication.getOpfDocument()));
}

async function parseCollections(
	type: string,
	document: Document,
	targets: NavigationTargetResolver,
): Promise<EpubNavigationCollection[]> {
	switch (type) {
		case "nav":
			return new EpubNavigationDocumentParser(document, targets).parse();
		case "ncx":
			return new EpubNcxParser(document, targets).parse();
		default:
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.NAVIGATION_DOCUMENT_TYPE_UNSUPPORTED,
				`type="${type}"`,
			);
	}
}

function getSpineElementIndex(opfDocument: Document): number {
	return Array.from(opfDocument.documentElement.children).findIndex(({ localName }) => localName === "spine");
}
