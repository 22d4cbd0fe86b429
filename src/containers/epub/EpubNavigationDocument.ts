import { isHtmlMediaType, MediaType } from "../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../core/io/resource.ts";
import { logFailureAsWarning } from "../../core/logging/logFailure.ts";
import { restAfterLongWork } from "../../core/tasks/restAfterLongWork.ts";
import type { URL } from "../../core/url/URL.ts";
import { XhtmlParser } from "../../core/xml/XhtmlParser.ts";
import type { EpubOpfPackage } from "./EpubOpfPackage.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";
import { fetchXmlDocument } from "./fetchXmlDocument.ts";
import { isTransferFailure } from "./isTransferFailure.ts";

/** Where the table of contents stands: a page of EPUB 3 ("nav") or an XML file of EPUB 2 ("ncx"). */
export class EpubNavigationDocument {
	readonly #document: Document;
	readonly #type: "nav" | "ncx";
	readonly #url: URL;

	constructor(document: Document, type: "nav" | "ncx", url: URL) {
		this.#document = document;
		this.#type = type;
		this.#url = url;
	}

	getDocument(): Document {
		return this.#document;
	}

	getType(): "nav" | "ncx" {
		return this.#type;
	}

	getUrl(): URL {
		return this.#url;
	}
}

/** Takes the document of EPUB 3 if it can be read, else that of EPUB 2. */
export async function fetchNavigationDocument(
	provider: IResourceProvider,
	opfPackage: EpubOpfPackage,
): Promise<EpubNavigationDocument> {
	let failure: unknown = null;
	const skip = (error: unknown) => {
		logFailureAsWarning(error);
		failure ??= isTransferFailure(error) ? error : null;
		return null;
	};
	const navigation =
		(await fetchNav(provider, opfPackage).catch(skip)) ??
		(await fetchNcx(provider, opfPackage, opfPackage.getSpine().element).catch(skip));
	if (!navigation) {
		throw (
			failure ?? new EpubPublicationError(EpubPublicationErrorType.INVALID_OR_MISSING_NAV_OR_NCX_DOCUMENT)
		);
	}
	return navigation;
}

/** Null for a file that is missing or can't be read. It fails only when bytes were lost on their way. */
export async function fetchNcxDocument(
	provider: IResourceProvider,
	opfPackage: EpubOpfPackage,
): Promise<EpubNavigationDocument | null> {
	try {
		return await fetchNcx(provider, opfPackage, opfPackage.getSpine().element);
	} catch (error) {
		if (isTransferFailure(error)) {
			throw error;
		}
		logFailureAsWarning(error);
		return null;
	}
}

async function fetchNav(
	provider: IResourceProvider,
	opfPackage: EpubOpfPackage,
): Promise<EpubNavigationDocument | null> {
	const item = opfPackage.getManifest().getNavigationItem();
	const isHtml = isHtmlMediaType(item?.mediaType);
	if (!item || !(isHtml || item.mediaType === MediaType.APPLICATION_XHTML)) {
		return null;
	}
	const url = item.getContentUrl();
	const text = await (await provider.fetch(url)).asText();
	const start = performance.now();
	const document = new XhtmlParser(text, url.pathname, isHtml).getDocument();
	await restAfterLongWork(start);
	if (!document) {
		throw new EpubPublicationError(EpubPublicationErrorType.INVALID_NAV_DOCUMENT, `path="${url.pathname}"`);
	}
	return new EpubNavigationDocument(document, "nav", url);
}

async function fetchNcx(
	provider: IResourceProvider,
	opfPackage: EpubOpfPackage,
	spine: Element,
): Promise<EpubNavigationDocument | null> {
	const manifest = opfPackage.getManifest();
	const named = manifest.getItemById(spine.getAttribute("toc") ?? "");
	// Many books list the file, and don't say in the spine that it is theirs, or name a page with contents there.
	const item =
		named && named.mediaType !== MediaType.APPLICATION_XHTML
			? named
			: (manifest.getItems().find(({ mediaType }) => mediaType === MediaType.APPLICATION_NCX) ?? named);
	if (!item) {
		return null;
	}
	const url = item.getContentUrl();
	return new EpubNavigationDocument((await fetchXmlDocument(provider, url)).document, "ncx", url);
}
