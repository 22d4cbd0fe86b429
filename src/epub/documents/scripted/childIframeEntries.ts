import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { IEpubReaderPublicationOptions } from "../../contracts.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { ElementWhitelistProcessor } from "../preparation/safety/ElementWhitelistProcessor.ts";
import { areRemoteResourcesAllowed } from "./createInitMessage.ts";
import { emptyRefusedFrames } from "./emptyRefusedFrames.ts";
import { IframeRuntimeInjector } from "./IframeRuntimeInjector.ts";
import type { ChildIframeEntry } from "./iframeMessages.ts";
import { styleScriptedDocument } from "./styleScriptedDocument.ts";

/** Each frame is finished once, though its parent may be loaded many times. */
const finished = new WeakMap<IProcessedDocument, Promise<void>>();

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
	const finishing = getOrCreate(finished, child, () => finish(child, options));
	const [, scripts] = await Promise.all([finishing, child.fetchScripts()]);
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

async function finish(child: IProcessedDocument, options: IEpubReaderPublicationOptions): Promise<void> {
	await Promise.all([
		styleScriptedDocument(child, options),
		child.transformDocument([
			// Where only the reader's own script may run: objects could bring pages with others.
			...(options.allowDocumentScripting
				? []
				: [new ElementWhitelistProcessor(options.elementWhitelistOptions)]),
			new IframeRuntimeInjector(),
		]),
	]);
	emptyRefusedFrames(child, options.remoteResourcesScriptedDocumentsOptions);
	child.applyInlineStyles();
}
