import { MediaType } from "../../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import type { URL } from "../../../core/url/URL.ts";

/** In bytes; 0 for what is no drawing. Some apps are asked for it, so nobody asks for other files. */
export async function measureDrawingFile(provider: IResourceProvider, url: URL): Promise<number> {
	const item = provider.getResourceManifest()?.find((metadata) => metadata.url === url.href);
	const isDrawing = item ? item.mediaType === MediaType.IMAGE_SVG : /\.svg$/i.test(url.pathname);
	if (!isDrawing || !provider.acceptsUrl(url)) {
		return 0;
	}
	try {
		return (await provider.fetchMetadata(url)).size ?? 0;
	} catch {
		// It is missing, which is told when somebody wants to have it.
		return 0;
	}
}
