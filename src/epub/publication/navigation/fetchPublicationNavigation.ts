/*
 * Gathers the navigation lists of a publication from its navigation document and, where that is an
 * EPUB 3 page without a table of contents, from the NCX as well. Each document is parsed with a
 * target resolver of its own, by the parser that its type calls for. Both parses draw their item
 * ids from one counter, which also pauses the work when it has gone on for too long. The lists end
 * up in one `EpubPublicationNavigation`, together with the place of the spine in the package
 * document.
 */
import type { EpubNavigationDocument } from "../../../containers/epub/EpubNavigationDocument.ts";
import type { EpubPublication } from "../../../containers/epub/EpubPublication.ts";
import { NavigationCollectionType } from "../../../core/readingsystem/viewEnumerations.ts";
import { longWorkMs, restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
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
	// Outlives a single parse: if the page used up the ids 1 to 5, the NCX goes on with 6, so no
	// id comes twice.
	let lastItemId = 0;
	let restTime = performance.now() + longWorkMs;
	const takeItemId = async () => {
		// A timer lets waiting events run before the next id is given out. The new limit counts
		// from the end of the pause, not from its start.
		if (performance.now() > restTime) {
			await new Promise((resolve) => setTimeout(resolve));
			restTime = performance.now() + longWorkMs;
		}
		return ++lastItemId;
	};
	const parse = async (navigation: EpubNavigationDocument, known?: readonly EpubNavigationCollection[]) => {
		// Bound to the URL of one document, since the page and the NCX may lie in different
		// folders.
		const targets = new NavigationTargetResolver(
			publication.getEpubResourceProvider(),
			navigation.getUrl(),
			locatorContext,
			readerDocuments,
		);
		const start = performance.now();
		const lists = await parseCollections(navigation, targets, takeItemId, known);
		await restAfterLongWork(start);
		return lists;
	};
	const navigation = await publication.fetchNavigationDocument();
	let lists = await parse(navigation);
	// Careless converters leave the page of EPUB 3 without contents, and write them into the older file alone.
	if (
		navigation.getType() === "nav" &&
		!lists.some((list) => list.getType() === NavigationCollectionType.TOC)
	) {
		const ncx = await publication.fetchNcxDocument();
		// This replaces the lists instead of adding to them, which is why the parser is handed the
		// earlier ones. Without an NCX they stay as they are.
		lists = ncx ? await parse(ncx, lists) : lists;
	}
	return new EpubPublicationNavigation(lists, getSpineElementIndex(publication.getOpfDocument()));
}

async function parseCollections(
	navigation: EpubNavigationDocument,
	targets: NavigationTargetResolver,
	takeItemId: () => Promise<number>,
	known?: readonly EpubNavigationCollection[],
): Promise<EpubNavigationCollection[]> {
	const type = navigation.getType();
	switch (type) {
		case "nav":
			return new EpubNavigationDocumentParser(navigation.getDocument(), targets, takeItemId).parse();
		case "ncx":
			return new EpubNcxParser(navigation.getDocument(), targets, takeItemId).parse(known);
		default:
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.NAVIGATION_DOCUMENT_TYPE_UNSUPPORTED,
				`type="${type}"`,
			);
	}
}

function getSpineElementIndex(opfDocument: Document): number {
	// Counts child elements only, so blanks and comments don't shift the index: metadata,
	// manifest, spine gives 2. A prefixed name matches too, and without a spine the result is -1.
	return Array.from(opfDocument.documentElement.children).findIndex(({ localName }) => localName === "spine");
}
