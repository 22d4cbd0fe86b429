/*
 * Answers a single kind of host request, for information about a zip archive whose bytes the host
 * supplies. For each request it makes a data source from the id and size in the payload, lets the
 * zip code read through it, and destroys it again, so nothing is kept between requests.
 */
import { ZipResourceProvider } from "../containers/zip/ZipResourceProvider.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { readNumber, readOptionalRecord } from "./payloadFields.ts";
import type { RandomAccessDataSourceChannel } from "./RandomAccessDataSourceChannel.ts";
import { rejectUnexpectedRequest } from "./responses.ts";

/** Tells hosts how an archive of theirs is laid out. */
export class ResourceProviderChannel extends BridgeChannel {
	readonly #randomAccessDataSourceChannel: Pick<RandomAccessDataSourceChannel, "create">;

	constructor(randomAccessDataSourceChannel: Pick<RandomAccessDataSourceChannel, "create">) {
		super();
		this.#randomAccessDataSourceChannel = randomAccessDataSourceChannel;
	}

	getChannelId(): ChannelId {
		return "RESOURCE_PROVIDER";
	}

	override async handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
		return payload.type === "IResourceProviderFetchZipArchiveInformationRequest"
			? this.fetchZipArchiveInformation(payload)
			: rejectUnexpectedRequest(payload);
	}

	async fetchZipArchiveInformation(payload: BridgePayload): Promise<BridgePayload> {
		const source = this.#randomAccessDataSourceChannel.create(
			readNumber(payload, "dataSourceId"),
			readNumber(payload, "dataSourceSize"),
		);
		const options = readOptionalRecord(payload, "zipResourceProviderOptions");
		try {
			// The await inside the try block matters: returning the bare promise would run the
			// finally block, and destroy the source, while the archive is still being read. A
			// failed read also destroys the source, and then rejects the request.
			return {
				type: "IResourceProviderFetchZipArchiveInformationResponse",
				zipArchiveInformation: await ZipResourceProvider.fetchZipArchiveInformation(source, options),
			};
		} finally {
			source.destroy();
		}
	}
}
