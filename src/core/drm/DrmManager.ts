import type { IResourceMetadata, IResourceResponse } from "../io/resource.ts";
import { ErrorResourceResponse } from "../io/resourceResponses.ts";
import type { URL } from "../url/URL.ts";
import { DecryptedResourceResponse } from "./DecryptedResourceResponse.ts";
import { DrmError, DrmErrorType } from "./DrmError.ts";
import type { IEncryptedDataEntry, XmlEncryptionInfo } from "./XmlEncryptionInfo.ts";

/** Decrypts the resources of one algorithm. */
export interface IEncryptionMethod {
	/** The identifier of the algorithm, as encryption documents write it. */
	getName(): string;
	/** Receives the whole body and the metadata of the encrypted resource. */
	decrypt(bytes: Uint8Array, metadata: IResourceMetadata, entry: IEncryptedDataEntry): Promise<Uint8Array>;
}

/** Chooses what to hand on for an encrypted resource whose algorithm nobody registered. */
export type DrmFallback = (response: IResourceResponse, entry: IEncryptedDataEntry) => IResourceResponse;

/** The decryption of one container: which resources are encrypted, and who can decrypt them. */
export class DrmManager {
	readonly #fallback: DrmFallback | null;
	readonly #methods = new Map<string, IEncryptionMethod>();
	#encryptionInfo: XmlEncryptionInfo | null = null;

	constructor(fallback: DrmFallback | null = null) {
		this.#fallback = fallback;
	}

	/** Replaces an earlier method of the same name. */
	addEncryptionMethod(method: IEncryptionMethod): void {
		this.#methods.set(method.getName(), method);
	}

	removeEncryptionMethod(name: string): void {
		this.#methods.delete(name);
	}

	getEncryptionMethod(name: string): IEncryptionMethod | null {
		return this.#methods.get(name) ?? null;
	}

	/** For embedders. */
	getEncryptionMethods(): IEncryptionMethod[] {
		return [...this.#methods.values()];
	}

	setXmlEncryptionInfo(encryptionInfo: XmlEncryptionInfo | null): void {
		this.#encryptionInfo = encryptionInfo;
	}

	getXmlEncryptionInfo(): XmlEncryptionInfo | null {
		return this.#encryptionInfo;
	}

	/** For embedders. */
	isEncrypted(url: URL | string): boolean {
		return this.#findEntry(String(url)) !== null;
	}

	/** Decrypted resources are read whole, so they accept no byte ranges. */
	getDecryptedResourceMetadata(metadata: IResourceMetadata): IResourceMetadata {
		return this.#findEntry(metadata.url) ? { ...metadata, acceptsRanges: false } : metadata;
	}

	/** The response itself when its resource is not encrypted. */
	getDecryptedResourceResponse(response: IResourceResponse): IResourceResponse {
		const entry = this.#findEntry(response.getMetadata().url);
		if (!entry) {
			return response;
		}
		const method = this.#methods.get(entry.algorithmName);
		if (method) {
			return new DecryptedResourceResponse(response, method, entry);
		}
		if (this.#fallback) {
			return this.#fallback(response, entry);
		}
		const message = `Algorithm: ${entry.algorithmName}`;
		return new ErrorResourceResponse(
			response.getMetadata(),
			new DrmError(DrmErrorType.ENCRYPTION_ALGORITHM_NOT_SUPPORTED, message),
		);
	}

	#findEntry(url: string): IEncryptedDataEntry | null {
		return this.#encryptionInfo?.getEncryptedDataEntryByUri(url) ?? null;
	}
}
