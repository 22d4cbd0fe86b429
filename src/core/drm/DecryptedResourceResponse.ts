/*
 * Wraps a response whose body is encrypted and hands out the decrypted body instead. Both ways of
 * reading go through one method, which reads the wrapped body whole and passes it to the cipher;
 * the text is decoded from its result, and the stream delivers it as a single chunk. No result is
 * kept, so a second read asks the wrapped response for its body again.
 */
import { LumestraErrorType } from "../errors/LumestraError.ts";
import { BomAwareTextDecoder } from "../io/BomAwareTextDecoder.ts";
import type { IResourceMetadata, IResourceResponse } from "../io/resource.ts";
import { DrmError } from "./DrmError.ts";
import type { IEncryptionMethod } from "./DrmManager.ts";
import type { IEncryptedDataEntry } from "./XmlEncryptionInfo.ts";

/** An encrypted body that is decrypted whole at each read. */
export class DecryptedResourceResponse implements IResourceResponse {
	readonly #response: IResourceResponse;
	readonly #method: IEncryptionMethod;
	readonly #entry: IEncryptedDataEntry;
	readonly #metadata: IResourceMetadata;
	#isAborted = false;
	#stream: ReadableStream<Uint8Array> | null = null;

	constructor(response: IResourceResponse, method: IEncryptionMethod, entry: IEncryptedDataEntry) {
		this.#response = response;
		this.#method = method;
		this.#entry = entry;
		// A copy, so that the wrapped response's own metadata stays as it was; the cipher still
		// receives that one.
		this.#metadata = { ...response.getMetadata(), acceptsRanges: false };
	}

	abort(): void {
		this.#isAborted = true;
		this.#response.abort();
	}

	async asText(): Promise<string> {
		return BomAwareTextDecoder.getInstance().decode(await this.asUint8Array());
	}

	async asUint8Array(): Promise<Uint8Array> {
		const bytes = await this.#response.asUint8Array();
		return this.#method.decrypt(bytes, this.#response.getMetadata(), this.#entry);
	}

	getMetadata(): IResourceMetadata {
		return this.#metadata;
	}

	getReadableStream(): ReadableStream<Uint8Array> {
		this.#stream ??= this.#createStream();
		return this.#stream;
	}

	#createStream(): ReadableStream<Uint8Array> {
		return new ReadableStream<Uint8Array>(
			{
				pull: async (controller) => {
					const bytes = this.#isAborted ? null : await this.asUint8Array();
					// Asked again because an abort may arrive during the decryption. The throw
					// puts the stream into its error state.
					if (!bytes || this.#isAborted) {
						throw new DrmError(LumestraErrorType.ABORTED);
					}
					controller.enqueue(bytes);
					controller.close();
				},
				cancel: () => this.#response.abort(),
			},
			// Nothing is decrypted before someone reads.
			{ highWaterMark: 0 },
		);
	}
}
