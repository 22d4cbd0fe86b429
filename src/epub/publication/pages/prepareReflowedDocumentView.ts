/*
 * Turns a processed document into a view that pages can be cut from. Stylesheets, the document's
 * elements and its image sources are handled side by side, then the styles go in, the elements are
 * measured and the view is built. The long synchronous stretches are each followed by a rest, so
 * the order of steps matters as much as their results.
 */
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import type { IEpubLocatorContext, IEpubReaderPublicationOptions } from "../../contracts.ts";
import { measureElements } from "../../documents/longChapters/measureElements.ts";
import { createFontLoader } from "../../documents/preparation/createFontLoader.ts";
import type { IProcessedDocument } from "../../documents/preparation/IProcessedDocument.ts";
import { loadImageSources } from "../../documents/preparation/loadImageSources.ts";
import { DetailsOpener } from "../../documents/preparation/processors/attributeProcessors.ts";
import { createSafetyProcessors } from "../../documents/preparation/safety/createSafetyProcessors.ts";
import { isAnyRemoteAllowed } from "../../documents/preparation/scripts/iframeScripting.ts";
import { healLosses } from "../../documents/resources/healLosses.ts";
import {
	CounterDetectorPlugin,
	SiblingSelectorRewriterPlugin,
} from "../../documents/stylesheets/resultPlugins.ts";
import { ReflowedDocumentView } from "./ReflowedDocumentView.ts";

/** Finishes a chapter for the hidden frame. Its pages take over all that is done here. */
export async function prepareReflowedDocumentView(
	processedDocument: IProcessedDocument,
	locatorContext: IEpubLocatorContext,
	options: IEpubReaderPublicationOptions,
): Promise<ReflowedDocumentView> {
	// Pages with frames that only scripts can fill are shown where nothing loads object URLs.
	const isInline = processedDocument.needsScriptingForIframes();
	const allowRemote = isAnyRemoteAllowed(options.remoteResourcesNonScriptedDocumentsOptions);
	const fontLoader = createFontLoader(processedDocument, options, isInline);
	// Both plugins go into processStylesheets and are read only when the view is built, after that
	// work has ended.
	const counterDetector = new CounterDetectorPlugin();
	const siblingRewriter = new SiblingSelectorRewriterPlugin();

	// Made first: one that fails over its options must leave nothing running.
	const processors = [...createSafetyProcessors(processedDocument, options), new DetailsOpener()];

	// All three calls start at once, before anything is awaited.
	const loads = Promise.all([
		processedDocument.processStylesheets({
			kind: "cut",
			allowRemote,
			isInline,
			fonts: fontLoader,
			counters: counterDetector,
			siblings: siblingRewriter,
		}),
		processedDocument.transformDocument(processors),
		loadImageSources(processedDocument, false, allowRemote, !isInline),
	]);
	// The promise is handed over unawaited, so healLosses sees how the loads end. If it rejects,
	// no styles are inserted and no view is made.
	await healLosses(processedDocument, loads);
	const start = performance.now();
	processedDocument.insertStylesheets(allowRemote);
	processedDocument.applyInlineStyles();
	const lengths = measureElements(processedDocument.getRootElement());
	await restAfterLongWork(start);
	// A new start time, so that the rest just taken doesn't count as work spent on the view.
	const startOfView = performance.now();
	const view = new ReflowedDocumentView(
		processedDocument,
		lengths,
		locatorContext,
		fontLoader.getFontFamilyNames(),
		counterDetector.getCountingSelectors(),
		siblingRewriter.getSiblingSelectors(),
	);
	await restAfterLongWork(startOfView);
	return view;
}
