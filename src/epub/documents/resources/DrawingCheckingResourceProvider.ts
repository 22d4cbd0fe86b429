import { BomAwareTextDecoder } from "../../../core/io/BomAwareTextDecoder.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import type { IResourceMetadata } from "../../../core/io/resource.ts";
import { limitDrawingMarkup } from "../preparation/limitDrawingMarkup.ts";
import { CheckingResourceProvider } from "./CheckingResourceProvider.ts";

/** The resources of a publication, with drawings that copy no more shapes than those in chapters may. */
export class DrawingCheckingResourceProvider extends CheckingResourceProvider {
	protected override isChecked({ mediaType }: IResourceMetadata): boolean {
		return mediaType === MediaType.IMAGE_SVG;
	}

	protected override check(bytes: Uint8Array): Uint8Array {
		const markup = BomAwareTextDecoder.getInstance().decode(bytes);
		const limited = limitDrawingMarkup(markup);
		return limited === markup ? bytes : new TextEncoder().encode(limited);
	}
}
