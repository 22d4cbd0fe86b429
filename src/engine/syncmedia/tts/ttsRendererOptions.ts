/*
 * Holds the settings for highlighting the spoken segment and the spoken word, and fills in those
 * the caller leaves out.
 */
import { mergeOptions, type OptionsPatch } from "../../../core/options/mergeOptions.ts";
import type { IReaderViewAnnotationOptions } from "../../contracts/annotations.ts";

export interface ISyncMediaTtsContentBlockRendererOptions {
	/** Null leaves highlights as their layer draws them. */
	segmentHighlightAnnotationOptions: Partial<IReaderViewAnnotationOptions> | null;
	segmentHighlightEnabled: boolean;
	wordHighlightAnnotationOptions: Partial<IReaderViewAnnotationOptions> | null;
	wordHighlightEnabled: boolean;
}

export type PartialTtsRendererOptions = OptionsPatch<ISyncMediaTtsContentBlockRendererOptions>;

export function completeTtsRendererOptions(
	given: PartialTtsRendererOptions | null,
): ISyncMediaTtsContentBlockRendererOptions {
	// The segment is highlighted unless that is turned off, while single words are highlighted
	// only on request. Neither gets a look of its own by default.
	return mergeOptions<ISyncMediaTtsContentBlockRendererOptions>(given, {
		segmentHighlightAnnotationOptions: null,
		segmentHighlightEnabled: true,
		wordHighlightAnnotationOptions: null,
		wordHighlightEnabled: false,
	});
}
