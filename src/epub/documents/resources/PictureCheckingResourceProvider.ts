import { MediaType } from "../../../core/io/MediaType.ts";
import { MediaTypeDetector } from "../../../core/io/MediaTypeDetector.ts";
import type { IResourceMetadata, IResourceRequestOptions } from "../../../core/io/resource.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { chapterLimits } from "../preparation/limits/chapterLimits.ts";
import { countPixels, countPixelsInFrame } from "../preparation/limits/countPixels.ts";
import { getLongestFile } from "../preparation/limits/limitMarkup.ts";
import { CheckingResourceProvider } from "./CheckingResourceProvider.ts";

/** The resources of a publication, without pictures that no browser has the memory for. */
export class PictureCheckingResourceProvider extends CheckingResourceProvider {
	/** Whatever is asked for as a picture: browsers show it as one, too, when the book calls it something else. */
	protected override isChecked({ mediaType }: IResourceMetadata, options?: IResourceRequestOptions): boolean {
		return mediaType !== MediaType.IMAGE_SVG && !!options?.accept?.some((type) => type.startsWith("image/"));
	}

	protected override check(bytes: Uint8Array, metadata: IResourceMetadata): Uint8Array {
		if (isHollowGif(bytes, metadata)) {
			const type = EpubFormatAdapterErrorType.UNSUPPORTED_RESOURCE_DATA_FORMAT;
			throw new EpubFormatAdapterError(type, `Skipping animation of ${bytes.length} bytes: ${metadata.url}`);
		}
		metadata.size = bytes.length;
		metadata.pixels = countPixels(bytes);
		const pixelsInFrame = countPixelsInFrame(bytes);
		if (pixelsInFrame > chapterLimits.pixels) {
			const type = EpubFormatAdapterErrorType.UNSUPPORTED_RESOURCE_DATA_FORMAT;
			throw new EpubFormatAdapterError(type, `Skipping picture of ${pixelsInFrame} pixels: ${metadata.url}`);
		}
		return bytes;
	}
}

/** Pictures of this kind are packed already. Those with millions of empty frames take browsers seconds to look through. */
function isHollowGif(bytes: Uint8Array, { packedSize = bytes.length }: IResourceMetadata): boolean {
	return (
		bytes.length > getLongestFile(packedSize) &&
		MediaTypeDetector.detectFromUint8Array(bytes) === MediaType.IMAGE_GIF
	);
}
