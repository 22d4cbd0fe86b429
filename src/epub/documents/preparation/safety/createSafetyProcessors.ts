import type { IEpubReaderPublicationOptions } from "../../../contracts.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";
import type { IProcessedDocument } from "../IProcessedDocument.ts";
import { ContentSecurityPolicyProcessor } from "./ContentSecurityPolicyProcessor.ts";
import { ElementWhitelistProcessor } from "./ElementWhitelistProcessor.ts";

/** What a document goes through that is shown in a frame of the reader page's own origin: nothing of it may run there. */
export function createSafetyProcessors(
	processedDocument: IProcessedDocument,
	options: IEpubReaderPublicationOptions,
): IDocumentProcessor[] {
	const engine = processedDocument.getReaderDocument().getReaderPublication().getReadingSystemEngine();
	return [
		new ElementWhitelistProcessor(options.elementWhitelistOptions),
		new ContentSecurityPolicyProcessor(
			engine.getOptions().platformWorkaroundOptions.firefoxCspConnectDomains,
			options.remoteResourcesNonScriptedDocumentsOptions,
		),
	];
}
