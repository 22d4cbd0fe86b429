/*
 * Shares fetched resources among holders. A request is resolved to a URL and turned into a key;
 * the first one for a key starts production, and later ones join the same SharedResult. Clients
 * are holders, but so is a blob URL result, which holds the blob it is made from, so letting go of
 * one can cascade to the other. Failed results leave the map, and destroying the host abandons
 * whatever is left.
 */
import { LumestraErrorType } from "../errors/LumestraError.ts";
import { BlobUrlManager } from "../io/BlobUrlManager.ts";
import type { IResourceProvider, IResourceResponse } from "../io/resource.ts";
import { logFailureAsWarning } from "../logging/logFailure.ts";
import type { URL } from "../url/URL.ts";
import { URLUtils } from "../url/URLUtils.ts";
import { ResourceCacheError, ResourceCacheErrorType } from "./ResourceCacheError.ts";
import { type CachedResource, SharedResult } from "./SharedResult.ts";

/** The forms in which a resource can be asked for. */
export interface ResourceForms {
	bytes: Uint8Array;
	blob: Blob;
	blobUrl: string;
	dataUrl: string;
	text: string;
}

/** Fetches each resource of one provider once, and keeps it while any client holds it. */
export class ResourceCacheHost {
	/** Owns the URLs of all clients, so that none outlives the host. */
	readonly blobUrlManager = new BlobUrlManager();
	readonly #provider: IResourceProvider;
	readonly #results = new Map<string, SharedResult<unknown>>();
	#isDestroyed = false;

	constructor(backingResourceProvider: IResourceProvider) {
		this.#provider = backingResourceProvider;
	}

	/** For embedders. */
	getBackingResourceProvider(): IResourceProvider {
		return this.#provider;
	}

	/** The holder keeps the result until it is released. Throws for a text that is no URL. */
	fetch<Form extends keyof ResourceForms>(
		holder: object,
		form: Form,
		url: URL | string,
		accept: readonly string[] | null | undefined,
	): Promise<CachedResource<ResourceForms[Form]>> {
		this.checkUsable();
		const resolved = URLUtils.resolve(url, this.#provider.getBaseUrl());
		return this.#hold(holder, form, resolved, accept ?? []).promise;
	}

	/** Drops every result that only this holder kept. */
	release(holder: object): void {
		// Letting go may delete entries during this loop, which a Map's iterator allows.
		for (const result of this.#results.values()) {
			this.#letGo(result, holder);
		}
	}

	checkUsable(): void {
		if (this.#isDestroyed) {
			throw new ResourceCacheError(ResourceCacheErrorType.RESOURCE_CACHE_HOST_DESTROYED);
		}
	}

	destroy(): void {
		if (this.#isDestroyed) {
			return;
		}
		// Set first, so that fetch refuses new requests from here on.
		this.#isDestroyed = true;
		for (const result of this.#results.values()) {
			result.abandon();
		}
		this.#results.clear();
		this.blobUrlManager.revokeAllUrls();
	}

	#hold<Form extends keyof ResourceForms>(
		holder: object,
		form: Form,
		url: URL,
		accept: readonly string[],
	): SharedResult<ResourceForms[Form]> {
		// The URL's own hash is cut off, so the types can follow a "#", as in
		// "#text/css&text/plain". Their order counts: the same types listed the other way round
		// make another key and another fetch.
		const accepted = accept.length ? `#${accept.join("&")}` : "";
		const key = `${form} ${URLUtils.getUrlWithoutHash(url)}${accepted}`;
		// The key names the form.
		let result = this.#results.get(key) as SharedResult<ResourceForms[Form]> | undefined;
		if (!result) {
			result = new SharedResult<ResourceForms[Form]>(key);
			// Stored before production starts. #produce runs up to its first await within this
			// call, but its failure handling comes later, when the holder below has been added.
			this.#results.set(key, result);
			result.settleWith(this.#produce(result, form, url, accept));
		}
		result.holders.add(holder);
		return result;
	}

	#letGo(result: SharedResult<unknown>, holder: object): void {
		// A holder counts once however often it fetched, so one release is enough. Results it
		// doesn't hold are left alone, because delete then returns false.
		if (result.holders.delete(holder) && !result.holders.size) {
			this.#forget(result);
			result.abandon();
		}
	}

	#forget(result: SharedResult<unknown>): void {
		// A failed result may have been replaced by a new attempt.
		if (this.#results.get(result.key) === result) {
			this.#results.delete(result.key);
		}
		// A blob URL result gives up its blob here. The blob goes too, unless a client or another
		// result still holds it.
		if (result.source) {
			this.#letGo(result.source, result);
		}
	}

	async #produce<Form extends keyof ResourceForms>(
		result: SharedResult<ResourceForms[Form]>,
		form: Form,
		url: URL,
		accept: readonly string[],
	): Promise<CachedResource<ResourceForms[Form]>> {
		try {
			// The mapped type demands a maker for each form, so a form added to ResourceForms
			// doesn't compile without one.
			const makers: { [F in keyof ResourceForms]: () => Promise<CachedResource<ResourceForms[F]>> } = {
				bytes: () => this.#fetchBytes(result, url, accept),
				text: () => this.#fetchBody(result, url, accept, (response) => response.asText()),
				blob: () => this.#fetchBlob(result, url, accept),
				blobUrl: () => this.#createBlobUrl(result, url, accept),
				dataUrl: () => this.#createDataUrl(result, url, accept),
			};
			return await makers[form]();
		} catch (error) {
			// An abandoned result was taken out of the map by whoever abandoned it, and nobody
			// waits for it, so its failure isn't worth a warning.
			if (!result.isAbandoned()) {
				// A later request tries again.
				this.#forget(result);
				// An object URL fails with its blob, whose failure is logged already.
				if (form !== "blobUrl") {
					logFailureAsWarning(error, "Unexpected ResourceCache error");
				}
			}
			throw error;
		}
	}

	async #fetchBody<Body>(
		result: SharedResult<unknown>,
		url: URL,
		accept: readonly string[],
		read: (response: IResourceResponse) => Promise<Body>,
	): Promise<CachedResource<Body>> {
		const response = await this.#provider.fetch(url, accept.length ? { accept } : undefined);
		// Registered before the check and the reading, so that the response can be aborted while
		// its body is still coming in. Once the body is read there is nothing left to abort, and
		// the clean-up is taken back.
		result.setCleanUp(() => response.abort());
		checkWanted(result);
		const data = await read(response);
		result.setCleanUp(null);
		return { data, metadata: response.getMetadata() };
	}

	#fetchBytes(
		result: SharedResult<unknown>,
		url: URL,
		accept: readonly string[],
	): Promise<CachedResource<Uint8Array>> {
		return this.#fetchBody(result, url, accept, (response) => response.asUint8Array());
	}

	async #fetchBlob(
		result: SharedResult<unknown>,
		url: URL,
		accept: readonly string[],
	): Promise<CachedResource<Blob>> {
		const { data, metadata } = await this.#fetchBytes(result, url, accept);
		// Browsers refuse SVG pictures from object URLs without a type.
		const type = metadata.mediaType ?? "";
		return { data: new Blob([data as BlobPart], { type }), metadata };
	}

	async #createBlobUrl(
		result: SharedResult<unknown>,
		url: URL,
		accept: readonly string[],
	): Promise<CachedResource<string>> {
		const blob = this.#hold(result, "blob", url, accept);
		// Set before waiting, so that a release in the meantime also lets go of the blob.
		result.source = blob;
		const { data, metadata } = await blob.promise;
		// The last holder may have left during the wait. A URL made now would stay until the host
		// is destroyed.
		checkWanted(result);
		const objectUrl = this.blobUrlManager.createUrlForBlob(data);
		result.setCleanUp(() => this.blobUrlManager.revokeUrl(objectUrl));
		return { data: objectUrl, metadata };
	}

	async #createDataUrl(
		result: SharedResult<unknown>,
		url: URL,
		accept: readonly string[],
	): Promise<CachedResource<string>> {
		const { data, metadata } = await this.#fetchBytes(result, url, accept);
		// The bytes are encoded into the URL itself, so unlike an object URL it needs no clean-up
		// and no blob result to hold.
		const dataUrl = this.blobUrlManager.createUrl([data], metadata.mediaType ?? "", true).url;
		return { data: dataUrl, metadata };
	}
}

function checkWanted(result: SharedResult<unknown>): void {
	if (result.isAbandoned()) {
		throw new ResourceCacheError(LumestraErrorType.ABORTED);
	}
}
