import { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { getAttribute } from "../../../core/dom/documentMembers.ts";
import { MediaTypeCategory } from "../../../core/io/MediaType.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { allBusyConditions, BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import type { IPublicationResources } from "../../contracts.ts";
import type { IElementBehaviour } from "../behaviours/ElementBehaviourRegistry.ts";
import { readImageSource } from "../behaviours/mediaSources.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { giveInkGrounds } from "./inkGrounds.ts";
import { layPaperBehindDrawings } from "./layPaperBehindDrawings.ts";
import { hasLooseInk } from "./looseInk.ts";

/** Each picture of a publication is looked at once. */
const knownPictures = new WeakMap<IPublicationResources, Map<string, Promise<boolean>>>();

/** Puts a light ground behind pictures whose dark lines would be lost on a dark page. */
export class InkGroundBehaviour implements IElementBehaviour {
	readonly #root: Element;
	readonly #document: IProcessedDocument;
	readonly #ground: string;
	#isDetached = false;

	constructor(root: Element, document: IProcessedDocument, ground: string) {
		this.#root = root;
		this.#document = document;
		this.#ground = ground;
	}

	attach(): void {
		const engine = this.#document.getReaderDocument().getReaderPublication().getReadingSystemEngine();
		// Once the page is on show, but before those behind it: the reader may be looking at a black picture.
		const conditions = { ...allBusyConditions, pauseOnOffscreenContentRendering: false };
		const work = new BackgroundWork(engine, conditions);
		layPaperBehindDrawings(this.#root, this.#ground, work)
			.then(() =>
				giveInkGrounds(this.#root, this.#ground, work, (url, picture) => this.#lookForInk(url, picture)),
			)
			.catch(logFailureAsWarning);
	}

	detach(): void {
		this.#isDetached = true;
	}

	async #lookForInk(shownUrl: string, picture: Element | null): Promise<boolean> {
		if (this.#isDetached) {
			return false;
		}
		const source = picture && readImageSource((name) => getAttribute(picture, name));
		// What the book names stays the same, while the browser gets another URL with each chapter. Drawings in data URLs
		// were looked through only as they are shown.
		const address = source?.isDataUrl ? shownUrl : (source?.src ?? shownUrl);
		const url = URLUtils.resolve(address, this.#document.getContentUrl());
		const resources = this.#document.getPublicationResources();
		const known = getOrCreate(knownPictures, resources, () => new Map());
		// What can't be loaded or read, such as a picture of the web, stays as it is.
		const result = known.get(url.href) ?? lookAt(url, source?.type, resources).catch(() => false);
		if (url.protocol !== "data:") {
			known.set(url.href, result);
		}
		return result;
	}
}

async function lookAt(
	url: URL,
	type: string | null | undefined,
	resources: IPublicationResources,
): Promise<boolean> {
	if (/\.jpe?g$/i.test(url.pathname)) {
		// Photographs have no transparent parts, and are large.
		return false;
	}
	if (/^(?:data|blob):$/.test(url.protocol)) {
		return hasLooseInk(url.href);
	}
	if (!resources.getResourceProvider().acceptsUrl(url)) {
		// The chapter's security policy doesn't hold for what the reader page loads.
		return false;
	}
	// The browser doesn't let the page read what the host serves from another origin.
	const client = new ResourceCacheClient(resources.getResourceCacheHost());
	try {
		return await hasLooseInk((await client.fetchBlob(url, [type ?? MediaTypeCategory.IMAGE])).data);
	} finally {
		client.destroy();
	}
}
