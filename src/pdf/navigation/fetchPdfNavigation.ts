/*
 * Builds the table of contents from a PDF's outline. Entries are walked depth first, and children
 * are created before their parent, because an item takes its finished children in the constructor.
 * An entry whose target can't be found is kept without locator and page; the collection then gives
 * it a page when it sorts the items.
 */
import type { Locator } from "../../core/locators/Locator.ts";
import { Logger } from "../../core/logging/Logger.ts";
import type { PdfDestination, PdfDocumentProxy, PdfOutlineEntry } from "../library/pdfLibraryTypes.ts";
import type { PdfLocatorBuilder } from "../location/PdfLocatorBuilder.ts";
import { fetchDestinationPageIndex } from "../location/PdfPagePosition.ts";
import { PdfNavigationCollection, PdfNavigationItem, PdfPublicationNavigation } from "./PdfNavigation.ts";

export async function fetchPdfNavigation(
	document: PdfDocumentProxy,
	locatorBuilder: PdfLocatorBuilder,
): Promise<PdfPublicationNavigation> {
	const outline = await document.getOutline();
	if (!outline?.length) {
		return new PdfPublicationNavigation([]);
	}
	let lastId = 0;

	const createItems = async (entries: readonly PdfOutlineEntry[]): Promise<PdfNavigationItem[]> => {
		const items: PdfNavigationItem[] = [];
		for (const { title, dest, items: children } of entries) {
			// Taken before the children are created, so ids follow the outline: a first entry with
			// two children gets 1, they get 2 and 3, and the next root gets 4. Awaiting each entry
			// in turn keeps this order.
			const id = ++lastId;
			const childItems = children?.length ? await createItems(children) : [];
			const { locator, pageIndex } = await fetchTarget(dest);
			items.push(new PdfNavigationItem(id, title, childItems, locator, pageIndex));
		}
		return items;
	};

	/** An entry that leads nowhere is still a heading. */
	const fetchTarget = async (
		destination: PdfDestination,
	): Promise<{ locator: Locator | null; pageIndex: number | null }> => {
		try {
			const pageIndex = await fetchDestinationPageIndex(document, destination);
			// Only a named destination keeps its name in the locator. Any other is reduced to its
			// page, so index 4 becomes page 5.
			return { locator: createLocator(destination, pageIndex), pageIndex };
		} catch (error) {
			Logger.logWarning(error);
			return { locator: null, pageIndex: null };
		}
	};

	const createLocator = (destination: PdfDestination, pageIndex: number): Locator =>
		typeof destination === "string"
			? locatorBuilder.createNamedDestinationLocator(destination)
			: locatorBuilder.createHighlightLocator(pageIndex + 1);

	return new PdfPublicationNavigation([new PdfNavigationCollection(await createItems(outline))]);
}
