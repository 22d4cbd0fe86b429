/*
 * Processes the stylesheets, the document's elements and the image sources side by side, then
 * writes the styles into the document and wraps it in a view. Reflowable and fixed documents part
 * ways after loading: the first have far blocks hidden, the second have postponed drawings shown.
 */
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import type { IEpubLocatorContext, IEpubReaderPublicationOptions } from "../../contracts.ts";
import { hideFarBlocks } from "../longChapters/farBlocks.ts";
import { showPostponedDrawings } from "../longChapters/postponedDrawings.ts";
import { createFontLoader } from "../preparation/createFontLoader.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { loadImageSources } from "../preparation/loadImageSources.ts";
import { createSafetyProcessors } from "../preparation/safety/createSafetyProcessors.ts";
import { isAnyRemoteAllowed } from "../preparation/scripts/iframeScripting.ts";
import { healLosses } from "../resources/healLosses.ts";
import { SameOriginDocumentView } from "./SameOriginDocumentView.ts";

/** Finishes a document for a frame of the reader page's own origin, where nothing of the book may run. */
export async function prepareSameOriginDocumentView(
	processedDocument: IProcessedDocument,
	locatorContext: IEpubLocatorContext,
	options: IEpubReaderPublicationOptions,
	reflowable: boolean,
): Promise<SameOriginDocumentView> {
	const allowRemote = isAnyRemoteAllowed(options.remoteResourcesNonScriptedDocumentsOptions);
	const fontLoader = createFontLoader(processedDocument, options, false);
	// Made first: one that fails over its options must leave nothing running.
	const processors = createSafetyProcessors(processedDocument, options);

	// Not awaited here: the joint promise, which fails as soon as one of the three does, goes to
	// healLosses.
	const loads = Promise.all([
		processedDocument.processStylesheets({
			kind: reflowable ? "scrolled" : "fixed",
			allowRemote,
			isInline: false,
			fonts: fontLoader,
		}),
		processedDocument.transformDocument(processors),
		loadImageSources(processedDocument, false, allowRemote),
	]);
	// Only the result of transformDocument is kept, for hideFarBlocks. The styles may be inserted
	// only after this wait, when processStylesheets is done.
	const [, recorder] = await healLosses(processedDocument, loads);
	if (!reflowable) {
		showPostponedDrawings(processedDocument.getRootElement());
	}
	processedDocument.insertStylesheets(allowRemote);
	processedDocument.applyInlineStyles();
	if (reflowable) {
		// Taken right before hiding the blocks, so that only this work counts as long, not the
		// loading before it.
		const start = performance.now();
		hideFarBlocks(processedDocument.getRootElement(), recorder);
		await restAfterLongWork(start);
	}
	return new SameOriginDocumentView(
		processedDocument,
		locatorContext,
		options,
		fontLoader.getFontFamilyNames(),
		reflowable,
	);
}
