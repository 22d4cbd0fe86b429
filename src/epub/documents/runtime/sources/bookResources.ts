import { isWebKit } from "../../../../core/platform/isWebKit.ts";
import { createObjectUrl } from "../../../../core/platform/objectUrls.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import { IFrameMessageType } from "../../scripted/iframeMessages.ts";
import type { HostChannel } from "../HostChannel.ts";

const directSchemes: ReadonlySet<string> = new Set(["data", "blob", "http", "https"]);

/** Whether the platform can load it by itself. The book's own files come from the host. */
export function isDirectUrl(source: string): boolean {
	return directSchemes.has(urlScheme(source) ?? "");
}

/** Loads a picture of the book. The URL lives as long as the document. */
export async function fetchImageUrl(host: HostChannel, src: string): Promise<string> {
	const fields = { src, mediaCategoryOrType: "image/*" };
	if (isWebKit()) {
		// Its sandboxed frames can't read a Blob that the reader page made.
		const type = IFrameMessageType.FETCH_RESOURCE_BUFFER;
		const { buffer, metadata } = await host.request({ type, ...fields });
		return createObjectUrl(new Blob([buffer], { type: metadata.mediaType ?? "" }));
	}
	const { blob } = await host.request({ type: IFrameMessageType.FETCH_RESOURCE_BLOB, ...fields });
	return createObjectUrl(blob);
}

export async function fetchText(host: HostChannel, src: string, mediaType: string): Promise<string> {
	const type = IFrameMessageType.FETCH_RESOURCE_TEXT;
	return (await host.request({ type, src, mediaCategoryOrType: mediaType })).data;
}
