import { logFailure } from "../../../core/logging/logFailure.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { IEpubReaderPublicationOptions } from "../../contracts.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { areRemoteResourcesAllowed } from "./createInitMessage.ts";
import type { ChildIframeEntry } from "./iframeMessages.ts";
import { IframeRuntimeInjector } from "./iframeRuntimeInjector.ts";
import { limitLoadedDrawings } from "./limitLoadedDrawings.ts";
import { createScriptedStylesheetPlugins } from "./scriptedStylesheetPlugins.ts";

/** Finishes the documents that frames inside a scripted document show. They are written into it. */
export async function createChildIframeEntries(
	children: readonly IProcessedDocument[],
	options: IEpubReaderPublicationOptions,
): Promise<ChildIframeEntry[]> {
	const entries = await Promise.all(
		children.map((child) =>
			createChildIframeEntry(child, options).catch((error: unknown) => {
				// The chapter around the frame can be read all the same.
				logFailure(error);
				return null;
			}),
		),
	);
	return entries.filter((entry) => entry !== null);
}

async function createChildIframeEntry(
	child: IProcessedDocument,
	options: IEpubReaderPublicationOptions,
): Promise<ChildIframeEntry> {
	const [, scripts] = await Promise.all([prepare(child, options), child.fetchScripts()]);
	child.applyInlineStyles();
	return {
		baseUrl: URLUtils.getOriginAndPath(child.getContentUrl()),
		iframeId: child.getIframeId() ?? "",
		mediaType: child.getMediaType(),
		scripts: options.allowDocumentScripting ? scripts : [],
		styleDefs: child.getStyleDefs(areRemoteResourcesAllowed(options)),
		transitionStylesheet: child.getTransitionStylesheet(),
		xml: child.serializeDocument(),
	};
}

/** Once: the parent may be loaded many times. */
async function prepare(child: IProcessedDocument, options: IEpubReaderPublicationOptions): Promise<void> {
	const processing = child.getStylesheetProcessing();
	if (processing) {
		return processing;
	}
	await Promise.all([
		child.processStylesheets({
			scriptedView: true,
			pass3Plugins: createScriptedStylesheetPlugins(child, options),
		}),
		child.transformDocument([new IframeRuntimeInjector()]),
	]);
	await limitLoadedDrawings(child, false);
}
