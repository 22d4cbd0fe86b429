/*
 * Opens an EPUB container over another resource provider and serves its files decrypted. The
 * static functions read the media type and the encryption list straight from the backing provider,
 * hand the list to the DRM manager, and then let `load` find and read the packages through the
 * container's own `fetch`. Later requests take the same path: backing provider first, DRM manager
 * second. Whether a resource is decrypted also decides if it can be read in ranges or loaded by
 * the browser itself. Destroying the container destroys its publications and then calls back to
 * whoever supplied the backing provider.
 */
import { Sha1 } from "../../core/digest/Sha1.ts";
import { DrmManager } from "../../core/drm/DrmManager.ts";
import { XmlEncryptionInfo } from "../../core/drm/XmlEncryptionInfo.ts";
import { LumestraError } from "../../core/errors/LumestraError.ts";
import { IoError, IoErrorType } from "../../core/io/IoError.ts";
import { MediaType } from "../../core/io/MediaType.ts";
import type {
	IResourceMetadata,
	IResourceProvider,
	IResourceRequestOptions,
	IResourceResponse,
} from "../../core/io/resource.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { logFailure, logFailureAsWarning } from "../../core/logging/logFailure.ts";
import { restAfterLongWork } from "../../core/tasks/restAfterLongWork.ts";
import { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import type { RandomAccessDataSource } from "../zip/RandomAccessDataSource.ts";
import { ZipResourceProvider } from "../zip/ZipResourceProvider.ts";
import type { ZipOptionsGiven } from "../zip/zipArchiveTypes.ts";
import { createBaseUrl } from "../zip/zipBaseUrl.ts";
import { askTwice } from "./askTwice.ts";
import { ContainerFiles } from "./ContainerFiles.ts";
import { EpubAppleBooksOptions } from "./EpubAppleBooksOptions.ts";
import { EpubOpfPackage } from "./EpubOpfPackage.ts";
import { EpubPublication } from "./EpubPublication.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";
import { fetchXmlDocument } from "./fetchXmlDocument.ts";
import {
	IdpfObfuscationEncryptionMethod,
	idpfObfuscationAlgorithm,
} from "./IdpfObfuscationEncryptionMethod.ts";
import { isTransferFailure } from "./isTransferFailure.ts";

/** An EPUB container: its publications, and its files as they are after decryption. */
export class EpubOcfResourceProvider implements IResourceProvider {
	readonly #backing: IResourceProvider;
	readonly #mediaType: string;
	readonly #drmManager: DrmManager;
	readonly #ocfHashSignature: string;
	readonly #onDestroy: (() => void) | null;
	/**
	 * Mirrors whether our method is registered, so that enabling or disabling twice changes
	 * nothing the second time.
	 */
	#hasBuiltInEncryptionMethods = false;
	/**
	 * In the order of the paths they were read from; the first is the default publication.
	 */
	#publications: EpubPublication[] = [];
	#destroyed = false;

	/** `load` has to run before anything else; the static functions see to it. */
	constructor(
		backing: IResourceProvider,
		mediaType: string,
		drmManager: DrmManager,
		ocfHashSignature: string,
		onDestroy: (() => void) | null,
	) {
		this.#backing = backing;
		this.#mediaType = mediaType;
		this.#drmManager = drmManager;
		this.#ocfHashSignature = ocfHashSignature;
		this.#onDestroy = onDestroy;
		// Has to happen before `load`, which already fetches through the manager.
		this.enableBuiltInEncryptionMethods();
	}

	/**
	 * The hash signature identifies the container: positions that hosts have stored depend on it. `onDestroy`
	 * runs once, when the container is destroyed or cannot be opened.
	 */
	static async createFromBackingResourceProvider(
		backing: IResourceProvider,
		ocfHashSignature: string,
		drmManager: DrmManager | null = null,
		onDestroy: (() => void) | null = null,
	): Promise<EpubOcfResourceProvider> {
		try {
			const baseUrl = backing.getBaseUrl();
			if (!baseUrl) {
				throw new EpubPublicationError(EpubPublicationErrorType.BASE_URL_MISSING);
			}
			// This file and the encryption list are read from the backing provider, since the
			// manager can't know yet what is encrypted.
			const mediaType = await fetchMediaType(backing);
			const encryption = await fetchOptionalXml(backing, "META-INF/encryption.xml");
			const manager = drmManager ?? new DrmManager();
			if (encryption) {
				// Must come before `load`: package files are fetched through the manager, and
				// `#isDecrypted` finds nothing without this list.
				manager.setXmlEncryptionInfo(new XmlEncryptionInfo(encryption, baseUrl));
			}
			const container = new EpubOcfResourceProvider(backing, mediaType, manager, ocfHashSignature, onDestroy);
			await container.load();
			return container;
		} catch (error) {
			// The caller gets no container to destroy in this case, so the backing provider has to
			// be let go here.
			onDestroy?.();
			throw error;
		}
	}

	/** With `transferBuffer` the caller loses the buffer. For embedders. */
	static async createFromArrayBuffer(
		arrayBuffer: ArrayBuffer,
		transferBuffer: boolean,
		drmManager?: DrmManager | null,
	): Promise<EpubOcfResourceProvider> {
		return createFromZip(
			await ZipResourceProvider.createFromArrayBuffer(arrayBuffer, transferBuffer),
			drmManager,
		);
	}

	/** For embedders. */
	static async createFromBase64(
		text: string,
		drmManager?: DrmManager | null,
	): Promise<EpubOcfResourceProvider> {
		return createFromZip(await ZipResourceProvider.createFromBase64(text), drmManager);
	}

	/** For embedders. */
	static async createFromBlob(blob: Blob, drmManager?: DrmManager | null): Promise<EpubOcfResourceProvider> {
		return createFromZip(await ZipResourceProvider.createFromBlob(blob), drmManager);
	}

	/** For embedders. */
	static async createFromRandomAccessDataSource(
		source: RandomAccessDataSource,
		drmManager?: DrmManager | null,
		options?: ZipOptionsGiven | null,
	): Promise<EpubOcfResourceProvider> {
		const zip = await ZipResourceProvider.createFromRandomAccessDataSource(source, options);
		return createFromZip(zip, drmManager);
	}

	acceptsUrl(url: URL | string): boolean {
		return this.#backing.acceptsUrl(url);
	}

	async fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse> {
		// Uses the same test as `getDivisibleSize`, which returns null for these resources. The
		// two must agree, or a caller that was told a size would fail on its first range.
		if (options?.range && this.#isDecrypted(url)) {
			throw new IoError(IoErrorType.BYTE_RANGES_NOT_SUPPORTED, String(url));
		}
		return this.#drmManager.getDecryptedResourceResponse(await this.#backing.fetch(url, options));
	}

	/** What is encrypted is decrypted as a whole. */
	getDivisibleSize(url: URL | string): number | null {
		return this.#isDecrypted(url) ? null : (this.#backing.getDivisibleSize?.(url) ?? null);
	}

	async fetchMetadata(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceMetadata> {
		return this.#drmManager.getDecryptedResourceMetadata(await this.#backing.fetchMetadata(url, options));
	}

	getBaseUrl(): URL | null {
		const baseUrl = this.#backing.getBaseUrl();
		// A copy, so that a caller who changes the URL doesn't move the base of the backing
		// provider.
		return baseUrl && URLUtils.cloneUrl(baseUrl);
	}

	getResourceManifest(): IResourceMetadata[] | null {
		return this.#backing.getResourceManifest();
	}

	/** The web view would load the encrypted bytes. */
	isUrlSupportedByBrowser(url: URL | string, options?: IResourceRequestOptions): boolean {
		return !this.#isDecrypted(url) && this.#backing.isUrlSupportedByBrowser(url, options);
	}

	/** Null when the container has no publication that can be read. */
	getDefaultPublication(): EpubPublication | null {
		return this.#publications[0] ?? null;
	}

	/** For embedders. */
	getPublications(): EpubPublication[] {
		return [...this.#publications];
	}

	getDrmManager(): DrmManager {
		return this.#drmManager;
	}

	/** For embedders. */
	getMimeType(): string {
		return this.#mediaType;
	}

	enableBuiltInEncryptionMethods(): void {
		if (!this.#hasBuiltInEncryptionMethods) {
			this.#hasBuiltInEncryptionMethods = true;
			this.#drmManager.addEncryptionMethod(new IdpfObfuscationEncryptionMethod(this));
		}
	}

	disableBuiltInEncryptionMethods(): void {
		if (this.#hasBuiltInEncryptionMethods) {
			this.#hasBuiltInEncryptionMethods = false;
			this.#drmManager.removeEncryptionMethod(idpfObfuscationAlgorithm);
		}
	}

	async load(): Promise<void> {
		// A wrong type only earns a warning; the book is opened all the same.
		if (this.#mediaType !== MediaType.APPLICATION_EPUB_ZIP) {
			Logger.logWarning(`Invalid EPUB container mimetype: ${this.#mediaType}`);
		}
		// Holds the error to throw if no publication can be read. Any failure to fetch the
		// container file is kept, but of the packages' failures only one of transfer. A listed
		// package that is merely malformed thus leaves it null, and the container opens without a
		// publication.
		let failure: unknown = null;
		const [listedPaths, displayOptions] = await Promise.all([
			fetchXmlDocument(this, "META-INF/container.xml").then(
				({ document }) => findPackagePaths(document),
				(error) => {
					logFailureAsWarning(error);
					failure = error;
					// An empty list instead of a rejection lets `Promise.all` finish and leaves
					// the way open for the search below.
					return [];
				},
			),
			fetchOptionalXml(this, "META-INF/com.apple.ibooks.display-options.xml"),
		]);
		const appleBooksOptions = displayOptions && new EpubAppleBooksOptions(displayOptions);
		const loadPublications = async (paths: readonly string[]) => {
			const publications = await Promise.all(
				paths.map((path) =>
					this.#loadPublication(path, appleBooksOptions).catch((error) => {
						logFailure(error);
						failure ??= isTransferFailure(error) ? error : null;
						// One broken package doesn't take the others with it. `Promise.all` keeps
						// the order of the paths, so the default is the first that could be read,
						// not the first that was ready.
						return null;
					}),
				),
			);
			return publications.filter((publication) => publication !== null);
		};
		this.#publications = await loadPublications(listedPaths);
		// The search is for containers whose listing is missing or useless. After a transfer
		// failure the listed package may be fine, and a search could settle on a different one, so
		// the failure is thrown instead.
		if (this.#publications.length === 0 && !isTransferFailure(failure)) {
			this.#publications = await loadPublications(this.#findUnlistedPackagePaths(listedPaths));
		}
		// With at least one publication, earlier failures have been logged and are otherwise
		// dropped.
		if (this.#publications.length === 0 && failure) {
			throw failure;
		}
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set before the work, so that a call arriving from one of the callbacks below returns at
		// once.
		this.#destroyed = true;
		for (const publication of this.#publications) {
			publication.destroy();
		}
		this.#publications = [];
		// The backing provider isn't destroyed here directly: without a callback it remains the
		// business of whoever made it.
		this.#onDestroy?.();
	}

	/** For embedders. */
	isDestroyed(): boolean {
		return this.#destroyed;
	}

	/**
	 * Whoever packs a book by hand easily packs the folder around it, so that nothing is where it should be. The files
	 * that a Mac adds have names with "._".
	 */
	#findUnlistedPackagePaths(listedPaths: readonly string[]): string[] {
		// `Book/content.opf` and `A.OPF` match, `Book/._content.opf` doesn't. Listed paths have
		// been tried already and are left out. A provider that can't list its files gives an empty
		// result.
		return (this.getResourceManifest() ?? [])
			.map(({ pathRelativeToBaseUrl }) => pathRelativeToBaseUrl ?? "")
			.filter((path) => /(?:^|\/)(?!\._)[^/]*\.opf$/i.test(path) && !listedPaths.includes(path));
	}

	async #loadPublication(
		path: string,
		appleBooksOptions: EpubAppleBooksOptions | null,
	): Promise<EpubPublication> {
		const { document, metadata } = await fetchXmlDocument(this, path);
		const baseUrl = this.getBaseUrl();
		const files = this.getResourceManifest();
		const opfPackage = await EpubOpfPackage.read(
			document,
			new URL(metadata.url),
			baseUrl && files && new ContainerFiles(baseUrl, files),
		);
		// Taken after the awaits, so that only the construction is measured and not the time spent
		// waiting for files.
		const start = performance.now();
		const publication = new EpubPublication(
			this,
			createPublicationHash(this.#ocfHashSignature, path),
			opfPackage,
			appleBooksOptions,
		);
		await restAfterLongWork(start);
		return publication;
	}

	/** Whether a method of ours turns the resource into something else than the container holds. */
	#isDecrypted(url: URL | string): boolean {
		const info = this.#drmManager.getXmlEncryptionInfo();
		const baseUrl = this.#backing.getBaseUrl();
		// Relative addresses are resolved against the container. Without an encryption list, or
		// for an address that can't be parsed, the answer is no.
		const resolved = info && URL.parse(url, baseUrl ?? undefined);
		if (!resolved) {
			return false;
		}
		// Entries are found by address, so the encoding is brought into one form and the fragment
		// dropped first; otherwise `a.otf#x` would miss the entry of `a.otf`.
		URLUtils.normalizePathnamePercentEncoding(resolved);
		const entry = info.getEncryptedDataEntryByUri(URLUtils.getUrlWithoutHash(resolved));
		// Being listed isn't enough: without a registered method for the algorithm, the resource
		// doesn't count as decrypted.
		return entry !== null && this.#drmManager.getEncryptionMethod(entry.algorithmName) !== null;
	}
}

/**
 * Hands the zip over to the container: the callback destroys it with the container, and also when
 * opening fails. The signature comes from the zip's central directory, so the publication hashes
 * follow from it.
 */
function createFromZip(
	zip: ZipResourceProvider,
	drmManager: DrmManager | null | undefined,
): Promise<EpubOcfResourceProvider> {
	return EpubOcfResourceProvider.createFromBackingResourceProvider(
		zip,
		zip.getCentralDirectorySha1Signature(),
		drmManager,
		() => zip.destroy(),
	);
}

async function fetchMediaType(provider: IResourceProvider): Promise<string> {
	try {
		return await (await provider.fetch("mimetype")).asText();
	} catch (error) {
		logFailureAsWarning(error);
		// Assumes the right type, so that `load` doesn't warn a second time about the same file.
		return MediaType.APPLICATION_EPUB_ZIP;
	}
}

/** Null for a file that is missing, and, with a warning, for one that cannot be read. */
async function fetchOptionalXml(provider: IResourceProvider, path: string): Promise<Document | null> {
	try {
		// A book without its list of encrypted files would show ciphers, which is worse than any wait.
		const longestWait = Number.POSITIVE_INFINITY;
		return (await askTwice(() => fetchXmlDocument(provider, path), { longestWait })).document;
	} catch (error) {
		// Most books lack these files, so a missing one is no reason for a warning.
		if (!(LumestraError.isLumestraError(error) && error.errorType === IoErrorType.RESOURCE_NOT_FOUND)) {
			logFailureAsWarning(error);
		}
		return null;
	}
}

function findPackagePaths(container: Document): string[] {
	// The namespace is left open, so a container file with a wrong or missing one is still
	// understood. Entries of other media types and those without a path are dropped.
	return Array.from(container.getElementsByTagNameNS("*", "rootfile"))
		.filter((element) => element.getAttribute("media-type") === MediaType.APPLICATION_OPF_PACKAGE)
		.map((element) => element.getAttribute("full-path") ?? "")
		.filter((path) => path !== "");
}

/** Depends on the container and the package's path in it, not on what the package says. */
function createPublicationHash(ocfHashSignature: string, packagePath: string): string {
	// Both the base and the resolved package address go into the digest, so two packages in one
	// container, `a.opf` and `b.opf` say, get different hashes. Changing either input, or their
	// order, changes the hash of every book.
	const baseUrl = createSignatureUrl(ocfHashSignature);
	const sha1 = new Sha1();
	sha1.append(baseUrl.href);
	sha1.append(new URL(packagePath, baseUrl).href);
	return sha1.digestToHex();
}

/** Hosts may know a book by any text, its title say. Most fit into a URL as they are, and stored positions depend on that form. */
function createSignatureUrl(ocfHashSignature: string): URL {
	// The plain form has to be tried first. Encoding turns a slash into `%2F`, for example, and a
	// changed address would give a known book another hash.
	try {
		return createBaseUrl(ocfHashSignature);
	} catch {
		return createBaseUrl(encodeURIComponent(ocfHashSignature));
	}
}
