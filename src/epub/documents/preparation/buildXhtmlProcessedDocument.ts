/*
 * Prepares a chapter for display: it fetches the parsed source, copies it, runs the processors
 * over the copy and wraps the outcome in a processed document. Documents in frames are built
 * later, when that document asks for its children, by the same function or by the one for
 * pictures. Each level passes on the list of documents around it, which ends the recursion where a
 * document would hold itself. A frame that fails costs just its own document, while an abort ends
 * the whole group.
 */
import { cloneDocument, dropPlayers, rootOf } from "../../../core/dom/documentMembers.ts";
import { LumestraError } from "../../../core/errors/LumestraError.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { IContentDocument } from "../../../core/publication/IPublication.ts";
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { Dimensions, IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type {
	IEpubReaderDocument,
	IEpubReaderPublicationOptions,
	IPublicationResources,
} from "../../contracts.ts";
import { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import { DrawingInkProcessor } from "../night/DrawingInkProcessor.ts";
import { getPalette } from "../night/getPalette.ts";
import { adjustLanguage, adjustTitle, hideFromAssistiveTechnology } from "./accessibility.ts";
import { buildSvgProcessedDocument } from "./buildSvgProcessedDocument.ts";
import { ContentDocumentTransformer } from "./ContentDocumentTransformer.ts";
import { ensureHead } from "./ensureHead.ts";
import type { IProcessedDocument } from "./IProcessedDocument.ts";
import {
	AutoplayProcessor,
	ConnectionHintStripper,
	ControlsListProcessor,
	DataAttributeStripper,
	ForeignShapeProcessor,
	RefreshStripper,
	UnloadableObjectProcessor,
} from "./processors/attributeProcessors.ts";
import { HeadFilterProcessor, ViewportProcessor } from "./processors/headProcessors.ts";
import { type IframeEntry, IframeProcessor } from "./processors/IframeProcessor.ts";
import { MathFenceProcessor } from "./processors/MathFenceProcessor.ts";
import { MathMlDetector } from "./processors/MathMlDetector.ts";
import { MediaSourceProcessor } from "./processors/MediaSourceProcessor.ts";
import { releasePlacedLines } from "./processors/releasePlacedLines.ts";
import { InlineScriptProcessor, ScriptExtractor } from "./processors/scriptProcessors.ts";
import { TextSplitProcessor } from "./processors/TextSplitProcessor.ts";
import { StylesheetCollector } from "./StylesheetCollector.ts";
import { withPreparationTools } from "./withPreparationTools.ts";
import { XhtmlProcessedDocument } from "./XhtmlProcessedDocument.ts";

/**
 * Prepares a chapter. With `forPagination` its long texts are split as the options say. The ancestors are the
 * documents around the frame that it will be shown in.
 */
export function buildXhtmlProcessedDocument(
	readerDocument: IEpubReaderDocument,
	options: IEpubReaderPublicationOptions,
	context: IRenderableDocumentContext,
	publicationResources: IPublicationResources,
	viewportDimensions: Dimensions | null,
	forPagination: boolean,
	ancestors: readonly IContentDocument[] = [],
): Promise<XhtmlProcessedDocument> {
	const cache = publicationResources.getContentDocumentCache();
	const contentDocument = readerDocument.getSourceContentDocument();
	// Null until the chapter is cloned, so the release below also works when preparation ends
	// earlier.
	let copy: Document | null = null;
	const held = {
		fetch: () => cache.fetchXhtmlDocument(contentDocument, true),
		release: () => {
			cache.releaseXhtmlDocument(contentDocument);
			if (copy) {
				dropPlayers(copy);
			}
		},
	};
	return withPreparationTools(readerDocument, context, publicationResources, held, async (tools) => {
		const { source: parser, resources, job } = tools;
		const sourceDocument = parser.getDocument();
		// The parser can come back without a document, and then there is nothing to copy.
		if (!sourceDocument) {
			throw new EpubFormatAdapterError(EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED);
		}
		const startOfCopy = performance.now();
		// The processors change the copy; the source document stays as it was parsed and goes
		// along into the result.
		const document = cloneDocument(sourceDocument);
		copy = document;
		await restAfterLongWork(startOfCopy);
		if (forPagination) {
			releasePlacedLines(document);
		}
		// Comes before the walk, so that the processors meet a document that has its head.
		ensureHead(document);
		adjustLanguage(rootOf(document), readerDocument);

		const documentUrl = contentDocument.getContentUrl();
		const provider = publicationResources.getResourceProvider();
		const media = new MediaSourceProcessor(documentUrl);
		const scripts = new ScriptExtractor();
		const stylesheets = new StylesheetCollector(provider, resources, job, documentUrl);
		const inlineScripts = new InlineScriptProcessor();
		const iframes = new IframeProcessor();
		const math = new MathMlDetector();
		const transformer = new ContentDocumentTransformer();
		// Those in variables collect something during the walk and are handed to the processed
		// document below. The rest change the tree and are then done with.
		transformer.addProcessors([
			new DataAttributeStripper(),
			new AutoplayProcessor(),
			// Before the next one makes such elements look harmless.
			new HeadFilterProcessor(),
			new RefreshStripper(),
			new ConnectionHintStripper(),
			new ControlsListProcessor(),
			new ForeignShapeProcessor(),
			new UnloadableObjectProcessor(),
			media,
			new ViewportProcessor(),
			scripts,
			stylesheets,
			inlineScripts,
			iframes,
			math,
			new MathFenceProcessor(),
		]);
		// Without a palette the colors of drawings need no change, so the processor is left out.
		if (getPalette(readerDocument, context, options)) {
			transformer.addProcessors([new DrawingInkProcessor()]);
		}
		// Both are needed: the option alone doesn't split the documents in frames, which are built
		// with forPagination off.
		if (forPagination && options.textSplitOptions.enableTextSplit) {
			transformer.addProcessors([new TextSplitProcessor(options.textSplitOptions)]);
		}
		const recorder = await transformer.transform(document, new DomMutationRecorder(), true);

		// After the walk, so the processors see the chapter's own title and not a substitute or an
		// emptied one.
		adjustTitle(document);
		hideFromAssistiveTechnology(document);
		return new XhtmlProcessedDocument({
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
			parser,
			media,
			iframes,
			math,
			buildChildren,
			release: held.release,
		});
	});

	function buildChildren(
		parent: XhtmlProcessedDocument,
		iframes: readonly IframeEntry[],
	): Promise<IProcessedDocument[]> {
		// The chapter adds itself to the list for its frames. If A holds B, B is built with [A]
		// and its frames with [A, B], so a frame in B that shows A or B again stays without a
		// document.
		return buildChildDocuments(parent, iframes, options, [...ancestors, contentDocument]);
	}
}

/** The documents in the frames of a document; frames that show something else have none. */
async function buildChildDocuments(
	parent: XhtmlProcessedDocument,
	iframes: readonly IframeEntry[],
	options: IEpubReaderPublicationOptions,
	ancestors: readonly IContentDocument[],
): Promise<IProcessedDocument[]> {
	// Waits for every frame even if one fails early. Otherwise an abort could be passed on while
	// other documents are still being built, and nobody would destroy those.
	const children = await Promise.allSettled(
		iframes.map(async ({ src, id }) => {
			const child = await buildChildDocument(parent, src, options, ancestors);
			// A frame without a document gives null here, and so has nothing to take the id.
			child?.setIframeId(id);
			return child;
		}),
	);
	// Keeps the order of the frames but not their positions: of three frames with one failed and
	// one without a document, a single entry is left. The id ties it to its frame.
	const built = children.flatMap((child) =>
		child.status === "fulfilled" && child.value ? [child.value] : [],
	);
	for (const child of children) {
		if (child.status === "rejected") {
			// An abort concerns the parent as a whole, so the finished children are destroyed
			// before it is passed on, since the caller never gets to see them. Other failures are
			// logged, and the remaining frames are kept.
			if (LumestraError.isLumestraAbortedError(child.reason)) {
				for (const other of built) {
					other.destroy();
				}
				throw child.reason;
			}
			Logger.logError(child.reason);
		}
	}
	return built;
}

async function buildChildDocument(
	parent: XhtmlProcessedDocument,
	src: string,
	options: IEpubReaderPublicationOptions,
	ancestors: readonly IContentDocument[],
): Promise<IProcessedDocument | null> {
	const resources = parent.getPublicationResources();
	// The address in a frame is relative to the document that holds it, not to the outermost
	// chapter.
	const url = URLUtils.resolve(src, parent.getContentUrl());
	const readerPublication = parent.getReaderDocument().getReaderPublication();
	// Gives something usable just for a URL that the provider accepts and that belongs to a
	// content document of the publication. Anything else ends in null below.
	const contentDocument =
		resources.getResourceProvider().acceptsUrl(url) &&
		readerPublication.getSourcePublication().getContentDocumentByUrl(url);
	// As in browsers, a document that holds itself is not opened again.
	if (!contentDocument || ancestors.includes(contentDocument)) {
		return null;
	}
	const readerDocument = readerPublication.getReaderDocument(contentDocument);
	const dimensions = await readerDocument.fetchViewportDimensions();
	const context = parent.getContext();
	if (contentDocument.getMediaType() !== MediaType.IMAGE_SVG) {
		// The ancestors already include the parent here, and the new chapter will add itself for
		// its own frames.
		return buildXhtmlProcessedDocument(
			readerDocument,
			options,
			context,
			resources,
			dimensions,
			false,
			ancestors,
		);
	}
	// A chapter can do without dimensions, but the page of a picture takes its viewport and size
	// from them. The error reaches buildChildDocuments, which logs it and leaves out this frame.
	if (!dimensions) {
		const type = EpubFormatAdapterErrorType.CONTENT_DOCUMENT_PARSING_FAILED;
		throw new EpubFormatAdapterError(type, "SVG is missing dimensions");
	}
	// No ancestors are passed, because a picture's document reports no child documents and so the
	// recursion ends here.
	return buildSvgProcessedDocument(readerDocument, options, context, resources, dimensions);
}
