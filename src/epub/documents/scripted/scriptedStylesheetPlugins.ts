import type { IEpubReaderPublicationOptions } from "../../contracts.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { showsText } from "../preparation/showsText.ts";
import type { IStylesheetPlugin } from "../stylesheets/IStylesheetPlugin.ts";
import { FontLoaderPlugin } from "../stylesheets/resultPlugins.ts";
import {
	CustomCssPlugin,
	UnsupportedReflowDeclarationRemoverPlugin,
	UrlLoaderPlugin,
} from "../stylesheets/stylesheetPlugins.ts";
import { areRemoteResourcesAllowed } from "./createInitMessage.ts";

/** In the frame nothing can load the page's object URLs, so all resources are written into the stylesheets. */
export function createScriptedStylesheetPlugins(
	processedDocument: IProcessedDocument,
	options: IEpubReaderPublicationOptions,
): IStylesheetPlugin[] {
	const isReflowable = processedDocument.getReaderDocument().isReflowable();
	const { defaultFontFamily, fontSet } = processedDocument
		.getContext()
		.getReaderViewOptions().publicationStyleOptions;
	const allowFontSet = isReflowable || options.fixedLayoutStyleOptions.allowFontSetCustomization;
	const isTextless = !processedDocument.hasScripts() && !showsText(processedDocument.getSourceDocument());
	return [
		// Of `epub:switch` the reader sees the default, in chapters without scripts as well.
		new CustomCssPlugin([":where(case, epub\\:case) {display: none}"], []),
		// As in chapters without scripts: readers scroll downwards only.
		...(isReflowable ? [new UnsupportedReflowDeclarationRemoverPlugin()] : []),
		new UrlLoaderPlugin(areRemoteResourcesAllowed(options), true),
		new FontLoaderPlugin(true, defaultFontFamily, allowFontSet ? fontSet : null, isTextless),
	];
}
