import { createObjectUrl } from "../../../../core/platform/objectUrls.ts";
import { IFrameMessageType } from "../../scripted/iframeMessages.ts";
import type { HostChannel } from "../HostChannel.ts";
import { IframeRuntimeError } from "../IframeRuntimeError.ts";

/** Loads a sound or film of the book, piece by piece, and gives a URL of the whole. */
export async function loadMedia(host: HostChannel, path: string, isWanted: () => boolean): Promise<string> {
	const { metadata, streamId } = await host.request({ type: IFrameMessageType.OPEN_STREAM, path });
	const pieces: ArrayBuffer[] = [];
	for (let isDone = false; !isDone; ) {
		if (!isWanted()) {
			throw IframeRuntimeError.createAborted();
		}
		const { data, done } = await host.request({ type: IFrameMessageType.READ_STREAM, streamId });
		if (data?.byteLength) {
			pieces.push(data);
		}
		isDone = done;
	}
	return createObjectUrl(new Blob(pieces, { type: metadata.mediaType ?? "" }));
}
