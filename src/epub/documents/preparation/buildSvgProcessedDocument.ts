import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import type { Dimensions, IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type {
	IEpubReaderDocument,
	IEpubReaderPublicationOptions,
	IPublicationResources,
} from "../../contracts.ts";
import { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import {
	cloneDocument,
	createHtmlElement,
	createText,
	firstElementChildOf,
	insertNode,
	setAttribute,
} from "../dom/documentMembers.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { adjustLanguage, hideFromAssistiveTechnology } from "./accessibility.ts";
import { AutoplayProcessor, DataAttributeStripper } from "./attributeProcessors.ts";
import { ContentDocumentTransformer } from "./ContentDocumentTransformer.ts";
import { MediaSourceProcessor } from "./MediaSourceProcessor.ts";
import { StylesheetCollector } from "./StylesheetCollector.ts";
import { SvgProcessedDocument } from "./SvgProcessedDocument.ts";
import { InlineScriptProcessor, ScriptExtractor } from "./scriptProcessors.ts";
import { withPreparationTools } from "./withPreparationTools.ts";

/** Makes a page out of a picture. */
export function buildSvgProcessedDocument(
	readerDocument: IEpubReaderDocument,
	options: IEpubReaderPublicationOptions,
	context: IRenderableDocumentContext,
	publicationResources: IPublicationResources,
	viewportDimensions: Dimensions,
): Promise<SvgProcessedDocument> {
	const cache = publicationResources.getContentDocumentCache();
	const contentDocument = readerDocument.getSourceContentDocument();
	const held = {
		fetch: () => cache.fetchXmlDocument(contentDocument, true),
		release: () => cache.releaseXmlDocument(contentDocument),
	};
	return withPreparationTools(readerDocument, context, publicationResources, held, async (tools) => {
		const { source, resources, job } = tools;
		// Positions count from the body of the page, so it must have its shape before anything changes.
		const sourceDocument = createPage(source);
		const document = cloneDocument(sourceDocument);
		const body = contentRootOf(document);
		const svgRoot = body && firstElementChildOf(body);
		if (!svgRoot) {
			throw new EpubFormatAdapterError(EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED);
		}
		adjustLanguage(svgRoot, readerDocument);

		const documentUrl = contentDocument.getContentUrl();
		const provider = publicationResources.getResourceProvider();
		const scripts = new ScriptExtractor();
		const inlineScripts = new InlineScriptProcessor();
		const stylesheets = new StylesheetCollector(provider, resources, job, documentUrl);
		const transformer = new ContentDocumentTransformer();
		transformer.addProcessors([
			new DataAttributeStripper(),
			new AutoplayProcessor(),
			new MediaSourceProcessor(documentUrl),
			inlineScripts,
			stylesheets,
			scripts,
		]);
		const recorder = await transformer.transform(document, new DomMutationRecorder());

		hideFromAssistiveTechnology(document);
		addPageStyle(document, viewportDimensions);
		return new SvgProcessedDocument({
			readerDocument,
			options,
			context,
			publicationResources,
			viewportDimensions,
			resources,
			job,
			document,
			sourceDocument,
			recorder,
			scripts,
			inlineScripts,
			stylesheets,
			svgRoot,
			release: held.release,
		});
	});
}

function createPage(picture: Document): Document {
	const page = document.implementation.createHTMLDocument(BrowserDetector.isOS("iOS") ? picture.title : "");
	page.body.append(page.importNode(picture.documentElement, true));
	return page;
}

function addPageStyle(page: Document, { width, height }: Dimensions): void {
	const viewport = createHtmlElement(page, "meta");
	setAttribute(viewport, "name", "viewport");
	setAttribute(viewport, "content", `width=${width}, height=${height}`);
	const style = createHtmlElement(page, "style");
	const css = " html { margin: 0; padding: 0;} body { margin: 0; padding: 0}";
	insertNode(style, createText(page, css), null);
	page.head.append(viewport, style);
}
