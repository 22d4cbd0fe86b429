import type { IResourceMetadata } from "../../../../core/io/resource.ts";

/** At least, in photographs. */
const pixelsOfByte = 8;

/**
 * Counts what a picture has beyond the pixels of a photograph with as many bytes: limits on these spare honest books. A file
 * that is shown under several URLs is decoded for each, and has its bytes once.
 */
export class CheapPixelCounter {
	readonly #urls = new Map<string, string>();

	count(url: string, { pixels = 0, size = 0, packedSize = size, url: file }: IResourceMetadata): number {
		const firstUrl = this.#urls.get(file) ?? url;
		this.#urls.set(file, firstUrl);
		return Math.max(pixels - (url === firstUrl ? packedSize * pixelsOfByte : 0), 0);
	}
}
