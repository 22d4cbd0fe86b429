import type { IEpubReaderPublicationOptions } from "../../contracts.ts";
import { createFontLoader } from "../preparation/createFontLoader.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import type { IStylesheetPlugin } from "../stylesheets/IStylesheetPlugin.ts";
import { CustomCssPlugin, createDownwardPlugins, UrlLoaderPlugin } from "../stylesheets/stylesheetPlugins.ts";
import { areRemoteResourcesAllowed } from "./createInitMessage.ts";

/** In the frame nothing can load the page's object URLs, so all resources are written into the stylesheets. */
export function createScriptedStylesheetPlugins(
	processedDocument: IProcessedDocument,
	options: IEpubReaderPublicationOptions,
): IStylesheetPlugin[] {
	return [
		// Of `epub:switch` the reader sees the default, in chapters without scripts as well.
		new CustomCssPlugin([":where(case, epub\\:case) {display: none}"], []),
		...(processedDocument.getReaderDocument().isReflowable()
			? createDownwardPlugins(processedDocument.getSourceDocument())
			: []),
		new UrlLoaderPlugin(areRemoteResourcesAllowed(options), true),
		createFontLoader(processedDocument, options, true, processedDocument.hasScripts()),
	];
}
