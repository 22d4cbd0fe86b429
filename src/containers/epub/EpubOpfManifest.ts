import { MediaType } from "../../core/io/MediaType.ts";
import { MediaTypeDetector } from "../../core/io/MediaTypeDetector.ts";
import { Logger } from "../../core/logging/Logger.ts";
import type { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import { FilesByPath } from "../zip/FilesByPath.ts";
import type { ContainerFiles } from "./ContainerFiles.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";
import { isOpfElement, readWords } from "./opfElements.ts";

/** The page gets to do something else after so many. Hardly a book has them. */
const itemsAtOnce = 10_000;

/** Older books and careless writers call their chapters so. */
const otherNamesOfXhtml =
	/^(?:text|application)\/(?:x-oeb1-document|xhtml.*|xml|plain|octet-stream)$|^x?html$/;

/** A resource that the package lists. */
export class EpubOpfManifestItem {
	readonly id: string;
	/** In lower case, without parameters. */
	readonly mediaType: string;
	readonly element: Element;
	/** Each place in the spine asks for some. */
	readonly properties: ReadonlySet<string>;
	readonly mediaOverlayId: string | null;
	#url: URL;

	constructor(element: Element, id: string, mediaType: string, url: URL) {
		this.element = element;
		this.id = id;
		this.mediaType = readMediaType(mediaType, url);
		this.#url = url;
		this.properties = new Set(readWords(element, "properties"));
		this.mediaOverlayId = element.getAttribute("media-overlay");
	}

	getContentUrl(): URL {
		return this.#url;
	}

	/** For an item that names no file. */
	correctUrl(url: URL): void {
		this.#url = url;
	}
}

/** The resources of a package, by id and by URL. */
export class EpubOpfManifest {
	readonly #items: EpubOpfManifestItem[] = [];
	readonly #byId = new Map<string, EpubOpfManifestItem>();
	readonly #byUrl = new FilesByPath<EpubOpfManifestItem>();
	#navigationItem: EpubOpfManifestItem | null = null;
	#coverItem: EpubOpfManifestItem | null = null;
	readonly #files: ContainerFiles | null;
	/** The addresses of items whose files the container lacks. */
	readonly #missing = new Set<string>();

	private constructor(files: ContainerFiles | null) {
		this.#files = files;
	}

	/** Without the files of the container all addresses count as right. */
	static async read(
		element: Element,
		packageUrl: URL,
		files: ContainerFiles | null = null,
	): Promise<EpubOpfManifest> {
		const manifest = new EpubOpfManifest(files);
		const corrections: { item: EpubOpfManifestItem; url: URL }[] = [];
		for (const [position, child] of Array.from(element.children).entries()) {
			if ((position + 1) % itemsAtOnce === 0) {
				await new Promise((resolve) => setTimeout(resolve));
			}
			const item = isOpfElement(child, "item") ? createItem(child, position, packageUrl) : null;
			if (item) {
				manifest.#add(item);
			}
			const url = item && files?.findMeant(item.getContentUrl());
			if (url) {
				corrections.push({ item, url });
			}
		}
		for (const { item, url } of corrections) {
			const owner = manifest.getItemByUrl(url);
			// Some books list a file twice.
			if (!owner || hrefOf(owner) === hrefOf(item)) {
				item.correctUrl(url);
				manifest.#byUrl.add(URLUtils.getOriginAndPath(url), item);
			} else {
				// Excerpts list chapters that they lack, and another volume may have one of that name.
				manifest.#missing.add(item.getContentUrl().href);
			}
		}
		return manifest;
	}

	getItems(): readonly EpubOpfManifestItem[] {
		return this.#items;
	}

	/** The address of the file that is meant, where there is none at this one. */
	correctUrl(url: URL): URL {
		const meant = this.#files?.findMeant(url);
		return meant && !this.#missing.has(URLUtils.getUrlWithoutHash(url)) ? meant : url;
	}

	getNavigationItem(): EpubOpfManifestItem | null {
		return this.#navigationItem;
	}

	getCoverItem(): EpubOpfManifestItem | null {
		return this.#coverItem;
	}

	/** With accepted media types, an item of another type is replaced by a fallback that it names, if it can. */
	getItemById(id: string, accept?: readonly string[]): EpubOpfManifestItem | null {
		return this.#resolveFallback(this.#byId.get(id) ?? null, accept);
	}

	/** Fragment and query of the URL play no part. */
	getItemByUrl(url: URL, accept?: readonly string[]): EpubOpfManifestItem | null {
		return this.#resolveFallback(this.#byUrl.find(URLUtils.getOriginAndPath(url)), accept);
	}

	#add(item: EpubOpfManifestItem): void {
		this.#items.push(item);
		this.#byId.set(item.id, item);
		this.#byUrl.add(URLUtils.getOriginAndPath(item.getContentUrl()), item);
		if (item.properties.has("nav")) {
			this.#navigationItem = item;
		}
		if (item.properties.has("cover-image")) {
			this.#coverItem = item;
		}
	}

	#resolveFallback(
		item: EpubOpfManifestItem | null,
		accept: readonly string[] | undefined,
	): EpubOpfManifestItem | null {
		if (!item || !accept) {
			return item;
		}
		const mediaTypes = new Set(
			accept.flatMap((type) =>
				type.endsWith("/*") ? MediaTypeDetector.getMediaTypesFromCategory(type) : type,
			),
		);
		if (mediaTypes.has(item.mediaType)) {
			return item;
		}
		const visited = new Set([item.id]);
		let id = this.#byId.get(item.id)?.element.getAttribute("fallback");
		while (id && !visited.has(id)) {
			visited.add(id);
			const fallback = this.#byId.get(id);
			if (fallback && mediaTypes.has(fallback.mediaType)) {
				return fallback;
			}
			id = fallback?.element.getAttribute("fallback");
		}
		return item;
	}
}

function hrefOf({ element }: EpubOpfManifestItem): string | null {
	return element.getAttribute("href");
}

function readMediaType(declared: string, url: URL): string {
	const mediaType = (declared.split(";")[0] ?? "").trim().toLowerCase();
	return otherNamesOfXhtml.test(mediaType) && /\.x?html?$/i.test(url.pathname)
		? MediaType.APPLICATION_XHTML
		: mediaType;
}

/** Null, with an error in the log, for an element that names no resource. */
function createItem(element: Element, position: number, packageUrl: URL): EpubOpfManifestItem | null {
	const [id, href, mediaType] = ["id", "href", "media-type"].map((name) => element.getAttribute(name));
	if (!id || !href || !mediaType) {
		const missing = id ? (href ? "media-type" : "href") : "id";
		Logger.logError(
			new EpubPublicationError(
				EpubPublicationErrorType.OPF_MANIFEST_ITEM_ATTRIBUTE_NOT_FOUND,
				`attrName="${missing}" in /manifest/item[${position}]`,
			),
		);
		return null;
	}
	try {
		return new EpubOpfManifestItem(element, id, mediaType, URLUtils.resolve(href, packageUrl));
	} catch (error) {
		const reason = error instanceof Error ? error.message : String(error);
		Logger.logError(
			new EpubPublicationError(EpubPublicationErrorType.INVALID_MANIFEST_ITEM_URL, `${href}: ${reason}`),
		);
		return null;
	}
}
