/*
 * Makes an encryption method that does no cryptography here: each decrypt call is one request over
 * the channel, tied to the publication and algorithm given at creation.
 */
import type { IEncryptionMethod } from "../core/drm/DrmManager.ts";
import type { IResourceProvider } from "../core/io/resource.ts";
import { Base64 } from "../core/util/Base64.ts";
import type { BridgeChannel } from "./BridgeChannel.ts";
import { BridgeUrls } from "./BridgeUrls.ts";
import { readBytes } from "./payloadFields.ts";

/** Has the host decrypt the resources of one algorithm. */
export function createHostDecryption(
	algorithmName: string,
	publicationId: number,
	container: Pick<IResourceProvider, "getBaseUrl">,
	channel: Pick<BridgeChannel, "sendRequest">,
): IEncryptionMethod {
	return {
		getName: () => algorithmName,
		async decrypt(bytes, metadata, entry) {
			// Bytes travel as Base64 in both directions because envelopes are JSON text. An answer
			// without a "base64" text makes decrypt reject.
			const response = await channel.sendRequest({
				type: "IReaderPublicationDecryptResourceRequest",
				base64: Base64.encode(bytes),
				encryptionMethodName: algorithmName,
				publicationId,
				resourceMetadata: BridgeUrls.transformToNativeResourceMetadata(metadata, container),
				xmlEncryptionInfo: entry,
			});
			return readBytes(response);
		},
	};
}
