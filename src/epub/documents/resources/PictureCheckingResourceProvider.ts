import { MediaType } from "../../../core/io/MediaType.ts";
import type { IResourceMetadata, IResourceRequestOptions } from "../../../core/io/resource.ts";
import { readImageDimensions } from "../../../core/media/imageDimensions.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { chapterLimits } from "../preparation/limits/chapterLimits.ts";
import { CheckingResourceProvider } from "./CheckingResourceProvider.ts";

/** The resources of a publication, without pictures that no browser has the memory for. */
export class PictureCheckingResourceProvider extends CheckingResourceProvider {
	/** Whatever is asked for as a picture: browsers show it as one, too, when the book calls it something else. */
	protected override isChecked({ mediaType }: IResourceMetadata, options?: IResourceRequestOptions): boolean {
		return mediaType !== MediaType.IMAGE_SVG && !!options?.accept?.some((type) => type.startsWith("image/"));
	}

	protected override check(bytes: Uint8Array, metadata: IResourceMetadata): Uint8Array {
		const { width, height } = readImageDimensions(bytes) ?? { width: 0, height: 0 };
		const pixels = width * height;
		if (pixels > chapterLimits.pixels) {
			const type = EpubFormatAdapterErrorType.UNSUPPORTED_RESOURCE_DATA_FORMAT;
			throw new EpubFormatAdapterError(type, `Skipping picture of ${pixels} pixels: ${metadata.url}`);
		}
		metadata.pixels = pixels;
		return bytes;
	}
}
