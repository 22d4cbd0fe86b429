import type { IEpubReaderPublicationOptions } from "../../contracts.ts";
import { createFontLoader } from "../preparation/createFontLoader.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { areRemoteResourcesAllowed } from "./createInitMessage.ts";

/** Has the styles of a document rewritten for a frame in which its scripts may run. */
export function styleScriptedDocument(
	processedDocument: IProcessedDocument,
	options: IEpubReaderPublicationOptions,
): Promise<void> {
	return processedDocument.processStylesheets({
		kind: "interactive",
		allowRemote: areRemoteResourcesAllowed(options),
		isInline: true,
		fonts: createFontLoader(processedDocument, options, true, processedDocument.hasScripts()),
	});
}
