/*
 * Keeps the parts of one prepared chapter together and leads them from collected styles and markup
 * to the text for a frame. Most methods pass a request on to one of the parts, while subclasses
 * answer what differs between kinds of documents. What the stylesheets reveal lands in private
 * fields once the CSS job is over, so callers have to await that run before they read the results
 * or insert the styles. Destroying the document gives up its resources and makes later processing
 * steps fail as aborted.
 */
import type { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import { rootOf } from "../../../core/dom/documentMembers.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import type { URL } from "../../../core/url/URL.ts";
import { XmlSerializer } from "../../../core/xml/XmlSerializer.ts";
import { MediaSourceFactory } from "../../../engine/syncmedia/streaming/MediaSourceFactory.ts";
import type { Dimensions, IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type {
	DomMutationRecord,
	IEpubReaderDocument,
	IEpubReaderPublicationOptions,
	IPublicationResources,
} from "../../contracts.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { CssWorkerJob } from "../stylesheets/CssWorkerJob.ts";
import {
	AnimationExtractorPlugin,
	NegativeMarginDetectorPlugin,
	PageBackgroundGetterPlugin,
} from "../stylesheets/resultPlugins.ts";
import {
	listStylesheetPasses,
	type StyledChapter,
	type StyledView,
} from "../stylesheets/stylesheetPasses.ts";
import { ContentDocumentTransformer, type IDocumentProcessor } from "./ContentDocumentTransformer.ts";
import type { IProcessedDocument } from "./IProcessedDocument.ts";
import type { MediaElementEntry, MediaSourceProcessor } from "./processors/MediaSourceProcessor.ts";
import type { InlineScriptProcessor, ScriptExtractor } from "./processors/scriptProcessors.ts";
import type { StylesheetCollector } from "./StylesheetCollector.ts";
import { isRemoteAllowed } from "./scripts/iframeScripting.ts";
import { serializeScripts } from "./scripts/scriptRecords.ts";
import type { SerializedDomNode } from "./scripts/serializedDomNodes.ts";

/** What a builder puts together; the document then owns the job and the cache client. */
export interface ProcessedDocumentParts {
	readerDocument: IEpubReaderDocument;
	options: IEpubReaderPublicationOptions;
	context: IRenderableDocumentContext;
	publicationResources: IPublicationResources;
	viewportDimensions: Dimensions | null;
	resources: ResourceCacheClient;
	job: CssWorkerJob;
	/** The copy that is changed and shown. */
	document: Document;
	/** What positions in content locations refer to. */
	sourceDocument: Document;
	recorder: DomMutationRecorder;
	scripts: ScriptExtractor;
	inlineScripts: InlineScriptProcessor;
	stylesheets: StylesheetCollector;
	media: MediaSourceProcessor;
	/** Gives back the hold on the parsed source. */
	release(): void;
}

/**
 * What prepared documents of all kinds have in common. A builder copies the parsed chapter, takes out what could act, and collects
 * its styles, pictures and scripts. Who shows it then has the styles rewritten (`processStylesheets`) while it finishes the markup
 * (`transformDocument`), puts the styles back in (`insertStylesheets`, `applyInlineStyles`), and writes the whole into a frame. The
 * recorder knows each change, so that places in the book and on the page lead to each other.
 */
export abstract class ProcessedDocument<Parts extends ProcessedDocumentParts> implements IProcessedDocument {
	protected readonly parts: Parts;
	/**
	 * Set when a run starts, not when it ends, so others can wait for the same run.
	 */
	#stylesheetProcessing: Promise<void> | null = null;
	#transitionStylesheet: string | null = null;
	#backgroundColor: string | null = null;
	#negativeMarginSelectors: readonly string[] = [];
	#mediaSourceFactory: MediaSourceFactory | null = null;
	#iframeId: string | null = null;
	/**
	 * Never goes back to false. Steps that wait for something check it again afterwards.
	 */
	#destroyed = false;

	constructor(parts: Parts) {
		this.parts = parts;
	}

	abstract fetchChildIframeDocuments(): Promise<readonly IProcessedDocument[]>;
	/**
	 * The answer also takes part in choosing the remote policy for media, see
	 * `#createMediaSourceFactory`.
	 */
	abstract needsScriptingForIframes(): boolean;
	abstract getMediaType(): string;
	abstract getXmlHeader(): string;
	/** What its styles need to know of it. */
	protected abstract describeStyled(): Pick<StyledChapter, "pageHeight" | "text">;

	/**
	 * Call it once for each document: every call adds all passes to the same job again and puts a
	 * new promise in place of the old. A destroyed or canceled document shows as a rejected
	 * promise, not as an exception.
	 */
	processStylesheets(view: StyledView): Promise<void> {
		this.#stylesheetProcessing = this.#processStylesheets(view);
		return this.#stylesheetProcessing;
	}

	async transformDocument(processors: readonly IDocumentProcessor[]): Promise<DomMutationRecorder> {
		this.assertUsable();
		const transformer = new ContentDocumentTransformer();
		transformer.addProcessors(processors);
		// Taken before the walk, which runs without a pause because `mayRest` keeps its default of
		// false.
		const start = performance.now();
		// The recorder of the build has to be passed on. Without it the transformer would make one
		// of its own, and `getDomMutationRecords` would miss these changes.
		await transformer.transform(this.parts.document, this.parts.recorder);
		await restAfterLongWork(start);
		return this.parts.recorder;
	}

	insertStylesheets(allowRemote: boolean): void {
		const { stylesheets, document, recorder } = this.parts;
		// Inserted styles change the document as processors do, so they get the same recorder.
		stylesheets.insertStylesheets(document, recorder, allowRemote);
	}

	applyInlineStyles(): void {
		this.parts.stylesheets.applyInlineStyles();
	}

	getStyleDefs(allowRemote: boolean): SerializedDomNode[] {
		return this.parts.stylesheets.getRecords(allowRemote);
	}

	hasScripts(): boolean {
		const { scripts, inlineScripts } = this.parts;
		// Either kind is enough. A document with inline scripts alone has scripts by this answer,
		// though `fetchScripts` then has an empty list to work on.
		return scripts.getScripts().length > 0 || inlineScripts.hasInlineScripts();
	}

	fetchScripts(): Promise<SerializedDomNode[]> {
		const { scripts, publicationResources, resources } = this.parts;
		const provider = publicationResources.getResourceProvider();
		return serializeScripts(scripts.getScripts(), this.getContentUrl(), provider, resources);
	}

	getMediaElements(): readonly MediaElementEntry[] {
		return this.parts.media.getMediaElements();
	}

	getIframeId(): string | null {
		return this.#iframeId;
	}

	setIframeId(id: string): void {
		this.#iframeId = id;
	}

	getMediaSourceFactory(): MediaSourceFactory | null {
		// After `destroy` no new factory is made, and the field is null by then. Before that, the
		// first call settles the remote policy for all later ones.
		if (!this.#destroyed) {
			this.#mediaSourceFactory ??= this.#createMediaSourceFactory();
		}
		return this.#mediaSourceFactory;
	}

	getRootElement(): Element {
		// The root of the changed copy, not of the source. `serializeDocument` relies on the
		// exception here and so never returns a bare doctype.
		const root = rootOf(this.parts.document);
		if (!root) {
			throw new EpubFormatAdapterError(EpubFormatAdapterErrorType.READER_DOCUMENT_EMPTY);
		}
		return root;
	}

	/** Nothing that stood in front of the root goes along: it could turn the document into another one. */
	serializeDocument(): string {
		// The doctype keeps an HTML parser out of quirks mode, where sizes and line heights follow
		// other rules.
		return `<!DOCTYPE html>\n${new XmlSerializer().serializeXml(this.getRootElement())}`;
	}

	getContentUrl(): URL {
		return this.parts.readerDocument.getSourceContentDocument().getContentUrl();
	}

	getReaderDocument(): IEpubReaderDocument {
		return this.parts.readerDocument;
	}

	getSourceDocument(): Document {
		return this.parts.sourceDocument;
	}

	getDomMutationRecords(): readonly DomMutationRecord[] {
		return this.parts.recorder.getRecords();
	}

	getContext(): IRenderableDocumentContext {
		return this.parts.context;
	}

	getPublicationResources(): IPublicationResources {
		return this.parts.publicationResources;
	}

	getResourceCacheClient(): ResourceCacheClient {
		return this.parts.resources;
	}

	getViewportDimensions(): Dimensions | null {
		return this.parts.viewportDimensions;
	}

	getStylesheetProcessing(): Promise<void> | null {
		return this.#stylesheetProcessing;
	}

	getTransitionStylesheet(): string | null {
		return this.#transitionStylesheet;
	}

	getBackgroundColor(): string | null {
		return this.#backgroundColor;
	}

	getNegativeMarginSelectors(): readonly string[] {
		return this.#negativeMarginSelectors;
	}

	destroy(): void {
		// Without this a second call would give back the hold on the parsed source twice.
		if (this.#destroyed) {
			return;
		}
		// Comes first, so that a stylesheet run still waiting for its job stops at its next check
		// and doesn't store results.
		this.#destroyed = true;
		this.#mediaSourceFactory?.destroy();
		this.#mediaSourceFactory = null;
		this.parts.resources.destroy();
		this.parts.release();
		this.parts.job.destroy();
		// Only the promise is dropped. Background colour, transition stylesheet and margin
		// selectors found before stay readable.
		this.#stylesheetProcessing = null;
	}

	protected assertUsable(): void {
		// A canceled context counts like a destroyed document, and callers get the same error for
		// both.
		if (this.#destroyed || this.parts.context.isCanceled()) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
	}

	async #processStylesheets(view: StyledView): Promise<void> {
		this.assertUsable();
		const { job, stylesheets, readerDocument, sourceDocument, context, options } = this.parts;
		// These three go into the passes and are asked for their findings after the run, so they
		// must be the same objects in both places.
		const animations = new AnimationExtractorPlugin();
		const background = new PageBackgroundGetterPlugin();
		const negativeMargins = new NegativeMarginDetectorPlugin();
		// The subclass adds the page height and the text, which aren't among the common parts.
		const chapter = { readerDocument, sourceDocument, context, options, ...this.describeStyled() };
		for (const pass of listStylesheetPasses(chapter, view, { animations, background, negativeMargins })) {
			job.addPass(pass);
		}
		// Frames that run scripts can't load object URLs of the page, nor can those of local pages.
		await job.run(!view.isInline && location.protocol.startsWith("http"));
		// The document may have been destroyed or canceled during the run. Without this second
		// check it would still receive a style and results.
		this.assertUsable();
		// This style joins the others only after the run, so `insertStylesheets` would leave it
		// out if called earlier.
		stylesheets.addStyle(animations.getPauseAnimationStylesheet(), [
			{ name: "data-lumestra-css-pause-animation", value: "" },
		]);
		// If the job fails, these lines aren't reached: the first two fields stay null and the
		// list of selectors stays empty.
		this.#transitionStylesheet = animations.getTransitionStylesheet();
		this.#backgroundColor = background.getBackgroundColor();
		this.#negativeMarginSelectors = negativeMargins.getNegativeHorizontalMarginSelectors();
	}

	#createMediaSourceFactory(): MediaSourceFactory {
		const { options, publicationResources } = this.parts;
		// Scripts count only where the options let them run. With `allowDocumentScripting` off, a
		// chapter full of scripts still gets the policy for documents without any.
		const isScripted =
			options.allowDocumentScripting && (this.hasScripts() || this.needsScriptingForIframes());
		const policy = isScripted
			? options.remoteResourcesScriptedDocumentsOptions
			: options.remoteResourcesNonScriptedDocumentsOptions;
		// Of the chosen policy only the answer for `media-src` matters here; other kinds of
		// resources are not decided by this factory's options.
		return new MediaSourceFactory(
			publicationResources.getResourceProvider(),
			publicationResources.getResourceCacheHost(),
			{
				enableMediaStreaming: options.enableMediaStreaming,
				highPrecisionSeek: false,
				allowRemoteUrls: isRemoteAllowed(policy, "media-src"),
			},
		);
	}
}
