/*
 * Turns an SVG picture into an HTML page that can be prepared and shown like a chapter. The
 * picture is imported into an empty page, the page is copied, and the processors change the copy
 * while the page itself stays as the source document. What the collecting processors gathered goes
 * with both into the processed document. The order counts: the page gets its final shape before
 * the copy, and its own style after the walk.
 */
import {
	cloneDocument,
	createHtmlElement,
	createText,
	firstElementChildOf,
	headOf,
	insertNode,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import type { Dimensions, IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type {
	IEpubReaderDocument,
	IEpubReaderPublicationOptions,
	IPublicationResources,
} from "../../contracts.ts";
import { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { adjustLanguage, hideFromAssistiveTechnology } from "./accessibility.ts";
import { ContentDocumentTransformer } from "./ContentDocumentTransformer.ts";
import {
	AutoplayProcessor,
	ConnectionHintStripper,
	DataAttributeStripper,
	ForeignShapeProcessor,
	RefreshStripper,
} from "./processors/attributeProcessors.ts";
import { CapitalNameStripper } from "./processors/CapitalNameStripper.ts";
import { IframeProcessor } from "./processors/IframeProcessor.ts";
import { MediaSourceProcessor } from "./processors/MediaSourceProcessor.ts";
import { InlineScriptProcessor, ScriptExtractor } from "./processors/scriptProcessors.ts";
import { StylesheetCollector } from "./StylesheetCollector.ts";
import { SvgProcessedDocument } from "./SvgProcessedDocument.ts";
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
	// Fetching and releasing must name the same document of the same cache. The release is also
	// handed to the processed document, which holds on to the source.
	const held = {
		fetch: () => cache.fetchXmlDocument(contentDocument, true),
		release: () => cache.releaseXmlDocument(contentDocument),
	};
	return withPreparationTools(readerDocument, context, publicationResources, held, async (tools) => {
		const { source, resources, job } = tools;
		// Positions count from the body of the page, so it must have its shape before anything changes.
		const start = performance.now();
		const sourceDocument = createPage(source);
		await restAfterLongWork(start);
		const startOfCopy = performance.now();
		// The processors take elements and attributes away, so they work on a copy, and the source
		// keeps its shape.
		const document = cloneDocument(sourceDocument);
		await restAfterLongWork(startOfCopy);
		const body = contentRootOf(document);
		// The picture is the one thing that createPage puts into the body, so the first element
		// there is its root.
		const svgRoot = body && firstElementChildOf(body);
		if (!svgRoot) {
			throw new EpubFormatAdapterError(EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED);
		}
		adjustLanguage(svgRoot, readerDocument);

		const documentUrl = contentDocument.getContentUrl();
		const provider = publicationResources.getResourceProvider();
		const media = new MediaSourceProcessor(documentUrl);
		const scripts = new ScriptExtractor();
		const inlineScripts = new InlineScriptProcessor();
		const stylesheets = new StylesheetCollector(provider, resources, job, documentUrl);
		const transformer = new ContentDocumentTransformer();
		// The processors in variables are passed on below, since the processed document needs what
		// they collect during the walk. The others do their work on the tree and are not kept.
		transformer.addProcessors([
			new CapitalNameStripper(),
			new DataAttributeStripper(),
			new RefreshStripper(),
			new ConnectionHintStripper(),
			new AutoplayProcessor(),
			new ForeignShapeProcessor(),
			media,
			inlineScripts,
			stylesheets,
			scripts,
			// Written as HTML, a picture that holds elements of pages can hold frames as well.
			new IframeProcessor(),
		]);
		const recorder = await transformer.transform(document, new DomMutationRecorder(), true);

		hideFromAssistiveTechnology(document);
		// Must come after the walk: the stylesheet collector would take this style out of the page
		// and send it to the job with the picture's own.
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
			media,
			release: held.release,
		});
	});
}

function createPage(picture: Document): Document {
	// The title is carried over just on iOS, where screen readers need one for a frame.
	const page = document.implementation.createHTMLDocument(BrowserDetector.isIosDevice() ? picture.title : "");
	const svgRoot = page.importNode(picture.documentElement, true);
	// Done before the picture enters the page, so the source and its copy have the same nodes.
	replaceXmlNodes(svgRoot);
	page.body.append(svgRoot);
	// They link stylesheets, and are never written into the page.
	const instructions = Array.from(picture.childNodes).filter(
		({ nodeType }) => nodeType === Node.PROCESSING_INSTRUCTION_NODE,
	);
	// findStylesheetInstructions looks at the direct children of the document and nowhere deeper,
	// so they go there, in their old order and in front of the root.
	page.prepend(...instructions.map((instruction) => page.importNode(instruction)));
	return page;
}

/** Pages know neither instructions, which drawing programs leave in their files, nor CDATA sections. */
function replaceXmlNodes(svgRoot: Element): void {
	const walker = document.createTreeWalker(
		svgRoot,
		NodeFilter.SHOW_PROCESSING_INSTRUCTION | NodeFilter.SHOW_CDATA_SECTION,
	);
	// They are gathered first, because a replaced node has left the tree, and a walker standing on
	// it would find no next one.
	const found: CharacterData[] = [];
	while (walker.nextNode()) {
		found.push(walker.currentNode as CharacterData);
	}
	for (const node of found) {
		const isText = node.nodeType === Node.CDATA_SECTION_NODE;
		// The content of a CDATA section stays visible as text. An instruction keeps its place as
		// a comment with its data, but without its target.
		node.replaceWith(isText ? document.createTextNode(node.data) : document.createComment(node.data));
	}
	// Joins the new texts with their neighbours: "a" followed by a CDATA section "b" becomes one
	// node "ab". A parser reading the written page would also make one node of them, and positions
	// that count nodes would differ otherwise.
	svgRoot.normalize();
}

function addPageStyle(page: Document, { width, height }: Dimensions): void {
	const viewport = createHtmlElement(page, "meta");
	setAttribute(viewport, "name", "viewport");
	// For 600 by 800 this gives "width=600, height=800", the same numbers that the picture's size
	// style uses.
	setAttribute(viewport, "content", `width=${width}, height=${height}`);
	const style = createHtmlElement(page, "style");
	const css = " html { margin: 0; padding: 0;} body { margin: 0; padding: 0}";
	insertNode(style, createText(page, css), null);
	headOf(page)?.append(viewport, style);
}
