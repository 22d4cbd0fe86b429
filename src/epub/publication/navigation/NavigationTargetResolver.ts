/*
 * Resolves the links of a navigation document into a locator, a fragment and whether they lead
 * into the spine. The constructor files the reader documents by origin and path, and resolve()
 * looks each link up there after it was resolved against the navigation document's URL.
 */
import type { EpubResourceProvider } from "../../../containers/epub/EpubResourceProvider.ts";
import { FilesByPath } from "../../../containers/zip/FilesByPath.ts";
import type { Locator } from "../../../core/locators/Locator.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { IEpubLocatorContext, IEpubReaderDocument } from "../../contracts.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";

/** Where an item of the navigation leads. */
export interface NavigationTarget {
	readonly locator: Locator | null;
	/** With its "#"; empty without one. */
	readonly fragment: string;
	/**
	 * True if the URL, apart from query and fragment, is that of one of the reader documents
	 * passed to the resolver.
	 */
	readonly isInSpine: boolean;
}

/** Reads the references in one navigation document. */
export class NavigationTargetResolver {
	readonly #provider: EpubResourceProvider;
	readonly #documentUrl: URL;
	readonly #locatorContext: IEpubLocatorContext;
	readonly #readerDocuments = new FilesByPath<IEpubReaderDocument>();

	constructor(
		provider: EpubResourceProvider,
		documentUrl: URL,
		locatorContext: IEpubLocatorContext,
		readerDocuments: readonly IEpubReaderDocument[],
	) {
		this.#provider = provider;
		this.#documentUrl = documentUrl;
		this.#locatorContext = locatorContext;
		for (const readerDocument of readerDocuments) {
			const url = readerDocument.getSourceContentDocument().getContentUrl();
			// Without query and fragment, as in the lookup below; the two must be formed alike to
			// match.
			this.#readerDocuments.add(URLUtils.getOriginAndPath(url), readerDocument);
		}
	}

	/** Null for a reference that is no URL: the item stays, but leads nowhere. */
	resolve(href: string): NavigationTarget | null {
		try {
			const given = URLUtils.resolve(href, this.#documentUrl);
			// If the provider has no URL of its own for the link, the plainly resolved one is
			// used, so such a link still gets a target.
			const url = this.#provider.resolveUrl(given) ?? given;
			// For "c2.xhtml#s3" the fragment is "#s3". The try block covers the making of the
			// locator too, so an error there also gives a warning and null.
			return {
				locator: this.#locatorContext.createLocatorForUrl(url),
				fragment: url.hash,
				isInSpine: this.#readerDocuments.find(URLUtils.getOriginAndPath(url)) !== null,
			};
		} catch (error) {
			const reason = error instanceof Error ? error.message : String(error);
			Logger.logWarning(
				new EpubFormatAdapterError(
					EpubFormatAdapterErrorType.INVALID_URL_IN_PUBLICATION_RESOURCE,
					`${reason} - source="${this.#documentUrl.pathname}", href="${href}"`,
				),
			);
			return null;
		}
	}
}
