import type { IResourceMetadata, IResourceProvider } from "../../../core/io/resource.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { URL } from "../../../core/url/URL.ts";
import { MediaSourceAttachment } from "./MediaSourceAttachment.ts";
import type { MediaSourceHold } from "./MediaSourceHold.ts";
import { analyseMp3Stream } from "./Mp3StreamDescriptor.ts";
import { ResourceByteReaderProvider } from "./ResourceByteReaderProvider.ts";

const chunkSize = 256_000;
const cacheSizeLimit = 16_000_000;

export interface Mp3StreamRequest {
	readonly provider: IResourceProvider;
	readonly url: URL;
	readonly metadata: IResourceMetadata;
	readonly size: number;
	readonly highPrecisionSeek: boolean;
	/** Owns the URL and all that feeds it. */
	readonly hold: MediaSourceHold;
}

/** Makes the media source read the file as it is played, and answers its object URL; null when it is no MP3 file. */
export async function createMp3StreamUrl(
	element: HTMLMediaElement,
	mediaSource: MediaSource,
	{ provider, url, metadata, size, highPrecisionSeek, hold }: Mp3StreamRequest,
): Promise<string | null> {
	const acceptsRanges = metadata.acceptsRanges === true;
	const byteReaders = new ResourceByteReaderProvider(provider, metadata, url, {
		// Without ranges, what was dropped could only be read again from the start.
		cacheSizeLimit: acceptsRanges ? cacheSizeLimit : Number.MAX_SAFE_INTEGER,
		chunkSize,
	});
	const forget = hold.keep(() => byteReaders.destroy());
	const descriptor = await analyseMp3Stream(byteReaders, size, highPrecisionSeek || !acceptsRanges).finally(
		() => hold.checkUsable(),
	);
	if (!descriptor) {
		forget();
		byteReaders.destroy();
		return null;
	}
	Logger.logInfo(`Streaming ${metadata.pathRelativeToBaseUrl ?? metadata.url} - ${descriptor}`);
	const attachment = new MediaSourceAttachment(element, mediaSource, descriptor);
	const objectUrl = URL.createObjectURL(mediaSource);
	hold.keep(() => {
		attachment.destroy();
		URL.revokeObjectURL(objectUrl);
	});
	return objectUrl;
}
