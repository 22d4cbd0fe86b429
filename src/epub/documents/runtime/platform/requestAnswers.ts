import { ChannelErrorType } from "../../../../containers/messaging/ChannelError.ts";
import { IFrameMessageType, type ResourceMetadataMessage } from "../../scripted/iframeMessages.ts";
import type { HostChannel } from "../HostChannel.ts";

/** How a request for a file of the book ended, in the terms of `XMLHttpRequest`. */
export interface RequestFailure {
	readonly status: number;
	readonly statusText: string;
	readonly eventType: "abort" | "error" | "timeout";
}

export const abortedRequest: RequestFailure = { status: 0, statusText: "Aborted", eventType: "abort" };

/** An empty type asks for a file of any. */
export function fetchMetadata(
	host: HostChannel,
	src: string,
	mediaType: string,
): Promise<ResourceMetadataMessage> {
	const type = IFrameMessageType.FETCH_RESOURCE_METADATA;
	return host.request({ type, src, mediaCategoryOrType: mediaType || undefined });
}

/** In the form that the script asked for. */
export async function fetchResponse(
	host: HostChannel,
	src: string,
	mediaType: string,
	responseType: XMLHttpRequestResponseType,
	timeout: number,
): Promise<ArrayBuffer | Blob | string> {
	const fields = { src, mediaCategoryOrType: mediaType || undefined };
	if (responseType === "arraybuffer") {
		const type = IFrameMessageType.FETCH_RESOURCE_BUFFER;
		return (await host.request({ type, ...fields }, timeout)).buffer;
	}
	if (responseType === "blob") {
		return (await host.request({ type: IFrameMessageType.FETCH_RESOURCE_BLOB, ...fields }, timeout)).blob;
	}
	return (await host.request({ type: IFrameMessageType.FETCH_RESOURCE_TEXT, ...fields }, timeout)).data;
}

export function describeFailure(error: unknown): RequestFailure {
	const { errorType, message = String(error) } = error as { errorType?: string; message?: string };
	if (errorType === ChannelErrorType.TIMEOUT) {
		return { status: 0, statusText: "Timeout", eventType: "timeout" };
	}
	// The host's own error travels as text.
	return /\bRESOURCE_NOT_FOUND\b/.test(message)
		? { status: 404, statusText: "Not Found", eventType: "error" }
		: { status: 500, statusText: message, eventType: "error" };
}
