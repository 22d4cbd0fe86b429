/*
 * Builds the font plugin for one document from the reader's publication style options, the kind of
 * layout and whether the document shows text.
 */
import type { IEpubReaderPublicationOptions } from "../../contracts.ts";
import { FontLoaderPlugin } from "../stylesheets/resultPlugins.ts";
import type { IProcessedDocument } from "./IProcessedDocument.ts";
import { showsText } from "./showsText.ts";

/** Gives a document its fonts and, where the app may choose them, those of the app. */
export function createFontLoader(
	processedDocument: IProcessedDocument,
	options: IEpubReaderPublicationOptions,
	inline: boolean,
	mayWriteText = false,
): FontLoaderPlugin {
	const { defaultFontFamily, fontSet } = processedDocument
		.getContext()
		.getReaderViewOptions().publicationStyleOptions;
	// In a document that isn't reflowable, the font set passes only if the app's fixed layout
	// options allow it; otherwise the plugin gets null.
	const isFontSetAllowed =
		processedDocument.getReaderDocument().isReflowable() ||
		options.fixedLayoutStyleOptions.allowFontSetCustomization;
	// With `mayWriteText` a document never counts as textless, even if its source shows no text
	// now.
	const isTextless = !mayWriteText && !showsText(processedDocument.getSourceDocument());
	return new FontLoaderPlugin(inline, defaultFontFamily, isFontSetAllowed ? fontSet : null, isTextless);
}
