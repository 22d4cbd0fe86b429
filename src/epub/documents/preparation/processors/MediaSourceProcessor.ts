import {
	childNodesOf,
	getAttribute,
	getAttributeNS,
	isElement,
	localNameOf,
	removeAttribute,
	removeAttributeNS,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";
import { MediaTypeCategory } from "../../../../core/io/MediaType.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { percentDecode } from "../../../../core/url/percentEncoding.ts";
import { URL } from "../../../../core/url/URL.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import type { DomMutationRecorder } from "../../dom/DomMutationRecorder.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../../EpubFormatAdapterError.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";
import { firstOfSrcset } from "../pictureUrls.ts";
import { dataUrlMediaType, readBase64Url } from "../safety/dataUrls.ts";

/** A source as the document names it. Documents carry it as JSON. */
export interface MediaSourceRecord {
	isDataUrl: boolean;
	/** On the web. */
	remote: boolean;
	src: string;
	type: string | null;
}

export interface MediaElementEntry {
	category: MediaTypeCategory;
	element: Element;
	tagName: "img" | "image" | "video" | "audio" | "picture";
	/** Of audio, video and picture elements. */
	sources: readonly MediaSourceRecord[];
	/** The picture of an image element, or a video's poster. */
	imgSource: MediaSourceRecord | null;
}

/** A playlist leads the player to the web. */
const harmlessType = /^(?:audio|video|image)\/(?!.*mpegurl)/;
const playlist = /^\s*#EXTM3U/;
/** In bytes. Players pass over blanks before it. */
const longestStart = 1000;

/** Takes the sources of images, audio and video out of their elements, which can't load them by themselves. */
export class MediaSourceProcessor implements IDocumentProcessor {
	readonly #documentUrl: URL;
	readonly #entries: MediaElementEntry[] = [];

	constructor(documentUrl: URL) {
		this.#documentUrl = documentUrl;
	}

	/** In document order. */
	getMediaElements(): readonly MediaElementEntry[] {
		return this.#entries;
	}

	enterElement(element: Element, localName: string, recorder: DomMutationRecorder): void {
		switch (localName) {
			case "video":
				this.#takeSources(element, localName, MediaTypeCategory.VIDEO, recorder);
				break;
			case "audio":
				this.#takeSources(element, localName, MediaTypeCategory.AUDIO, recorder);
				break;
			case "picture":
				this.#takeSources(element, localName, MediaTypeCategory.IMAGE, recorder);
				break;
			case "img":
				this.#takeImage(element);
				break;
			case "image":
				this.#takeSvgImage(element);
				break;
			case "source":
				// Those in their places are gone. HTML moves others there when a picture is written and read again.
				removeAttribute(element, "src");
				break;
		}
	}

	#takeSources(
		element: Element,
		tagName: "video" | "audio" | "picture",
		category: MediaTypeCategory,
		recorder: DomMutationRecorder,
	): void {
		const sources = [this.#createRecord(getAttribute(element, "src"), getAttribute(element, "type"))];
		removeAttribute(element, "src");
		for (const child of Array.from(childNodesOf(element))) {
			if (isElement(child) && localNameOf(child) === "source") {
				sources.push(this.#createRecord(getAttribute(child, "src"), getAttribute(child, "type")));
				recorder.remove(child);
			}
		}
		const poster = tagName === "video" ? getAttribute(element, "poster") : null;
		const imgSource = this.#createRecord(poster, null);
		removeAttribute(element, "poster");
		const usable = sources
			.filter((source) => source !== null)
			.filter(({ isDataUrl, src }) => !isDataUrl || !isPlaylist(src));
		this.#addEntry({ category, element, tagName, sources: usable, imgSource });
	}

	#takeImage(element: Element): void {
		const imgSource = this.#createRecord(getAttribute(element, "src") ?? firstOfSrcset(element), null);
		removeAttribute(element, "src");
		// Browsers would take one of these instead, and can't load them either.
		removeAttribute(element, "srcset");
		if (imgSource) {
			this.#addEntry({ category: MediaTypeCategory.IMAGE, element, tagName: "img", sources: [], imgSource });
		}
	}

	#takeSvgImage(element: Element): void {
		// Newer SVG files leave out the namespace.
		const namespace =
			getAttributeNS(element, XmlNamespace.XLINK, "href") === null ? null : XmlNamespace.XLINK;
		const href = getAttributeNS(element, namespace, "href");
		const imgSource = href?.startsWith("#") ? null : this.#createRecord(href, null);
		if (imgSource) {
			// Careful books write both, and a browser would take the one that is left.
			removeAttributeNS(element, XmlNamespace.XLINK, "href");
			removeAttributeNS(element, null, "href");
		}
		this.#addEntry({ category: MediaTypeCategory.IMAGE, element, tagName: "image", sources: [], imgSource });
	}

	#addEntry(entry: MediaElementEntry): void {
		const { element, sources, imgSource } = entry;
		if (sources.length > 0) {
			setAttribute(element, "data-lumestra-media-sources", JSON.stringify(sources));
		}
		if (imgSource) {
			setAttribute(element, "data-lumestra-image-src", JSON.stringify(imgSource));
		}
		this.#entries.push(entry);
	}

	/** Null for what can't be shown or played. */
	#createRecord(src: string | null, type: string | null): MediaSourceRecord | null {
		if (src === null) {
			return null;
		}
		if (urlScheme(src) === "data") {
			const dataType = dataUrlMediaType(src);
			return harmlessType.test(dataType) ? { isDataUrl: true, remote: false, src, type: dataType } : null;
		}
		const url = URL.parse(src, this.#documentUrl);
		if (!url) {
			const message = `Invalid src attribute on media element in: ${this.#documentUrl.pathname}`;
			const errorType = EpubFormatAdapterErrorType.UNSUPPORTED_RESOURCE_DATA_FORMAT;
			Logger.logWarning(new EpubFormatAdapterError(errorType, message));
			return null;
		}
		const remote = url.protocol === "http:" || url.protocol === "https:";
		return { isDataUrl: false, remote, src, type };
	}
}

/** Players know one by its first letters, whatever its type. */
function isPlaylist(dataUrl: string): boolean {
	const bytes = readBase64Url(dataUrl);
	const start = bytes
		? new TextDecoder().decode(bytes.subarray(0, longestStart))
		: percentDecode(dataUrl.slice(dataUrl.indexOf(",") + 1));
	return playlist.test(start);
}
